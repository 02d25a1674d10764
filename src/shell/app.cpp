#include "shell/app.h"

#include "base/panic.h"
#include "shell/shell_commands.h"

namespace shell {

namespace {

/// The exit code after a failure that ended the program.
constexpr int kFailed = 101;

/// A call on its way to a thread. When none takes it, since the program ends, it is answered all the same.
struct Call {
  Invocation invocation;
  Reply reply;
  bool taken = false;

  Call(Invocation invocation, Reply reply) : invocation(std::move(invocation)), reply(std::move(reply)) {}
  Call(const Call&) = delete;
  ~Call() {
    if (!taken) reply(error::config("The command could not be started."));
  }
};

/// A command that fails by an exception still answers its page; the panic hook hears of it as of any other.
void carry_out(App& app, const Command& command, const Invocation& invocation, const Reply& reply) {
  Result<Json> answer = Json();
  try {
    answer = command.body(app, invocation.arguments);
  } catch (...) {
    answer = error::config("The command failed: " + report_panic());
  }
  reply(std::move(answer));
}

}  // namespace

App::App(Context context, Commands commands, Handlers handlers, std::unique_ptr<Desktop> desktop)
    : context_(std::move(context)),
      commands_(std::move(commands)),
      handlers_(std::move(handlers)),
      desktop_(std::move(desktop)) {
  add_shell_commands(commands_);
}

App::~App() { stop(); }

void App::invoke(Invocation invocation, Reply reply) {
  if (!context_.authority.allows(invocation.command, invocation.window, invocation.own_page)) {
    return reply(error::config("Command " + invocation.command + " not allowed by ACL"));
  }
  const Command* command = commands_.find(invocation.command);
  if (command == nullptr) return reply(error::config("Command " + invocation.command + " not found"));
  if (command->immediate) return carry_out(*this, *command, invocation, reply);

  const auto call = std::make_shared<Call>(std::move(invocation), std::move(reply));
  const auto work = [this, command, call] {
    call->taken = true;
    carry_out(*this, *command, call->invocation, call->reply);
  };
  tasks_.run(work).ignore();  // when it fails, the call ends here and answers
}

int App::run() {
  try {
    return desktop_->run(*this);
  } catch (...) {
    report_panic();
    return kFailed;
  }
}

void App::stop() {
  tasks_.stop();
  managed_.clear();
}

void App::started() {
  const Result<> set_up = handlers_.set_up(*this);
  if (!set_up.ok()) panic("Failed to setup app: {}", set_up.error().message);
}

void App::exit(int code) {
  quitting_ = true;
  desktop_->end(code);
}

void App::restart() {
  if (tasks_.stopping().stop_requested()) return;
  restarting_ = true;
  desktop_->end(0);
}

}  // namespace shell

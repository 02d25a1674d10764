/*
 * Plays the desktop for a program without a window: what a person would see goes to show_ as JSON,
 * and a thread of its own answers the dialogs. Dialogs and answers wait in two queues and are
 * paired in order, whichever comes first. mutex_ guards the queues, the exit code and leaving_,
 * and changed_ wakes both run() and the answering thread. show_ is called without the lock, on the
 * thread of whoever calls.
 */
#include "shell/windowless/windowless_desktop.h"

#include "shell/app.h"

namespace shell {

namespace {

Json object(const char* name, Json value) { return Json(Json::Object{{name, std::move(value)}}); }

const char* text(WindowRequest request) {
  switch (request) {
    case WindowRequest::Show: return "show";
    case WindowRequest::Unminimize: return "unminimize";
    case WindowRequest::Focus: return "focus";
    case WindowRequest::Hide: return "hide";
    case WindowRequest::Minimize: return "minimize";
    case WindowRequest::ToggleMaximize: return "toggle_maximize";
    case WindowRequest::Close: return "close";
    case WindowRequest::StartDragging: return "start_dragging";
  }
  return "";
}

}  // namespace

WindowlessDesktop::WindowlessDesktop(Show show) : show_(std::move(show)) {
  // Started in the body, when the lock and the queues that the thread uses exist.
  answering_ = std::thread([this] { answer_dialogs(); });
}

// end() sets an exit code if there is none, which releases dialogs that still lack an answer;
// leaving_ then lets the thread return once none is left. It is joined before the members go. A
// dialog's callback must not destroy the desktop, as the thread would then join itself.
WindowlessDesktop::~WindowlessDesktop() {
  end(0);
  {
    const std::lock_guard lock(mutex_);
    leaving_ = true;
    changed_.notify_all();
  }
  answering_.join();
}

int WindowlessDesktop::run(App& app) {
  app.started();
  std::unique_lock lock(mutex_);
  // The condition is looked at before sleeping, so an end() that came during started() is not
  // missed.
  changed_.wait(lock, [&] { return exit_code_.has_value(); });
  return *exit_code_;
}

void WindowlessDesktop::end(int exit_code) {
  const std::lock_guard lock(mutex_);
  // The first code wins: after end(3), the destructor's end(0) changes nothing.
  if (!exit_code_) exit_code_ = exit_code;
  changed_.notify_all();
}

void WindowlessDesktop::request(WindowRequest request) { show_(object("window", text(request))); }

void WindowlessDesktop::emit(const std::string& event, const Json& payload) {
  show_(Json(Json::Object{{"event", event}, {"payload", payload}}));
}

void WindowlessDesktop::notify(Notification notification, std::function<void()> handed_over) {
  const auto& [title, body, page] = notification;
  show_(object("notification", Json(Json::Object{{"title", title}, {"body", body}, {"page", page}})));
  // Called before notify() returns, on the same thread.
  handed_over();
}

void WindowlessDesktop::ask(Question question, std::function<void(bool)> answer) {
  show_(object("question", Json(Json::Object{{"title", question.title}, {"message", question.message}})));
  open_dialog([answer = std::move(answer)](const Json& given) {
    // Anything but true, such as null or a text, counts as no.
    const bool* yes = given.as<bool>();
    answer(yes != nullptr && *yes);
  });
}

void WindowlessDesktop::pick_folder(const std::string& title,
                                    std::function<void(std::optional<std::filesystem::path>)> chosen) {
  show_(object("folder_dialog", title));
  open_dialog([chosen = std::move(chosen)](const Json& given) {
    // An answer that is no text means that no folder was chosen.
    const auto* path = given.as<std::string>();
    chosen(path == nullptr ? std::nullopt : std::optional<std::filesystem::path>(*path));
  });
}

Result<> WindowlessDesktop::open(const std::string& address) {
  show_(object("opened", address));
  return {};
}

void WindowlessDesktop::answer_next_dialog(Json answer) {
  const std::lock_guard lock(mutex_);
  answers_.push_back(std::move(answer));
  changed_.notify_all();
}

void WindowlessDesktop::open_dialog(Dialog dialog) {
  const std::lock_guard lock(mutex_);
  dialogs_.push_back(std::move(dialog));
  changed_.notify_all();
}

/// The life of the answering thread. Once the program ends, dialogs are closed like a person would: with no
/// answer.
void WindowlessDesktop::answer_dialogs() {
  std::unique_lock lock(mutex_);
  for (;;) {
    // A dialog is due once it has an answer or the program ends. leaving_ wakes the thread even
    // when no dialog is open.
    changed_.wait(lock, [&] { return leaving_ || (!dialogs_.empty() && (exit_code_ || !answers_.empty())); });
    // Without a dialog, only leaving_ can have ended the wait. Dialogs still open are served
    // before the thread returns.
    if (dialogs_.empty()) return;
    const Dialog dialog = std::move(dialogs_.front());
    dialogs_.pop_front();
    Json answer;
    if (!answers_.empty()) {
      answer = std::move(answers_.front());
      answers_.pop_front();
    }
    // The callback runs without the lock, so it may open another dialog or call end() without a
    // deadlock. While it runs, later dialogs wait.
    lock.unlock();
    dialog(answer);
    lock.lock();
  }
}

}  // namespace shell

#pragma once

#include <atomic>
#include <functional>
#include <memory>
#include <string>
#include <vector>

#include "base/tasks.h"
#include "shell/commands.h"
#include "shell/context.h"
#include "shell/desktop.h"
#include "shell/managed.h"

namespace shell {

/// One call from a page.
struct Invocation {
  std::string command;
  Json arguments;
  std::string window = "main";
  /// Whether the page is one of the program's own.
  bool own_page = true;
};

/// Takes the one answer of a call, on whatever thread the command ended. A page sees an error's text for a
/// person.
using Reply = std::function<void(Result<Json>)>;

/// What the program does when the desktop reports something. All but second_launch, which has a thread of its
/// own, run on the main thread and must not wait.
struct Handlers {
  std::function<void(App&, PageLoad)> page_load;
  /// Once, when the event loop runs. A failure ends the program.
  std::function<Result<>(App&)> set_up;
  std::function<void(App&, WindowEvent)> window_event;
  std::function<void(App&, const std::vector<std::string>& arguments)> second_launch;
  std::function<void(App&, const std::string& item)> menu;
  std::function<void(App&, MouseButton)> tray_click;
  std::function<void(App&, const std::string& page)> notification_click;
};

/// The application object: what the program is, its shared values, its commands, its threads, and its
/// desktop. It lives from the start of the process to its end, so everybody may hold a reference.
class App {
 public:
  App(Context context, Commands commands, Handlers handlers, std::unique_ptr<Desktop> desktop);
  ~App();
  App(const App&) = delete;

  const Context& context() const { return context_; }
  const Handlers& handlers() const { return handlers_; }
  Managed& managed() { return managed_; }
  const Managed& managed() const { return managed_; }
  Tasks& tasks() { return tasks_; }
  Desktop& desktop() { return *desktop_; }

  template <class T>
  void place(std::shared_ptr<T> value) {
    managed_.place(std::move(value));
  }
  /// nullptr until it was placed.
  template <class T>
  std::shared_ptr<T> find() const {
    return managed_.find<T>();
  }

  /// Carries out a page's call: the permission, then the command. Never waits for it, except for immediate
  /// commands.
  void invoke(Invocation invocation, Reply reply);

  /// Runs until exit() or restart(), or until the desktop or the set-up fails. Returns the exit code. The
  /// window is gone then; the threads go on until stop().
  int run();
  /// Stops every thread in order, and drops the shared values. A thread may hang, as in a network folder that
  /// answers no more, and so may this.
  void stop();
  /// The desktop calls it once its event loop runs.
  void started();

  /// Ends the program from any thread; returns at once.
  void exit(int code);
  /// Ends the program and starts it anew; returns at once. A program that ends already stays ended: the
  /// person may have quit while an update went in.
  void restart();
  bool is_restarting() const { return restarting_ && !quitting_; }

 private:
  Context context_;
  Commands commands_;
  Handlers handlers_;
  Managed managed_;
  Tasks tasks_;
  std::unique_ptr<Desktop> desktop_;
  std::atomic<bool> restarting_ = false;
  std::atomic<bool> quitting_ = false;
};

}  // namespace shell

/*
 * Runs the program's window on GTK's event loop and gives other threads a way to use it. Calls
 * such as emit() or ask() become closures in main_thread_, which the loop carries out in the order
 * they came, while run() blocks. Events from the page, window and tray go the other way, as posted
 * calls of the program's handlers. The objects of the screen live from open_screen() to
 * close_screen(), and the queue is closed between the end of the loop and their removal. State
 * that is asked for without waiting is kept in atomics.
 */
#include "shell/gtk/gtk_desktop.h"

#include <atomic>
#include <csignal>
#include <exception>
#include <glib-unix.h>

#include "base/panic.h"
#include "base/tell_terminal.h"
#include "shell/app.h"
#include "shell/gtk/bridge.h"
#include "shell/gtk/bring_to_front.h"
#include "shell/gtk/colour_scheme.h"
#include "shell/gtk/dialogs.h"
#include "shell/gtk/main_thread.h"
#include "shell/gtk/main_window.h"
#include "shell/gtk/notifications.h"
#include "shell/gtk/opening.h"
#include "shell/gtk/page_server.h"
#include "shell/gtk/page_view.h"
#include "shell/gtk/session_bus.h"
#include "shell/gtk/style.h"
#include "shell/gtk/tray.h"

namespace shell {

namespace {

/// Whoever asked a person hears exactly once: the answer, or "no" when the question goes away with the
/// program.
template <class Answer>
class Asker {
 public:
  explicit Asker(std::function<void(Answer)> take) : take_(std::move(take)) {}
  Asker(const Asker&) = delete;
  ~Asker() {
    // Reached when the last copy of the closure that holds this object goes unanswered. An empty
    // Answer is the "no": false for a question, an empty optional for a folder.
    if (!answered_) answer(Answer());
  }
  void answer(Answer answer) noexcept {
    // Set before the call, so that the destructor doesn't ask take_ a second time when it throws.
    answered_ = true;
    try {
      take_(std::move(answer));
    } catch (...) {
      // An exception must stop here: this function is noexcept and also runs from the destructor.
      report_panic();
    }
  }

 private:
  std::function<void(Answer)> take_;
  bool answered_ = false;
};

class GtkDesktop : public Desktop {
 public:
  int run(App& app) override;
  void end(int exit_code) override;
  void request(WindowRequest request) override;
  WindowView window_view() override { return window_view_; }
  void emit(const std::string& event, const Json& payload) override;
  void notify(Notification notification, std::function<void()> handed_over) override;
  void ask(Question question, std::function<void(bool)> answer) override;
  void pick_folder(const std::string& title,
                   std::function<void(std::optional<std::filesystem::path>)> chosen) override;
  Result<> open(const std::string& address) override { return open_with_default(address); }
  std::optional<double> scale_factor() override;
  bool has_tray() override { return has_tray_; }
  Result<> set_tray_picture(Picture picture) override;
  Result<> set_tray_menu(std::vector<MenuItem> items) override;

 private:
  void open_screen();
  void close_screen();
  void start_program();
  /// Calls one of the program's handlers, after everything that was asked before.
  template <class Handler, class Event>
  void report(Handler Handlers::*handler, const Event& event) {
    // The event is copied into the closure, because the caller's reference may be gone when the
    // handler runs.
    main_thread_.post([this, handler, event] { (app_->handlers().*handler)(*app_, event); });
  }
  void on_page_load(WebKitLoadEvent event);
  void on_window_event(WindowEvent event);
  template <class Answer>
  std::function<void(Answer)> answer_on_pool(std::function<void(Answer)> take);

  App* app_ = nullptr;
  MainThread main_thread_;
  // The main thread writes these three; being atomic, they can be read from any thread without
  // going through the queue.
  std::atomic<bool> has_tray_ = false;
  std::atomic<WindowView> window_view_ = WindowView::Hidden;
  // 0 means that no monitor has been found, which scale_factor() turns into an empty optional.
  std::atomic<double> scale_factor_ = 0;

  // The rest exists while the event loop runs, and only the main thread touches it.
  GMainLoop* loop_ = nullptr;
  int exit_code_ = 0;
  // Carries an exception of started() past the event loop to run(), which throws it again once the
  // screen is closed.
  std::exception_ptr failure_;
  Owned<WebKitWebView> page_;
  std::unique_ptr<Bridge> bridge_;
  std::unique_ptr<MainWindow> window_;
  std::unique_ptr<Tray> tray_;
  std::unique_ptr<Notifications> notifications_;
};

/// The session ends, or somebody in a terminal wants us to.
gboolean end_in_order(gpointer app) {
  static_cast<App*>(app)->exit(0);
  // Keeps the source, so that a repeated signal comes here as well.
  return G_SOURCE_CONTINUE;
}

int GtkDesktop::run(App& app) {
  app_ = &app;
  session_bus::settle();
  choose_window_system();
  // Unlike gtk_init(), this returns when there is no display, so the reason can be told and run()
  // can give 1 back.
  if (!gtk_init_check(nullptr, nullptr)) {
    tell_terminal("An error occurred while running the application: there is no screen for its window.");
    return 1;
  }
  open_screen();
  // This waits until the loop runs, so loop_ is already set when started() calls end() or fails.
  main_thread_.post([this] { start_program(); });
  loop_ = g_main_loop_new(nullptr, FALSE);
  // GLib calls these from the loop and not inside the signal handler itself, so exit() may lock
  // and allocate like ordinary code.
  for (const int signal : {SIGTERM, SIGINT, SIGHUP}) g_unix_signal_add(signal, end_in_order, &app);
  g_main_loop_run(loop_);
  g_main_loop_unref(loop_);
  // Must come before close_screen(): work still waiting would use the window, bridge or tray that
  // are about to go.
  main_thread_.close();
  close_screen();
  if (failure_) std::rethrow_exception(failure_);
  return exit_code_;
}

/// The page comes first: its process starts while the rest is made.
void GtkDesktop::open_screen() {
  const Context& program = app_->context();
  page_ = make_page_view(program);
  bridge_ = std::make_unique<Bridge>(*app_, main_thread_, page_.get());
  // Connected before the load begins, so that its first event isn't missed.
  connect<&GtkDesktop::on_page_load>(page_.get(), "load-changed", this);
  webkit_web_view_load_uri(page_.get(), page_server::start_address(program).c_str());

  use_style(program.window);
  follow_colour_scheme();
  // The view is stored at once, while events are queued. So a handler told of Focused already
  // finds the new view, although the window reports the event first and the view second.
  window_ = std::make_unique<MainWindow>(program.window, GTK_WIDGET(page_.get()),
                                         MainWindow::Reports{
                                             .event = [this](WindowEvent event) { on_window_event(event); },
                                             .view = [this](WindowView view) { window_view_ = view; },
                                         });
  tray_ = std::make_unique<Tray>(
      program.tray, Tray::Reports{
                        .click = [this](MouseButton button) { report(&Handlers::tray_click, button); },
                        .menu = [this](const std::string& item) { report(&Handlers::menu, item); },
                        .shown = [this](bool shown) { has_tray_ = shown; },
                    });

  notifications_ = std::make_unique<Notifications>(
      program.product_name, [this](const std::string& page) { report(&Handlers::notification_click, page); });

  // Read once, here; without a monitor the value stays 0.
  if (GdkMonitor* monitor = main_monitor()) scale_factor_ = gdk_monitor_get_scale_factor(monitor);
}

/// The window goes first, as the others may wait for the desktop's services.
void GtkDesktop::close_screen() {
  dialogs::close_all();
  // The bridge has a plain pointer to the page, so it goes before page_ gives up its reference.
  bridge_.reset();
  window_.reset();
  page_.reset();
  // Sends the buffered requests to the display now. Otherwise the window could stay visible while
  // the steps below wait.
  gdk_display_flush(gdk_display_get_default());
  notifications_.reset();
  tray_.reset();
}

/// A failure here leaves run(), as the program has not started.
void GtkDesktop::start_program() {
  try {
    app_->started();
  } catch (...) {
    // Left to escape, the exception would only be reported by MainThread, and the loop would go on
    // with a program that never started.
    failure_ = std::current_exception();
    g_main_loop_quit(loop_);
  }
}

void GtkDesktop::end(int exit_code) {
  // Quitting is queued like other work, so what was asked before it is carried out first.
  main_thread_.post([this, exit_code] {
    exit_code_ = exit_code;
    g_main_loop_quit(loop_);
  });
}

void GtkDesktop::request(WindowRequest request) {
  main_thread_.post([this, request] { window_->carry_out(request); });
}

void GtkDesktop::emit(const std::string& event, const Json& payload) {
  // The JSON is written on the caller's thread, so the closure keeps no reference to a payload
  // that may change or vanish after the return.
  main_thread_.post([this, event, written = json::write(payload)] { bridge_->emit(event, written); });
}

void GtkDesktop::notify(Notification notification, std::function<void()> handed_over) {
  main_thread_.post([this, notification = std::move(notification), handed_over = std::move(handed_over)] {
    // show() doesn't wait for the service's reply, so handed_over means sent, not displayed.
    notifications_->show(notification);
    handed_over();
  });
}

void GtkDesktop::ask(Question question, std::function<void(bool)> answer) {
  // The callback is wrapped before posting. If the queue is already closed, destroying the closure
  // destroys the Asker too, and the caller still hears "no".
  main_thread_.post([this, question = std::move(question), answer = answer_on_pool(std::move(answer))] {
    dialogs::ask(window_->widget(), question, answer);
  });
}

void GtkDesktop::pick_folder(const std::string& title,
                             std::function<void(std::optional<std::filesystem::path>)> chosen) {
  main_thread_.post([this, title, chosen = answer_on_pool(std::move(chosen))] {
    dialogs::pick_folder(window_->widget(), title, chosen);
  });
}

/// Whoever takes an answer may wait, so it is not given on the main thread.
template <class Answer>
std::function<void(Answer)> GtkDesktop::answer_on_pool(std::function<void(Answer)> take) {
  // A std::function must be copyable, so its copies share one Asker, and only the end of the last
  // copy counts as no answer.
  return [this, asker = std::make_shared<Asker<Answer>>(std::move(take))](Answer answer) {
    app_->tasks().run([asker, answer = std::move(answer)] { asker->answer(answer); }).ignore();
  };
}

std::optional<double> GtkDesktop::scale_factor() {
  // Read once, so that the test and the result use the same value even if the main thread writes
  // in between.
  const double factor = scale_factor_;
  return factor == 0 ? std::nullopt : std::optional(factor);
}

Result<> GtkDesktop::set_tray_picture(Picture picture) {
  // Four bytes for each pixel: a side of 32 needs 32 * 32 * 4 = 4096. The cast comes first, so
  // that the product is computed in size_t and not in int. A mismatch is returned to the caller at
  // once; success only means that the picture is queued.
  if (picture.pixels.size() != static_cast<std::size_t>(picture.side) * picture.side * 4) {
    return error::config("the picture is not square");
  }
  main_thread_.post([this, picture] { tray_->set_picture(picture); });
  return {};
}

Result<> GtkDesktop::set_tray_menu(std::vector<MenuItem> items) {
  main_thread_.post([this, items = std::move(items)] { tray_->set_menu(items); });
  return {};
}

void GtkDesktop::on_page_load(WebKitLoadEvent event) {
  // WebKit's steps in between, redirect and commit, are not passed on. Finished also follows a
  // load that failed.
  if (event == WEBKIT_LOAD_STARTED) report(&Handlers::page_load, PageLoad::Started);
  if (event == WEBKIT_LOAD_FINISHED) report(&Handlers::page_load, PageLoad::Finished);
}

void GtkDesktop::on_window_event(WindowEvent event) {
  // The page gets true for Focused and false for Blurred. This is queued before the handler's
  // call, so the page is told first.
  if (event != WindowEvent::CloseRequested) emit("window://focus", event == WindowEvent::Focused);
  report(&Handlers::window_event, event);
}

}  // namespace

std::unique_ptr<Desktop> make_gtk_desktop() { return std::make_unique<GtkDesktop>(); }

}  // namespace shell

#pragma once

#include <condition_variable>
#include <deque>
#include <functional>
#include <mutex>
#include <thread>

#include "shell/desktop.h"

namespace shell {

/// A desktop without a window. What people would see goes to `show` as one JSON object each:
///
///   {"event": …, "payload": …}  {"notification": {"title": …, "body": …, "page": …}}  {"opened": …}
///   {"window": "hide"}
///
/// Dialogs take their answers, in order, from answer_next_dialog(); a dialog waits until there is one.
class WindowlessDesktop : public Desktop {
 public:
  using Show = std::function<void(const Json&)>;
  explicit WindowlessDesktop(Show show = [](const Json&) {});
  ~WindowlessDesktop() override;

  /// A path, true, false or null.
  void answer_next_dialog(Json answer);

  int run(App& app) override;
  void end(int exit_code) override;
  void request(WindowRequest request) override;
  WindowView window_view() override { return WindowView::Hidden; }
  void emit(const std::string& event, const Json& payload) override;
  void notify(Notification notification, std::function<void()> handed_over) override;
  void ask(Question question, std::function<void(bool)> answer) override;
  void pick_folder(const std::string& title,
                   std::function<void(std::optional<std::filesystem::path>)> chosen) override;
  Result<> open(const std::string& address) override;
  std::optional<double> scale_factor() override { return std::nullopt; }
  bool has_tray() override { return false; }
  Result<> set_tray_picture(Picture) override { return {}; }
  Result<> set_tray_menu(std::vector<MenuItem>) override { return {}; }

 private:
  using Dialog = std::function<void(const Json&)>;
  void open_dialog(Dialog dialog);
  void answer_dialogs();

  Show show_;
  std::mutex mutex_;
  std::condition_variable changed_;
  std::deque<Dialog> dialogs_;
  std::deque<Json> answers_;
  std::optional<int> exit_code_;
  bool leaving_ = false;
  std::thread answering_;
};

}  // namespace shell

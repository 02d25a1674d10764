#pragma once

#include <cstdint>
#include <filesystem>
#include <functional>
#include <optional>
#include <span>
#include <string>
#include <vector>

#include "base/json.h"
#include "base/result.h"

namespace shell {

class App;

/// What the program can ask of its window. They are carried out in the order in which they were asked.
enum class WindowRequest { Show, Unminimize, Focus, Hide, Minimize, ToggleMaximize, Close, StartDragging };

enum class WindowEvent { CloseRequested, Focused, Blurred };
/// How a person has the window: hidden or minimised, behind others, or in front.
enum class WindowView { Hidden, Behind, InFront };
enum class PageLoad { Started, Finished };
enum class MouseButton { Left, Middle, Right };

/// A native question with two answers.
struct Question {
  std::string title;
  std::string message;
  std::string confirm;
  std::string refuse;
  /// "dark" or "light", as the pages are; anything else leaves it to the system.
  std::string theme = {};
};

struct Notification {
  std::string title;
  std::string body;
  /// The path of the page that it is about, where a click leads; none when it is empty.
  std::string page = {};
};

struct MenuItem {
  std::string id;
  std::string label;
};

/// A square picture: 4 bytes a pixel, red, green, blue, alpha, rows from top to bottom. The pixels are part
/// of the program and never go away.
struct Picture {
  int side = 0;
  std::span<const uint8_t> pixels;
};

/// The side of the shell that people see and touch: a real window with its tray icon (shell/gtk), or none
/// (shell/windowless) for tests and tools. Every call but run() may come from any thread and returns without
/// waiting.
class Desktop {
 public:
  virtual ~Desktop() = default;

  /// The event loop: makes the window and the tray icon, calls app.started(), and returns the exit code after
  /// end(). Only on the main thread.
  virtual int run(App& app) = 0;
  virtual void end(int exit_code) = 0;

  /// A request that fails is dropped.
  virtual void request(WindowRequest request) = 0;
  /// As the system last reported it. Some systems never tell that a window is minimised; it then counts as
  /// behind others.
  virtual WindowView window_view() = 0;
  /// Sends an event to the pages.
  virtual void emit(const std::string& event, const Json& payload) = 0;

  /// Whether it is shown nobody learns. `handed_over` is called when the system has it, and dropped uncalled
  /// when the program ends first. A click on it reaches Handlers::notification_click.
  virtual void notify(
      Notification notification, std::function<void()> handed_over = [] {}) = 0;
  /// `answer` is called once, on a thread where it may wait: true for the confirming button. When the program
  /// ends first, it hears false.
  virtual void ask(Question question, std::function<void(bool)> answer) = 0;
  /// `chosen` is called like `answer`; nothing when the person closed the dialog.
  virtual void pick_folder(const std::string& title,
                           std::function<void(std::optional<std::filesystem::path>)> chosen) = 0;
  /// Opens a web address, a file or a folder with the system's default application. Fails when there is none.
  virtual Result<> open(const std::string& address) = 0;

  /// Physical pixels per logical pixel of the main screen, as run() found it; nothing without a screen.
  virtual std::optional<double> scale_factor() = 0;
  /// Whether the person has the tray icon on the screen now. It may come and go while the program runs, and
  /// is not there yet when the program starts; picture and menu are kept for it.
  virtual bool has_tray() = 0;
  virtual Result<> set_tray_picture(Picture picture) = 0;
  virtual Result<> set_tray_menu(std::vector<MenuItem> items) = 0;
};

}  // namespace shell

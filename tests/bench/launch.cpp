// Measures the time from launch to the drawn page, ours against the yardstick: launch OURS YARDSTICK
// A page counts as drawn as soon as the selected item of its menu shows, also through the fading splash.
#include <X11/Xlib.h>
#include <X11/Xutil.h>
#include <chrono>
#include <fmt/format.h>
#include <signal.h>
#include <spawn.h>
#include <sys/wait.h>
#include <thread>
#include <unistd.h>

#include "runs.h"

namespace {

using namespace std::chrono_literals;
using Clock = std::chrono::steady_clock;

constexpr int kRuns = 9;

/// Looks at one line through the menu's first item, whose ground is lighter than the window's.
bool is_drawn(Display* display) {
  constexpr int kWidth = 1200, kHeight = 800, kIntoMenu = 150, kIntoItem = 50, kLength = 40;
  constexpr unsigned long kBlue = 0xff, kGroundBlue = 0x1a;
  const int screen = DefaultScreen(display);
  const int left = (DisplayWidth(display, screen) - kWidth) / 2;
  const int top = (DisplayHeight(display, screen) - kHeight) / 2;
  XImage* line = XGetImage(display, DefaultRootWindow(display), left + kIntoMenu, top + kIntoItem, kLength, 1,
                           AllPlanes, ZPixmap);
  bool lighter = true;
  for (int x = 0; x < kLength; ++x) lighter = lighter && (XGetPixel(line, x, 0) & kBlue) > kGroundBlue + 4;
  XDestroyImage(line);
  return lighter;
}

double milliseconds_to_drawn(Display* display, char* program) {
  const auto start = Clock::now();
  char* arguments[] = {program, nullptr};
  pid_t child = 0;
  if (posix_spawn(&child, program, nullptr, nullptr, arguments, environ) != 0) {
    fmt::print(stderr, "{} can't be started\n", program);
    std::exit(1);
  }
  while (!is_drawn(display)) {
    if (Clock::now() - start > 30s) {
      fmt::print(stderr, "{} drew nothing in 30 s\n", program);
      kill(child, SIGKILL);
      std::exit(1);
    }
    std::this_thread::sleep_for(2ms);
  }
  const std::chrono::duration<double, std::milli> taken = Clock::now() - start;
  kill(child, SIGTERM);
  waitpid(child, nullptr, 0);
  while (is_drawn(display)) std::this_thread::sleep_for(2ms);
  return taken.count();
}

}  // namespace

int main(int, char** arguments) {
  Display* display = XOpenDisplay(nullptr);
  if (display == nullptr) return 1;
  std::vector<double> ours, yardstick;
  for (int run = 0; run <= kRuns; ++run) {
    const double our_time = milliseconds_to_drawn(display, arguments[1]);
    const double their_time = milliseconds_to_drawn(display, arguments[2]);
    if (run == 0) continue;  // the first run fills the system's caches
    ours.push_back(our_time);
    yardstick.push_back(their_time);
  }
  fmt::print("launch to drawn page: {:.2f} ({:.0f} ms, {:.0f} ms)\n", median(ours) / median(yardstick),
             median(ours), median(yardstick));
}

// The program as tests get it: main.cpp, and the way to the protection service's stand-in.
#include "app/run.h"
#include "packed_pages/packed_pages.h"
#include "shell/gtk/gtk_desktop.h"
#include "tools/service_stand_in.h"

int main() {
  return app::run({.pages = packed_pages(),
                   .make_desktop = shell::make_gtk_desktop,
                   .reach_service = tools::reach_stand_in});
}

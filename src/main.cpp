/*
 * Runs the application with its packed pages and the GTK desktop.
 */
#include "app/run.h"
#include "packed_pages/packed_pages.h"
#include "shell/gtk/gtk_desktop.h"

int main() { return app::run({.pages = packed_pages(), .make_desktop = shell::make_gtk_desktop}); }

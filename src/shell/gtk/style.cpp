/*
 * Installs one application-wide style sheet, made of fixed rules plus one computed rule for the
 * window's ground, and scales pixel sizes by the desktop's text settings. The rules pick widgets
 * by name, so a widget gets its look only by carrying a name from the sheet, as the row in
 * window_buttons.cpp does. Sizes that GTK wants in pixels from code go through grow_with_text(),
 * which builds on font_growth(). These functions read the default screen or its settings, so GTK
 * must have been initialised first.
 */
#include "shell/gtk/style.h"

#include <algorithm>
#include <cmath>
#include <fmt/format.h>
#include <gtk/gtk.h>

#include "shell/gtk/gobject.h"

namespace shell {

namespace {

/// The window buttons' colour can be told from the pages' dark ground and from their light one.
constexpr const char* kStyle = R"css(
/* Where the desktop draws no shadows, GTK gives the window a frame to resize it by. */
#main-window.solid-csd decoration {
  padding: 2.25pt;
  background: #1b2233;
  box-shadow: none;
  border: none;
}

#main-window-title {
  min-height: 0;
  padding: 0;
  border: none;
  background: none;
  box-shadow: none;
}

#window-buttons {
  margin-left: 0.3em;
}

#window-buttons button {
  min-width: 0.9em;
  min-height: 0.9em;
  padding: 0.6em 0.3em;
  border: none;
  background: none;
  box-shadow: none;
}

#window-buttons image {
  min-width: 0.9em;
  min-height: 0.9em;
  border-radius: 0.45em;
  color: rgb(117, 135, 172);
  -gtk-icon-shadow: none;
}

#window-buttons button:hover image {
  background: rgb(117, 135, 172);
  color: #0a0e1a;
}

/* A question looks as in the pages; where those follow the system, its ground and text are the system's. */
#question.dark {
  background: #141a29;
  color: #eef1f8;
}

#question.light {
  background: #ffffff;
  color: #0e1424;
}

/* Where the program draws its windows' title bars itself. */
#question headerbar {
  border: none;
  background: inherit;
  box-shadow: none;
  color: inherit;
}

#question .dialog-vbox {
  padding: 15pt 16.5pt 13.5pt;
}

#question .dialog-vbox image {
  color: #e5534b;
}

#question-title {
  font-size: 1.2em;
  font-weight: 600;
}

#question-message {
  margin: 4.5pt 0 13.5pt;
}

#question button {
  min-height: 15pt;
  margin-left: 3pt;
  padding: 3pt 10.5pt;
  border: 1px solid alpha(currentColor, 0.2);
  background: none;
  box-shadow: none;
  color: inherit;
  text-shadow: none;
}

#question headerbar button {
  border-color: transparent;
}

#question button:hover {
  background: alpha(currentColor, 0.08);
}

#question button.destructive-action {
  border-color: transparent;
  background: #cf3a33;
  color: #ffffff;
}

#question button.destructive-action:hover {
  background: #b72f29;
}

#question button:focus {
  box-shadow: 0 0 0 1.5pt #5b7fe8;
}
)css";

}  // namespace

void use_style(const WindowSettings& window) {
  const auto& [red, green, blue] = window.background;
  // Stands in the window until the page is drawn.
  const std::string ground = fmt::format("#main-window {{ background: rgb({}, {}, {}); }}", red, green, blue);
  // The screen takes a reference of its own, so the sheet stays in force after this one is dropped
  // at the end of the function.
  const Owned<GtkCssProvider> provider(gtk_css_provider_new());
  // The length -1 means that the text ends at its null byte.
  gtk_css_provider_load_from_data(provider.get(), (kStyle + ground).c_str(), -1, nullptr);
  // At this priority the rules win over the theme, while the person's own gtk.css still wins over
  // them.
  gtk_style_context_add_provider_for_screen(gdk_screen_get_default(), GTK_STYLE_PROVIDER(provider.get()),
                                            GTK_STYLE_PROVIDER_PRIORITY_APPLICATION);
}

// A desktop font of 16.5 points gives 16.5 / 11 = 1.5. One of 10 points would give 0.91 and is
// raised to 1, and so is a font name without a size, which Pango reads as 0.
double font_growth() {
  constexpr double kUsual = 11;  // points; some desktops have 10
  char* name = nullptr;
  // g_object_get() hands out a copy of the string, which `owned` frees.
  g_object_get(gtk_settings_get_default(), "gtk-font-name", &name, nullptr);
  const OwnedText owned(name);
  PangoFontDescription* font = pango_font_description_from_string(name);
  const double points = pango_units_to_double(pango_font_description_get_size(font));
  pango_font_description_free(font);
  return std::max(1.0, points / kUsual);
}

// With a 16.5 point font and 144 dots per inch, 12 becomes 12 * 1.5 * 1.5 = 27. GDK gives -1 where
// no resolution is set, and the size then follows the font alone. Unlike the font, a resolution
// below 96 does shrink the result.
int grow_with_text(int size) {
  constexpr double kUsual = 96;  // dots per inch
  const double resolution = gdk_screen_get_resolution(gdk_screen_get_default());
  return static_cast<int>(std::lround(size * font_growth() * (resolution > 0 ? resolution / kUsual : 1)));
}

}  // namespace shell

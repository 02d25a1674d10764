#include "shell/gtk/page_view.h"

#include "base/logging.h"
#include "shell/gtk/automation.h"
#include "shell/gtk/page_server.h"
#include "shell/gtk/style.h"

namespace shell {

namespace {

gboolean decide(WebKitWebView*, WebKitPolicyDecision* decision, WebKitPolicyDecisionType type, gpointer) {
  bool allowed = false;
  if (type == WEBKIT_POLICY_DECISION_TYPE_NAVIGATION_ACTION) {
    auto* navigation = WEBKIT_NAVIGATION_POLICY_DECISION(decision);
    WebKitURIRequest* request = webkit_navigation_action_get_request(
        webkit_navigation_policy_decision_get_navigation_action(navigation));
    allowed = page_server::is_own(webkit_uri_request_get_uri(request));
  } else if (type == WEBKIT_POLICY_DECISION_TYPE_RESPONSE) {
    // What the view can't show would become a download.
    allowed =
        webkit_response_policy_decision_is_mime_type_supported(WEBKIT_RESPONSE_POLICY_DECISION(decision));
  }
  if (allowed) webkit_policy_decision_use(decision);
  else webkit_policy_decision_ignore(decision);
  return TRUE;
}

gboolean refuse(WebKitWebView*, WebKitPermissionRequest* request, gpointer) {
  webkit_permission_request_deny(request);
  return TRUE;
}

/// Leaves what belongs to text, and no menu where nothing is left.
gboolean shorten_menu(WebKitWebView*, WebKitContextMenu* menu, GdkEvent*, WebKitHitTestResult*, gpointer) {
  const auto belongs_to_text = [](WebKitContextMenuItem* item) {
    switch (webkit_context_menu_item_get_stock_action(item)) {
      case WEBKIT_CONTEXT_MENU_ACTION_CUT:
      case WEBKIT_CONTEXT_MENU_ACTION_COPY:
      case WEBKIT_CONTEXT_MENU_ACTION_PASTE:
      case WEBKIT_CONTEXT_MENU_ACTION_DELETE:
      case WEBKIT_CONTEXT_MENU_ACTION_SELECT_ALL: return true;
      default: return false;
    }
  };
  GList* next = nullptr;
  for (GList* item = webkit_context_menu_get_items(menu); item != nullptr; item = next) {
    next = item->next;
    auto* entry = WEBKIT_CONTEXT_MENU_ITEM(item->data);
    if (!belongs_to_text(entry)) webkit_context_menu_remove(menu, entry);
  }
  return webkit_context_menu_get_n_items(menu) == 0;
}

/// A page that crashes at once each time is tried once a second.
void load_again(WebKitWebView* view, WebKitWebProcessTerminationReason reason, gpointer) {
  logging::warn("The page's process ended (reason {}); it is loaded again", static_cast<int>(reason));
  const auto load = [](gpointer view) -> gboolean {
    webkit_web_view_reload(WEBKIT_WEB_VIEW(view));
    return G_SOURCE_REMOVE;
  };
  g_timeout_add_seconds_full(G_PRIORITY_DEFAULT, 1, load, g_object_ref(view), g_object_unref);
}

/// A higher resolution of text the web view heeds by itself.
void grow_with_font(WebKitWebView* view) { webkit_web_view_set_zoom_level(view, font_growth()); }

/// The pages are lists and text: the processor draws them as well as a graphics card does. They show sooner,
/// need a third less memory, and no graphics driver can leave the window blank. Without media, nothing looks
/// for players.
Owned<WebKitSettings> settings() {
  return Owned<WebKitSettings>(webkit_settings_new_with_settings(
      "hardware-acceleration-policy", WEBKIT_HARDWARE_ACCELERATION_POLICY_NEVER, "enable-webgl", FALSE,
      "enable-media", FALSE, "enable-webaudio", FALSE, "enable-page-cache", FALSE, nullptr));
}

/// The pages keep everything in the program; the view writes nothing to the disk. While it is made, it would
/// load the graphics drivers that it never uses, which takes a fifth of the time until the window is there.
Owned<WebKitWebContext> make_web_context() {
  constexpr const char* kNoDrivers = "WEBKIT_DISABLE_DMABUF_RENDERER";
  const bool is_ours = g_getenv(kNoDrivers) == nullptr;
  if (is_ours) g_setenv(kNoDrivers, "1", TRUE);
  Owned<WebKitWebContext> web(webkit_web_context_new_ephemeral());
  if (is_ours) g_unsetenv(kNoDrivers);  // the programs that we open want theirs
  return web;
}

}  // namespace

Owned<WebKitWebView> make_page_view(const Context& program) {
  const Owned<WebKitWebContext> web = make_web_context();
  webkit_web_context_set_cache_model(web.get(), WEBKIT_CACHE_MODEL_DOCUMENT_BROWSER);
  page_server::start(web.get(), program);

  Owned<WebKitWebView> view(WEBKIT_WEB_VIEW(g_object_ref_sink(
      g_object_new(WEBKIT_TYPE_WEB_VIEW, "web-context", web.get(), "settings", settings().get(),
                   "is-controlled-by-automation", automation::is_allowed(), nullptr))));
  const auto& [red, green, blue] = program.window.background;
  const GdkRGBA background{red / 255.0, green / 255.0, blue / 255.0, 1};
  webkit_web_view_set_background_color(view.get(), &background);

  g_signal_connect(view.get(), "decide-policy", G_CALLBACK(decide), nullptr);
  g_signal_connect(view.get(), "permission-request", G_CALLBACK(refuse), nullptr);
  g_signal_connect(view.get(), "context-menu", G_CALLBACK(shorten_menu), nullptr);
  g_signal_connect(view.get(), "web-process-terminated", G_CALLBACK(load_again), nullptr);
  grow_with_font(view.get());
  g_signal_connect_object(gtk_settings_get_default(), "notify::gtk-font-name", G_CALLBACK(grow_with_font),
                          view.get(), G_CONNECT_SWAPPED);
  automation::offer(view.get(), program);
  return view;
}

}  // namespace shell

/*
 * Lets WebDriver sessions drive the one view that already exists. offer() leaves the program's
 * description on the view and allows automation; start_session() then introduces the program to
 * each new session, and give_view() answers its request for a window.
 */
#include "shell/gtk/automation.h"

namespace shell::automation {

namespace {

WebKitWebView* give_view(WebKitAutomationSession*, gpointer view) { return WEBKIT_WEB_VIEW(view); }

void start_session(WebKitWebContext*, WebKitAutomationSession* session, gpointer view) {
  const auto* program = static_cast<const Context*>(g_object_get_data(G_OBJECT(view), "program"));
  unsigned major = 0, minor = 0, patch = 0;
  // Parts that cannot be read stay 0, so "2.5" gives 2, 5 and 0.
  std::sscanf(program->version.c_str(), "%u.%u.%u", &major, &minor, &patch);
  WebKitApplicationInfo* info = webkit_application_info_new();
  webkit_application_info_set_name(info, program->product_name.c_str());
  webkit_application_info_set_version(info, major, minor, patch);
  webkit_automation_session_set_application_info(session, info);
  webkit_application_info_unref(info);
  g_signal_connect(session, "create-web-view", G_CALLBACK(give_view), view);
}

}  // namespace

bool is_allowed() { return true; }

void offer(WebKitWebView* view, const Context& program) {
  g_object_set_data(G_OBJECT(view), "program", const_cast<Context*>(&program));
  WebKitWebContext* web = webkit_web_view_get_context(view);
  // Connected before automation is allowed, so that no session starts unheard.
  g_signal_connect(web, "automation-started", G_CALLBACK(start_session), view);
  webkit_web_context_set_automation_allowed(web, TRUE);
}

}  // namespace shell::automation

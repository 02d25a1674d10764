/*
 * Requests show, unminimize and focus in this order, because a hidden or minimized window cannot
 * usefully take the focus.
 */
#include "app/page_visibility.h"

namespace page_visibility {

void show(shell::App& app) {
  app.desktop().request(shell::WindowRequest::Show);
  app.desktop().request(shell::WindowRequest::Unminimize);
  app.desktop().request(shell::WindowRequest::Focus);
}

}  // namespace page_visibility

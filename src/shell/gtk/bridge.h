#pragma once

#include <cstdint>
#include <string>
#include <unordered_map>
#include <webkit2/webkit2.h>

#include "shell/app.h"
#include "shell/gtk/gobject.h"
#include "shell/gtk/main_thread.h"

namespace shell {

/// Carries the calls of the pages to the program, and answers and events back. Pages see it as `window.core`:
///
///   core.invoke(command, arguments?)  promises the answer; fails with the error's text
///   core.listen(event, handler)       returns the function that ends it
///
/// Only on the main thread.
class Bridge {
 public:
  /// `view` must have loaded nothing yet.
  Bridge(App& app, MainThread& main_thread, WebKitWebView* view);
  ~Bridge();
  Bridge(const Bridge&) = delete;

  /// Hands the event to whoever listens in the page shown now. `payload` is JSON.
  void emit(const std::string& event, const std::string& payload);

 private:
  /// A call under way. The reply knows its page, so an answer that comes after a reload reaches nobody.
  struct Call {
    WebKitScriptMessageReply* reply;
    Owned<JSCContext> context;
  };

  gboolean on_message(JSCValue* message, WebKitScriptMessageReply* reply);
  void answer(uint64_t call, const Result<std::string>& answer);

  App& app_;
  MainThread& main_thread_;
  WebKitWebView* view_;
  std::unordered_map<uint64_t, Call> calls_;
  uint64_t last_call_ = 0;
};

}  // namespace shell

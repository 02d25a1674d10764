/*
 * Carries calls from the page's script to App::invoke() and brings the answers back. A message is
 * parsed into an Invocation, its reply is kept in calls_ under a fresh number, and the result is
 * written as JSON on whichever thread delivers it. Only that text and the number travel to the
 * main thread, where answer() finds the reply again and settles the page's promise. Events go the
 * other way, as a script run in the page. calls_ has no lock, because it is touched on the main
 * thread alone.
 */
#include "shell/gtk/bridge.h"

#include "base/text.h"
#include "shell/gtk/page_server.h"

namespace shell {

namespace {

/// Runs in every page before its own scripts.
constexpr const char* kPageScript = R"js(
Object.defineProperty(window, "core", {
  value: Object.freeze({
    invoke(command, args = {}) {
      return webkit.messageHandlers.core
        .postMessage(JSON.stringify([command, args]))
        .then(JSON.parse, (error) => { throw error.message; });
    },
    listen(event, handler) {
      const receive = ({ detail }) => handler(detail);
      addEventListener("core:" + event, receive);
      return () => removeEventListener("core:" + event, receive);
    },
  }),
});
)js";

/// Runs in the page for every event.
constexpr const char* kEmitScript =
    R"js(dispatchEvent(new CustomEvent("core:" + event, { detail: JSON.parse(payload) })))js";

// A message such as ["open", {"a": 1}] gives the command "open" and the object as its arguments.
// Anything but an array of exactly two parts is refused, and so is a first part that is not a
// text; the arguments are passed on unchecked.
Result<Invocation> read_call(const std::string& message) {
  Json call = TRY(json::parse(message));
  auto* parts = call.as<Json::Array>();
  if (parts == nullptr || parts->size() != 2) return error::config("a call is a command and its arguments");
  auto* command = (*parts)[0].as<std::string>();
  if (command == nullptr) return error::config("a command's name is a text, not " + (*parts)[0].describe());
  return Invocation{.command = std::move(*command), .arguments = std::move((*parts)[1])};
}

}  // namespace

Bridge::Bridge(App& app, MainThread& main_thread, WebKitWebView* view)
    : app_(app), main_thread_(main_thread), view_(view) {
  WebKitUserContentManager* content = webkit_web_view_get_user_content_manager(view);
  // Connected before the handler is registered, so that no message can arrive without a listener.
  connect<&Bridge::on_message>(content, "script-message-with-reply-received::core", this);
  webkit_user_content_manager_register_script_message_handler_with_reply(content, "core", nullptr);
  WebKitUserScript* script =
      webkit_user_script_new(kPageScript, WEBKIT_USER_CONTENT_INJECT_TOP_FRAME,
                             WEBKIT_USER_SCRIPT_INJECT_AT_DOCUMENT_START, nullptr, nullptr);
  webkit_user_content_manager_add_script(content, script);
  webkit_user_script_unref(script);
}

// The content manager can outlive the bridge, so the handler that points to it must go. Calls
// still waiting get no answer here; only their references are given back.
Bridge::~Bridge() {
  g_signal_handlers_disconnect_by_data(webkit_web_view_get_user_content_manager(view_), this);
  for (const auto& [id, call] : calls_) webkit_script_message_reply_unref(call.reply);
}

void Bridge::emit(const std::string& event, const std::string& payload) {
  GVariantDict arguments;
  g_variant_dict_init(&arguments, nullptr);
  g_variant_dict_insert(&arguments, "event", "s", event.c_str());
  g_variant_dict_insert(&arguments, "payload", "s", payload.c_str());
  // Event and payload reach the script as variables, not as part of its source, so quotes or line
  // breaks in them need no escaping.
  webkit_web_view_call_async_javascript_function(view_, kEmitScript, -1, g_variant_dict_end(&arguments),
                                                 nullptr, nullptr, nullptr, nullptr, nullptr);
}

gboolean Bridge::on_message(JSCValue* message, WebKitScriptMessageReply* reply) {
  const OwnedText text(jsc_value_to_string(message));
  Result<Invocation> invocation = read_call(text.get());
  if (!invocation.ok()) {
    webkit_script_message_reply_return_error_message(reply, invocation.error().for_person().c_str());
    // TRUE tells WebKit that the reply is taken care of, here at once and below when the answer
    // comes.
    return TRUE;
  }
  const char* address = webkit_web_view_get_uri(view_);
  invocation->own_page = address != nullptr && page_server::is_own(address);

  const uint64_t id = ++last_call_;
  JSCContext* context = jsc_value_get_context(message);
  // The entry is there before invoke() runs, so even an immediate answer finds it. Reply and
  // context get references of their own, as they are needed after this handler has returned.
  calls_.emplace(id, Call{webkit_script_message_reply_ref(reply),
                          Owned<JSCContext>(JSC_CONTEXT(g_object_ref(context)))});
  // The bridge may be gone when the answer comes; then its main thread takes no more work.
  app_.invoke(
      std::move(invocation).value(), [this, &main_thread = main_thread_, id](const Result<Json>& result) {
        // The answer is written on the thread that has it; long lists never hold up the window.
        Result<std::string> written =
            result.ok() ? Result<std::string>(json::write(*result)) : Result<std::string>(result.error());
        main_thread.post([this, id, written = std::move(written)] { answer(id, written); });
      });
  return TRUE;
}

void Bridge::answer(uint64_t id, const Result<std::string>& answer) {
  const auto call = calls_.find(id);
  // An answered call has left the map, so a second answer to the same number does nothing.
  if (call == calls_.end()) return;
  const auto& [reply, context] = call->second;
  if (answer.ok()) {
    const Owned<JSCValue> value(jsc_value_new_string(context.get(), answer->c_str()));
    webkit_script_message_reply_return_value(reply, value.get());
  } else {
    // It may name a file, and WebKit takes nothing but valid text.
    const std::string message = text::valid_utf8(answer.error().for_person());
    webkit_script_message_reply_return_error_message(reply, message.c_str());
  }
  // Gives back the reference taken in on_message(). The erase comes last because `reply` and
  // `context` refer into the entry.
  webkit_script_message_reply_unref(reply);
  calls_.erase(call);
}

}  // namespace shell

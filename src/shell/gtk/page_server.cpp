/*
 * Answers the web view's requests for the program's own scheme from the packed assets. start()
 * registers the scheme with a web context, and WebKit then calls answer() for each request, with
 * the program's context as its data. start_address() and is_own() share one origin, so the first
 * page counts as the program's own.
 */
#include "shell/gtk/page_server.h"

#include "base/logging.h"
#include "shell/assets.h"
#include "shell/gtk/gobject.h"

namespace shell::page_server {

namespace {

constexpr const char* kScheme = "quelvane";
// The closing slash matters to is_own(): without it, a host that merely begins with "localhost"
// would match too.
constexpr std::string_view kOrigin = "quelvane://localhost/";

Owned<GInputStream> stream_of(std::string content) {
  // Moved to the heap so that the bytes can wrap the text without copying it; the free function
  // deletes it with the last reference.
  auto* kept = new std::string(std::move(content));
  GBytes* bytes = g_bytes_new_with_free_func(
      kept->data(), kept->size(), [](gpointer text) { delete static_cast<std::string*>(text); }, kept);
  Owned<GInputStream> stream(g_memory_input_stream_new_from_bytes(bytes));
  // The stream holds its own reference, so the text lives as long as the stream needs it.
  g_bytes_unref(bytes);
  return stream;
}

void answer(WebKitURISchemeRequest* request, gpointer context) {
  const auto& program = *static_cast<const Context*>(context);
  Result<ServedFile> file = serve(program.assets, webkit_uri_scheme_request_get_path(request));
  if (!file.ok()) {
    logging::error("{} can't be shown: {}", webkit_uri_scheme_request_get_uri(request), file.error().message);
    const OwnedError error(g_error_new_literal(G_IO_ERROR, G_IO_ERROR_FAILED, file.error().message.c_str()));
    return webkit_uri_scheme_request_finish_error(request, error.get());
  }
  // Taken before the next line moves the content away.
  const auto size = static_cast<gint64>(file->content.size());
  const Owned<GInputStream> stream = stream_of(std::move(file->content));
  const Owned<WebKitURISchemeResponse> response(webkit_uri_scheme_response_new(stream.get(), size));
  const std::string type(file->type);
  webkit_uri_scheme_response_set_content_type(response.get(), type.c_str());
  SoupMessageHeaders* headers = soup_message_headers_new(SOUP_MESSAGE_HEADERS_RESPONSE);
  soup_message_headers_append(headers, "Content-Type", type.c_str());  // style sheets are judged by this one
  soup_message_headers_append(headers, "Content-Security-Policy", program.page_policy.c_str());
  soup_message_headers_append(headers, "X-Content-Type-Options", "nosniff");
  webkit_uri_scheme_response_set_http_headers(response.get(), headers);  // takes them
  webkit_uri_scheme_request_finish_with_response(request, response.get());
}

}  // namespace

std::string start_address(const Context& program) {
  // The pages' router knows the first page by its folder, as on any web server.
  std::string_view page = program.window.page;
  // "index.html" leaves the bare origin, while a name such as "other.html" is appended to it.
  if (page == "index.html") page = "";
  return std::string(kOrigin).append(page);
}

bool is_own(std::string_view address) { return address.starts_with(kOrigin); }

void start(WebKitWebContext* web, const Context& program) {
  WebKitSecurityManager* security = webkit_web_context_get_security_manager(web);
  webkit_security_manager_register_uri_scheme_as_secure(security, kScheme);
  webkit_security_manager_register_uri_scheme_as_cors_enabled(security, kScheme);
  // WebKit keeps this plain pointer and frees nothing; answer() makes it const again.
  webkit_web_context_register_uri_scheme(web, kScheme, answer, const_cast<Context*>(&program), nullptr);
}

}  // namespace shell::page_server

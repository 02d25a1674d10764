/*
 * Sends HTTP requests through libcurl and sorts how they end. Client::send() checks address and
 * headers, finds the proxy, then sets up a fresh easy handle and runs it on a borrowed multi
 * handle, called a line, while take_header() and take_body() fill an Arriving. The outcome is an
 * Answer once the server has answered, even if its body is then an error, and otherwise a Failure.
 * Lines are what requests share: they keep connections open from one request to the next, and each
 * serves one request at a time.
 */
#include "api/http.h"

#include <algorithm>
#include <cerrno>
#include <curl/curl.h>
#include <fmt/format.h>
#include <openssl/ssl.h>
#include <set>

#include "api/desktop_proxy.h"
#include "api/pins.h"
#include "base/logging.h"
#include "base/panic.h"
#include "base/text.h"

namespace api::http {

namespace {

constexpr std::size_t kMostIdleLines = 8;
constexpr std::size_t kLargestHeaders = 256 * 1024;
constexpr long kMostRedirects = 5;

struct FreeEasy {
  void operator()(CURL* easy) const { curl_easy_cleanup(easy); }
};
struct FreeList {
  void operator()(curl_slist* list) const { curl_slist_free_all(list); }
};
using List = std::unique_ptr<curl_slist, FreeList>;

/// For what fails only when memory is out.
template <class T>
T* require(T* made) {
  if (made == nullptr) panic("No HTTP request can be made on this computer");
  return made;
}

/// Whether the request may take this way. A secret in plain http would be everybody's.
bool is_allowed(const Request& request, Way way) {
  // Way::ThisComputer passes like https, so a token may travel in plain http there. The checks
  // below concern only http to other hosts.
  if (way != Way::Plain) return way != Way::Refused;
  return request.may_be_plain && request.method == "GET" && !request.body &&
         std::none_of(request.headers.begin(), request.headers.end(), [](const Header& header) {
           return text::same_ignoring_case(header.first, "Authorization");
         });
}

/// What has come so far.
struct Arriving {
  const Request& request;
  CURL* easy = nullptr;
  Answer answer;
  std::string body;
  std::size_t headers_size = 0;
  bool headers_complete = false;
  bool too_large = false;
};

std::size_t take_header(const char* data, std::size_t, std::size_t size, void* target) {
  Arriving& arriving = *static_cast<Arriving*>(target);
  // Never reset, so the limit covers the headers of all answers to one request together, redirects
  // included. Returning less than `size` makes the library break off.
  arriving.headers_size += size;
  if (arriving.headers_size > kLargestHeaders) return 0;
  const std::string_view line = text::trim({data, size});
  if (line.starts_with("HTTP/")) {
    // A further answer, after "100 Continue" or a redirect.
    arriving.answer.headers.clear();
    arriving.headers_complete = false;
  } else if (line.empty()) {
    arriving.headers_complete = true;
  } else if (const std::size_t colon = line.find(':'); colon != std::string_view::npos) {
    arriving.answer.headers.emplace_back(line.substr(0, colon), text::trim(line.substr(colon + 1)));
  }
  return size;
}

std::optional<uint64_t> announced_size(CURL* easy) {
  curl_off_t size = 0;
  curl_easy_getinfo(easy, CURLINFO_CONTENT_LENGTH_DOWNLOAD_T, &size);
  return size > 0 ? std::optional<uint64_t>(size) : std::nullopt;
}

std::size_t take_body(const char* data, std::size_t, std::size_t size, void* target) {
  Arriving& arriving = *static_cast<Arriving*>(target);
  // Checked before the piece is added, so the body can't outgrow the limit: with a largest_answer
  // of 1000 and 900 bytes here, a piece of 200 ends the transfer. This also catches answers that
  // announced no size.
  arriving.too_large = arriving.body.size() + size > arriving.request.largest_answer;
  if (arriving.too_large) return 0;
  // A program that waits in memory for days takes no more room than it needs.
  if (arriving.body.empty()) arriving.body.reserve(announced_size(arriving.easy).value_or(0));
  arriving.body.append(data, size);
  if (arriving.request.arrived) arriving.request.arrived(arriving.body.size(), announced_size(arriving.easy));
  return size;
}

/// The library's own list of authorities is left out, so that the system's settings hold alone.
CURLcode set_up_trust(CURL*, void* context, void* of) {
  const Request& request = *static_cast<const Request*>(of);
  // With a judge, the system's authorities are not loaded here; it has to set up the checking on
  // the context itself.
  if (request.judge_certificate) {
    request.judge_certificate(static_cast<SSL_CTX*>(context));
    return CURLE_OK;
  }
  return SSL_CTX_set_default_verify_paths(static_cast<SSL_CTX*>(context)) == 1 ? CURLE_OK
                                                                               : CURLE_SSL_CACERT_BADFILE;
}

bool holds_control_character(std::string_view text) {
  // Bytes above 127 pass, also where char is signed, so UTF-8 values are accepted.
  return std::any_of(text.begin(), text.end(),
                     [](char c) { return (c >= 0 && c < ' ' && c != '\t') || c == 127; });
}

void add(List& list, const std::string& line) {
  curl_slist* longer = require(curl_slist_append(list.get(), line.c_str()));
  // Appending to a list returns the same head, so reset() without release() would free the list
  // that it is about to hold.
  list.release();
  list.reset(longer);
}

List header_list(const Request& request) {
  List list;
  add(list, "Expect:");  // a large body goes out without asking first
  // Some servers and proxies refuse a POST that doesn't say so.
  if (request.method == "POST" && !request.body) add(list, "Content-Length: 0");
  for (const auto& [name, value] : request.headers) add(list, name + ": " + value);
  return list;
}

/// Where the pinned hosts are, for each port that a request may lead to.
List pinned_addresses(const std::string& url, const std::string& proxy) {
  // 443 is added because a redirect may lead to https there even when the address itself has
  // another port. The set keeps it once.
  std::set<std::string> ports = {port_of(url), "443"};
  if (!proxy.empty()) ports.insert(port_of(proxy));
  List list;
  for (const auto& [name, addresses] : current_pins()) {
    std::string known;
    for (const IpAddress& address : addresses) {
      // IPv6 addresses go into brackets, so an entry looks like "+host:443:v4,[v6]".
      known += (known.empty() ? "" : ",") + (address.is_v4() ? address.text() : "[" + address.text() + "]");
    }
    // With "+" it is forgotten after a minute, so no pin outlives the others for long.
    for (const std::string& port : ports) add(list, fmt::format("+{}:{}:{}", name, port, known));
  }
  return list;
}

void set_request(CURL* easy, const Request& request) {
  curl_easy_setopt(easy, CURLOPT_URL, request.url.c_str());
  if (request.body) {
    // The library doesn't copy the body, so the request must live until the transfer ends. The
    // size is given because the body may hold zero bytes, at which the library would stop
    // counting.
    curl_easy_setopt(easy, CURLOPT_POSTFIELDSIZE_LARGE, static_cast<curl_off_t>(request.body->size()));
    curl_easy_setopt(easy, CURLOPT_POSTFIELDS, request.body->data());
  }
  if (request.method != "GET") curl_easy_setopt(easy, CURLOPT_CUSTOMREQUEST, request.method.c_str());
  curl_easy_setopt(easy, CURLOPT_CONNECTTIMEOUT, static_cast<long>(request.longest_connecting.count()));
  // Less than one byte a second for this long ends the request, so a slow download goes on while a
  // silent one is dropped.
  curl_easy_setopt(easy, CURLOPT_LOW_SPEED_LIMIT, 1L);
  curl_easy_setopt(easy, CURLOPT_LOW_SPEED_TIME, static_cast<long>(request.longest_silence.count()));
  curl_easy_setopt(easy, CURLOPT_MAXFILESIZE_LARGE, static_cast<curl_off_t>(request.largest_answer));
  curl_easy_setopt(easy, CURLOPT_FOLLOWLOCATION, request.follow_redirects ? 1L : 0L);
  curl_easy_setopt(easy, CURLOPT_SSL_CTX_DATA, &request);
  if (request.judge_certificate) {
    // Only the connection is made, and no HTTP request is sent. The judge must see a full
    // handshake: a reused connection has none, and a resumed TLS session may leave out the
    // certificate.
    curl_easy_setopt(easy, CURLOPT_CONNECT_ONLY, 1L);
    curl_easy_setopt(easy, CURLOPT_FRESH_CONNECT, 1L);
    curl_easy_setopt(easy, CURLOPT_FORBID_REUSE, 1L);
    curl_easy_setopt(easy, CURLOPT_SSL_SESSIONID_CACHE, 0L);
  }
}

void set_what_always_holds(CURL* easy) {
  curl_easy_setopt(easy, CURLOPT_HTTP_VERSION, static_cast<long>(CURL_HTTP_VERSION_1_1));
  curl_easy_setopt(easy, CURLOPT_SSLVERSION, static_cast<long>(CURL_SSLVERSION_TLSv1_2));
  curl_easy_setopt(easy, CURLOPT_CAINFO, nullptr);
  curl_easy_setopt(easy, CURLOPT_CAPATH, nullptr);
  curl_easy_setopt(easy, CURLOPT_SSL_CTX_FUNCTION, set_up_trust);
  curl_easy_setopt(easy, CURLOPT_PROTOCOLS_STR, "http,https");
  curl_easy_setopt(easy, CURLOPT_REDIR_PROTOCOLS_STR, "https");
  curl_easy_setopt(easy, CURLOPT_MAXREDIRS, kMostRedirects);
  curl_easy_setopt(easy, CURLOPT_NOSIGNAL, 1L);
  // Otherwise a name server that is silent would hold up a request whose time is over.
  curl_easy_setopt(easy, CURLOPT_QUICK_EXIT, 1L);
}

/// Runs the one request of this line to its end; nothing when it was stopped before.
std::optional<CURLcode> carry_out(CURLM* line, const std::stop_token& stop) {
  // Without the wake-up, a stop could go unnoticed in curl_multi_poll() for up to a second. It may
  // come from another thread, and one that arrives just before the poll makes that return at once.
  const std::stop_callback wake(stop, [line] { curl_multi_wakeup(line); });
  constexpr int kLongestSleep = 1000;  // milliseconds
  for (int running = 1;;) {
    if (stop.stop_requested()) return std::nullopt;
    if (curl_multi_perform(line, &running) != CURLM_OK) return CURLE_FAILED_INIT;
    if (running == 0) break;
    curl_multi_poll(line, nullptr, 0, kLongestSleep, nullptr);
  }
  int left = 0;
  const CURLMsg* message = curl_multi_info_read(line, &left);
  return message != nullptr ? message->data.result : CURLE_FAILED_INIT;
}

Failure::Kind kind_of(CURLcode code) {
  if (code == CURLE_PEER_FAILED_VERIFICATION) return Failure::Kind::CertificateRefused;
  if (code == CURLE_OPERATION_TIMEDOUT) return Failure::Kind::TimedOut;
  const bool was_found = code != CURLE_COULDNT_CONNECT && code != CURLE_COULDNT_RESOLVE_HOST &&
                         code != CURLE_COULDNT_RESOLVE_PROXY;
  if (!was_found) return Failure::Kind::NoConnection;
  return Failure::Kind::Unreached;
}

/// Why there is no whole answer. The library repeats a proxy setting that it can't read, with its password.
std::string reason_of(CURLcode code, std::string_view told) {
  if (told.starts_with("Unsupported proxy")) return "the proxy that is set on this computer can't be used";
  return std::string(told.empty() ? curl_easy_strerror(code) : told);
}

}  // namespace

Request& Request::with_bearer(const std::optional<std::string>& token) {
  // While nobody is signed in there is no header at all, rather than an empty one. A second call
  // adds a second header and doesn't replace the first.
  if (token) headers.emplace_back("Authorization", "Bearer " + *token);
  return *this;
}

std::optional<std::string_view> Answer::header(std::string_view name) const {
  for (const auto& [known, value] : headers) {
    // The view points into this answer and is valid only as long as it. Of a repeated header the
    // first one counts.
    if (text::same_ignoring_case(known, name)) return value;
  }
  return std::nullopt;
}

std::string MachineProxy::no_proxy() const {
  std::string list;
  // Turns a list such as "*.corp.example; <local>" into ".corp.example": the library compares the
  // ends of names and takes commas between them.
  std::string_view rest = bypass ? *bypass : std::string_view();
  while (!rest.empty()) {
    const std::size_t end = std::min(rest.find_first_of("; \t\r\n"), rest.size());
    std::string_view place = rest.substr(0, end);
    rest.remove_prefix(std::min(end + 1, rest.size()));
    if (place.empty() || text::same_ignoring_case(place, "<local>")) continue;
    if (place.starts_with('*')) place.remove_prefix(1);
    list.append(list.empty() ? "" : ",").append(place);
  }
  return list;
}

Client::Client(std::string user_agent, std::stop_token stop, Route route)
    : user_agent_(std::move(user_agent)), stop_(std::move(stop)), route_(std::move(route)) {
  // port_of() fills in a default port, so it is empty only when the setting can't be parsed. The
  // proxy is dropped then, and requests ask for the desktop's proxy instead.
  if (route_.proxy && port_of(route_.proxy->server).empty()) {
    logging::warn("This computer's proxy setting could not be used: it is no address");
    route_.proxy.reset();
  } else if (route_.proxy) {
    logging::info("Going through the proxy set for this computer");
  }
  // Runs once for the whole program, however many clients there are; a second thread that comes
  // here meanwhile waits until it is done.
  static const CURLcode prepared = curl_global_init(CURL_GLOBAL_DEFAULT);
  if (prepared != CURLE_OK) panic("HTTP does not work on this computer: {}", curl_easy_strerror(prepared));
}

Client::~Client() = default;

void Client::CloseLine::operator()(void* line) const { curl_multi_cleanup(line); }

Client::Line Client::take_line() const {
  // Taken out under the lock, so no two requests hold the same line; the library doesn't allow one
  // to be used from several threads at once.
  const auto idle = idle_.lock_anyway();
  if (idle->empty()) return Line(require(curl_multi_init()));
  // The one used last: its connections are the likeliest to be open still.
  Line line = std::move(idle->back());
  idle->pop_back();
  return line;
}

void Client::give_back(Line line) const {
  const auto idle = idle_.lock_anyway();
  if (idle->size() < kMostIdleLines) idle->push_back(std::move(line));
}

Outcome Client::send(const Request& request) const {
  const Way way = way_to(request.url);
  if (!is_allowed(request, way)) return Failure{.reason = "the address is not https"};
  if (is_made_up(request.url)) return Failure{Failure::Kind::NoService, "this build has no such service"};
  for (const auto& [name, value] : request.headers) {
    // It would end the header, and what follows would count as one of its own.
    if (holds_control_character(name) || holds_control_character(value)) {
      return Failure{.reason = "the header " + name + " holds a control character"};
    }
  }

  std::stop_source either;  // the client's requests end, or this one
  const auto end = [&either] { either.request_stop(); };
  const std::stop_callback end_with_client(stop_, end), end_alone(request.stop, end);
  // Set before the proxy is looked up, which uses up part of the time: 2 seconds spent there leave
  // 28 of 30 for the transfer.
  const auto deadline = std::chrono::steady_clock::now() + request.longest;
  // The machine's own proxy serves only https to other hosts. Otherwise the desktop is asked, and
  // when it gives no result in time, the request goes out directly.
  const MachineProxy* given = route_.proxy && way == Way::Secure ? &*route_.proxy : nullptr;
  const std::string proxy = given != nullptr
                                ? given->server
                                : desktop_proxy(request.url, deadline, either.get_token()).value_or("");

  // Declared before the handle, as are the two lists: the library keeps pointers to them, not
  // copies, so they must be destroyed after it.
  char reason[CURL_ERROR_SIZE] = "";
  const List headers = header_list(request);
  const List pinned = route_.pinned ? pinned_addresses(request.url, proxy) : List();
  Line line = take_line();
  const std::unique_ptr<CURL, FreeEasy> easy(require(curl_easy_init()));
  Arriving arriving{.request = request, .easy = easy.get()};
  set_what_always_holds(easy.get());
  set_request(easy.get(), request);
  // Both are always set: the library would read the environment otherwise.
  curl_easy_setopt(easy.get(), CURLOPT_PROXY, proxy.c_str());
  curl_easy_setopt(easy.get(), CURLOPT_NOPROXY, given != nullptr ? given->no_proxy().c_str() : "");
  const auto left = std::chrono::ceil<std::chrono::milliseconds>(deadline - std::chrono::steady_clock::now());
  curl_easy_setopt(easy.get(), CURLOPT_TIMEOUT_MS,
                   std::max(1L, static_cast<long>(left.count())));  // 0: forever
  curl_easy_setopt(easy.get(), CURLOPT_RESOLVE, pinned.get());
  curl_easy_setopt(easy.get(), CURLOPT_USERAGENT, user_agent_.c_str());
  curl_easy_setopt(easy.get(), CURLOPT_HTTPHEADER, headers.get());
  curl_easy_setopt(easy.get(), CURLOPT_ERRORBUFFER, reason);
  curl_easy_setopt(easy.get(), CURLOPT_HEADERFUNCTION, take_header);
  curl_easy_setopt(easy.get(), CURLOPT_HEADERDATA, &arriving);
  curl_easy_setopt(easy.get(), CURLOPT_WRITEFUNCTION, take_body);
  curl_easy_setopt(easy.get(), CURLOPT_WRITEDATA, &arriving);

  curl_multi_add_handle(line.get(), easy.get());
  const std::optional<CURLcode> code = carry_out(line.get(), either.get_token());
  curl_multi_remove_handle(line.get(), easy.get());
  // The handle has left the line, so another request may take the line now, while this one still
  // reads its results from the handle.
  give_back(std::move(line));
  if (!code) return Failure{Failure::Kind::Stopped, "the request was stopped"};

  long status = 0;
  curl_easy_getinfo(easy.get(), CURLINFO_RESPONSE_CODE, &status);
  arriving.answer.status = static_cast<int>(status);
  if (*code == CURLE_OK) {
    arriving.answer.body = std::move(arriving.body);
    return std::move(arriving.answer);
  }
  const std::string why = reason_of(*code, reason);
  // Either take_body() stopped at the limit, or the library did because of the announced size,
  // perhaps before take_header() saw the end of the headers. So has_answered accepts this case
  // without complete headers.
  const bool is_too_large = arriving.too_large || *code == CURLE_FILESIZE_EXCEEDED;
  // A redirect that leads nowhere is no answer.
  const bool has_answered = (arriving.headers_complete || is_too_large) && status >= 200 &&
                            !(request.follow_redirects && status / 100 == 3);
  if (!has_answered) {
    long proxy_said = 0;
    curl_easy_getinfo(easy.get(), CURLINFO_HTTP_CONNECTCODE, &proxy_said);
    return Failure{kind_of(*code), why, static_cast<int>(proxy_said)};
  }
  // Status and headers stay usable, but the body holds an error, which callers must check for
  // before they read it.
  arriving.answer.body = is_too_large
                             ? AppError{error::Kind::Io, "the answer is too large", EFBIG}
                             : AppError{error::Kind::Io, "the answer did not come whole: " + why, EIO};
  return std::move(arriving.answer);
}

}  // namespace api::http

#include "website_check/handshake.h"

#include <openssl/err.h>
#include <openssl/ssl.h>

namespace website_check {

namespace {

constexpr std::chrono::seconds kLongest{10};

/// What happens in one handshake.
struct Recorder {
  const Site& site;
  std::optional<Chain> chain;
  /// The connection was made, and its other end was greeted.
  bool has_begun = false;
  /// The other end answered with something that makes no secure connection.
  bool has_misspoken = false;
};

/// A secure proxy is connected to first, and greeted by its own name.
bool is_to_website(const SSL* connection, const Site& site) {
  const char* greeted = SSL_get_servername(connection, TLSEXT_NAMETYPE_host_name);
  const bool has_name = !IpAddress::parse(site.host_without_brackets());
  return std::string_view(greeted == nullptr ? "" : greeted) == (has_name ? site.host : "");
}

std::string to_der(X509* certificate) {
  unsigned char* bytes = nullptr;
  const int size = i2d_X509(certificate, &bytes);
  if (size < 0) return "";
  std::string der(reinterpret_cast<const char*>(bytes), static_cast<std::size_t>(size));
  OPENSSL_free(bytes);
  return der;
}

/// In place of judging the website's certificates: keeps them, and always refuses.
int keep_and_refuse(X509_STORE_CTX* context, void* of) {
  Recorder& recorder = *static_cast<Recorder*>(of);
  auto* connection =
      static_cast<SSL*>(X509_STORE_CTX_get_ex_data(context, SSL_get_ex_data_X509_STORE_CTX_idx()));
  if (!is_to_website(connection, recorder.site)) {
    X509_STORE_set_default_paths(X509_STORE_CTX_get0_store(context));
    return X509_verify_cert(context);
  }
  Chain chain{.own = to_der(X509_STORE_CTX_get0_cert(context))};
  STACK_OF(X509)* sent = X509_STORE_CTX_get0_untrusted(context);
  for (int i = 1; i < sk_X509_num(sent); ++i) chain.others.push_back(to_der(sk_X509_value(sent, i)));
  const unsigned char* said = nullptr;
  const long size = SSL_get_tlsext_status_ocsp_resp(connection, &said);
  if (said != nullptr && size > 0)
    chain.maker_says.assign(reinterpret_cast<const char*>(said), static_cast<std::size_t>(size));
  recorder.chain = std::move(chain);
  X509_STORE_CTX_set_error(context, X509_V_ERR_APPLICATION_VERIFICATION);
  return 0;
}

/// Where the settings of a connection lead to its recorder.
int recorder_index() {
  static const int index = SSL_CTX_get_ex_new_index(0, nullptr, nullptr, nullptr, nullptr);
  return index;
}

/// After a fault in what the other end says, the reason waits in the library's queue. A connection that was
/// broken off leaves nothing there, or that the end came too soon.
void watch(const SSL* connection, int where, int result) {
  Recorder& recorder =
      *static_cast<Recorder*>(SSL_CTX_get_ex_data(SSL_get_SSL_CTX(connection), recorder_index()));
  if (!is_to_website(connection, recorder.site)) return;
  if ((where & SSL_CB_HANDSHAKE_START) != 0) recorder.has_begun = true;
  if (where != SSL_CB_CONNECT_EXIT || result > 0) return;
  const unsigned long fault = ERR_peek_error();
  if (fault != 0 && ERR_GET_REASON(fault) != SSL_R_UNEXPECTED_EOF_WHILE_READING)
    recorder.has_misspoken = true;
}

}  // namespace

std::variant<NotGiven, Chain> shake_hands(const api::http::Client& http, const Site& site) {
  Recorder recorder{.site = site};
  const api::http::Outcome outcome =
      http.send({.url = site.url(), .longest = kLongest, .judge_certificate = [&](SSL_CTX* settings) {
                   SSL_CTX_set_ex_data(settings, recorder_index(), &recorder);
                   SSL_CTX_set_info_callback(settings, watch);
                   SSL_CTX_set_cert_verify_callback(settings, keep_and_refuse, &recorder);
                   SSL_CTX_set_tlsext_status_type(settings, TLSEXT_STATUSTYPE_ocsp);
                   // Browsers open websites that know no secure renegotiation.
                   SSL_CTX_set_options(settings, SSL_OP_LEGACY_SERVER_CONNECT);
                 }});
  if (recorder.chain) return *std::move(recorder.chain);
  if (recorder.has_misspoken) return NotGiven::NotSecure;
  const auto* failure = std::get_if<api::http::Failure>(&outcome);
  const int proxy_said = failure != nullptr ? failure->proxy_said : 0;
  if (proxy_said == 407) return NotGiven::NoLogin;
  // With 5xx it says that it got no answer itself.
  if (proxy_said / 100 == 4) return NotGiven::RefusedByProxy;
  const bool was_ended = failure != nullptr && failure->kind == api::http::Failure::Kind::Unreached;
  return recorder.has_begun && was_ended ? NotGiven::BrokenOff : NotGiven::NoAnswer;
}

}  // namespace website_check

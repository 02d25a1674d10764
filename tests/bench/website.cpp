// How long a website's check takes, against its parts made side by side with the same libraries and nothing
// else: website SITE SERVICE TEST_PAGE, with the servers of website.mjs
#include <curl/curl.h>
#include <netdb.h>
#include <thread>

#include "runs.h"
#include "website_check/check.h"

namespace {

// libcurl takes any number other than that of the bytes it offered as a failed write. Its second
// argument is 1, so the third is that number.
std::size_t forget(char*, std::size_t, std::size_t size, void*) { return size; }

bool get(const std::string& url, bool only_connect) {
  CURL* easy = curl_easy_init();
  curl_easy_setopt(easy, CURLOPT_URL, url.c_str());
  curl_easy_setopt(easy, CURLOPT_CAINFO, std::getenv("SSL_CERT_FILE"));
  // Several of these run at once on threads, where libcurl may not use signals for its timeouts.
  curl_easy_setopt(easy, CURLOPT_NOSIGNAL, 1L);
  curl_easy_setopt(easy, CURLOPT_WRITEFUNCTION, forget);
  // With 1 the work ends after the connection and its TLS handshake, before any request is sent.
  curl_easy_setopt(easy, CURLOPT_CONNECT_ONLY, only_connect ? 1L : 0L);
  // An answer such as 404 counts as CURLE_OK too, since nothing here asks libcurl to fail on it.
  const CURLcode code = curl_easy_perform(easy);
  curl_easy_cleanup(easy);
  return code == CURLE_OK;
}

bool look_up(const std::string& name) {
  addrinfo* found = nullptr;
  if (::getaddrinfo(name.c_str(), "443", nullptr, &found) != 0) return false;
  ::freeaddrinfo(found);
  return true;
}

}  // namespace

int main(int, char** arguments) {
  const std::string name = arguments[1], service_url = arguments[2], test_page = arguments[3];
  const auto service = api::ApiClient::make(service_url, {}).value();
  bool all_well = true;
  const auto ours = [&] {
    const website_check::Verdict verdict = website_check::check({.host = name}, *service, {});
    // One verdict other than Fine spoils the whole run, and later good ones don't mend it.
    all_well = all_well && verdict.cause == website_check::Cause::Fine;
  };
  const auto yardstick = [&] {
    std::array<bool, 4> well{};
    {
      // Each thread writes an element of its own, and the end of the block joins all four before
      // the elements are read.
      const std::jthread handshake([&] { well[0] = get("https://" + name, true); });
      const std::jthread looking_up([&] { well[1] = look_up(name); });
      const std::jthread asking([&] { well[2] = get(service_url, false); });
      const std::jthread testing([&] { well[3] = get(test_page, false); });
    }
    all_well = all_well && std::ranges::all_of(well, std::identity());
  };
  std::vector<double> our_times, yardstick_times;
  for (int i = 0; i < 15; ++i) {
    our_times.push_back(milliseconds(ours));
    yardstick_times.push_back(milliseconds(yardstick));
  }
  // A check that fails may end early, so its times would say nothing about a good one.
  if (!all_well) {
    fmt::print(stderr, "the website was not found to be fine\n");
    return 1;
  }
  const double our_time = median(our_times), yardstick_time = median(yardstick_times);
  fmt::print("checking a website: {:.2f} ({:.0f} ms, {:.0f} ms for its parts alone)\n",
             our_time / yardstick_time, our_time, yardstick_time);
}

/*
 * Builds the two closing pages of a browser sign-in from one HTML template linked into the
 * program. Each public function supplies a title and a main part; sign_in_page() copies the
 * template and replaces its placeholders one after another. Images go in as base64 and icons as
 * inline SVG, so the finished string is the whole page.
 */
#include "sign_in/result_pages.h"

#include <ctime>
#include <string_view>

#include "base/base64.h"
#include "build_settings.h"

/// The files of assets/sign_in; see resources.S.
extern "C" {
// The arrays have no known size here: the length of each is the distance from its start to its
// _end symbol.
extern const char quelvane_sign_in_page[], quelvane_sign_in_page_end[];
extern const char quelvane_sign_in_icon[], quelvane_sign_in_icon_end[];
extern const char quelvane_sign_in_logo[], quelvane_sign_in_logo_end[];
}

namespace sign_in {

namespace {

// The shapes are drawn for the 20 by 20 viewBox that icon() sets. Its evenodd rule turns an
// outline inside another into a hole, which is how the tick and the cross show.
constexpr std::string_view kShield =
    "M10 1l7 2.5v5.3c0 4.5-2.8 8-7 10.2-4.2-2.2-7-5.7-7-10.2V3.5zM9 13.6l5-5L12.6 7.2 9 10.8 7.4 "
    "9.2 6 10.6z";
constexpr std::string_view kLock =
    "M10 1.5a4 4 0 0 0-4 4V8H5a1.5 1.5 0 0 0-1.5 1.5v7A1.5 1.5 0 0 0 5 18h10a1.5 1.5 0 0 0 "
    "1.5-1.5v-7A1.5 1.5 0 0 0 15 8h-1V5.5a4 4 0 0 0-4-4zM8 5.5a2 2 0 0 1 4 0V8H8z";
constexpr std::string_view kDone =
    "M10 1.5a8.5 8.5 0 1 0 0 17 8.5 8.5 0 0 0 0-17zM9 13.9l5.9-5.9-1.5-1.5L9 10.9 6.9 "
    "8.8 5.4 10.3z";
constexpr std::string_view kFailed =
    "M10 1.5a8.5 8.5 0 1 0 0 17 8.5 8.5 0 0 0 0-17zM7.2 5.8L10 8.6l2.8-2.8 1.4 1.4L11.4 "
    "10l2.8 2.8-1.4 1.4L10 11.4l-2.8 2.8-1.4-1.4L8.6 10 5.8 7.2z";

std::string icon(std::string_view shape, std::string_view kind = "") {
  // Without a kind the class attribute is left out altogether.
  const std::string marked = kind.empty() ? "" : " class=\"" + std::string(kind) + "\"";
  return "<svg" + marked + " viewBox=\"0 0 20 20\" fill=\"currentColor\" aria-hidden=\"true\"><path d=\"" +
         std::string(shape) + "\" fill-rule=\"evenodd\"/></svg>";
}

std::string current_year() {
  const std::time_t now = std::time(nullptr);
  std::tm local{};
  ::localtime_r(&now, &local);
  // tm_year counts from 1900, so 125 gives "2025".
  return std::to_string(1900 + local.tm_year);
}

void fill(std::string& page, std::string_view placeholder, std::string_view text) {
  // The search goes on behind the inserted text. Were it to start at the same place, a text that
  // contains its own placeholder would be replaced forever.
  for (std::size_t at = 0; (at = page.find(placeholder, at)) != std::string::npos; at += text.size()) {
    page.replace(at, placeholder.size(), text);
  }
}

/// `main` is HTML.
std::string sign_in_page(std::string_view title, std::string_view main) {
  std::string page(quelvane_sign_in_page, quelvane_sign_in_page_end);
  // The title goes in unescaped, like main, so it must be fit for HTML as well.
  fill(page, "{title}", title);
  fill(page, "{icon}", base64::encode({quelvane_sign_in_icon, quelvane_sign_in_icon_end}));
  fill(page, "{logo}", base64::encode({quelvane_sign_in_logo, quelvane_sign_in_logo_end}));
  fill(page, "{shield}", icon(kShield));
  fill(page, "{lock}", icon(kLock));
  fill(page, "{year}", current_year());
  fill(page, "{site}", kSiteUrl);
  // Comes last, so that the earlier steps don't search main: a "{year}" in it would stay as
  // written.
  fill(page, "{main}", main);
  return page;
}

}  // namespace

std::string signed_in_page() {
  return sign_in_page("Signed in", "<h1>" + icon(kDone, "done") +
                                       " Signed in</h1>\n"
                                       "<p>You can close this tab and go back to Quelvane.</p>");
}

std::string not_signed_in_page() {
  return sign_in_page("Not signed in",
                      "<h1>" + icon(kFailed, "failed") +
                          " Not signed in</h1>\n"
                          "<p>Quelvane is not signed in: this page is from a sign-in that did not finish, or "
                          "that was started again since. Close this tab and sign in again from the app.</p>");
}

}  // namespace sign_in

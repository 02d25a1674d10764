/*
 * Recognises, from the maker's name in a certificate, known programs and devices that open secure
 * connections. The name is first brought into a plain form of small words between single blanks,
 * and the table's beginnings are then searched in it. The first entry that fits decides, so the
 * table's order counts when a name fits several.
 */
#include "website_check/openers.h"

#include <array>
#include <unicode/uchar.h>

#include "base/text.h"

namespace website_check {

namespace {

struct Known {
  /// The beginning of a word in the maker's name; with a blank at its end, the whole word.
  std::string_view words;
  // Several beginnings may lead to the same shown name: both “fortinet” and “fortigate” give
  // Fortinet.
  Opener opener;
};

using enum Opener::Kind;

// Entries must be written as the search sees names: small letters, single blanks, and no signs but
// the dot. “Gateway CA - Cloudflare”, for example, becomes “ gateway ca cloudflare ”, so an entry
// with the hyphen would never fit.
constexpr std::array<Known, 43> kKnown = {{
    {"avast", {"Avast", Antivirus}},
    {"avg ", {"AVG", Antivirus}},
    {"kaspersky", {"Kaspersky", Antivirus}},
    {"eset ", {"ESET", Antivirus}},
    {"bitdefender", {"Bitdefender", Antivirus}},
    {"norton", {"Norton", Antivirus}},
    {"avira", {"Avira", Antivirus}},
    {"bullguard", {"BullGuard", Antivirus}},
    {"dr.web", {"Dr.Web", Antivirus}},
    {"quick heal", {"Quick Heal", Antivirus}},
    {"seqrite", {"Seqrite", Antivirus}},
    {"adguard", {"AdGuard", Antivirus}},
    {"fortinet", {"Fortinet", NetworkFilter}},
    {"fortigate", {"Fortinet", NetworkFilter}},
    {"zscaler", {"Zscaler", NetworkFilter}},
    {"palo alto", {"Palo Alto Networks", NetworkFilter}},
    {"netskope", {"Netskope", NetworkFilter}},
    {"umbrella", {"Cisco Umbrella", NetworkFilter}},
    {"sophos", {"Sophos", NetworkFilter}},
    {"cyberoam", {"Cyberoam", NetworkFilter}},
    {"sonicwall", {"SonicWall", NetworkFilter}},
    {"watchguard", {"WatchGuard", NetworkFilter}},
    {"fireware", {"WatchGuard", NetworkFilter}},
    {"barracuda", {"Barracuda", NetworkFilter}},
    {"check point", {"Check Point", NetworkFilter}},
    {"forcepoint", {"Forcepoint", NetworkFilter}},
    {"websense", {"Forcepoint", NetworkFilter}},
    {"blue coat", {"Blue Coat", NetworkFilter}},
    {"pfsense", {"pfSense", NetworkFilter}},
    {"untangle", {"Untangle", NetworkFilter}},
    {"securly", {"Securly", NetworkFilter}},
    {"lightspeed", {"Lightspeed", NetworkFilter}},
    {"gateway ca cloudflare", {"Cloudflare Gateway", NetworkFilter}},
    {"mitmproxy", {"mitmproxy", DeveloperTool}},
    {"fiddler", {"Fiddler", DeveloperTool}},
    {"charles proxy", {"Charles Proxy", DeveloperTool}},
    {"portswigger", {"Burp Suite", DeveloperTool}},
    {"proxyman", {"Proxyman", DeveloperTool}},
    {"http toolkit", {"HTTP Toolkit", DeveloperTool}},
    {"zed attack proxy", {"ZAP", DeveloperTool}},
    {"superfish", {"Superfish", KnownBad}},
    {"edellroot", {"eDellRoot", KnownBad}},
    {"privdog", {"PrivDog", KnownBad}},
}};

/// In small letters, with one blank before each word and one at the end.
std::string words_of(std::string_view name) {
  const std::string lowered = text::lower(name);
  std::string words = " ";
  for (std::size_t at = 0; at < lowered.size();) {
    const std::size_t start = at;
    // Moves the position past one whole character, so the bytes from start up to it can be copied
    // without splitting a character.
    const auto character = static_cast<UChar32>(text::next_character(lowered, at));
    // The dot counts as part of a word, or “dr.web” would fall apart into two words and not be
    // found.
    if (character == '.' || u_isUAlphabetic(character) || u_charType(character) == U_DECIMAL_DIGIT_NUMBER ||
        u_charType(character) == U_OTHER_NUMBER || u_charType(character) == U_LETTER_NUMBER) {
      words.append(lowered, start, at - start);
    } else if (!words.ends_with(' ')) {
      words += ' ';
    }
  }
  if (!words.ends_with(' ')) words += ' ';
  return words;
}

}  // namespace

std::optional<Opener> find_opener(std::string_view maker) {
  const std::string words = words_of(maker);
  for (const Known& known : kKnown) {
    // The blank in front ties the match to the beginning of a word: “eset ” is found in “ eset ssl
    // filter ca ” but not in “ preset ”. Its own blank at the end keeps it from fitting a longer
    // word.
    if (words.find(" " + std::string(known.words)) != std::string::npos) return known.opener;
  }
  return std::nullopt;
}

}  // namespace website_check

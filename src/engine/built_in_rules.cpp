/*
 * Builds the text of a rule file in memory: a JSON array of five rules, each with strings to look
 * for, a condition, a size limit and file extensions. Four rules take their strings from
 * pattern(); the ransom note rule gets its strings from phrase lists that are turned into grouped
 * and flagged objects. The lists are initialized when the program starts, so built_in_rules() must
 * not be called from the initializer of a global elsewhere, where they could still be empty.
 */
#include "engine/built_in_rules.h"

#include <algorithm>
#include <string_view>
#include <vector>

#include "base/json.h"

namespace engine {

namespace {

using Texts = std::vector<std::string_view>;

// The first of three groups of the ransom note rule: claims that files were encrypted. A phrase's
// place becomes part of its id, so "been encrypted" is `encrypted_0`, and a phrase put in the
// middle renumbers those behind it.
const Texts kEncrypted = {"been encrypted",       "were encrypted",      "files are encrypted",
                          "files is encrypted",   "data is encrypted",   "data are encrypted",
                          "are encrypted with",   "currently encrypted", "stolen and encrypted",
                          "encrypted and stolen", "encrypted your",      "encrypted all",
                          "been locked",          "files are locked"};
// The demand group. Many of these are ordinary words of trade, such as "price" or "purchase"; they
// count as a demand, but only those repeated in kTelltales are flagged as telling.
const Texts kDemand = {"bitcoin",        "btc",
                       "monero",         "xmr",
                       "ransom",         "cryptocurrency",
                       "payment",        "pay us",
                       "pay for",        "to pay",
                       "must pay",       "purchase",
                       "price",          "free of charge",
                       "for free",       "decrypt one file",
                       "test decryption"};
// The group for the way to get files back: tools, keys, ids and means of contact. General ones
// such as "unique id" or "email us" are left out of kTelltales.
const Texts kWayBack = {"decryptor",
                        "decrypter",
                        "decryption key",
                        "decryption tool",
                        "decryption software",
                        "decryption program",
                        "decrypt tool",
                        "decrypt software",
                        "decrypting tool",
                        "decryption id",
                        "personal id",
                        "unique id",
                        "unique key",
                        "personal key",
                        ".onion",
                        "tor browser",
                        "torproject",
                        "qtox",
                        "tox id",
                        "write us",
                        "write to us",
                        "email us",
                        "e-mail us"};

// Flags for phrases of the groups above, not a group of their own. An entry works only when it is
// spelled exactly like a phrase there; one that differs in a single character is ignored without
// any error.
const Texts kWholeWords = {"btc", "xmr", "monero", "qtox", "tox id"};
/// What ordinary texts about encryption and payment don't say.
const Texts kTelltales = {"bitcoin",
                          "btc",
                          "monero",
                          "xmr",
                          "cryptocurrency",
                          "decrypt one file",
                          "test decryption",
                          "decryptor",
                          "decrypter",
                          "decryption tool",
                          "decryption software",
                          "decryption program",
                          "decrypt tool",
                          "decrypt software",
                          "decrypting tool",
                          "decryption id",
                          ".onion",
                          "tor browser",
                          "torproject",
                          "qtox",
                          "tox id"};

// Compares whole entries, not parts of them: "ransom" isn't found in a list that has only
// "ransomware". It searches from the front, which is enough for lists this short.
bool holds(const Texts& texts, std::string_view text) {
  return std::find(texts.begin(), texts.end(), text) != texts.end();
}

Json list(const Texts& texts) { return Json(Json::Array(texts.begin(), texts.end())); }

// For rules without groups. `ascii` is set for each string, while `wide` is the caller's choice:
// the PowerShell strings have it, those of the test file, the script rule and the batch rule
// don't.
Json pattern(std::string_view id, std::string_view value, bool wide) {
  return Json(Json::Object{{"ascii", true}, {"id", id}, {"value", value}, {"wide", wide}});
}

/// Whoever scans this program's files must not find the test file in them: it is put together only here.
std::string eicar_text() {
  // The three pieces give 28 + 34 + 6 = 68 characters; the doubled backslash is one of them.
  // Joining them into one literal would put the complete test text into the program's own file.
  std::string text = "X5O!P%@AP[4\\PZX54(P^)7CC)7}$";
  text += "EICAR-STANDARD-ANTIVIRUS-TEST-FILE";
  return text + "!$H+H*";
}

// Makes one object for each phrase, group after group, and then one more without a group. Both
// flags are left out when they don't apply, rather than written as false.
Json::Array ransom_note_phrases() {
  Json::Array patterns;
  const auto add_group = [&](const std::string& group, const Texts& phrases) {
    for (std::size_t n = 0; n < phrases.size(); ++n) {
      // The keys are pushed one at a time because an optional one has its place in the middle:
      // `telltale` between `id` and `value`, and `word` at the end. For "btc", the second demand,
      // the result is `demand_1` with both flags; "price" gets neither.
      Json::Object phrase = {{"ascii", true}, {"group", group}, {"id", group + "_" + std::to_string(n)}};
      if (holds(kTelltales, phrases[n])) phrase.push_back({"telltale", true});
      phrase.push_back({"value", phrases[n]});
      phrase.push_back({"wide", true});
      if (holds(kWholeWords, phrases[n])) phrase.push_back({"word", true});
      patterns.push_back(Json(std::move(phrase)));
    }
  };
  add_group("encrypted", kEncrypted);
  add_group("demand", kDemand);
  add_group("way_back", kWayBack);
  // "ransom" stands here a second time on purpose. As `demand_4` it has no flags and serves its
  // group; this one is a telltale and has `word` set. Adding "ransom" to kTelltales instead would
  // flag the group's phrase, which has no `word`.
  patterns.push_back(Json(Json::Object{{"ascii", true},
                                       {"id", "telltale_0"},
                                       {"telltale", true},
                                       {"value", "ransom"},
                                       {"wide", true},
                                       {"word", true}}));
  return patterns;
}

}  // namespace

// Extensions overlap, so one file can concern several rules: "bat" and "cmd" stand in both
// download rules, "hta" in the script rule and the ransom note rule. The condition has to fit the
// strings: the batch rule has "any", since each of its commands is enough, while the script rule
// has "all" and needs its three calls together. `all_groups` relies on the `group` keys that
// ransom_note_phrases() writes.
std::string built_in_rules() {
  // The keys of every object stand in alphabetical order.
  return json::write_indented(Json(Json::Array{
      Json(Json::Object{{"condition", "any"},
                        {"description", "EICAR anti-malware test file"},
                        {"max_file_size", 1024},
                        {"name", "EICAR.TestFile"},
                        {"severity", "critical"},
                        {"strings", Json::Array{pattern("eicar_string", eicar_text(), false)}},
                        {"target_extensions", Json::Array{}},
                        {"threat_type", "TestFile"}}),
      Json(Json::Object{{"condition", "all"},
                        {"description", "PowerShell download cradle — may indicate dropper"},
                        {"max_file_size", 1024 * 1024},
                        {"name", "Suspicious.PowerShell.Download"},
                        {"severity", "high"},
                        {"strings", Json::Array{pattern("ps_iex", "IEX(New-Object", true),
                                                pattern("ps_webclient", "Net.WebClient", true),
                                                pattern("ps_downloadstring", "DownloadString", true)}},
                        {"target_extensions", list({"ps1", "bat", "cmd"})},
                        {"threat_type", "Dropper"}}),
      Json(Json::Object{{"condition", "all"},
                        {"description", "Script file with heavy obfuscation indicators"},
                        {"max_file_size", 5 * 1024 * 1024},
                        {"name", "Suspicious.Script.Obfuscation"},
                        {"severity", "medium"},
                        {"strings", Json::Array{pattern("char_concat", "chr(", false),
                                                pattern("fromcharcode", "fromCharCode", false),
                                                pattern("eval_call", "eval(", false)}},
                        {"target_extensions", list({"vbs", "wsf", "hta"})},
                        {"threat_type", "Suspicious"}}),
      Json(Json::Object{
          {"condition", "any"},
          {"description", "Batch file that downloads or decodes a payload with a built-in Windows tool"},
          {"max_file_size", 1024 * 1024},
          {"name", "Suspicious.Batch.Download"},
          {"severity", "medium"},
          {"strings", Json::Array{pattern("bitsadmin", "bitsadmin /transfer", false),
                                  pattern("certutil_decode", "certutil -decode", false),
                                  pattern("certutil_urlcache", "certutil -urlcache", false)}},
          {"target_extensions", list({"bat", "cmd"})},
          {"threat_type", "Suspicious"}}),
      Json(Json::Object{
          {"at_most", Json::Object{{"times", 10}, {"value", "ransomware"}}},
          {"condition", "all_groups"},
          {"description",
           "A ransom note: says files were encrypted, makes a demand, and says how to get them back"},
          {"max_file_size", 1024 * 1024},
          {"name", "Ransomware.FileExtension.Warning"},
          {"severity", "critical"},
          {"strings", ransom_note_phrases()},
          {"target_extensions", list({"txt", "html", "htm", "hta"})},
          {"threat_type", "Ransomware"}}),
  }));
}

}  // namespace engine

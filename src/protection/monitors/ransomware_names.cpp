/*
 * Judges files and folders by the text of their paths: parts of a path are brought to lower case
 * and compared with fixed sets of endings and folder names. A file can be asked about its last
 * ending, about any ending within its name, or about the kind it shares with similar files. For
 * folders, the first protected folder above is found, and the way from there down is checked part
 * by part for names that tools and caches use. The sets never change and no call leaves anything
 * behind, so the order of calls doesn't matter.
 */
#include "protection/monitors/ransomware_names.h"

#include <algorithm>
#include <string>
#include <string_view>
#include <unordered_set>

#include "base/files.h"
#include "base/text.h"

namespace monitors {

namespace {

/// In lower case.
const std::unordered_set<std::string_view> kRansomExtensions = {
    ".encrypted", ".locked", ".crypt", ".crypto", ".enc",      ".locky",    ".cerber",  ".zepto",
    ".odin",      ".thor",   ".aesir", ".zzzzz",  ".wncry",    ".wcry",     ".wncryt",  ".ransomware",
    ".crinf",     ".r5a",    ".xrnt",  ".xtbl",   ".darkness", ".nochance", ".grabber", ".oshit"};

// Each entry is compared with one whole part of a path, in lower case: "build" matches,
// "build-notes" doesn't. "media cache files" has to stand here because is_cache looks at the start
// and the end of a name, and there this one has "media" and "files".
const std::unordered_set<std::string_view> kToolFolders = {".git",
                                                           ".hg",
                                                           ".svn",
                                                           "node_modules",
                                                           "__pycache__",
                                                           ".gradle",
                                                           ".vs",
                                                           ".idea",
                                                           ".next",
                                                           ".nuxt",
                                                           ".venv",
                                                           ".tox",
                                                           "media cache files",
                                                           "dist",
                                                           "build",
                                                           "out",
                                                           "target",
                                                           "bin",
                                                           "obj",
                                                           "coverage",
                                                           ".turbo",
                                                           ".svelte-kit",
                                                           ".output",
                                                           ".angular",
                                                           ".expo",
                                                           ".yarn",
                                                           ".pnpm-store",
                                                           "bower_components",
                                                           ".terraform",
                                                           ".dart_tool"};

// Without the dot, unlike the extensions of ransomware, since these are looked up as the pieces
// between dots. "raw" counts for is_named_like_a_document, but is_document_or_text takes it out
// again.
const std::unordered_set<std::string_view> kDocumentExtensions = {
    "doc", "docx", "docm",   "dot",   "dotx",  "xls",  "xlsx",  "xlsm",   "xlsb", "ppt", "pptx",   "pptm",
    "odt", "ods",  "odp",    "rtf",   "txt",   "csv",  "md",    "pdf",    "epub", "jpg", "jpeg",   "png",
    "gif", "bmp",  "tif",    "tiff",  "heic",  "heif", "webp",  "raw",    "cr2",  "cr3", "nef",    "arw",
    "dng", "psd",  "ai",     "indd",  "svg",   "mp3",  "wav",   "flac",   "m4a",  "aac", "ogg",    "wma",
    "mp4", "mov",  "avi",    "mkv",   "wmv",   "m4v",  "3gp",   "zip",    "rar",  "7z",  "prproj", "aep",
    "sql", "db",   "sqlite", "accdb", "mdb",   "pst",  "ost",   "eml",    "msg",  "vsd", "vsdx",   "pub",
    "one", "kdbx", "dwg",    "dxf",   "blend", "key",  "pages", "numbers"};

/// Source code, settings and the like. Not "ts", which is a video, too.
const std::unordered_set<std::string_view> kTextExtensions = {
    "asm",  "bat", "bib",  "c",   "cc",  "cfg", "cmake", "conf", "cpp",  "cs",  "css",   "cxx",
    "dart", "eml", "env",  "go",  "h",   "hpp", "htm",   "html", "hxx",  "ics", "ini",   "ipynb",
    "java", "js",  "json", "jsx", "kt",  "log", "lua",   "m",    "mjs",  "php", "pl",    "properties",
    "ps1",  "py",  "r",    "rb",  "rs",  "rst", "scala", "scss", "sh",   "srt", "swift", "tex",
    "toml", "tsv", "tsx",  "vb",  "vcf", "vue", "xhtml", "xml",  "yaml", "yml"};

// A file name may hold any bytes, so it is made valid UTF-8 before its letters are lowered.
std::string lower_name(const std::filesystem::path& name) {
  return text::lower(text::valid_utf8(name.native()));
}

/// Browsers also call theirs "cache2" and "CacheStorage".
bool is_cache(std::string_view name) {
  // "GPUCache" matches by its end and "cache2" by its start; the name must be in lower case
  // already.
  return name.starts_with("cache") || name.ends_with("cache") || name.ends_with("caches");
}

/// The folder as seen from the first protected folder that holds it; the whole path without one.
std::filesystem::path below_protected(const std::filesystem::path& folder,
                                      const std::vector<std::filesystem::path>& protected_folders) {
  // With "/work/build/Documents" protected, the folder "/work/build/Documents/letters" becomes
  // "letters", so the "build" above doesn't make everything below it a tool's folder. The
  // protected folder itself becomes ".", which is in no set.
  const std::filesystem::path above = protected_folder_of(folder, protected_folders);
  return above.empty() ? folder : folder.lexically_relative(above);
}

}  // namespace

bool has_ransom_extension(const std::filesystem::path& file) {
  // The extension comes with its dot, as in the set, and is the last one: "report.docx.LOCKED"
  // gives ".locked". A hidden file named just ".locked" has no extension and doesn't match.
  return kRansomExtensions.contains(text::ascii_lower(file.extension().native()));
}

bool is_named_like_a_document(const std::filesystem::path& file) {
  const std::string name = lower_name(file.filename());
  std::string_view rest = name;
  // Tries every piece after a dot, from left to right. For "scan.pdf.tmp" the rest is first
  // "pdf.tmp", whose piece "pdf" is found; "tmp" is never reached. What stands before the first
  // dot isn't tried, so a file called "pdf" is no document. The rest is a view into name, which
  // has to outlive it.
  while (rest.find('.') != std::string_view::npos) {
    rest.remove_prefix(rest.find('.') + 1);
    if (kDocumentExtensions.contains(rest.substr(0, rest.find('.')))) return true;
  }
  return false;
}

std::string kind_of(const std::filesystem::path& file) {
  constexpr std::size_t kLongest = 16;
  std::string_view name = file.native();
  // Without a slash, rfind gives npos, and npos + 1 wraps to 0, so the whole name stays.
  name.remove_prefix(name.rfind('/') + 1);
  const std::size_t dot = name.rfind('.');
  // A name without a dot, or with its last dot in front as in ".bashrc", has no kind.
  if (dot == std::string_view::npos || dot == 0) return "";
  // At most 16 characters are kept, so longer endings that begin alike are one kind.
  std::string kind = text::ascii_lower(name.substr(dot + 1, kLongest));
  // Known endings leave before digits are touched. Otherwise "mp3" and "mp4" would both become
  // "mp0", and neither would be found among the documents any more.
  if (is_document_or_text(kind)) return kind;
  // One digit stays: the video "a.h264" is no header, nor is the archive's part "a.r01" a source of R.
  if (std::erase_if(kind, [](char c) { return c >= '0' && c <= '9'; }) != 0) kind += '0';
  // So "r01" and "r57" both become "r0", and "001" and "002" become "0".
  return kind;
}

/// Cameras and sound programs write "raw" files without any format.
bool is_document_or_text(std::string_view kind) {
  // The kind is compared as it comes: it has to be in lower case and without its dot, as kind_of
  // gives it. An empty one is in neither set.
  return (kDocumentExtensions.contains(kind) && kind != "raw") || kTextExtensions.contains(kind);
}

std::filesystem::path protected_folder_of(const std::filesystem::path& path,
                                          const std::vector<std::filesystem::path>& protected_folders) {
  const auto holds = [&](const std::filesystem::path& folder) {
    return files::lies_in(path.native(), folder.native());
  };
  // Where protected folders lie within each other, their order in the list decides, not which is
  // nearest.
  const auto found = std::ranges::find_if(protected_folders, holds);
  return found == protected_folders.end() ? std::filesystem::path() : *found;
}

bool is_kept_by_a_program(const std::filesystem::path& folder,
                          const std::vector<std::filesystem::path>& protected_folders) {
  bool in_adobe = false;
  // The last part is the folder itself, so it counts like those above it.
  for (const std::filesystem::path& part : below_protected(folder, protected_folders)) {
    const std::string name = lower_name(part);
    if (kToolFolders.contains(name) || is_cache(name)) return true;
    if (in_adobe && name.starts_with("profile-")) return true;
    // Set after the checks, so it applies to the parts below "adobe", however deep:
    // "Adobe/Premiere Pro/Profile-anna" is kept by a program, "Profile-anna/Adobe" isn't.
    in_adobe = in_adobe || name == "adobe";
  }
  return false;
}

}  // namespace monitors

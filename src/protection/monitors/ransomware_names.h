#pragma once

#include <filesystem>
#include <string>
#include <string_view>
#include <vector>

/// What the ransomware shield tells from names alone.
namespace monitors {

/// Whether the file has an extension that ransomware gives to what it encrypted.
bool has_ransom_extension(const std::filesystem::path& file);

/// Whether its name says that a person works on it, as in "report.docx" and "scan.pdf.tmp".
bool is_named_like_a_document(const std::filesystem::path& file);

/// What its last ending says of the file, in lower case. Where only a number tells two endings apart, as in
/// the parts of an archive, they are one kind.
std::string kind_of(const std::filesystem::path& file);

/// Whether files of this kind are documents, or texts such as source code and settings. None of them looks
/// scrambled as long as it is whole.
bool is_document_or_text(std::string_view kind);

/// The first protected folder that holds it; empty when none does.
std::filesystem::path protected_folder_of(const std::filesystem::path& path,
                                          const std::vector<std::filesystem::path>& protected_folders);

/// Whether programs fill the folder by themselves: build tools, caches and the like. What counts is the way
/// from the protected folder above it down to it; for a folder that lies in none, the whole path.
bool is_kept_by_a_program(const std::filesystem::path& folder,
                          const std::vector<std::filesystem::path>& protected_folders);

}  // namespace monitors

/*
 * Keeps the updater's memory in settings and works out at the start what became of the last
 * update. remember_install notes the version and its notes before an install. recall_last_run
 * compares that note, and the version that ran last, with the running one, which tells a new
 * version from an install that failed. It must read the last run before it writes the running
 * version over it.
 */
#include "updates/remembered.h"

#include "api/plain.h"
#include "base/ids.h"
#include "base/logging.h"
#include "base/text.h"
#include "build_settings.h"
#include "updates/version_order.h"

namespace updates {

namespace {

constexpr std::string_view kAutomatic = "updates_auto_check";
constexpr std::string_view kInstallId = "updates_install_id";
constexpr std::string_view kLastRun = "updates_last_run_version";
constexpr std::string_view kWhatsNewFrom = "updates_whats_new_from";
constexpr std::string_view kInstalledNotes = "updates_installed_notes";
constexpr std::string_view kNotInstalled = "updates_not_installed";

struct InstalledNotes {
  std::string notes;
  std::string version;
  static constexpr auto fields = record::fields(record::field("notes", &InstalledNotes::notes),
                                                record::field("version", &InstalledNotes::version));
};

struct NotInstalled {
  std::string message;
  std::string version;
  static constexpr auto fields = record::fields(record::field("message", &NotInstalled::message),
                                                record::field("version", &NotInstalled::version));
};

/// A text that can't be read counts as none.
template <class T>
std::optional<T> stored(db::Database& store, std::string_view key) {
  return record::read<T>(store.setting_or(key, "")).optional();
}

bool is_uuid(std::string_view text) {
  constexpr std::string_view kForm = "00000000-0000-0000-0000-000000000000";
  if (text.size() != kForm.size()) return false;
  for (std::size_t i = 0; i < text.size(); ++i) {
    // isxdigit is undefined for negative values, which a plain char may have, hence the cast.
    if (kForm[i] == '-' ? text[i] != '-' : std::isxdigit(static_cast<unsigned char>(text[i])) == 0)
      return false;
  }
  return true;
}

// After a change of version, the one that ran last is the answer. While the same version goes on
// running, the answer noted earlier stands until forget_whats_new clears it. With 1.2.0 last and
// 1.3.0 now, this gives 1.2.0. The other way round it gives nothing, as 1.2.0 is not newer.
std::optional<std::string> whats_new_from(db::Database& store, const std::string& running) {
  const std::string last_run = store.setting_or(kLastRun, "");
  const bool is_same = last_run.empty() || last_run == running;
  const std::string before = is_same ? store.setting_or(kWhatsNewFrom, "") : last_run;
  return is_newer(running, before) ? std::optional(before) : std::nullopt;
}

std::optional<std::string> what_did_not_install(db::Database& store, const std::string& running) {
  const auto known = stored<NotInstalled>(store, kNotInstalled);
  // A failure already noted keeps its sentence at later starts, until a version at least as new
  // runs.
  if (known && is_newer(known->version, running)) return known->message;

  const auto begun = stored<InstalledNotes>(store, kInstalledNotes);
  if (begun && is_newer(begun->version, running)) {
    // Had the begun version ever started, it would have noted itself as the last run. With 1.3.0
    // begun, 1.2.0 running and 1.2.0 as the last run, the install failed. With 1.3.0 as the last
    // run, it had gone in.
    if (begun->version != store.setting_or(kLastRun, "")) {
      const std::string message = api::plain::with_reference(
          fmt::format(
              "Version {} did not install the last time it was tried. Try again from here. If it still "
              "does not install, write to {}.",
              begun->version, kContact),
          "update install",
          fmt::format("an install of {} was begun, and {} started again", begun->version, running));
      save_setting(store, kNotInstalled, record::write(NotInstalled{message, begun->version}));
      return message;
    }
    // It did install, and somebody went back to this version. Later starts must not tell otherwise.
    save_setting(store, kInstalledNotes, "");
  }
  // A note still stored here is outdated: the running version has caught up with it, or it can't
  // be read.
  if (!store.setting_or(kNotInstalled, "").empty()) save_setting(store, kNotInstalled, "");
  return std::nullopt;
}

}  // namespace

void save_setting(db::Database& store, std::string_view key, std::string_view value) {
  const Result<> saved = store.set_setting(key, value);
  if (!saved.ok()) logging::warn("updates: could not save {}: {}", key, saved.error().message);
}

// Anything but a stored "false" counts as on, so updates are automatic until somebody switches
// them off.
bool updates_by_itself(db::Database& store) { return store.setting_or(kAutomatic, "") != "false"; }

// Unlike save_setting, this hands the failure back, so that the person can learn that the choice
// was not kept.
Result<> set_updates_by_itself(db::Database& store, bool on) {
  return error::or_tell("This choice could not be saved",
                        store.set_setting(kAutomatic, on ? "true" : "false"));
}

Result<std::optional<std::string>> kept_install_id(db::Database& store) {
  auto id = TRY(store.get_setting(kInstallId));
  // A stored text of another form counts as no id, so install_id replaces it. A store that can't
  // be read is an error instead.
  return id && is_uuid(*id) ? std::move(id) : std::nullopt;
}

std::optional<std::string> install_id(db::Database& store) {
  const auto kept = kept_install_id(store);
  // The store may hold an id that just can't be read now, so no new one is written over it.
  if (!kept.ok()) return std::nullopt;
  if (*kept) return *kept;
  const std::string fresh = ids::uuid();
  save_setting(store, kInstallId, fresh);
  // save_setting only logs a failure. Reading the id back shows whether it was kept.
  return store.setting_or(kInstallId, "") == fresh ? std::optional(fresh) : std::nullopt;
}

std::optional<std::string> unless_blank(std::string text) {
  return text::trim(text).empty() ? std::nullopt : std::optional(std::move(text));
}

LastRun recall_last_run(db::Database& store, const std::string& running) {
  // Both helpers read the last run, so they come before the saves below.
  LastRun last{.whats_new_from = whats_new_from(store, running),
               .not_installed = what_did_not_install(store, running)};
  const auto installed = stored<InstalledNotes>(store, kInstalledNotes);
  // Stored notes may belong to an install that never went in, so they count only for the version
  // that runs.
  if (last.whats_new_from && installed && installed->version == running)
    last.whats_new_notes = unless_blank(installed->notes);
  save_setting(store, kLastRun, running);
  // Once the last run is overwritten, only this setting still knows the earlier version. The next
  // start of the same version reads it.
  save_setting(store, kWhatsNewFrom, last.whats_new_from.value_or(""));
  return last;
}

void remember_install(db::Database& store, const std::string& version, const std::string& notes) {
  save_setting(store, kInstalledNotes, record::write(InstalledNotes{notes, version}));
}

void forget_whats_new(db::Database& store) {
  save_setting(store, kWhatsNewFrom, "");
  save_setting(store, kInstalledNotes, "");
}

bool drop_not_installed_unless(db::Database& store, const std::optional<std::string>& version) {
  const auto known = stored<NotInstalled>(store, kNotInstalled);
  // Without a `version` the comparison is false for any note, so whatever note there is gets
  // dropped.
  if (!known || known->version == version) return false;
  save_setting(store, kNotInstalled, "");
  // Or the next start would tell it anew.
  const auto begun = stored<InstalledNotes>(store, kInstalledNotes);
  // An install begun for a different version keeps its record.
  if (begun && begun->version == known->version) save_setting(store, kInstalledNotes, "");
  return true;
}

}  // namespace updates

/*
 * Turns the wishes of a person into stored lists: updates to make, and versions to ignore. The
 * last stored check is the source of truth for which programs exist and what they can get, so
 * asking for updates or ignoring a version needs one. Programs are matched by AppKey throughout.
 * The ignored flags of a check must be filled by mark_ignored before choose or all_wanted looks at
 * them. What can be refused is refused before a list is changed, so a refusal leaves the stored
 * lists as they were.
 */
#include "software/update_requests.h"

#include <algorithm>

#include "base/text.h"

namespace software {

namespace {

constexpr std::string_view kRequests = "software_update_records";
constexpr std::string_view kIgnored = "software_ignored";
constexpr const char* kCheckFirst = "Check for updates first.";
constexpr const char* kNotListed = "That isn't an app this computer lists.";

// One overload for each type with a key, so that find and the erasures below compare all three in
// the same way.
AppKey key_of(const App& app) { return {app.id, app.for_this_user}; }
AppKey key_of(const UpdateRequest& request) { return {request.package, request.for_this_user}; }
AppKey key_of(const Ignored& ignored) { return {ignored.package, ignored.for_this_user}; }

/// The version that the program could get.
std::optional<std::string> candidate(const App& app) { return app.offer ? app.offer->to : app.available; }

// Ignoring holds for one version: with 2.0 ignored, a program that could now get 2.1 is not
// ignored. Programs with an empty id are left out because they would share a key, and ignoring one
// would hide others.
bool is_ignored(const std::vector<Ignored>& ignored, const App& app) {
  const auto version = candidate(app);
  return version && !app.id.empty() && std::ranges::any_of(ignored, [&](const Ignored& each) {
           return key_of(each) == key_of(app) && each.version == *version;
         });
}

// The pointer leads into the given list and is valid until that list grows or loses elements. For
// a const list it is a pointer to const.
template <class Apps>
auto* find(Apps& apps, const AppKey& key) {
  const auto found = std::ranges::find_if(apps, [&](const auto& each) { return key_of(each) == key; });
  return found == apps.end() ? nullptr : &*found;
}

bool wants_update(AppStatus status) {
  return status == AppStatus::SecurityUpdate || status == AppStatus::EndOfLife ||
         status == AppStatus::UpdateAvailable;
}

/// Whether this program can be updated; why not, for the person, otherwise.
Result<> may_update(const App& app, bool all) {
  if (!app.offer) {
    return error::config(
        "Quelvane can't update this app yet. Update it from the app itself or from its publisher's website.");
  }
  // An offer alone is not enough: NewerFromPublisher, UpToDate and NotKnown end here.
  if (!wants_update(app.status))
    return error::config("winget has no update for this app that it can put in place.");
  // What is no longer supported has nothing to lose.
  if (app.offer->new_major && (all || app.status != AppStatus::EndOfLife)) {
    return error::config(
        "This is a new major version, which can change how the app works. Update it yourself when you're "
        "ready.");
  }
  return {};
}

// For a single wish the first refusal ends the whole call with its error; with `all`, refused and
// ignored programs are passed over. An ignored version can still be chosen when it is asked for by
// itself. The order of the tests matters: an unlisted key gives a null app, which is not allowed
// and so is never dereferenced.
Result<std::vector<App>> choose(const std::vector<App>& apps, const std::vector<AppKey>& wanted, bool all) {
  std::vector<App> chosen;
  for (const AppKey& key : wanted) {
    const App* app = find(apps, key);
    const Result<> allowed = app != nullptr ? may_update(*app, all) : error::config(kNotListed);
    if (!allowed.ok() && !all) return allowed.error();
    if (allowed.ok() && !(all && app->ignored)) chosen.push_back(*app);
  }
  return chosen;
}

/// Gives how many were added or begin anew.
uint32_t add(std::vector<UpdateRequest>& requests, const std::vector<App>& apps, const std::string& at) {
  // A known request is overwritten except for its key, and what the new value doesn't name falls
  // back to its default: Waiting, no attempts, no last outcome. Each app must have an offer, which
  // may_update has made sure of. With three apps, one of them Running, the result is 2.
  uint32_t count = 0;
  for (const App& app : apps) {
    UpdateRequest* known = find(requests, key_of(app));
    if (known != nullptr && known->state == RequestState::Running) continue;
    if (known == nullptr) {
      requests.push_back({.package = app.id, .for_this_user = app.for_this_user});
      // Taken only after the push, which can move the elements.
      known = &requests.back();
    }
    *known = {.package = known->package,
              .for_this_user = known->for_this_user,
              .name = app.name,
              .from = app.installed,
              .to = app.offer->to,
              .at = at};
    ++count;
  }
  return count;
}

}  // namespace

// The same package can be there twice, once for this user and once for the whole computer, and
// these are two programs. "Foo.Bar" and "foo.bar" with the same flag are one.
bool AppKey::operator==(const AppKey& other) const {
  return for_this_user == other.for_this_user && text::same_ignoring_case(package, other.package);
}

Result<std::vector<UpdateRequest>> update_requests(db::Database& store) {
  return store.get_list<UpdateRequest>(kRequests);
}

// Sets the flag of every app anew, also back to false. When the list can't be read, the flags stay
// as they were and the error is passed on.
Result<> mark_ignored(db::Database& store, std::vector<App>& apps) {
  const auto ignored = TRY(store.get_list<Ignored>(kIgnored));
  for (App& app : apps) app.ignored = is_ignored(ignored, app);
  return {};
}

Result<uint32_t> request_updates(db::Database& store, const std::vector<AppKey>& wanted, bool all,
                                 times::Time now) {
  std::optional<SoftwareCheck> check = read(store, "software_check");
  if (!check || check->unavailable) return error::config(kCheckFirst);
  TRY(mark_ignored(store, check->apps));
  // Needs the flags set just before. A refusal returns here, before the stored requests are
  // touched.
  const std::vector<App> chosen = TRY(choose(check->apps, wanted, all));
  uint32_t count = 0;
  TRY(store.change_list<UpdateRequest>(
      kRequests, [&](auto& requests) { count = add(requests, chosen, times::rfc3339(now)); }));
  return count;
}

// Relies on mark_ignored having run on these apps. Asking may_update with `all` set keeps out new
// major versions even of programs at their end of life.
std::vector<AppKey> all_wanted(const std::vector<App>& apps) {
  std::vector<AppKey> wanted;
  for (const App& app : apps) {
    if (!app.ignored && may_update(app, true).ok()) wanted.push_back(key_of(app));
  }
  return wanted;
}

// A key without a request, or one whose update runs, is no error: the list just stays as it is.
Result<> cancel_update(db::Database& store, const AppKey& app) {
  return store.change_list<UpdateRequest>(kRequests, [&](auto& requests) {
    std::erase_if(requests, [&](const UpdateRequest& each) {
      return key_of(each) == app && each.state != RequestState::Running;
    });
  });
}

// To stop ignoring needs neither a check nor a listed program, so it also works for one that was
// removed since. Otherwise the entry takes its key and version from the check, not from the
// caller.
Result<> set_ignored(db::Database& store, const AppKey& app, bool ignore) {
  std::optional<Ignored> added;
  if (ignore) {
    const auto check = read(store, "software_check");
    if (!check) return error::config(kCheckFirst);
    const App* listed = find(check->apps, app);
    if (listed == nullptr) return error::config(kNotListed);
    const auto version = candidate(*listed);
    if (!version) return error::config("This app has no newer version to ignore.");
    added = {.package = listed->id, .for_this_user = listed->for_this_user, .version = *version};
  }
  return store.change_list<Ignored>(kIgnored, [&](auto& ignored) {
    std::erase_if(ignored, [&](const Ignored& each) { return key_of(each) == app; });
    if (added) ignored.push_back(*added);
  });
}

Result<> forget_old_ignores(db::Database& store, const SoftwareCheck& check) {
  // Without a list of programs, each ignored one would look as if it were gone and be dropped.
  if (check.unavailable) return {};
  return store.change_list<Ignored>(kIgnored, [&](auto& ignored) {
    std::erase_if(ignored, [&](const Ignored& each) {
      const App* app = find(check.apps, key_of(each));
      // With 2.0 ignored, the entry goes when the program could get 2.1, when it could get
      // nothing, and when it is no longer listed.
      return app == nullptr || candidate(*app) != each.version;
    });
  });
}

}  // namespace software

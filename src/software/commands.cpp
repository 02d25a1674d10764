/*
 * Binds the commands of the software page to the checks and the update requests. The handlers that
 * change something write to the store first and then return a new view(), so the calling page
 * needs no second question. Where requests change, an event also tells the pages to ask again. TRY
 * leaves at the first error, so a failed write sends no event.
 */
#include "software/commands.h"

#include "software/check_now.h"
#include "software/update_requests.h"

namespace software {

namespace {

using Store = Shared<db::Database>;
using State = Shared<SoftwareState>;
using Package = Arg<"package", std::string>;
using ForThisUser = Arg<"forThisUser", bool>;

/// The pages ask again when a request was made or dropped.
void tell_pages(shell::App& app) { app.desktop().emit("software-updates-changed", nullptr); }

}  // namespace

void add_software_commands(shell::Commands& commands) {
  commands.add("get_software_updates", [](Store store, State state) { return view(*store, *state); });
  commands.add("check_software_updates",
               [](shell::App& app, Store store, State state) -> Result<SoftwareView> {
                 // Returns without an error when another check is running; the view then shows
                 // what the store holds so far.
                 TRY(check_now(app));
                 return view(*store, *state);
               });
  commands.add("update_software",
               [](shell::App& app, Store store, State state, Package package,
                  ForThisUser for_this_user) -> Result<SoftwareView> {
                 TRY(request_updates(*store, {{*package, *for_this_user}}, false));
                 tell_pages(app);
                 return view(*store, *state);
               });
  commands.add("update_all_software", [](shell::App& app, Store store, State state) -> Result<SoftwareView> {
    // view() has marked the ignored programs by the time all_wanted() gets the list.
    const SoftwareView shown = TRY(view(*store, *state));
    // Before any check has been kept there is no list, and the request is made for no programs.
    TRY(request_updates(*store, shown.check ? all_wanted(shown.check->apps) : std::vector<AppKey>(), true));
    tell_pages(app);
    // Read anew, because shown dates from before the requests.
    return view(*store, *state);
  });
  commands.add("ignore_software_update",
               [](Store store, State state, Package package, ForThisUser for_this_user,
                  Arg<"ignore", bool> ignore) -> Result<SoftwareView> {
                 // No event goes out here; the new view goes to the calling page alone.
                 TRY(set_ignored(*store, {*package, *for_this_user}, *ignore));
                 return view(*store, *state);
               });
  commands.add("cancel_software_update",
               [](shell::App& app, Store store, State state, Package package,
                  ForThisUser for_this_user) -> Result<SoftwareView> {
                 // Package and forThisUser together are the key, as they were when the update was
                 // requested.
                 TRY(cancel_update(*store, {*package, *for_this_user}));
                 tell_pages(app);
                 return view(*store, *state);
               });
}

}  // namespace software

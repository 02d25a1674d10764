#pragma once

#include "api/client.h"
#include "db/database.h"
#include "protection_service/link.h"

/// A company can add a person's account to its console. This computer then joins without a key.
namespace fleet {

struct Invitation {
  std::string organization;
  /// It is the person's own workspace.
  bool own = false;
  /// Whether to ask over every page.
  bool prompt = true;
  /// The person said no on this computer, and was not asked again since.
  bool declined = false;

  static constexpr auto fields = record::fields(
      record::field("organization", &Invitation::organization), record::field("own", &Invitation::own),
      record::field("prompt", &Invitation::prompt), record::field("declined", &Invitation::declined));
};

/// For the signed-in account; nothing for a member, and when the console can't tell. Fails only when the
/// protection service holds the membership and does not answer.
Result<std::optional<Invitation>> invitation(db::Database& store, const api::ApiClient& client,
                                             protection_service::ServiceLink& link);

/// The key that joins it. Fails with the whole message for a person.
Result<std::string> invited_code(const api::ApiClient& client);

/// An empty name forgets the last refusal. The store's failure only means that the person is asked again.
void decline_invitation(db::Database& store, std::string_view organization);

}  // namespace fleet

/*
 * Asks at most twice: the second reply goes back as it is, even if it wants approval again. A
 * failed approval puts its error into `reply`.
 */
#include "protection_service/transport.h"

namespace protection_service {

Exchange ask_with_approval(Ipc& ipc, const Request& request) {
  Result<Reply> first = ipc.ask(request);
  if (!first.ok() || !std::holds_alternative<NeedsAdmin>(*first)) return {std::move(first)};
  const Result<> approved = ipc.approve_as_admin(request);
  if (!approved.ok()) return {approved.error(), true};
  return {ipc.ask(request)};
}

}  // namespace protection_service

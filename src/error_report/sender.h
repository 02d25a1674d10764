#pragma once

#include "api/client.h"
#include "base/clock.h"

namespace error_report {

/// The loop of a thread that sends the waiting problems to the cloud service, from half a minute after its
/// start on. What can't be sent goes back into the queue, also when the program ends during a send.
void send_waiting(const api::ApiClient& client, const Clock& clock, std::stop_token stop);

}  // namespace error_report

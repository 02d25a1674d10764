#pragma once

#include <memory>

#include "website_check/handshake.h"

struct x509_store_st;

namespace website_check {

/// Those whose certificates this computer trusts.
using TrustedMakers = std::shared_ptr<x509_store_st>;

/// Reads the system's list, which takes some time. nullptr when it can't be read.
TrustedMakers read_trusted_makers();

/// Whether this computer trusts these certificates as those of `host` (without brackets) at that time, judged
/// as strictly as browsers do. Nothing when it does. The makers serve one judgement.
std::optional<Refused> judge_chain(const TrustedMakers& makers, const Chain& chain, const std::string& host,
                                   std::chrono::sys_seconds now);

}  // namespace website_check

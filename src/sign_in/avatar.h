#pragma once

#include "api/http.h"

namespace sign_in {

/// A person's picture as a "data:" address, so that the pages need not reach its host. Nothing when it can't
/// be had within 8 seconds, is no picture that the pages show, or has more than 512 KiB.
std::optional<std::string> avatar_data_url(const api::http::Client& client, const std::string& address,
                                           std::stop_token stop = {});

/// The same for an answer that has arrived.
std::optional<std::string> as_data_url(const api::http::Answer& picture);

}  // namespace sign_in

#pragma once

#include "website_check/finding.h"

namespace website_check {

/// The certificate that the cloud service was given, as far as it told. Both were given one.
Certificate given_to_service(const Evidence& evidence);

/// The website itself is at fault, for everybody. `certificate` may be the one that the cloud service was
/// given.
Finding faulty_website(const Evidence& evidence, const Certificate& certificate, Fault fault);
/// Only one of the website's servers is.
Finding faulty_server(const Evidence& evidence, const Certificate& certificate, Fault fault);

}  // namespace website_check

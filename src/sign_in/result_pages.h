#pragma once

#include <string>

/// The pages that tell people in their browser how a sign-in ended. They need nothing from elsewhere: the
/// program no longer listens when they are seen.
namespace sign_in {

std::string signed_in_page();
std::string not_signed_in_page();

}  // namespace sign_in

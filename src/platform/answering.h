#pragma once

#include <filesystem>

namespace platform {

/// Whether whoever looks at what lies there gets an answer. The folder of another computer, or of a program
/// such as one for WebDAV, may answer no more, and then keeps them waiting for ever; this waits a second at
/// most. It may fall silent the next moment: what must go on in any case has `look_at_distant`.
bool answers(const std::filesystem::path& path);

}  // namespace platform

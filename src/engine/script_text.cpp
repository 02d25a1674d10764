#include "engine/script_text.h"

namespace engine::script_text {

std::optional<std::string> code_only(std::string_view, std::string_view) { return std::nullopt; }

}  // namespace engine::script_text

// What a document says of its own beginning. Programs keep that whenever they save it, so it tells an edited document
// from another one that has the same name. No state.
#pragma once

#include <string>
#include <string_view>

/// By its name. Only of these does a file tell.
bool mayTellOrigin(std::string_view path);
/// When somebody began to write it, or the number that a PDF document has got then. Copies and what was made from them
/// share it. Empty for a file that doesn't tell.
std::string documentOriginOf(const std::string& path);

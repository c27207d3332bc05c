// The encoding that a Type 1 font keeps in its own program, for fonts to which the document gives none.
#pragma once

#include <map>
#include <string>

#include "base/bytes/byte_order.h"

/// The names of glyphs by their codes.
using GlyphNames = std::map<uint8_t, std::string>;

GlyphNames readProgramEncoding(ByteSpan program);
/// Of a program in the compact form.
GlyphNames readCompactEncoding(ByteSpan program);

// What single bytes mean in the encodings that PDF files name. Typographic characters become plain text. The tables
// never change.
#pragma once

#include <array>
#include <map>
#include <optional>
#include <string>

#include "base/text/cxstring.h"

namespace pdf_text {

using CodeTable = std::array<std::u16string, 256>;
using Differences = std::map<uint8_t, std::u16string_view>;

const CodeTable& pdfDocTable();
const CodeTable& winAnsiTable();
const CodeTable& macRomanTable();
const CodeTable& macExpertTable();

/// The text of a glyph by its name; empty for an unknown one.
std::u16string_view glyphText(std::string_view name);

/// A code without text becomes a full stop.
std::u16string mapBytes(std::string_view bytes, const CodeTable& table, const Differences& differences = {});

/// A text of the document's description, in either of the two forms that these may have.
CXString decodeTextString(std::string_view bytes);

}  // namespace pdf_text

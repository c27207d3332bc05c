// What single bytes mean in the encodings that PDF files name. Typographic characters become plain text. The tables
// never change.
#pragma once

#include <array>
#include <string>

#include "base/text/cxstring.h"

namespace pdf_text {

using CodeTable = std::array<std::u16string, 256>;

const CodeTable& pdfDocTable();
const CodeTable& winAnsiTable();
const CodeTable& macRomanTable();
const CodeTable& macExpertTable();

/// A code without text becomes a full stop.
std::u16string mapBytes(std::string_view bytes, const CodeTable& table);

/// A text of the document's description, in any of the forms that these may have.
CXString decodeTextString(std::string_view bytes);

}  // namespace pdf_text

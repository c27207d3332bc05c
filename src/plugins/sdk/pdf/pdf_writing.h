// What the writers of this folder share.
#pragma once

#include "plugins/sdk/pdf/pdf_object.h"

namespace pdf_writing {

bool write(IDataStream* stream, std::string_view text);
/// Number and generation.
std::string referenceText(PDFReference id);

}  // namespace pdf_writing

// Recognises plain text and reads its beginning. How much is read depends on what is asked for, never on the file's
// size. Text is UTF-8 when it says so or is valid as such, and else in the library code page.
#pragma once

#include "base/text/cxstring.h"
#include "platform/com/interface_ptr.h"
#include "platform/media/picture.h"
#include "plugins/filters/text/text_options.h"

struct IAssetAccess;
struct IDataStream;

namespace plain_text {

/// The asset's data when both its name and its first bytes are those of text; else empty.
CInterfacePtr<IDataStream> open(IAssetAccess* asset);

/// The text for the record, within the options' limit.
CXString excerpt(IDataStream* stream, const CPlainTextOptions& options);

/// How large a page is, and how much of that is left in its picture.
struct PageSize {
  int32_t side;
  int32_t pictureSide;

  bool operator==(const PageSize&) const = default;
};

/// A square grey page with the first lines; empty on failure.
std::optional<media::Picture> renderPreview(IDataStream* stream, const PageSize& size);

}  // namespace plain_text

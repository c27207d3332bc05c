// The previews that FreeHand keeps in its documents. Whatever a document claims, nothing outside it is read.
#pragma once

#include "interfaces/pixmap/pixmap.h"
#include "interfaces/values/data_stream.h"
#include "platform/com/interface_ptr.h"

/// What newer documents start with: datasets of IPTC form. One of them holds the preview.
inline constexpr std::string_view kDatasetsSignature("\x1C\x01\0\0", 4);

struct PreviewDataset {
  static constexpr uint8_t kRecord = 2;
  static constexpr uint8_t kNumber = 202;
};

/// Both are null when the document has no preview.
CInterfacePtr<IPixmap> newTrailerPreview(IDataStream* document);
CInterfacePtr<IPixmap> newDatasetPreview(IDataStream* document);

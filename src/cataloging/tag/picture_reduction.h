// Brings a filter's picture into the size and depth in which a record stores it. Results are empty on failure.
#pragma once

#include <optional>

#include "interfaces/pixmap/pixmap.h"
#include "platform/com/interface_ptr.h"

struct IOptions;

namespace cataloging {

struct Reduction {
  /// One of `color_mode`; without it the picture's depth decides.
  std::optional<int32_t> colorMode;
  uint32_t longestEdge = UINT32_MAX;
  /// The bits of `option_id::kThumbnailQuality`.
  int32_t highQuality = 0;
  bool optimize = false;
  bool alwaysCopy = false;
};

/// Never enlarges. The result answers IPixmapOperations, and may be the source itself.
CInterfacePtr<IPixmap> reducePicture(IPixmap* source, const Reduction& wanted);
/// As the handling set's options say.
CInterfacePtr<IPixmap> makeThumbnail(IPixmap* source, std::optional<int32_t> colorMode, IOptions* options);

}  // namespace cataloging

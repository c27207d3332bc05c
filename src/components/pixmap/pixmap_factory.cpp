/*
 * Creates memory pixmaps, empty or with a picture decoded from a JPEG or a thumbnail. A decoder
 * fills a local pixel map, which is then moved into the new pixmap.
 */
#include "components/pixmap/pixmap_factory.h"

#include "base/error/error.h"
#include "base/pixels/pixel_map_jpeg.h"
#include "base/pixels/thumbnail.h"
#include "base/values/pack_access.h"
#include "components/component_error.h"
#include "components/pixmap/memory_pixmap.h"

CInterfacePtr<IPixmap> newMemoryPixmap() { return makeObject<CMemoryPixmap>(); }

CInterfacePtr<IPixmap> newMemoryPixmapFromJPEG(ByteSpan jpeg, int32_t wantedWidth, int32_t wantedHeight) {
  OwnedPixelMap map;
  if (upmNewDisplayPixelMapFromJPEG(jpeg, RowAlignment::kByte, wantedWidth, wantedHeight, map)) {
    return makeObject<CMemoryPixmap>(std::move(map));
  }
  fail(ComponentError::kCannotInitialize);
  return nullptr;
}

CInterfacePtr<IPixmap> newMemoryPixmapFromThumbnail(IPack* thumbnail, int32_t wantedWidth, int32_t wantedHeight) {
  // Decoding works on a copy, so the pack's bytes are needed for this statement alone.
  const OwnedHandle stored = OwnedHandle::copyOf(packs::LockedBytes(thumbnail).bytes());
  OwnedPixelMap map;
  if (uthDecompressThumbnail(stored, wantedWidth, wantedHeight, map)) {
    auto pixmap = makeObject<CMemoryPixmap>(std::move(map));
    // If this fails, the new pixmap is released and the error below is reported.
    if (SUCCEEDED(pixmap->normalizeDecodedThumbnail())) return pixmap;
  }
  fail(ComponentError::kCannotInitialize);
  return nullptr;
}

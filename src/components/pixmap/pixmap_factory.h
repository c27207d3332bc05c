// The three ways to make a memory pixmap, which also answers IPixmapOperations, 2 and 3. A failure
// gives an empty pointer and is reported in the error state.
#pragma once

#include <span>

#include "interfaces/pixmap/pixmap.h"
#include "platform/com/interface_ptr.h"

struct IPack;

/// Has no pixels until its format is set.
CInterfacePtr<IPixmap> newMemoryPixmap();
/// These decode scaled down towards the wanted size, in which 0 means no limit.
CInterfacePtr<IPixmap> newMemoryPixmapFromJPEG(std::span<const uint8_t> jpeg, int32_t wantedWidth,
                                               int32_t wantedHeight);
CInterfacePtr<IPixmap> newMemoryPixmapFromThumbnail(IPack* thumbnail, int32_t wantedWidth, int32_t wantedHeight);

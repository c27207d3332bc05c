// Draws Windows metafiles, which record the calls that made a picture. Any thread, also without a display.
#pragma once

#include "base/bytes/byte_order.h"
#include "platform/gui/types.h"

struct tCanvas;

/// Fits a plain metafile (without the header that makes it placeable) or an enhanced one into `area` of an open canvas,
/// with its proportions kept, over what is there. Nothing outside `area` changes. Records that are unknown or damaged
/// are skipped; false when the bytes are no metafile, tell no size or draw nothing.
bool PlayMetafile(ByteSpan metafile, tCanvas& canvas, const gui::Rect& area);

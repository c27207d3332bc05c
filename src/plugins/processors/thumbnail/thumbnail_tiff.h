// Stored thumbnails as TIFF files: the pixels as they are, in one strip.
#pragma once

#include "base/pack/pack_view.h"
#include "interfaces/values/data_stream.h"

/// Replaces the stream's content. False, with nothing written, for a thumbnail without pixels or of a kind that has no
/// TIFF counterpart.
bool WriteThumbnailTiff(IDataStream* stream, PackView thumbnail);

// Makes a new picture file of the pixels of an old one. Safe to call from any thread, for different pictures.
#pragma once

#include "base/bytes/byte_order.h"
#include "plugins/processors/pixel/picture_rows.h"

struct IDataStream;

/// Crops, converts, turns, scales and filters as the parameters say, and writes the file to the position of `stream`,
/// which is empty. The sizes and crops are in pixels, and the resolution in dots per inch. `iptc` may be empty.
bool WritePixmapToStream(PictureRows& source, const CParameters& parameters, ByteSpan iptc, IDataStream* stream);

/// Rounds halves up. Nothing for a number of pixels that no picture can have.
std::optional<uint32_t> toPixels(double value);

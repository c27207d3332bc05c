// JPEG data without decoding its pixels: recognising it, reading its header, and turning it without
// loss. Bad data fail without an error report. A stream is left wherever the work stopped.
#pragma once

#include <cstdint>
#include <span>

#include "base/memory/handle.h"

struct IDataStream;

enum class JpegTransform : int32_t {
  kNone = 0,
  kFlipHorizontal = 1,
  kFlipVertical = 2,
  kTranspose = 3,
  kTransverse = 4,
  kRotate90 = 5,  ///< Clockwise.
  kRotate180 = 6,
  kRotate270 = 7,
};

bool jpegIsJPEGBuffer(std::span<const uint8_t> bytes);
bool jpegIsJPEGStream(IDataStream* stream);

/// Any output may be null.
bool jpegGetInfoBuffer(std::span<const uint8_t> bytes, int32_t* width, int32_t* height, int32_t* bitsPerPixel);
bool jpegGetInfoStream(IDataStream* stream, int32_t* width, int32_t* height, int32_t* bitsPerPixel);

/// Whether the transformation can move every block, so that nothing is lost at the edges and it can be taken back.
bool jpegTransformIsPerfect(std::span<const uint8_t> bytes, JpegTransform transform);
/// Keeps all markers. `trim` drops the partial blocks at the edges that the transformation cannot move.
bool jpegTransformBuffer(std::span<const uint8_t> bytes, JpegTransform transform, bool trim, Handle& result);
/// Replaces the contents of `destination`, which must be another stream than `source`.
bool jpegTransformStream(IDataStream* source, JpegTransform transform, bool trim, IDataStream* destination);

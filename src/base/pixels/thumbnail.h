// A thumbnail is a record pack with a compressed picture: the form in which catalogs store it and
// servers send it. The functions keep no state; one thread uses a thumbnail at a time.
#pragma once

#include "base/pixels/pixel_map.h"
#include "platform/com/four_cc.h"

namespace thumbnail {

inline constexpr FourCC kWidth = "TWid"_fcc;
inline constexpr FourCC kHeight = "THei"_fcc;
inline constexpr FourCC kDepth = "TBpp"_fcc;
inline constexpr FourCC kColorKind = "TCol"_fcc;
inline constexpr FourCC kHighQuality = "TQua"_fcc;
inline constexpr FourCC kCompression = "TCom"_fcc;
/// Without this item a thumbnail has no picture.
inline constexpr FourCC kData = "TDat"_fcc;
inline constexpr FourCC kMean = "TMea"_fcc;
inline constexpr FourCC kDeviation = "TStd"_fcc;

enum ColorKind : int32_t { kGrey = 1, kColor = 2 };
enum Compression : int32_t { kUncompressed = 0, kLzw = 1, kJpeg = 2, kPng = 3 };

}  // namespace thumbnail

bool uthNewEmptyThumbnail(Handle& thumbnail);
/// 0 by 0 for a thumbnail without a picture.
bool uthGetThumbnailSize(Handle thumbnail, int32_t& width, int32_t& height);

/// Makes a new thumbnail, with as few bits a pixel as the picture needs.
bool uthCompressThumbnail(const PixelMap& map, bool highQuality, Handle& thumbnail);
/// Makes a new map. A JPEG thumbnail is reduced towards the wanted size, in which 0 is no wish.
bool uthDecompressThumbnail(Handle thumbnail, int32_t wantedWidth, int32_t wantedHeight, PixelMap& map);

bool uthAddMeasurement(Handle thumbnail, int32_t mean, int32_t deviation);
/// The stored measurements, which are first taken and stored if need be; 0 when that fails.
bool uthMeasureThumbnail(Handle thumbnail, int32_t& mean, int32_t& deviation);

/// These two report no errors, and drop the measurements.
bool uthOptimizeThumbnail(Handle thumbnail);
bool uthRotateThumbnail(Handle thumbnail, int32_t quarterTurns);

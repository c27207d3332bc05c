// Tells the three kinds of metafile apart, and how large their drawings are.
#pragma once

#include "base/text/cxstring.h"
#include "interfaces/values/data_stream.h"
#include "platform/gui/types.h"

/// In the order of the filter's formats.
enum class MetafileKind : int32_t { kPlain, kEnhanced, kPlaceable };

/// What stands before the plain metafile in a placeable one.
inline constexpr uint64_t kPlaceableHeaderSize = 22;

struct tMetafileInfo {
  static constexpr double kResolution = 96;  ///< Pixels per inch.

  /// A plain metafile does not say how large it is, and gets this size.
  int32_t pixelWidth = 640;
  int32_t pixelHeight = 480;
  double width = 640 / kResolution;  ///< Inches.
  double height = 480 / kResolution;
  /// The program that made an enhanced metafile.
  CXString description{};
};

/// False also for a metafile whose drawing has no area. Reports nothing.
bool IsMetafileOfFormat(IDataStream* stream, MetafileKind kind);
/// Fails only for what isn't of that kind.
bool ReadMetafileInfo(IDataStream* stream, MetafileKind kind, tMetafileInfo* info);

// What a layout picture says about the fine picture that it stands for. OPI servers write this in comments of their
// own, in a TIFF tag, or in segments of a JPEG file. No state.
#pragma once

#include <optional>

#include "base/text/cxstring.h"
#include "interfaces/assets/asset_access.h"

enum class OpiKind : int32_t {
  kImageComment = 2,
  kHelios = 3,  ///< Also the tag, the segments, and files that are paired by their names.
  kComposite = 4,
  kSamplePath = 5,
  kLinoPrint = 6,
  kPressTouch = 7,
  kNineBits = 8,
};

struct OpiReference {
  OpiKind kind;
  int32_t kindName;  ///< In the plug-in's string list.
  CXString name;     ///< A file name, or a path in the syntax of the machine that wrote it. Never empty.
};

inline constexpr int32_t kHeliosName = 1207;

enum class PictureFileKind { kPostScript, kTiff, kJpeg, kPdf };

/// Nothing for any other file.
std::optional<PictureFileKind> DetectFileKind(IDataStream* stream);
/// Nothing when the file names no other. `ownName` is that of the file.
std::optional<OpiReference> ReadReference(IDataStream* stream, const CXString& ownName);

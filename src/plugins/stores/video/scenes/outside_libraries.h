// The two libraries that find scenes and decode MPEG videos. Each is loaded once, when first asked for, and may be
// missing. Safe to call from any thread.
#pragma once

#include "interfaces/video/decoder_library.h"
#include "interfaces/video/shot_library.h"

/// Null when the library, or one of its functions, is missing.
const ShotLibrary* findShotLibrary();
const DecoderLibrary* findDecoderLibrary();

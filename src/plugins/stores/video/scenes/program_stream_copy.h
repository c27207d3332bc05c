// A program stream with the video of an MPEG elementary or transport stream, kept beside its file as "<file>.tmp".
// Other files of that name are the user's own, and are neither read nor changed.
#pragma once

#include <string>

#include "plugins/sdk/video/video_kind.h"

/// The path of a whole copy that is newer than the video; empty when there is none.
std::string findProgramStreamCopy(IAssetAccess* video);
/// False when there is neither a copy nor a way to make one.
bool makeProgramStreamCopy(IAssetAccess* video, tVideoKind kind);

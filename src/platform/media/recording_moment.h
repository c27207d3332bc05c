// When a recorder made a sound. Programs that edit it keep that or drop it, so it tells an edited
// sound from the next one that has the same name. No state.
#pragma once

#include <string>

namespace media {

/// In the form of a photo's moment. Empty for what programs have mixed or exported, as they would write another one
/// each time.
std::string recordingMomentOf(const std::string& path);

}  // namespace media

// When and with which camera a photo was taken, or a movie. Editors keep that, so it tells an edited photo from another
// one that has the same name. No state.
#pragma once

#include <string>

namespace media {

/// A text that no other moment has. Empty for a file that doesn't tell, or that cannot be read.
std::string photoMomentOf(const std::string& path);
/// Whether it is that of a movie, which changes each time somebody exports it.
bool isMovieMoment(const std::string& moment);

}  // namespace media

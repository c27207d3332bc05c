// What FFmpeg knows about a movie, in the media layer's terms.
#pragma once

#include "platform/media/ffmpeg/container.h"

namespace media {

/// Lists the tracks in the order of the streams; size and frame rate are left to the caller.
MovieInfo describeMovie(const Container& container);
Orientation orientationOf(const AVStream& stream);
std::string findAnnotation(const Container& container, Annotation which);

}  // namespace media

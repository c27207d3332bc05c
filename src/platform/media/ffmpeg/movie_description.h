// What FFmpeg knows about a movie, in the media layer's terms.
#pragma once

#include "platform/media/ffmpeg/container.h"

namespace media {

/// Lists the tracks in the order of the streams; size and frame rate are left to the caller.
MovieInfo describeMovie(const Container& container);
/// Of the streams with pictures of that kind; null when there is none.
AVStream* largestStream(const Container& container, const MovieInfo& info, TrackKind kind);
Orientation orientationOf(const AVStream& stream);
std::string findAnnotation(const Container& container, Annotation which);

}  // namespace media

/*
 * Connects the abstract movie classes to the decoding backend: each factory asks loadBackend() for
 * it, answers kUnavailable when there is none, and otherwise hands on its arguments and returns
 * the backend's result.
 */
#include "platform/media/movie.h"

#include <algorithm>

#include "platform/media/backend.h"

namespace media {

// The first match in the order of tracks. The pointer leads into that vector, so it is valid only
// while this object lives and its tracks stay unchanged.
const Track* MovieInfo::firstTrack(TrackKind kind) const {
  const auto track = std::ranges::find(tracks, kind, &Track::kind);
  return track == tracks.end() ? nullptr : &*track;
}

Result<std::unique_ptr<Movie>> Movie::open(ByteSource& source, std::string_view extension) {
  const Backend* backend = loadBackend();
  if (!backend) return Status::kUnavailable;
  return backend->openMovie(source, extension);
}

Result<std::unique_ptr<FrameReader>> FrameReader::open(ByteSource& source, std::string_view extension) {
  const Backend* backend = loadBackend();
  if (!backend) return Status::kUnavailable;
  return backend->openFrames(source, extension);
}

Result<std::unique_ptr<SoundReader>> SoundReader::open(ByteSource& source, std::string_view extension) {
  const Backend* backend = loadBackend();
  if (!backend) return Status::kUnavailable;
  return backend->openSound(source, extension);
}

Result<std::unique_ptr<MovieWriter>> MovieWriter::create(const std::string& path, const MovieFormat& format) {
  const Backend* backend = loadBackend();
  if (!backend) return Status::kUnavailable;
  return backend->createMovie(path, format);
}

}  // namespace media

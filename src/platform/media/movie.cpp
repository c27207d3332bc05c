#include "platform/media/movie.h"

#include "platform/media/backend.h"

namespace media {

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

#include "platform/media/movie.h"

#include "platform/media/backend.h"

namespace media {

Result<std::unique_ptr<Movie>> Movie::open(ByteSource& source, std::string_view extension) {
  const Backend* backend = loadBackend();
  if (!backend) return Status::kUnavailable;
  return backend->openMovie(source, extension);
}

}  // namespace media

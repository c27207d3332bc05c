// Compressed Flash movies as if they were stored plainly. FFmpeg reads them too, but loses its place at the first jump.
#pragma once

#include "platform/media/byte_source.h"

namespace media {

/// Null for any other file. The source must outlive the answer.
std::unique_ptr<ByteSource> unpackFlash(ByteSource& source);

}  // namespace media

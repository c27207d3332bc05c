// Inside the media layer a failure is an exception; catchFailure() turns it into a Result at the
// border. It is never thrown through a C library.
#pragma once

#include <new>

#include "platform/media/status.h"

namespace media {

struct Failure {
  Status status;
};

/// The most that an importer may allocate for one block of pixels or of the file.
inline constexpr uint64_t kMaxBlockBytes = uint64_t{1} << 30;

inline void require(bool condition, Status otherwise = Status::kDamaged) {
  if (!condition) throw Failure{otherwise};
}

template <class Work>
auto catchFailure(Work&& work) -> Result<decltype(work())> {
  try {
    return work();
  } catch (const Failure& failure) {
    return failure.status;
  } catch (const std::bad_alloc&) {
    return Status::kTooLarge;
  }
}

}  // namespace media

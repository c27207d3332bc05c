// What a container's header says besides its content, so that no journal of another state fits it: a counter, which one
// file does not repeat soon, and a random number, which tells apart copies that were changed equally often.
// The last page repeats it. Programs that copy the file read that last, so in a copy that was made during a checkpoint
// it is the later one. Earlier versions of this program renew only the header's.
#pragma once

#include <optional>
#include <random>

#include "engine/storage/io/bytes.h"

namespace storage {

class File;

struct StateMark {
  /// It lies within so many bytes of the container.
  static constexpr size_t kEnd = 22;

  static StateMark in(Bytes header) { return {load<uint16_t>(&header[kNumberAt]), header[kCounterAt]}; }
  void writeTo(MutableBytes header) const {
    store(&header[kNumberAt], number);
    header[kCounterAt] = counter;
  }
  /// Nothing where the page doesn't repeat any.
  static std::optional<StateMark> atEndOf(Bytes lastPage);
  /// That page begins with a checksum of its other bytes, and has room at its end.
  void writeToEndOf(MutableBytes lastPage) const;
  /// Into the header, and into the last page if that has one.
  void writeTo(File& container) const;
  bool operator==(const StateMark&) const = default;
  bool isLaterThan(const StateMark& other) const { return static_cast<int8_t>(counter - other.counter) > 0; }
  static bool covers(size_t offset) {
    return offset == kCounterAt || (offset >= kNumberAt && offset < kNumberAt + sizeof number);
  }

  /// For a new state, which no journal so far may fit.
  void renew() {
    ++counter;
    number = static_cast<uint16_t>(std::random_device()());
  }

  uint16_t number = 0;  ///< In the place of a minor version, which no program looks at.
  uint8_t counter = 0;  ///< Of checkpoints and recoveries.

  static constexpr size_t kSizeAtEnd = 4;

 private:
  static constexpr size_t kNumberAt = 6, kCounterAt = 21;
};

}  // namespace storage

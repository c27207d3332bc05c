// Memory for pictures that have to be held whole while they are decoded, such as progressive JPEGs. The threads of a
// run share it, so that a folder of large ones does not take all of the machine's.
#pragma once

#include <cstdint>

namespace media {

class DecodingRoom {
 public:
  /// Waits for others to finish when there is not enough left. A picture that is larger than all of it is decoded
  /// alone, and a small one never waits.
  explicit DecodingRoom(uint64_t bytes);
  DecodingRoom(const DecodingRoom&) = delete;
  DecodingRoom& operator=(const DecodingRoom&) = delete;
  ~DecodingRoom();

 private:
  const uint64_t bytes_;
};

}  // namespace media

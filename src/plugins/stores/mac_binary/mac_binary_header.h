// The head of a MacBinary file, which holds one Macintosh file with both of its forks. The data fork follows the head,
// and the resource fork the data; each is padded to a multiple of 128 bytes.
#pragma once

#include <optional>
#include <vector>

#include "base/text/cxstring.h"
#include "interfaces/values/data_stream.h"

struct MacBinaryHeader {
  static constexpr uint32_t kSize = 128;

  /// Nothing, with no error, for a stream that is no MacBinary file. The forks may still lie beyond its end.
  static std::optional<MacBinaryHeader> read(IDataStream* file);

  /// How many zero bytes follow a fork of that length.
  static constexpr uint32_t paddingAfter(uint32_t length) { return -length % kSize; }
  uint64_t resourceOffset() const { return uint64_t{kSize} + dataLength + paddingAfter(dataLength); }

  /// Of the name, 31 characters are kept.
  std::vector<uint8_t> toBytes() const;

  CXString name;
  CXString type;
  CXString creator;
  uint16_t finderFlags = 0;
  uint32_t dataLength = 0;
  uint32_t resourceLength = 0;
  uint32_t created = 0;  ///< Seconds since 1970.
  uint32_t modified = 0;
};

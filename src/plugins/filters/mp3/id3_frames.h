// The frames in an ID3 tag of version 2.
#pragma once

#include <functional>
#include <optional>
#include <string_view>
#include <vector>

#include "base/bytes/byte_reader.h"

class Id3Frames {
 public:
  static constexpr size_t kHeaderSize = 10;

  struct Header {
    uint8_t version = 0;
    uint8_t flags = 0;
    uint32_t size = 0;  ///< Of the body, without the footer that a tag of version 4 can have.
    bool hasFooter = false;

    uint64_t tagSize() const { return (hasFooter ? 2 : 1) * kHeaderSize + size; }
  };
  /// Nothing when the bytes begin with no such tag.
  static std::optional<Header> readHeader(ByteSpan bytes);

  Id3Frames() = default;
  /// `body` follows the header, and may be cut short.
  Id3Frames(const Header& header, std::vector<uint8_t> body);

  /// Three letters name a frame in version 2, and four in the later ones.
  bool hasShortNames() const { return version_ < 3; }
  /// Whether a frame may hold several texts. Older ones may have rubbish behind the first.
  bool hasTextLists() const { return version_ >= 4; }
  using Test = std::function<bool(ByteSpan content)>;
  /// The content of the first frame of that name, or the first that passes the test. A compressed or encrypted one
  /// counts as absent.
  std::optional<std::vector<uint8_t>> find(std::string_view name, const Test& test = {}) const;

 private:
  size_t nameSize() const { return hasShortNames() ? 3 : 4; }
  uint32_t readSize(ByteReader& reader) const;
  uint32_t sizeInVersion4(const ByteReader& reader, uint32_t plain) const;
  bool leadsOn(const ByteReader& reader, uint32_t size) const;
  std::optional<std::vector<uint8_t>> contentOf(ByteSpan bytes, uint16_t flags) const;

  uint8_t version_ = 0;
  bool isWhollyUnsynchronised_ = false;
  std::vector<uint8_t> body_;
  size_t start_ = 0;
};

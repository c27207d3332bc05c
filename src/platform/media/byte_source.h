// Random access to the bytes of a picture or movie, wherever they live. An importer reads its
// source from one thread at a time and never owns it.
#pragma once

#include <cstdint>
#include <memory>
#include <span>
#include <string>

namespace media {

class ByteSource {
 public:
  virtual ~ByteSource() = default;

  virtual uint64_t size() const = 0;
  /// Returns the number of bytes read, which is short only at the end or after an error.
  virtual size_t readAt(uint64_t offset, std::span<uint8_t> buffer) noexcept = 0;
};

/// Bytes in memory, which must outlive the source.
class MemorySource final : public ByteSource {
 public:
  explicit MemorySource(std::span<const uint8_t> bytes) : bytes_(bytes) {}

  uint64_t size() const override { return bytes_.size(); }
  size_t readAt(uint64_t offset, std::span<uint8_t> buffer) noexcept override;

 private:
  std::span<const uint8_t> bytes_;
};

/// Null when the path does not name a readable regular file.
std::unique_ptr<ByteSource> openFileSource(const std::string& path);

}  // namespace media

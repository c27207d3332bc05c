// The container of both older catalog generations: pages, parts that are made of pages, and blocks that follow one
// another in a part. Numbers have the byte order of the machine that wrote the file. One thread uses a file at a time.
//
// The files may be damaged or cut short. What is missing reads as zeros, of which no block is made, so only the
// records that it held are lost. The file is never written to.
#pragma once

#include <vector>

#include "base/bytes/byte_reader.h"
#include "base/pack/pack.h"
#include "platform/system/file.h"

class CXString;

struct tDbBlockHeader {
  static constexpr uint32_t kSize = 20;

  bool isDeleted() const { return (flags & 1) != 0; }

  uint32_t selfOffset = 0;  ///< 0 before the first block.
  uint32_t flags = 0;
  uint32_t checksum = 0;
  uint32_t key = 0;
  uint32_t length = 0;
};

/// A part of the file.
struct PagedPart {
  std::vector<uint32_t> pages;
  uint64_t end = 0;  ///< Where its blocks end.
};

class PagedFile {
 public:
  static constexpr uint32_t kPageSize = 32768;
  static constexpr size_t kHeadSize = 6;

  /// Whether the file begins as a catalog of that version. Reports no error.
  static bool hasVersion(const CXString& path, uint16_t version, size_t headerSize);

  bool open(const CXString& path, uint16_t version);

  ByteOrder order() const { return order_; }
  uint64_t size() const { return size_; }
  /// Bytes by their place in the file; fewer than asked for at its end.
  std::vector<uint8_t> readAt(uint64_t offset, size_t count) const;
  /// Bytes by their place in a part. False when some lie outside the file; these are zeros.
  bool read(const PagedPart& part, uint64_t position, MutableByteSpan destination);
  /// The third word of a part with records. Nothing when it lies outside the file.
  std::optional<uint32_t> readRecordCount(const PagedPart& part);
  /// The second word of such a part in version 6: the highest ID that a record has had. 0 when it can't be read.
  uint32_t readLastID(const PagedPart& part);

  /// Steps to the next block whose header is sound, deleted or not. False at the end.
  bool nextBlock(const PagedPart& part, tDbBlockHeader* block);
  /// In this machine's byte order. None, with no error, when the data are damaged.
  Pack loadBlock(const PagedPart& part, const tDbBlockHeader& block);

 private:
  struct Head {
    ByteOrder order;
    uint16_t version;
  };

  static std::optional<Head> readHead(const platform::File& file);
  bool isInFile(uint32_t page) const { return uint64_t{page} * kPageSize < size_; }
  bool readHeader(const PagedPart& part, uint64_t position, tDbBlockHeader* block);
  bool findBlock(const PagedPart& part, uint64_t position, tDbBlockHeader* block);

  platform::File file_;
  uint64_t size_ = 0;
  ByteOrder order_ = ByteOrder::kNative;
  std::vector<uint8_t> cached_ = std::vector<uint8_t>(kPageSize);
  std::optional<uint32_t> cachedPage_;
};

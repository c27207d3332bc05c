// The directory of a container: which physical pages make up each logical file. Slot 0 lists the free pages.
// It takes no lock; its owner, the super page, is guarded by the container.
#pragma once

#include <optional>
#include <vector>

#include "engine/storage/io/bytes.h"

/// The physical page numbers of one logical file, in order.
using CLFileMap = std::vector<uint32_t>;

class CPageMaps {
 public:
  static constexpr int32_t kFreeList = 0;
  static constexpr int32_t kVacant = -1;

  struct Format {
    std::endian order = std::endian::native;
    bool wideEntries = true;  ///< 32-bit page numbers; the older form has 17 bits.
  };
  struct Place {
    int32_t slot;
    size_t position;
  };

  /// Bytes of header area that `entries` wide map entries need.
  static uint64_t wideAreaSize(uint64_t entries);
  static int32_t slotCapacity(Format format);
  /// The least pages of header area for a container of that size.
  static uint32_t headerPagesFor(uint64_t pageCount, Format format);

  /// The number of logical files that the directory in a header area names.
  static int32_t countFiles(storage::Bytes area, Format format);
  /// Whether a header area with so many entries passes its checksum; always true in the older form, which has none.
  static bool isIntact(storage::Bytes area, Format format, size_t entries);
  /// As stored; for the newer form only.
  static uint32_t checksumIn(storage::Bytes area, Format format);
  /// Where the directory has the length of a logical file.
  static size_t lengthAt(int32_t slot);

  /// The page numbers of all files, one behind the other, as far as the area has room for `entries`.
  static CLFileMap entriesIn(storage::Bytes area, Format format, size_t entries);

  /// Reads the maps from the header area. False when they fail their checksum; throws when they cannot be followed.
  bool load(storage::Bytes area, Format format, int32_t fileCount);
  /// Writes them into a header area that is all zeros behind the container header.
  void write(storage::MutableBytes area, Format format) const;
  void clear() { slots_.clear(); }

  int32_t slotCount() const { return static_cast<int32_t>(slots_.size()); }
  /// In pages; kVacant for a slot that is not in use.
  int32_t length(int32_t slot) const;
  /// The slot must be in use.
  CLFileMap& map(int32_t slot) { return *slots_[slot]; }
  const CLFileMap& map(int32_t slot) const { return *slots_[slot]; }

  /// Takes the lowest vacant slot.
  int32_t createFile();
  /// The slot must be vacant.
  void createFileAt(int32_t slot);
  void deleteFile(int32_t slot);
  void appendPage(int32_t slot, uint32_t page) { map(slot).push_back(page); }
  void removeEntry(size_t position, int32_t slot);
  /// Moves the last page of one file to the end of another.
  void movePage(int32_t from, int32_t to);
  std::optional<Place> findPage(uint32_t page) const;
  uint64_t totalEntries() const;
  /// The slots in use, with the free list.
  int32_t fileCount() const;
  /// Whether every data page is listed exactly once, and no other page is.
  bool verify(uint32_t headerPages, uint32_t pageCount) const;

 private:
  std::vector<std::optional<CLFileMap>> slots_;
};

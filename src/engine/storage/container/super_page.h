// The header area of a container, and with it the allocation of pages to logical files.
// It takes no lock and reads and writes pages behind the cache's back, which is safe because the cache knows pages
// by their logical numbers only. Failures are thrown as StorageError.
#pragma once

#include "engine/storage/container/container_kind.h"
#include "engine/storage/container/page_maps.h"
#include "engine/storage/io/journaled_file.h"

class CSuperPage {
 public:
  struct Reservation {
    bool used = false;
    bool created = false;
  };

  CSuperPage(storage::JournaledFile& file, ContainerKind kind) : file_(file), kind_(kind) {}

  /// Reads and checks the header and loads the page maps.
  void readHeader();
  /// Whether the header's page count is the length of the file.
  bool checkGeometry() const;
  /// Whether the maps passed their checksum and list every data page once.
  bool verifyMaps() const { return mapsIntact_ && maps_.verify(headerPages(), pageCount_); }
  void setDefaults(const ContainerFormat& format);
  void writeInitial();
  /// Writes those blocks of the header area that have changed. A temporary container writes nothing.
  void flush();

  int32_t newLogicalFile();
  void deleteLogicalFile(int32_t file);
  void setLogicalFileSize(int32_t file, int32_t pages);
  /// The new pages read as zeros, except in a temporary container. Nothing changes when the disk is full.
  void growLogicalFile(int32_t file, int32_t pages);
  void shrinkLogicalFile(int32_t file, int32_t pages);
  void growContainer(uint32_t pages);
  /// Creates a logical file for each entry but the first, so that files can be given fixed numbers.
  void reserveLogicalFiles(std::span<Reservation> table);
  void releaseReservedLogicalFiles(std::span<const Reservation> table);

  /// Makes the maps and the page count agree with the file. A logical file wins a page against the free list,
  /// and gets a blank page for one that it has lost.
  void repair();
  /// Moves pages down into the holes and cuts the free pages off.
  void compact();
  /// Copies the header area, never marked for repair, to the start of `target` and gives that the container's size.
  void backupTo(storage::File& target) const;
  void markNeedsRepair(bool needed = true);

  bool needsRepair() const;
  ContainerKind kind() const { return kind_; }
  uint16_t version() const { return version_; }
  uint16_t minorVersion() const { return minorVersion_; }
  std::endian byteOrder() const { return order_; }
  uint32_t headerPages() const { return headerPages_; }
  uint32_t pageCount() const { return pageCount_; }
  int32_t logicalFileCount() const { return fileCount_; }
  int32_t freePages() const { return maps_.length(CPageMaps::kFreeList); }
  bool isHeaderPage(uint32_t page) const { return page < headerPages_; }
  const CPageMaps& maps() const { return maps_; }

 private:
  bool hasWideMaps() const { return version_ >= kCurrentFormatVersion; }
  CPageMaps::Format mapFormat() const { return {order_, hasWideMaps()}; }
  void checkVersion() const;
  std::vector<uint8_t> encodeHeaderArea() const;
  void writeHeaderArea();
  uint32_t headerPagesFor(uint64_t entries) const;
  void takeNextPageForHeader();
  void replaceLostPages();
  void copyPage(uint32_t from, uint32_t to);
  void clearPage(uint32_t page);

  storage::JournaledFile& file_;
  const ContainerKind kind_;
  std::endian order_ = std::endian::native;
  uint16_t version_ = 0;
  uint16_t minorVersion_ = 0;
  uint32_t headerPages_ = 0;
  uint32_t pageCount_ = 0;
  uint8_t flags_ = 0;
  uint8_t reserved_ = 0;
  int16_t fileCount_ = 0;
  CPageMaps maps_;
  bool mapsIntact_ = true;
  bool dirty_ = false;
  std::vector<uint8_t> written_;  ///< The header area as the file has it.
  std::vector<bool> blank_;       ///< By page: known to hold only zeros.
};

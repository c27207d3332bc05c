// The header area of a container, and with it the allocation of pages to logical files.
// It takes no lock, but for prepareCheckpoint(), and reads and writes pages behind the cache's back, which is safe
// because the cache knows pages by their logical numbers only. Failures are thrown as StorageError.
#pragma once

#include <shared_mutex>

#include "engine/storage/container/container_kind.h"
#include "engine/storage/container/header_rescue.h"
#include "engine/storage/container/safety_copy.h"
#include "engine/storage/io/state_mark.h"

class CSuperPage {
 public:
  /// The files of which the container keeps a second copy: the table definitions and the settings.
  static constexpr int32_t kDefinitionsFile = 1, kSettingsFile = 4;

  struct Reservation {
    bool used = false;
    bool created = false;
  };

  CSuperPage(storage::JournaledFile& file, ContainerKind kind) : file_(file), kind_(kind) {}

  /// Reads and checks the header and loads the page maps.
  void readHeader();
  /// For a header area that cannot be read or fails its checks: finds out what it said. False when the file tells
  /// nothing, which leaves the maps as they were read.
  bool rescue(const storage::PageSurvey& survey);
  /// Whether the header's page count is the length of the file.
  bool checkGeometry() const;
  /// Whether the maps passed their checksum and list every data page once.
  bool verifyMaps() const { return mapsIntact_ && maps_.verify(headerPages(), pageCount_); }
  void setDefaults(const ContainerFormat& format);
  void writeInitial();
  /// Writes those blocks of the header area that have changed. A temporary container writes nothing.
  void flush();
  bool hasChanged() const { return dirty_; }
  /// For a file that a journal has brought to another state: none may fit its next one.
  void renewMark();
  /// To be called before each commit that is followed by a checkpoint: brings the second copy up to date, and changes
  /// the first sector, so that no journal fits an older state of the file. Others may read the maps meanwhile, whose
  /// lock is taken only if they must change.
  void prepareCheckpoint(bool updatesCopy, std::shared_mutex& mapsLock);
  /// Whether the file's first page was read before a checkpoint, and its end after it had begun.
  bool isTornCopy() const;
  /// The second copy, whether or not the maps still lead to it; empty if there is none.
  storage::SafetyCopy savedCopy() const;

  int32_t newLogicalFile();
  void deleteLogicalFile(int32_t file);
  void setLogicalFileSize(int32_t file, int32_t pages);
  /// The new pages read as zeros, except in a temporary container. Nothing changes when the disk is full.
  void growLogicalFile(int32_t file, int32_t pages);
  void shrinkLogicalFile(int32_t file, int32_t pages);
  /// Makes the file grow until so many pages are free.
  void claimFreePages(int32_t pages);
  void growContainer(uint32_t pages);
  void addFreePages(uint32_t newCount);
  /// Creates a logical file for each entry but the first, so that files can be given fixed numbers.
  void reserveLogicalFiles(std::span<Reservation> table);
  void releaseReservedLogicalFiles(std::span<const Reservation> table);

  /// Makes the maps and the page count agree with the file. A logical file wins a page against the free list,
  /// and gets a blank page for one that it has lost.
  void repair();
  /// Moves up to so many pages down into the holes, and when no more are left to move cuts the free pages off. Whether
  /// it has finished.
  bool compact(uint32_t mostMoves);
  /// Copies the header area to the start of `target`, marked for repair if `damaged`, and gives that the container's
  /// size.
  void backupTo(storage::File& target, bool damaged) const;
  void markNeedsRepair(bool needed = true);

  bool needsRepair() const;
  ContainerKind kind() const { return kind_; }
  uint16_t version() const { return version_; }
  std::endian byteOrder() const { return order_; }
  uint32_t headerPages() const { return headerPages_; }
  uint32_t pageCount() const { return pageCount_; }
  /// The format has no larger page numbers.
  uint64_t pageLimit() const;
  /// Without the second copy.
  int32_t logicalFileCount() const { return fileCount_ - (hasSafetyCopy_ ? 1 : 0); }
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
  int32_t safetyCopySlot() const { return CPageMaps::slotCapacity(mapFormat()) - 1; }
  bool findSafetyCopySlot() const;
  void updateSafetyCopy(std::shared_mutex& mapsLock);
  bool takeLastPage(std::shared_mutex& mapsLock);
  std::vector<uint8_t> readLastPage() const;
  void repeatMark();
  std::vector<uint8_t> readFile(int32_t file) const;
  void copyPage(uint32_t from, uint32_t to);
  void clearPage(uint32_t page);

  storage::JournaledFile& file_;
  const ContainerKind kind_;
  std::endian order_ = std::endian::native;
  uint16_t version_ = 0;
  uint32_t headerPages_ = 0;
  uint32_t pageCount_ = 0;
  uint8_t flags_ = 0;
  storage::StateMark mark_;
  int16_t fileCount_ = 0;
  CPageMaps maps_;
  bool mapsIntact_ = true;
  bool hasSafetyCopy_ = false;
  bool dirty_ = false;
  std::vector<uint8_t> written_;  ///< The header area as the file has it.
  std::vector<bool> blank_;       ///< By page: known to hold only zeros.
};

/*
 * Keeps the header area of a container in memory: the page lists, the page counts and the state
 * mark. readHeader(), rescue() or setDefaults() fills this state, changes to it set dirty_, and
 * flush() encodes and writes it. Pages behind the header area belong to a logical file or to the
 * free list, so files change size by passing page numbers between lists, and growContainer() adds
 * pages when the free list runs short. The header area itself can expand only into the page behind
 * it, whose content first has to move.
 */
#include "engine/storage/container/super_page.h"

#include <array>

#include "engine/storage/io/storage_error.h"
#include "platform/com/four_cc.h"

using namespace storage;

namespace {

constexpr size_t kTypeAt = 0, kVersionAt = 4, kAreaSizeAt = 8, kPageSizeAt = 12;
constexpr size_t kPageCountAt = 16, kFlagsAt = 20, kFileCountAt = 22;
constexpr size_t kHeaderSize = 24;

constexpr uint8_t kNeedsRepair = 1;
constexpr uint32_t kNarrowHeaderPages = 9;
constexpr uint64_t kNarrowPageLimit = 0x20000;
constexpr uint64_t kWidePageLimit = uint64_t{1} << 26;  // 2 TB, well above what a catalog lets itself reach
// Small requests still add eight pages, so that not every new page resizes the file.
constexpr uint32_t kLeastGrowth = 8;
// Page 0 is always part of the header area, so no logical file can own it and its number is free
// to mean a lost page.
constexpr uint32_t kLostPage = 0;
constexpr int32_t kFreeList = CPageMaps::kFreeList;

uint32_t typeCodeOf(ContainerKind kind) {
  if (kind == ContainerKind::kCatalog) return ".kcf"_fcc;
  return kind == ContainerKind::kBackup ? "PcBk"_fcc : "PcTm"_fcc;
}

uint64_t bytesOf(uint64_t pages) { return pages * kPageSize; }

}  // namespace

void CSuperPage::readHeader() {
  std::array<uint8_t, kHeaderSize> header;
  file_.read(0, header);
  // The type code reveals the byte order, and every later field is read with it. If the foreign
  // order does not match, the native one is assumed and the next check decides.
  order_ = load<uint32_t>(&header[kTypeAt], kForeignOrder) == typeCodeOf(kind_) ? kForeignOrder : std::endian::native;
  require(load<uint32_t>(&header[kTypeAt], order_) == typeCodeOf(kind_),
          kind_ == ContainerKind::kCatalog ? Fault::kNotACatalog : Fault::kNotAContainer);
  version_ = load<uint16_t>(&header[kVersionAt], order_);
  checkVersion();

  const auto areaSize = load<uint32_t>(&header[kAreaSizeAt], order_);
  headerPages_ = areaSize / kPageSize;
  pageCount_ = load<uint32_t>(&header[kPageCountAt], order_);
  flags_ = header[kFlagsAt];
  mark_ = StateMark::in(header);
  fileCount_ = load<int16_t>(&header[kFileCountAt], order_);

  // The area may be larger than its maps need, since it never shrinks, but not larger than any maps could need.
  const bool areaFits = hasWideMaps() ? headerPages_ >= 1 && headerPages_ <= headerPagesFor(kWidePageLimit)
                                      : headerPages_ == kNarrowHeaderPages;
  // All this has to hold before the area is allocated and read. The file count is limited to the
  // slots of the directory, which maps_.load() walks until it has found that many files.
  require(load<uint32_t>(&header[kPageSizeAt], order_) == kPageSize && areaSize % kPageSize == 0 && areaFits &&
              areaSize <= file_.size() && headerPages_ <= pageCount_ && fileCount_ >= 1 &&
              fileCount_ <= CPageMaps::slotCapacity(mapFormat()),
          Fault::kBadContainer);

  written_.resize(areaSize);
  file_.read(0, written_);
  // Maps that fail their checksum but can be followed do not stop the opening; the result is only
  // remembered. Maps that cannot be followed throw.
  mapsIntact_ = maps_.load(written_, mapFormat(), fileCount_);
  hasSafetyCopy_ = findSafetyCopySlot();
}

// Takes the place of readHeader() for a damaged header area. The members change only once nothing
// speaks against a rescue, so a return of false leaves them as they were.
bool CSuperPage::rescue(const PageSurvey& survey) {
  std::array<uint8_t, kHeaderSize> header;
  file_.read(0, header);
  // A legible type code of another kind, in either byte order, means that the file is not a
  // damaged one of this kind.
  for (const ContainerKind other : {ContainerKind::kCatalog, ContainerKind::kBackup, ContainerKind::kTemporary}) {
    const auto hasTypeOf = [&](std::endian order) {
      return load<uint32_t>(&header[kTypeAt], order) == typeCodeOf(other);
    };
    if (other != kind_ && (hasTypeOf(std::endian::native) || hasTypeOf(kForeignOrder))) return false;
  }
  std::optional<RescuedHeader> rescued = rescueHeader(file_, survey);
  if (!rescued) return false;

  order_ = rescued->format.order;
  const uint16_t version = rescued->format.wideEntries       ? kCurrentFormatVersion
                           : kind_ == ContainerKind::kBackup ? kBackupFormatVersion
                                                             : kOldFormatVersion;
  const auto statedVersion = load<uint16_t>(&header[kVersionAt], order_);
  // The copy of a catalog from a later version of the program says the same.
  if (statedVersion > kCurrentFormatVersion) {
    // A higher version number can be real or the result of damage. The safety copy decides: if it
    // states the same number, the file is left alone.
    const std::optional<SafetyCopy> copy = SafetyCopy::find(file_);
    if (copy && load<uint16_t>(&copy->headerArea[kVersionAt], order_) == statedVersion) return false;
  }
  version_ = version;
  mark_ = StateMark::in(header);
  headerPages_ = rescued->headerPages;
  maps_ = std::move(rescued->maps);
  // Derived from the maps instead of the header, whose count may be damaged: 2 header pages and
  // 500 entries make 502 pages.
  pageCount_ = headerPages_ + static_cast<uint32_t>(maps_.totalEntries());
  fileCount_ = static_cast<int16_t>(maps_.fileCount());
  // Holds what is really on the disk, damage included, so that writeHeaderArea() finds the blocks
  // that differ and replaces them.
  written_.resize(bytesOf(headerPages_));
  file_.read(0, written_);
  // Stays false until repair() has made the maps consistent.
  mapsIntact_ = false;
  hasSafetyCopy_ = findSafetyCopySlot();
  return true;
}

void CSuperPage::checkVersion() const {
  if (kind_ == ContainerKind::kBackup) return require(version_ == kBackupFormatVersion, Fault::kBadBackupVersion);
  require(version_ == kOldFormatVersion || version_ == kCurrentFormatVersion, Fault::kBadCatalogVersion);
}

bool CSuperPage::checkGeometry() const { return bytesOf(pageCount_) == file_.size(); }

void CSuperPage::setDefaults(const ContainerFormat& format) {
  order_ = format.foreignByteOrder ? kForeignOrder : std::endian::native;
  version_ = kind_ == ContainerKind::kBackup ? kBackupFormatVersion : format.version;
  checkVersion();
  pageCount_ = headerPages_ = hasWideMaps() ? 1 : kNarrowHeaderPages;
  maps_.clear();
  // On cleared maps this creates slot 0, the free list. It counts as a file, hence the file count
  // of 1.
  maps_.createFile();
  fileCount_ = 1;
  dirty_ = true;
}

void CSuperPage::writeInitial() {
  file_.resize(bytesOf(headerPages_));
  writeHeaderArea();
}

void CSuperPage::flush() {
  // A temporary container is not opened again from its header, so its changes stay in memory.
  if (dirty_ && kind_ != ContainerKind::kTemporary) writeHeaderArea();
}

std::vector<uint8_t> CSuperPage::encodeHeaderArea() const {
  // The zeros matter: CPageMaps::write() only sets the high bits of narrow entries and does not
  // clear them.
  std::vector<uint8_t> area(bytesOf(headerPages_));
  store(&area[kTypeAt], typeCodeOf(kind_), order_);
  store(&area[kVersionAt], version_, order_);
  store(&area[kAreaSizeAt], static_cast<uint32_t>(area.size()), order_);
  store(&area[kPageSizeAt], kPageSize, order_);
  store(&area[kPageCountAt], pageCount_, order_);
  area[kFlagsAt] = flags_;
  mark_.writeTo(area);
  store(&area[kFileCountAt], fileCount_, order_);
  maps_.write(area, mapFormat());
  return area;
}

void CSuperPage::writeHeaderArea() {
  std::vector<uint8_t> area = encodeHeaderArea();
  // Forgotten meanwhile, so that the attempt after a failed one writes every block.
  const std::vector<uint8_t> before = std::exchange(written_, {});
  for (size_t offset = 0; offset < area.size(); offset += kBlockSize) {
    // Blocks that equal the last written state are skipped. Those beyond the end of `before` are
    // new, because the area has grown, and are always written.
    if (offset < before.size() && std::memcmp(&before[offset], &area[offset], kBlockSize) == 0) continue;
    file_.write(offset, Bytes(area).subspan(offset, kBlockSize));
  }
  // Follows the header so that both places carry the same mark_; isTornCopy() compares them.
  repeatMark();
  written_ = std::move(area);
  dirty_ = false;
}

std::vector<uint8_t> CSuperPage::readLastPage() const {
  std::vector<uint8_t> page(kPageSize);
  file_.read(bytesOf(pageCount_ - 1), page);
  return page;
}

void CSuperPage::repeatMark() {
  // The copy has no page yet if there was no room for one.
  if (!hasSafetyCopy_ || maps_.length(safetyCopySlot()) == 0) return;
  // The last page may belong to another file or be free. Writing the mark there would then destroy
  // data of that file, so it is left out.
  if (maps_.map(safetyCopySlot()).back() != pageCount_ - 1) return;
  std::vector<uint8_t> page = readLastPage();
  if (StateMark::atEndOf(page) == mark_) return;
  mark_.writeToEndOf(page);
  file_.write(bytesOf(pageCount_ - 1), page);
}

// Compares the mark at the end of the file with the one in the header. Only a later one at the end
// counts as torn; a missing or older one can come from a last page that did not belong to the
// safety copy.
bool CSuperPage::isTornCopy() const {
  try {
    const std::optional<StateMark> atEnd = StateMark::atEndOf(readLastPage());
    return atEnd && atEnd->isLaterThan(mark_);
  } catch (const StorageError&) {
    return false;  // a bad sector there must not keep the catalog from opening
  }
}

std::vector<uint8_t> CSuperPage::readFile(int32_t file) const {
  std::vector<uint8_t> content;
  if (maps_.length(file) == CPageMaps::kVacant) return content;
  content.resize(bytesOf(maps_.length(file)));
  MutableBytes rest = content;
  // The pages can lie anywhere in the container; the order of the map makes them one continuous
  // content.
  for (const uint32_t page : maps_.map(file)) {
    file_.read(bytesOf(page), rest.first(kPageSize));
    rest = rest.subspan(kPageSize);
  }
  return content;
}

// The slot number alone proves nothing, since an ordinary file may have taken it in a full
// directory. One page with the mark is enough, so a partly damaged copy still counts.
bool CSuperPage::findSafetyCopySlot() const {
  if (maps_.length(safetyCopySlot()) == CPageMaps::kVacant) return false;
  return std::ranges::any_of(maps_.map(safetyCopySlot()), [&](uint32_t page) {
    std::array<uint8_t, kHeaderSize> head;
    file_.read(bytesOf(page), head);
    return SafetyCopy::isPageOfOne(head);
  });
}

// The way through the maps is the short one. If it yields no whole copy, the entire file is
// searched, and if that fails too, the result is empty with generation 0.
SafetyCopy CSuperPage::savedCopy() const {
  std::optional<SafetyCopy> copy;
  if (hasSafetyCopy_) copy = SafetyCopy::decode(readFile(safetyCopySlot()));
  if (!copy) copy = SafetyCopy::find(file_);
  return std::move(copy).value_or(SafetyCopy());
}

void CSuperPage::renewMark() {
  mark_.renew();
  dirty_ = true;
}

// The mark is renewed first, so that the header and the last page both get the new one from
// flush(). A safety copy that finds no room is given up for this time.
void CSuperPage::prepareCheckpoint(bool updatesCopy, std::shared_mutex& mapsLock) {
  renewMark();
  try {
    if (updatesCopy) updateSafetyCopy(mapsLock);
  } catch (const StorageError& error) {
    if (!isLackOfRoom(error.fault())) throw;  // that must not keep the changes themselves from being saved
  }
  flush();
}

// Brings the copy up to date in an order that matters: first its slot and size, then its place at
// the end of the file, then the encoded header area, because each of the earlier steps changes the
// maps which that area contains. The lock is held only where the maps change.
void CSuperPage::updateSafetyCopy(std::shared_mutex& mapsLock) {
  const int32_t slot = safetyCopySlot();
  if (maps_.length(slot) != CPageMaps::kVacant && !hasSafetyCopy_) return;  // every slot is taken
  const std::optional<SafetyCopy> old = SafetyCopy::decode(readFile(slot));
  // The files of a damaged container may lack what the copy still has.
  if (needsRepair() && !old) return;
  // While repair is pending, the definitions and settings of the old copy are carried on and only
  // the header area is new.
  SafetyCopy copy = needsRepair() ? *old : SafetyCopy{0, {}, readFile(kDefinitionsFile), readFile(kSettingsFile)};
  copy.generation = old ? old->generation + 1 : 1;
  for (std::vector<uint8_t>* const file : {&copy.definitions, &copy.settings}) {
    while (!file->empty() && file->back() == 0) file->pop_back();
  }

  if (!hasSafetyCopy_) {
    const std::scoped_lock guard(mapsLock);
    maps_.createFileAt(slot);
    ++fileCount_;
    hasSafetyCopy_ = dirty_ = true;
  }
  // Growing can make the header area longer.
  for (copy.headerArea = encodeHeaderArea(); static_cast<uint32_t>(maps_.length(slot)) < copy.pagesNeeded();
       copy.headerArea = encodeHeaderArea()) {
    // A longer file adds map entries and can add header pages, which the copy has to hold as well.
    // The loop therefore encodes again after each growth until the size suffices.
    const std::scoped_lock guard(mapsLock);
    setLogicalFileSize(slot, static_cast<int32_t>(copy.pagesNeeded()));
  }
  const bool hasMoved = takeLastPage(mapsLock);
  if (hasMoved) copy.headerArea = encodeHeaderArea();
  // Flags and mark are left out of the copy. The mark changes with each checkpoint, so with it the
  // comparison below would never find equal content.
  copy.headerArea[kFlagsAt] = 0;
  StateMark().writeTo(copy.headerArea);
  // After a move the copy must be written even if nothing else is new, since its former last page
  // may have been overwritten with data of another file.
  if (!hasMoved && old && old->hasContentOf(copy)) return;
  // The file may be longer than needed, as it is not shortened here; all its pages are encoded so
  // that the stated count fits.
  const std::vector<uint8_t> pages = copy.encode(maps_.length(slot));
  for (size_t index = 0; index < maps_.map(slot).size(); ++index) {
    file_.write(bytesOf(maps_.map(slot)[index]), Bytes(pages).subspan(bytesOf(index), kPageSize));
  }
}

/// Gives the copy the last page of the file, which repeats the mark.
bool CSuperPage::takeLastPage(std::shared_mutex& mapsLock) {
  // Needs a copy of at least one page, as back() is taken from its map.
  const uint32_t last = pageCount_ - 1;
  uint32_t& own = maps_.map(safetyCopySlot()).back();
  // Nothing is to be done if the copy already ends the file, or if no list contains the last page
  // because it is a header page.
  const auto place = own == last ? std::nullopt : maps_.findPage(last);
  if (!place) return false;
  const std::scoped_lock guard(mapsLock);
  // Without room for this, the copy stays as it is.
  if (place->slot == kFreeList) {
    // The last page is free, so the copy's page moves there and its old place becomes free.
    copyPage(own, last);
  } else {
    // The last page is in use, so its content moves into the copy's page. The copy has lost that
    // page until the caller writes it anew.
    copyPage(last, own);
  }
  // The lists change only after the copying has succeeded, so a failure leaves them pointing at
  // the old places.
  std::swap(own, maps_.map(place->slot)[place->position]);
  dirty_ = true;
  return true;
}

int32_t CSuperPage::newLogicalFile() {
  require(fileCount_ < CPageMaps::slotCapacity(mapFormat()), Fault::kTooManyLogicalFiles);
  const int32_t file = maps_.createFile();
  ++fileCount_;
  dirty_ = true;
  return file;
}

void CSuperPage::deleteLogicalFile(int32_t file) {
  // Sends the pages to the free list first; with the slot deleted, their numbers would be in no
  // list at all.
  setLogicalFileSize(file, 0);
  if (file == safetyCopySlot()) hasSafetyCopy_ = false;
  maps_.deleteFile(file);
  --fileCount_;
  dirty_ = true;
}

void CSuperPage::setLogicalFileSize(int32_t file, int32_t pages) {
  const int32_t length = maps_.length(file);
  require(file > kFreeList && length != CPageMaps::kVacant && pages >= 0, Fault::kBadArgument);
  if (pages > length) growLogicalFile(file, pages - length);
  if (pages < length) shrinkLogicalFile(file, length - pages);
}

// Takes the number of entries, whereas the function of the same name in CPageMaps takes all pages
// of the container, header pages included.
uint32_t CSuperPage::headerPagesFor(uint64_t entries) const {
  if (!hasWideMaps()) return kNarrowHeaderPages;
  return static_cast<uint32_t>(divideUp(CPageMaps::wideAreaSize(entries), kPageSize));
}

uint64_t CSuperPage::pageLimit() const { return hasWideMaps() ? kWidePageLimit : kNarrowPageLimit; }

void CSuperPage::claimFreePages(int32_t pages) {
  while (freePages() < pages) growContainer(pages - freePages());
}

void CSuperPage::growLogicalFile(int32_t file, int32_t pages) {
  require(file > kFreeList && maps_.length(file) != CPageMaps::kVacant && pages >= 0, Fault::kBadArgument);
  claimFreePages(pages);

  // In ascending order, so that a file is read from the disk in the order of its pages.
  CLFileMap& free = maps_.map(kFreeList);
  // movePage() takes from the back, so the part to be used is sorted downwards: a tail of 7, 12, 9
  // becomes 12, 9, 7 and reaches the file as 7, 9, 12.
  std::sort(free.end() - pages, free.end(), std::greater());
  // Cleared while still in the free list, so that a failed write leaves the file at its old
  // length.
  for (const uint32_t page : std::span(free).last(pages)) clearPage(page);
  for (int32_t moved = 0; moved < pages; ++moved) maps_.movePage(kFreeList, file);
  dirty_ = true;
}

// Old records on a reused page would otherwise come back to life when a record file is scanned for repair.
void CSuperPage::clearPage(uint32_t page) {
  static constexpr std::array<uint8_t, kPageSize> kZeros{};
  // A page that growing the file has just added and nothing has written to needs no zeros. The
  // note is used up here, because the page now goes to a file.
  if (page < blank_.size() && blank_[page]) {
    blank_[page] = false;
  } else if (kind_ != ContainerKind::kTemporary) {
    file_.write(bytesOf(page), kZeros);
  }
}

void CSuperPage::shrinkLogicalFile(int32_t file, int32_t pages) {
  // The pages keep their content and go to the end of the free list, where growLogicalFile() takes
  // them from first.
  for (int32_t moved = 0; moved < pages; ++moved) maps_.movePage(file, kFreeList);
  dirty_ = true;
}

void CSuperPage::growContainer(uint32_t pages) {
  // With 32 KB pages, a container of 4093 pages with one header page that needs one more wants
  // 4101. Their 4100 entries exceed the 4092 that fit, so a second header page is added on top and
  // the new count is 4102.
  const uint64_t wanted = uint64_t{pageCount_} + std::max(pages, kLeastGrowth);
  const uint32_t newHeaderPages = std::max(headerPages_, headerPagesFor(wanted - headerPages_));
  const uint64_t newCount = wanted + (newHeaderPages - headerPages_);
  if (newCount > pageLimit()) throw StorageError(Fault::kContainerTooLarge, file_.path());
  file_.resize(bytesOf(newCount));
  // Pages without a note count as written. This also cuts off notes about pages that a failed
  // growth or compact() has given back.
  blank_.resize(pageCount_, false);
  blank_.resize(newCount, true);
  dirty_ = true;
  if (newHeaderPages == headerPages_) return addFreePages(newCount);

  // Used pages give way, and there may be no room to copy them. Then the maps must go on fitting the header area.
  const CPageMaps maps = maps_;
  // Together with the copy of the maps, this is all that the steps below change and the handler
  // has to put back.
  const uint32_t oldCount = pageCount_, oldHeaderPages = headerPages_;
  try {
    addFreePages(newCount);
    while (headerPages_ < newHeaderPages) takeNextPageForHeader();
  } catch (const StorageError&) {
    maps_ = maps;
    pageCount_ = oldCount;
    headerPages_ = oldHeaderPages;
    file_.resize(bytesOf(oldCount));
    throw;
  }
}

void CSuperPage::addFreePages(uint32_t newCount) {
  while (pageCount_ < newCount) maps_.appendPage(kFreeList, pageCount_++);
}

// The header area is one run from page 0, so it can only take the page with the number
// headerPages_. A free page just leaves its list. A used one is copied to a free page, whose
// number takes its position in the map, so the logical file reads as before.
void CSuperPage::takeNextPageForHeader() {
  const uint32_t page = headerPages_;
  const auto place = maps_.findPage(page);
  require(place && freePages() > 0, Fault::kBadContainer);
  if (place->slot == kFreeList) {
    maps_.removeEntry(place->position, kFreeList);
  } else {
    CLFileMap& free = maps_.map(kFreeList);
    copyPage(page, free.back());
    maps_.map(place->slot)[place->position] = free.back();
    free.pop_back();
  }
  ++headerPages_;
}

void CSuperPage::copyPage(uint32_t from, uint32_t to) {
  std::vector<uint8_t> buffer(kPageSize);
  file_.read(bytesOf(from), buffer);
  // Without this, clearPage() could later take the page for untouched and hand it out with its old
  // content.
  if (to < blank_.size()) blank_[to] = false;
  file_.write(bytesOf(to), buffer);
}

// Entry n of the table stands for logical file n. With only the free list present, the files come
// out as 1, 2, 3 and so on, one for each entry but the first.
void CSuperPage::reserveLogicalFiles(std::span<Reservation> table) {
  for (size_t entry = 1; entry < table.size(); ++entry) {
    const auto file = static_cast<size_t>(newLogicalFile());
    if (file < table.size()) table[file].created = true;
  }
}

void CSuperPage::releaseReservedLogicalFiles(std::span<const Reservation> table) {
  for (size_t file = 1; file < table.size(); ++file) {
    const auto number = static_cast<int32_t>(file);
    // Only files made by the reservation that nobody has used go; one that was deleted meanwhile
    // is passed over.
    if (table[file].created && !table[file].used && maps_.length(number) != CPageMaps::kVacant) {
      deleteLogicalFile(number);
    }
  }
}

// Rebuilds the lists so that each data page is in exactly one of them, trusting the length of the
// file more than the stated page count. Logical files come first, the free list gets what is left,
// and holes are filled at the end.
void CSuperPage::repair() {
  pageCount_ = static_cast<uint32_t>(file_.size() / kPageSize);
  // A part of a page at the end of the file is cut off.
  if (!checkGeometry()) file_.resize(bytesOf(pageCount_));

  std::vector<bool> claimed(pageCount_);
  const auto markBadEntries = [&](CLFileMap& map) {
    // Runs from the back, so of two equal entries in a file the later one keeps the page: 12, 40,
    // 12 becomes 0, 40, 12. Lost entries at the end are dropped, while those in between keep their
    // place for replaceLostPages().
    for (auto page = map.rbegin(); page != map.rend(); ++page) {
      if (isHeaderPage(*page) || *page >= pageCount_ || claimed[*page]) {
        *page = kLostPage;
      } else {
        claimed[*page] = true;
      }
    }
    while (!map.empty() && map.back() == kLostPage) map.pop_back();
  };
  for (int32_t file = kFreeList + 1; file < maps_.slotCount(); ++file) {
    if (maps_.length(file) > 0) markBadEntries(maps_.map(file));
  }
  // Comes after all files, so a page that is listed both as used and as free stays with its file.
  markBadEntries(maps_.map(kFreeList));
  std::erase(maps_.map(kFreeList), kLostPage);
  for (uint32_t page = headerPages_; page < pageCount_; ++page) {
    if (!claimed[page]) maps_.appendPage(kFreeList, page);
  }
  // Nothing is known any more about untouched pages, so clearPage() writes zeros to each page it
  // is given.
  blank_.clear();
  while (headerPages_ < headerPagesFor(pageCount_ - headerPages_)) takeNextPageForHeader();
  // Must wait until the free list is complete, as the replacements come from there.
  replaceLostPages();
  mapsIntact_ = dirty_ = true;
}

// Closing the gap instead would move everything behind it, and records are recognised by their position.
void CSuperPage::replaceLostPages() {
  CLFileMap& free = maps_.map(kFreeList);
  for (int32_t file = kFreeList + 1; file < maps_.slotCount(); ++file) {
    if (maps_.length(file) == CPageMaps::kVacant) continue;
    for (uint32_t& page : maps_.map(file)) {
      if (page != kLostPage) continue;
      if (free.empty()) growContainer(1);
      // The old content is gone, so the gap is filled with an empty page instead of whatever the
      // free page held before.
      clearPage(free.back());
      page = free.back();
      free.pop_back();
    }
  }
}

// Moves used pages from the end into holes and cuts the file off. With pages 1 to 9, of which 3
// and 5 are free, the new count is 10 - 2 = 8, and pages 8 and 9 move to 3 and 5.
bool CSuperPage::compact(uint32_t mostMoves) {
  if (freePages() == 0) return true;
  CLFileMap& free = maps_.map(kFreeList);
  // The lowest holes come first, so those that lie beyond the new end are not used as targets.
  std::ranges::sort(free);
  const uint32_t newCount = pageCount_ - static_cast<uint32_t>(free.size());
  dirty_ = true;
  // There are exactly as many holes below the new end as there are used pages above it.
  auto hole = free.begin();
  for (int32_t file = kFreeList + 1; file < maps_.slotCount(); ++file) {
    if (maps_.length(file) == CPageMaps::kVacant) continue;
    for (uint32_t& page : maps_.map(file)) {
      if (page < newCount) continue;
      // Stopping here leaves maps that are complete, because each move has already exchanged its
      // two numbers. The next call sorts the free list again and goes on.
      if (mostMoves-- == 0) return false;
      copyPage(page, *hole);
      std::swap(page, *hole++);
    }
  }
  file_.resize(bytesOf(newCount));
  // By now the free list contains only pages beyond the new end, which no longer exist.
  free.clear();
  pageCount_ = newCount;
  return true;
}

void CSuperPage::backupTo(File& target, bool damaged) const {
  std::vector<uint8_t> area = encodeHeaderArea();
  // Changes the encoded area only; the flags of this container stay as they are.
  area[kFlagsAt] = damaged ? area[kFlagsAt] | kNeedsRepair : area[kFlagsAt] & ~kNeedsRepair;
  // Where the backup is put back, no journal of the original may fit it, nor one of another backup.
  StateMark mark = mark_;
  mark.renew();
  mark.counter ^= 0x80;
  mark.writeTo(area);
  target.resize(bytesOf(pageCount_));
  target.write(0, area);
  mark.writeTo(target);
}

bool CSuperPage::needsRepair() const { return (flags_ & kNeedsRepair) != 0; }

void CSuperPage::markNeedsRepair(bool needed) {
  if (needed == needsRepair()) return;
  // Toggling is enough, since the flag is known to differ from the wanted state.
  flags_ ^= kNeedsRepair;
  dirty_ = true;
}

/*
 * Opens a version-4 catalog and reads the blocks that describe it as a whole. db4Open() turns the
 * page maps behind the header into the two parts of tDb4File, which the load functions need. These
 * share findBlock(), which searches the catalog part for a key. The category block holds parallel
 * lists; readCategoryTable() joins them into entries, and Db4CategoryTable links these by parent
 * for its walk.
 */
#include "operations/old_catalogs/version4_file.h"

#include "operations/old_catalogs/old_catalog_error.h"
#include "operations/old_catalogs/old_values.h"

namespace {

// The number that such a file itself gives as its version; it is not 4.
constexpr uint16_t kVersion = 10;
constexpr size_t kHeaderSize = 92;
constexpr size_t kMapSizesAt = 24;
constexpr size_t kRecordMap = 1;
constexpr size_t kCatalogMap = 4;

enum class BlockKey : uint32_t { kSettings = 1, kStatusList = 2, kUsers = 3, kCategories = 4 };

/// The page maps follow the header, each with its length in a list of the header.
bool readMap(const PagedFile& file, ByteReader header, size_t index, PagedPart* part) {
  // With lengths of 2, 3, 0, 1 and 5 pages, map 1 begins at 92 + 2 * 2 = 96 and map 4 at 92 + 6 *
  // 2 = 104. After the loop the reader stands at the map's own length.
  uint64_t offset = kHeaderSize;
  header.seek(kMapSizesAt);
  for (size_t before = 0; before < index; ++before) offset += header.u16() * sizeof(uint16_t);
  const size_t pages = header.u16();
  const std::vector<uint8_t> map = file.readAt(offset, pages * sizeof(uint16_t));
  ByteReader reader(map, file.order());
  while (reader.has(1, sizeof(uint16_t))) part->pages.push_back(reader.u16());
  // readAt() gives fewer bytes at the end of the file, so a map that is cut short shows in the
  // number of pages.
  return header.ok() && part->pages.size() == pages;
}

/// Where the part itself does not soundly say it, its blocks are looked for on all of its pages.
void readEnd(PagedFile* file, PagedPart* part) {
  std::array<uint8_t, sizeof(uint32_t)> word;
  // The result can be ignored: a word outside the file reads as 0, which is below kSize and so not
  // believed.
  file->read(*part, 0, word);
  const auto stored = loadValue<uint32_t>(word.data(), file->order());
  const uint64_t room = uint64_t{part->pages.size()} * PagedFile::kPageSize;
  // Three pages have room for 98304 bytes. A stored 50000 is taken; 0 or 100000 gives 98304.
  part->end = stored >= tDbBlockHeader::kSize && stored <= room ? stored : room;
}

/// The first live block with the key that can be read.
Pack findBlock(tDb4File* catalog, BlockKey key) {
  // Has to start with its defaults, as a selfOffset of 0 makes nextBlock() begin at the first
  // block.
  tDbBlockHeader block;
  while (catalog->file.nextBlock(catalog->catalog, &block)) {
    if (block.isDeleted() || block.key != static_cast<uint32_t>(key)) continue;
    // A damaged block does not end the search; a later one with the same key may still be
    // readable.
    if (Pack found = catalog->file.loadBlock(catalog->catalog, block)) return found;
  }
  return {};
}

/// Hands out the values of a list that only some of the categories have a value in.
template <class Value>
class Supply {
 public:
  explicit Supply(std::vector<Value> values) : values_(std::move(values)) {}

  // Values go out in the order of the list. When the second and third of three categories are
  // related and the originals are 7 and 9, the second gets 7 and the third 9.
  bool take(Value* value) {
    if (next_ >= values_.size()) return false;
    *value = values_[next_++];
    return true;
  }

 private:
  std::vector<Value> values_;
  size_t next_ = 0;
};

std::optional<std::vector<CXString>> texts(PackView list, ByteOrder order) {
  if (!list.isList()) return std::nullopt;
  std::vector<CXString> found;
  // An item without text becomes an empty one, since leaving it out would shift the later names to
  // other categories.
  for (const PackItem& item : list) found.emplace_back(old_values::text(item.value, order).value_or(u""));
  return found;
}

std::optional<Db4CategoryTable> readCategoryTable(PackView pack, ByteOrder order) {
  const auto longs = [&](FourCC key) { return old_values::numbers<int32_t>(pack[key], order); };
  auto names = texts(pack["NAM#"_fcc], order);
  auto paths = texts(pack["PTH#"_fcc], order);
  const auto ids = longs("ID# "_fcc);
  const auto parents = longs("PAR#"_fcc);
  const auto flags = old_values::numbers<uint16_t>(pack["FLG#"_fcc], order);
  const auto originals = longs("ORG#"_fcc);
  const auto volumes = longs("VOL#"_fcc);
  const auto directories = longs("DIR#"_fcc);
  if (!names || !paths || !ids || !parents || !flags || !originals || !volumes || !directories ||
      ids->size() != names->size() || parents->size() != names->size() || flags->size() != names->size() ||
      directories->size() != volumes->size()) {
    return std::nullopt;
  }

  Supply originalSupply(*originals);
  Supply volumeSupply(*volumes);
  Supply directorySupply(*directories);
  Supply pathSupply(std::move(*paths));
  std::vector<tDb4CategoryEntry> entries(names->size());
  for (size_t i = 0; i < entries.size(); ++i) {
    tDb4CategoryEntry& entry = entries[i];
    entry.id = (*ids)[i];
    entry.parentID = (*parents)[i];
    entry.flags = (*flags)[i];
    entry.name = std::move((*names)[i]);
    const bool complete = (!entry.has(db4_category::kRelated) || originalSupply.take(&entry.originalID)) &&
                          (!entry.has(db4_category::kFolder) ||
                           (volumeSupply.take(&entry.volumeID) && directorySupply.take(&entry.directoryID))) &&
                          (!entry.has(db4_category::kHasPath) || pathSupply.take(&entry.path.emplace()));
    // One value too few refuses the whole table, because it can't be told which category lacks it,
    // and those before may have the wrong ones.
    if (!complete) return std::nullopt;
  }
  return Db4CategoryTable(std::move(entries));
}

}  // namespace

Db4CategoryTable::Db4CategoryTable(std::vector<tDb4CategoryEntry> entries) : entries_(std::move(entries)) {
  for (size_t i = 0; i < entries_.size(); ++i) kids_[entries_[i].parentID].push_back(i);
}

bool Db4CategoryTable::walk(const std::function<bool(const tDb4CategoryEntry&)>& visit) const {
  std::vector<bool> visited(entries_.size());
  std::vector<size_t> waiting;
  const auto addKids = [&](int32_t parentID) {
    const auto kids = kids_.find(parentID);
    // Pushed in reverse, so that the first kid is popped first. Its own kids then lie above its
    // siblings and are visited before them.
    if (kids != kids_.end()) waiting.insert(waiting.end(), kids->second.rbegin(), kids->second.rend());
  };
  addKids(0);
  while (!waiting.empty()) {
    const size_t index = waiting.back();
    waiting.pop_back();
    // Entries with the same ID push the same kids twice, and damaged parents can form a ring; this
    // keeps the walk finite.
    if (visited[index]) continue;
    visited[index] = true;
    const tDb4CategoryEntry& entry = entries_[index];
    if (!visit(entry)) return false;
    // An ID of 0 stands for the top level, whose kids would otherwise be taken for those of this
    // entry.
    if (entry.has(db4_category::kHasKids) && entry.id != 0) addKids(entry.id);
  }
  return true;
}

bool db4IsCatalog(const CXString& path) { return PagedFile::hasVersion(path, kVersion, kHeaderSize); }

bool db4Open(const CXString& path, tDb4File* catalog) {
  PagedFile& file = catalog->file;
  if (!file.open(path, kVersion)) return false;
  const std::vector<uint8_t> bytes = file.readAt(0, kHeaderSize);
  const ByteReader header(bytes, file.order());
  if (!readMap(file, header, kRecordMap, &catalog->records) || !readMap(file, header, kCatalogMap, &catalog->catalog)) {
    return fail(OldCatalogError::kDamaged);
  }
  // Needs the pages from readMap(), since the end is read through them from the start of the part.
  readEnd(&file, &catalog->records);
  readEnd(&file, &catalog->catalog);
  return true;
}

Pack db4LoadSettings(tDb4File* catalog) { return findBlock(catalog, BlockKey::kSettings); }

Pack db4LoadStatusList(tDb4File* catalog) { return findBlock(catalog, BlockKey::kStatusList); }

Pack db4LoadUsers(tDb4File* catalog) { return findBlock(catalog, BlockKey::kUsers); }

std::optional<Db4CategoryTable> db4LoadCategoryTable(tDb4File* catalog) {
  const Pack pack = findBlock(catalog, BlockKey::kCategories);
  return pack ? readCategoryTable(pack, catalog->file.order()) : std::nullopt;
}

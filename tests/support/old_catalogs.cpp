#include "tests/support/old_catalogs.h"

#include <numeric>
#include <random>
#include <stdexcept>

#include "base/bytes/byte_writer.h"
#include "base/references/media_ref.h"
#include "interfaces/fields/built_in_layout.h"
#include "platform/system/file.h"

namespace old_catalogs {
namespace {

constexpr uint32_t kPageSize = 32768;
constexpr uint32_t kBlockHeaderSize = 20;
using Bytes = std::vector<uint8_t>;

void require(bool succeeded) {
  if (!succeeded) throw std::runtime_error("The old catalog could not be written.");
}

/// A part of the file: a header of five words, and blocks.
class Part {
 public:
  explicit Part(ByteOrder order) : writer_(order) { writer_.u32(0).u32(0).u32(0).u32(0).u32(0); }

  void add(uint32_t key, const Pack& pack, bool isDeleted = false, bool isDamaged = false) {
    const Pack stored = Pack::copyOf(pack);
    require(stored && (writer_.order() == ByteOrder::kNative || upkSwap(stored.get(), false)));
    const ByteSpan data = stored.bytes();
    const uint32_t sum = std::accumulate(data.begin(), data.end(), uint32_t{0});
    writer_.u32(static_cast<uint32_t>(writer_.size())).u32(isDeleted ? 1 : 0).u32(sum + (isDamaged ? 1 : 0)).u32(key);
    writer_.u32(static_cast<uint32_t>(data.size()));
    for (const uint8_t byte : data) writer_.u8(byte);
    if (!isDeleted) ++count_;
    lastKey_ = std::max(lastKey_, key);
  }

  /// The header says where the blocks end in one generation, and the last ID in the other.
  Bytes finish(Generation generation) {
    const bool isOlder = generation == Generation::kVersion4;
    writer_.patch(0, isOlder ? static_cast<uint32_t>(writer_.size()) : 0);
    writer_.patch(4, isOlder ? 0 : lastKey_);
    writer_.patch(8, count_);
    return writer_.take();
  }

 private:
  ByteWriter writer_;
  uint32_t count_ = 0;
  uint32_t lastKey_ = 0;
};

uint32_t pagesOf(const Bytes& part) { return static_cast<uint32_t>((part.size() + kPageSize - 1) / kPageSize); }

/// Puts a part on the pages from `first`, the last ones first, and answers its list of pages.
std::vector<uint32_t> writePart(platform::File& file, const Bytes& part, uint32_t first) {
  std::vector<uint32_t> pages(pagesOf(part));
  std::iota(pages.rbegin(), pages.rend(), first);
  for (size_t index = 0; index < pages.size(); ++index) {
    const size_t start = index * kPageSize;
    const size_t size = std::min<size_t>(kPageSize, part.size() - start);
    require(file.writeAt(uint64_t{pages[index]} * kPageSize, &part[start], size));
  }
  return pages;
}

Pack mediaReference(const std::u16string& name) {
  constexpr ResolverKey kWindowsFiles = {0xBA, 0xF2, 0x2C, 0x54, 0xE1, 0xA6, 0x11, 0xD0,
                                         0x8B, 0x7B, 0x00, 0x00, 0xC0, 0x00, 0xCD, 0xD3};
  const CXString fileName = name;
  const CXString folder = u"Holidays";
  const CXString volume = u"ARCHIVE";
  Pack slot;
  Pack reference;
  const Pack data = Pack::record();
  require(upkSwap(data.get(), false) && umrNewMediaRefSlot(slot.out()) &&
          umrSlotSetFileName(fileName.getIsoStrPtr(), slot.get()) &&
          umrSlotSetVolumeName(volume.getIsoStrPtr(), slot.get()) &&
          umrSlotAppendFolderName(folder.getIsoStrPtr(), slot.get()) &&
          umrSlotSetResolverData(data.bytes().data(), static_cast<int32_t>(data.bytes().size()), slot.get()) &&
          umrNewMediaRef(kWindowsFiles, reference.out()) &&
          umrSetKeyMediaRefSlot(slot.get(), kWindowsFiles, reference.get()));
  return reference;
}

// ---- Version 4

template <class Number>
void putNumbers(Pack& pack, FourCC key, const std::vector<Number>& numbers) {
  pack.put(key, sizeof(Number) == sizeof(int32_t) ? pack_type::kLong : pack_type::kShort, bytesOf(numbers));
}

Pack categoriesOf(const Content& content) {
  std::vector<int32_t> ids, parents, indexes, originals, volumes, directories;
  std::vector<uint16_t> flags, levels;
  Pack names = Pack::list();
  Pack paths = Pack::list();
  for (const Category& category : content.categories) {
    uint16_t flag = 3;  // Open, with kids.
    if (category.kind == Category::kRelated) {
      flag = 4;
      originals.push_back(category.originalID);
    } else if (category.kind == Category::kNumbered) {
      flag |= 8;
      volumes.push_back(category.volumeID);
      directories.push_back(category.directoryID);
    } else if (category.kind == Category::kFolder) {
      flag |= 16;
      paths.appendString(category.path);
    }
    names.appendString(category.name);
    ids.push_back(category.id);
    parents.push_back(category.parentID);
    indexes.push_back(static_cast<int32_t>(indexes.size()));
    flags.push_back(flag);
    levels.push_back(0);
  }
  Pack table = Pack::record();
  table.putLong("NXID"_fcc, 1000);
  table.putPack("NAM#"_fcc, names);
  table.putPack("PTH#"_fcc, paths);
  putNumbers(table, "ID# "_fcc, ids);
  putNumbers(table, "PAR#"_fcc, parents);
  putNumbers(table, "IDX#"_fcc, indexes);
  putNumbers(table, "FLG#"_fcc, flags);
  putNumbers(table, "LVL#"_fcc, levels);
  putNumbers(table, "ORG#"_fcc, originals);
  putNumbers(table, "VOL#"_fcc, volumes);
  putNumbers(table, "DIR#"_fcc, directories);
  return table;
}

Pack version4Record(const Record& record, PackView thumbnail) {
  Pack pack = Pack::record();
  pack.putString("ImNm"_fcc, record.name);
  pack.putString("Desc"_fcc, record.notes);
  pack.putLong("DtSz"_fcc, record.size);
  pack.putLong("FlCd"_fcc, static_cast<int32_t>(record.created));
  pack.put("Stat"_fcc, pack_type::kShort, bytesOfValue(static_cast<int16_t>(record.status)));
  pack.putLong("HRes"_fcc, -1);
  pack.putLong("Widt"_fcc, 72 << 16);
  pack.putPack("MRef"_fcc, mediaReference(record.name));
  if (thumbnail) pack.putPack("Thmb"_fcc, thumbnail);
  if (!record.categories.empty()) putNumbers(pack, "Keyw"_fcc, record.categories);
  return pack;
}

void writeVersion4(const Content& content, ByteOrder order, platform::File& file) {
  Part catalog(order);
  Pack settings = Pack::record();
  settings.putBool("RECV"_fcc, true);
  settings.putLong("THSZ"_fcc, 256);
  settings.putString("DBNA"_fcc, content.name);
  Pack statusList = Pack::list();
  for (size_t i = 0; i < content.statusNames.size(); ++i) {
    Pack status = Pack::record();
    status.putLong("STIX"_fcc, static_cast<int32_t>(i));
    status.putString("STAT"_fcc, content.statusNames[i]);
    statusList.appendPack(status);
  }
  Pack user = Pack::record();
  user.putString("PUsr"_fcc, u"ann");
  user.putLong("PPrm"_fcc, 0x37);
  Pack users = Pack::list();
  users.appendPack(user);
  catalog.add(2, Pack::list(), /*isDeleted=*/true);
  catalog.add(1, settings);
  catalog.add(2, statusList);
  catalog.add(3, users);
  catalog.add(4, categoriesOf(content));

  Part records(order);
  for (const Record& record : content.records) {
    records.add(0, version4Record(record, content.thumbnail), record.isDeleted, record.isDamaged);
  }

  const Bytes catalogPart = catalog.finish(Generation::kVersion4);
  const Bytes recordPart = records.finish(Generation::kVersion4);
  const auto recordPages = writePart(file, recordPart, 1);
  const auto catalogPages = writePart(file, catalogPart, 1 + pagesOf(recordPart));
  constexpr size_t kMaps = 33;
  constexpr uint16_t kForeignMapSize = 3;
  std::array<uint16_t, kMaps> sizes{kForeignMapSize, static_cast<uint16_t>(recordPages.size()), 0, kForeignMapSize,
                                    static_cast<uint16_t>(catalogPages.size())};
  ByteWriter head(order);
  head.u32(".kcf"_fcc).u16(10).u16(0).u32(0).u32(0).u32(0).u16(0).u16(0);
  for (const uint16_t size : sizes) head.u16(size);
  head.u16(0);
  const auto putForeignMap = [&] { head.u16(0xFFFF).u16(0xFFFF).u16(0xFFFF); };
  putForeignMap();
  for (const uint32_t page : recordPages) head.u16(static_cast<uint16_t>(page));
  putForeignMap();
  for (const uint32_t page : catalogPages) head.u16(static_cast<uint16_t>(page));
  require(file.writeAt(0, head.view().data(), head.size()));
}

// ---- Version 6

constexpr int32_t kPartCount = 9;
enum PartNumber : int32_t { kFreePages, kDefinitions, kSettings = 4, kCategories, kRecords, kPairs, kEmptyPages };

constexpr int32_t kOwnFieldID = "Phot"_fcc;
constexpr GUID kOwnField = "0E5D3C50-8A0B-4B8D-9E3A-6C2E1B7D9F10"_guid;
constexpr GUID kRoleFields[] = {"53C7A211-DAC4-11D6-B6BE-0050BAEBA6C7"_guid,
                                "24B7790B-6646-4CFE-9FEB-5879FD1B8DA4"_guid};

Pack fieldDefinition(const GUID& uid, int32_t id, BaseType type, std::u16string_view name) {
  Pack field = Pack::record();
  field.putGUID("GlID"_fcc, uid);
  field.putLong("FiID"_fcc, id);
  field.putLong("BasT"_fcc, static_cast<int32_t>(type));
  field.putString("FINm"_fcc, name);
  Pack displayName = Pack::record();
  displayName.putLong("LaID"_fcc, 0);
  displayName.putString("ExNm"_fcc, name);
  Pack displayNames = Pack::list();
  displayNames.appendPack(displayName);
  field.putPack("FENm"_fcc, displayNames);
  return field;
}

Pack tableDefinition(std::u16string_view name, std::span<const built_in::Field> rows, PartNumber part) {
  Pack fields = Pack::record();
  Pack indexes = Pack::record();
  for (const built_in::Field& row : rows) {
    Pack field = fieldDefinition(row.uid, row.id, row.type, row.name);
    if (!row.stringList.empty()) field.putString("SENm"_fcc, row.stringList);
    fields.putPack(static_cast<FourCC>(row.id), field);
  }
  Pack files = Pack::record();
  files.putLong("StdR"_fcc, part);
  Pack table = Pack::record();
  table.putString("RcNm"_fcc, name);
  table.putLong("TbTp"_fcc, 1);
  table.putPack("RcFl"_fcc, files);
  table.putPack("GPro"_fcc, Pack::record());
  table.putLong("RRcv"_fcc, 1);
  table.putPack("Ilis"_fcc, indexes);
  table.putPack("Flis"_fcc, fields);
  return table;
}

void addField(Pack& table, const Pack& field) {
  Pack fields = Pack::copyOf(table.view()["Flis"_fcc]);
  fields.putPack(static_cast<FourCC>(*field.view().getLong("FiID"_fcc)), field);
  table.putPack("Flis"_fcc, fields);
}

Pack listDefinition(const Content& content, std::u16string_view name) {
  Pack entries = Pack::list();
  const auto add = [&](int32_t id, std::u16string_view text) {
    Pack texts = Pack::record();
    texts.putString(0, text);
    Pack entry = Pack::record();
    entry.putLong("SLID"_fcc, id);
    entry.putPack("SLVl"_fcc, texts);
    entries.appendPack(entry);
  };
  if (name == table_name::kStatus) {
    for (size_t i = 0; i < content.statusNames.size(); ++i) add(static_cast<int32_t>(i), content.statusNames[i]);
  } else {
    for (const built_in::ListEntry& row : built_in::kListEntries) {
      if (row.list == name) add(row.id, row.text);
    }
  }
  Pack list = Pack::record();
  list.putString("RcNm"_fcc, name);
  list.putLong("TbTp"_fcc, 2);
  list.putLong("SLMx"_fcc, 1000);
  list.putPack("StrL"_fcc, entries);
  return list;
}

Part definitionsOf(const Content& content, ByteOrder order) {
  Part part(order);
  uint32_t id = 0;
  Pack records = tableDefinition(table_name::kAssetRecords, built_in::kRecordFields, kRecords);
  addField(records, fieldDefinition(kOwnField, kOwnFieldID, BaseType::kString, u"Photographer"));
  if (content.hasUsersAndRoles) {
    addField(records, fieldDefinition(kRoleFields[0], "Rol1"_fcc, BaseType::kString, u"Role"));
    addField(records, fieldDefinition(kRoleFields[1], "Rol2"_fcc, BaseType::kString, u"Login"));
  }
  part.add(++id, records);
  part.add(++id, tableDefinition(table_name::kCategories, built_in::kCategoryFields, kCategories));
  std::u16string_view previous;
  for (const built_in::ListEntry& row : built_in::kListEntries) {
    if (row.list != previous) part.add(++id, listDefinition(content, row.list));
    previous = row.list;
  }
  Pack files = Pack::record();
  files.putLong("LefF"_fcc, kPairs);
  Pack relations = Pack::record();
  relations.putString("RcNm"_fcc, table_name::kRecordCategoryRelations);
  relations.putLong("TbTp"_fcc, 3);
  relations.putPack("RcFl"_fcc, files);
  relations.putString("LefR"_fcc, table_name::kAssetRecords);
  relations.putString("RigR"_fcc, table_name::kCategories);
  part.add(++id, relations);
  return part;
}

Pack version6Category(const Category& category) {
  using namespace category_field_id;
  Pack pack = Pack::record();
  pack.putString(kName, category.name);
  pack.putLong(kParentID, category.parentID);
  pack.putLong(kCategoryType, category.kind);
  if (category.kind == Category::kRelated) pack.putLong(kOriginalID, category.originalID);
  if (category.kind == Category::kFolder) pack.putString(kWindowsFolderPath, category.path);
  if (category.kind == Category::kNumbered) {
    pack.putLong(kMacintoshVolumeID, category.volumeID);
    pack.putLong(kMacintoshDirectoryID, category.directoryID);
  }
  return pack;
}

Pack version6Record(const Record& record, ByteSpan thumbnail) {
  using namespace record_field_id;
  Pack pack = Pack::record();
  pack.putString(kRecordName, record.name);
  pack.putString(kDescription, record.notes);
  pack.putLong(kDataSize, record.size);
  pack.putLong(kAssetCreated, static_cast<int32_t>(record.created));
  pack.putLong(kStatus, record.status);
  pack.putString(kOwnFieldID, u"Ann " + record.name);
  pack.putString("Lost"_fcc, u"A value without a field.");
  if (!thumbnail.empty()) pack.putBytes(kThumbnail, thumbnail);
  return pack;
}

Bytes pairsOf(const Content& content, ByteOrder order) {
  ByteWriter pairs(order);
  pairs.u32(0).u32(0);
  uint32_t count = 0;
  for (size_t index = 0; index < content.records.size(); ++index) {
    for (const int32_t category : content.records[index].categories) {
      pairs.i32(static_cast<int32_t>(index) + 1).i32(category);
      ++count;
    }
  }
  pairs.patch(0, count);
  return pairs.take();
}

void writeVersion6(const Content& content, const Form& form, platform::File& file) {
  constexpr uint32_t kFirstPage = 9;
  const ByteOrder order = form.order;
  Part settings(order);
  Pack preferences = Pack::record();
  preferences.putString("RcNm"_fcc, u"Prefs");
  preferences.putString("DBNA"_fcc, content.name);
  preferences.putPack("CtPp"_fcc, Pack::record());
  settings.add(1, preferences);

  Part categories(order);
  for (const Category& category : content.categories) categories.add(category.id, version6Category(category));
  // Records keep a thumbnail as it is sent, in big-endian order.
  const Pack thumbnail = Pack::copyOf(content.thumbnail);
  if (thumbnail) require(upkSwap(thumbnail.get(), false));
  Part records(order);
  uint32_t id = 0;
  for (const Record& record : content.records) {
    records.add(++id, version6Record(record, thumbnail.bytes()), record.isDeleted, record.isDamaged);
  }

  std::array<Bytes, kPartCount> parts;
  parts[kDefinitions] = definitionsOf(content, order).finish(form.generation);
  parts[kSettings] = settings.finish(form.generation);
  parts[kCategories] = categories.finish(form.generation);
  parts[kRecords] = records.finish(form.generation);
  parts[kPairs] = pairsOf(content, order);

  // The empty pages come first in the file, and last in the lists.
  std::vector<uint32_t> entries;
  std::array<int32_t, kPartCount> sizes{};
  uint32_t next = kFirstPage + form.emptyPages;
  for (int32_t number = 0; number < kPartCount; ++number) {
    std::vector<uint32_t> pages = writePart(file, parts[number], next);
    next += static_cast<uint32_t>(pages.size());
    if (number == kEmptyPages) {
      pages.resize(form.emptyPages);
      std::iota(pages.begin(), pages.end(), kFirstPage);
    }
    sizes[number] = static_cast<int32_t>(pages.size());
    entries.insert(entries.end(), pages.begin(), pages.end());
  }

  constexpr size_t kHighBitsAt = 16384;
  constexpr size_t kPartCapacity = 4090;
  ByteWriter head(order);
  head.u32(".kcf"_fcc).u16(11).u16(0).u32(kFirstPage * kPageSize).u32(kPageSize).u32(next).u16(0).u16(kPartCount);
  for (size_t number = 0; number < kPartCapacity; ++number) head.i32(number < kPartCount ? sizes[number] : -1);
  head.patch(kFirstPage * kPageSize - 1, uint8_t{0});
  Bytes bytes = head.take();
  for (size_t index = 0; index < entries.size(); ++index) {
    storeValue(&bytes[kPageSize + index * sizeof(uint16_t)], static_cast<uint16_t>(entries[index]), order);
    if (entries[index] > 0xFFFF) bytes[kHighBitsAt + index / 8] |= 0x80 >> (index % 8);
  }
  require(file.writeAt(0, bytes.data(), bytes.size()) && file.resize(uint64_t{next} * kPageSize));
}

}  // namespace

Content sampleContent() {
  return {.name = u"Holidays",
          .statusNames = {u"New", u"Checked"},
          .categories = {{1, 0, u"Places"},
                         {3, 1, u"Kiel"},
                         {2, 0, u"People \U0001F600"},
                         {7, 2, u"Home town", Category::kRelated, 3},
                         {8, 0, u"Disk", Category::kNumbered, 0, 5, 6},
                         {9, 0, u"Scans", Category::kFolder, 0, 0, 0, u"C:\\Scans"}},
          .records = {{u"beach.jpg", u"Sand \U0001F3D6 and sea", 4711, 1'000'000'000, 1, {3, 2}},
                      {u"gone.jpg", u"Deleted", 1, 1'000'000'000, 0, {}, true},
                      {u"city.jpg", u"", 12, 1'010'000'000, 0, {1, 99}},
                      {u"alone.jpg", std::u16string(300, u'x'), 0, 1'020'000'000, 0}}};
}

Content largeContent(int32_t records, int32_t categories) {
  Content content{.name = u"Large", .statusNames = {u"New"}};
  for (int32_t id = 1; id <= categories; ++id)
    content.categories.push_back({id, 0, CXString::fromNumber(id).release()});
  std::mt19937 random{1};
  std::vector<std::u16string> words(20'000);
  for (std::u16string& word : words) {
    for (auto length = 3 + random() % 7; length > 0; --length) word += static_cast<char16_t>(u'a' + random() % 26);
  }
  const auto word = [&]() -> const std::u16string& { return words[random() % words.size()]; };
  for (int32_t index = 0; index < records; ++index) {
    const std::u16string name = word() + u'_' + CXString::fromNumber(random() % 100'000).release() + u".jpg";
    std::u16string notes = word();
    for (int more = 0; more < 5; ++more) notes += u' ' + word();
    content.records.push_back({name, notes, static_cast<int32_t>(random() >> 1),
                               1'000'000'000 + static_cast<uint32_t>(index), 0,
                               categories > 0 ? std::vector{index % categories + 1} : std::vector<int32_t>()});
  }
  return content;
}

void write(const Content& content, const Form& form, const std::string& path) {
  auto file = platform::File::open(path, platform::FileAccess::kReadWrite, platform::FileCreation::kCreateOrTruncate);
  require(static_cast<bool>(file));
  form.generation == Generation::kVersion4 ? writeVersion4(content, form.order, file)
                                           : writeVersion6(content, form, file);
}

}  // namespace old_catalogs

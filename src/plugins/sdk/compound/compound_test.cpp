// Compound files that are written here, judged by another program, and crafted ones.
#include "base/bytes/byte_writer.h"
#include "base/values/stream_access.h"
#include "base/values/value_objects.h"
#include "plugins/sdk/compound/struct_storage.h"
#include "tests/support/temp_folder.h"

using namespace std::string_view_literals;

namespace {

constexpr uint32_t kSector = 512;
constexpr uint32_t kEnd = struct_sector::kEndOfChain;

/// A file whose streams are given sector by sector. Sector 0 is the table, and sector 1 the directory.
class Builder {
 public:
  // The table is one sector of 128 entries, so a built file can have no more than 128 sectors. The
  // directory is a chain of a single sector.
  Builder() : next_(kSector / 4, struct_sector::kFree) {
    next_[0] = struct_sector::kFat;
    next_[1] = kEnd;
  }

  /// Names in the order of the tree: each is the right sibling of the one before.
  Builder& add(const CXString& name, ByteSpan bytes) {
    tStructEntry entry;
    entry.name = name;
    entry.type = StructEntryType::kStream;
    // The data follows the table and the directory, so the first stream starts at sector 2. A
    // stream of 3000 bytes takes six sectors, and the next one then starts at sector 8.
    entry.startSector = 2 + static_cast<uint32_t>(data_.size() / kSector);
    entry.size = static_cast<uint32_t>(bytes.size());
    // The root is entry 0, so the first stream is entry 1. When the second is added, entries_
    // still holds one, and the link becomes 2.
    if (!entries_.empty()) entries_.back().right = static_cast<uint32_t>(entries_.size() + 1);
    entries_.push_back(entry);
    // The padding lets the next stream start on a sector border, which the division above relies
    // on.
    data_.bytes(bytes).alignTo(kSector);
    const auto end = 2 + static_cast<uint32_t>(data_.size() / kSector);
    // Links each sector to the one after it and ends the chain at the last: for sectors 2 to 7, 2
    // leads to 3, and 7 holds kEnd.
    for (uint32_t sector = entry.startSector; sector < end; ++sector)
      next_[sector] = sector + 1 < end ? sector + 1 : kEnd;
    return *this;
  }

  // Puts the parts in the order that the sector numbers assume: header, table, directory, data.
  // The directory has one sector of four entries, so there is room for the root and three streams.
  std::vector<uint8_t> build() {
    const auto stream = newMemoryStream();
    tStructHeader header;
    // Only the header of this empty file is used; the table and the directory are written anew
    // below.
    StructStgWriteEmptyFile(stream, &header);
    ByteWriter file;
    file.bytes(*streams::readRange(stream, 0, kSector));
    file.patch<uint32_t>(56, 0);  // No stream is small enough for a mini stream.
    for (const uint32_t next : next_) file.u32(next);
    tStructEntry root;
    root.name = u"Root Entry";
    root.type = StructEntryType::kRoot;
    // The tree hangs from entry 1, and the others are reached through its right siblings.
    root.child = entries_.empty() ? tStructEntry::kNone : 1;
    root.writeTo(file);
    for (const tStructEntry& entry : entries_) entry.writeTo(file);
    return file.alignTo(kSector).bytes(data_.view()).take();
  }

  std::vector<uint32_t> next_;

 private:
  std::vector<tStructEntry> entries_;
  ByteWriter data_;
};

// Runs the command-line tool of libgsf through the shell, so arguments may contain redirections.
// The result is 0 when the command succeeds, and the tests that call it need the tool installed.
int gsf(const std::string& arguments) { return std::system(("gsf " + arguments).c_str()); }

TEST(CompoundFile, AnotherProgramReadsWhatIsWrittenHere) {
  constexpr CLSID kClass = "00020906-0000-0000-C000-000000000046"_guid;
  const TempFolder folder;
  // The file exists with other content beforehand, so creating a storage has to replace it.
  const std::string path = folder.write("empty", "old content");
  {
    // The inner block destroys the storage before the file is read back.
    auto storage = CStructStorage::Open(openFileStream(path, StreamMode::kReadWrite), StructMode::kCreate);
    ASSERT_TRUE(storage);
    EXPECT_TRUE(storage->SetClass(kClass));
  }
  // An empty compound file has a header, one table sector and one directory sector.
  EXPECT_EQ(folder.read("empty").size(), 3 * kSector);
  const auto stream = openFileStream(path);
  EXPECT_TRUE(StructStgIsStorage(stream));
  EXPECT_EQ(StructStgGetRootCLSID(stream), kClass);
  EXPECT_EQ(gsf("list " + path + " > " + folder / "list"), 0);
  EXPECT_NE(folder.read("list").find("*root*"), std::string::npos);
}

TEST(CompoundFile, ChangesAStreamInPlace) {
  const TempFolder folder;
  folder.write("Long", std::string(5000, 'l'));
  folder.write("Short", std::string(100, 's'));
  const std::string path = folder / "file";
  // The tool builds the file, so the reader is tried on a layout that was not written here. The
  // format keeps a stream as short as 100 bytes in the mini stream, and one of 5000 bytes in
  // ordinary sectors.
  ASSERT_EQ(gsf("createole " + path + ' ' + folder / "Long" + ' ' + folder / "Short 2> /dev/null"), 0);
  {
    const auto storage = CStructStorage::Open(openFileStream(path, StreamMode::kReadWrite), StructMode::kWrite);
    ASSERT_TRUE(storage);
    // Both writes cross a border: 510 to 516 spans two sectors of 512 bytes, and 62 to 68 two mini
    // sectors of 64. The names differ in case from the stored ones, so the lookup must ignore
    // case.
    for (const auto& [name, position] : {std::pair(u"LONG", 510), {u"short", 62}}) {
      const auto stream = storage->OpenStream(name, true);
      ASSERT_TRUE(stream);
      EXPECT_TRUE(SUCCEEDED(stream->setPosition(position)) && SUCCEEDED(stream->write("<HERE>", 6)));
      // From position 516 or 68, another 5000 bytes would pass the end of either stream, and a
      // stream must not grow.
      EXPECT_TRUE(FAILED(stream->write(path.data(), 5000)));
    }
    // Without the second argument the stream is opened for reading only, even in a writable
    // storage.
    EXPECT_TRUE(FAILED(storage->OpenStream(u"Long")->write("x", 1)));
    EXPECT_FALSE(storage->OpenStream(u"Longer"));
    const auto root = storage->Stat();
    ASSERT_TRUE(root);
    EXPECT_EQ(root->type, StructEntryType::kRoot);
    // The name exists, but it belongs to a stream and not to a storage.
    EXPECT_FALSE(storage->OpenStorage(u"Long"));
  }
  // The tool reads the streams back, which shows that the bytes landed in the right sectors and
  // that the sizes stayed the same.
  for (const auto& [name, position, size] : {std::tuple("Long", 510, 5000), {"Short", 62, 100}}) {
    ASSERT_EQ(gsf("cat " + path + ' ' + name + " > " + folder / "out"), 0);
    const std::string bytes = folder.read("out");
    EXPECT_EQ(bytes.size(), static_cast<size_t>(size));
    EXPECT_EQ(bytes.substr(position, 6), "<HERE>");
  }
}

TEST(CompoundFile, MayCountItsChanges) {
  ByteWriter file;
  // Offset 52 of the header holds the transaction signature number. A value other than zero must
  // not keep the file from being recognised.
  file.bytes(Builder().build()).patch<uint32_t>(52, 2);
  EXPECT_TRUE(StructStgIsStorage(newMemoryStream(file.take())));
}

/// Each case is one field of a sound file.
TEST(CompoundFile, EndsWhateverTheFileClaims) {
  const std::vector<uint8_t> sound = Builder().add(u"A", std::vector<uint8_t>(3000, 'a')).build();
  // Gives null whether the storage or the stream is refused, since a damaged field may be noticed
  // at either step.
  const auto streamOf = [](const std::vector<uint8_t>& bytes) {
    const auto storage = CStructStorage::Open(newMemoryStream(bytes));
    return storage ? storage->OpenStream(u"a") : nullptr;
  };
  // Without this check, the cases below would pass even if the builder made unusable files.
  ASSERT_TRUE(streamOf(sound));
  // The header and the table take 512 bytes each, so the directory starts at 1024. Entry 1, the
  // stream, lies 128 bytes further; its start sector is at 116 and its size at 120.
  constexpr size_t kDirectory = 2 * kSector;
  const std::pair<size_t, uint32_t> cases[] = {
      {30, 2},                               // sectors of 4 bytes
      {30, 40},                              // sectors larger than any file
      {44, 0x7FFFFFFF},                      // more tables than fit into the file
      {kSector + 4, 1},                      // a directory that leads back into itself
      {kDirectory + 128 + 120, 0xFFFFFFF0},  // a stream larger than the file
      {kDirectory + 128 + 116, 0xFFFFFFF0},  // and one that starts behind its end
  };
  for (const auto& [position, value] : cases) {
    // Each case patches a fresh copy, so exactly one of the listed changes is in effect.
    ByteWriter changed;
    changed.bytes(sound).patch(position, value);
    EXPECT_FALSE(streamOf(changed.take())) << position;
  }
  // A tree that leads back into itself.
  ByteWriter changed;
  // Offset 72 is the right sibling, so entry 1 now names itself. The name looked for sorts behind
  // "A", which sends the search to the right, where it must give up instead of going round.
  changed.bytes(sound).patch<uint32_t>(kDirectory + 128 + 72, 1);
  const auto storage = CStructStorage::Open(newMemoryStream(changed.take()));
  EXPECT_FALSE(storage->OpenStream(u"zzz"));
}

// ---- Property sets

struct TestProperty {
  uint32_t id;
  ByteWriter value;
};

// Writes a stream with one set. The stream header has 28 bytes, and the format id and section
// offset add 20, which is why the section starts at 48. Its size field stays 0, as the reader
// skips it.
std::vector<uint8_t> propertySet(std::vector<TestProperty> properties) {
  ByteWriter set;
  set.u16(0xFFFE).u16(0).u32(0x20006).zeros(16).u32(1).guid(property_set::kSummary).u32(48);
  set.u32(0).u32(static_cast<uint32_t>(properties.size()));
  // Offsets count from the start of the section: 8 bytes for size and count, then 8 for each
  // property. With two properties, the first value is at 24.
  auto offset = static_cast<uint32_t>(8 + 8 * properties.size());
  for (const TestProperty& each : properties) {
    set.u32(each.id).u32(offset);
    offset += static_cast<uint32_t>(each.value.size());
  }
  // The values must follow in the same order as the offsets above were added up.
  for (const TestProperty& each : properties) set.bytes(each.value.view());
  return set.alignTo(kSector).take();
}

ByteWriter typed(uint32_t type) { return std::move(ByteWriter().u32(type)); }

TEST(PropertySet, ReadsValuesInTheirCodePageAndRefusesCraftedOnes) {
  // Property 5 claims more bytes than there are, 6 has a clipboard tag but no format word, and 7
  // claims more texts than could fit.
  const std::vector<uint8_t> file =
      Builder()
          .add(u"\5SummaryInformation",
               propertySet({{1, std::move(typed(2).u16(1251).u16(0))},
                            {2, std::move(typed(30).u32(4).text(std::string("\xC4\xE0!\0", 4)))},
                            {3, std::move(typed(2).i16(-5).u16(0))},
                            {4, std::move(typed(18).u16(65535).u16(0))},
                            {5, std::move(typed(30).u32(0xFFFFFFF0).text("cut"))},
                            {6, std::move(typed(71).u32(4).u32(0xFFFFFFFF))},
                            {7, std::move(typed(0x101E).u32(0x7FFFFFFF))}}))
          .build();
  const auto storage = CStructStorage::Open(newMemoryStream(file));
  ASSERT_TRUE(storage);
  EXPECT_FALSE(storage->OpenPropertySet(property_set::kUserDefined));
  const auto set = storage->OpenPropertySet(property_set::kSummary);
  ASSERT_TRUE(set);
  EXPECT_EQ(set->Read(1).GetULONG(), 1251u);
  EXPECT_EQ(set->Read(2).GetLPSTR(set->codePage()), CXString(u"Да!"));
  EXPECT_EQ(set->Read(3).GetInt64(), -5);
  // Type 18 is unsigned, so 65535 must not come out as -1.
  EXPECT_EQ(set->Read(4).GetInt64(), 65535);
  EXPECT_FALSE(set->Read(3).GetULONG());
  // Index 0 is the monostate alternative, and 99 is an id that the set lacks.
  for (const uint32_t id : {5, 7, 99}) EXPECT_EQ(set->Read(id).value.index(), 0u) << id;
  EXPECT_FALSE(set->Read(6).GetMetafilePict() || set->Read(6).GetDIB());
  // Seven properties without the code page make six; those with unreadable values are still
  // listed.
  EXPECT_EQ(set->Enum().size(), 6u);
  // Byte 0x80 is the euro sign in this page, while 0x81 is undefined and turns into a question
  // mark.
  EXPECT_EQ(ConvertPropertyString(1252, bytesOf("\x80\x81")), u"€?");
}

TEST(PropertySet, ReadsUnicodeTextsWhateverItsCodePage) {
  ByteWriter list = typed(0x101F);
  // The first text has two units and needs no filler; the second has three, so one more zero unit
  // fills it up to eight bytes.
  list.u32(2).u32(2).u16(0x416).u16(0).u32(3).u16(0x41B).u16(0x41C).u16(0).u16(0);
  const auto stream = newMemoryStream(propertySet({{2, std::move(typed(31).u32(3).u16(0x416).u16(0x411).u16(0).u16(0))},
                                                   {3, std::move(typed(30).u32(4).text("na\xEF\0"sv))},
                                                   {4, std::move(list)}}));
  // The set names no code page, so the default, 1252, applies to property 3, where 0xEF is "ï".
  const auto set = CStructPropertyStorage::Open(stream, property_set::kSummary);
  ASSERT_TRUE(set);
  EXPECT_EQ(set->Read(2).GetLPSTR(set->codePage()), CXString(u"ЖБ"));
  EXPECT_EQ(set->Read(3).GetLPSTR(set->codePage()), CXString(u"naï"));
  const CPropVariant texts = set->Read(4);
  const auto* names = std::get_if<std::vector<CPropVariant::Text>>(&texts.value);
  ASSERT_TRUE(names && names->size() == 2);
  EXPECT_EQ((*names)[1].decoded(set->codePage()), CXString(u"ЛМ"));
}

TEST(PropertySet, SurvivesValuesInsideOfValues) {
  ByteWriter deep;
  // Each round opens a list of one item that is itself a list. The reader must stop at its nesting
  // limit and not recurse 5000 times.
  for (int i = 0; i < 5000; ++i) deep.u32(0x100C).u32(1);
  const auto stream = newMemoryStream(propertySet({{1, std::move(typed(2).u32(1252))}, {2, std::move(deep)}}));
  const auto set = CStructPropertyStorage::Open(stream, property_set::kSummary);
  ASSERT_TRUE(set);
  EXPECT_EQ(set->Read(2).value.index(), 0u);
}

}  // namespace

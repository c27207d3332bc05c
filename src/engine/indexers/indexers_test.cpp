#include <filesystem>

#include "engine/indexers/descriptor_decoding.h"
#include "engine/indexers/phoneme_index.h"
#include "engine/query/query_test_support.h"
#include "tests/support/second_process.h"

using namespace query_testing;

namespace {

using Bytes = std::vector<uint8_t>;

constexpr int32_t kContent = 20;
constexpr GUID kColorLayoutUID = "93AB2CBD-FC00-4991-A79F-399493D66DC2"_guid;

/// Stripes of two colours.
template <typename Descriptor>
Bytes describe(std::array<uint8_t, 3> ink, bool upright) {
  constexpr int32_t kSide = 64;
  Bytes pixels;
  for (int32_t i = 0; i < kSide * kSide; ++i) {
    const bool inked = (upright ? i : i / kSide) % 2 == 0;
    for (const uint8_t level : ink) pixels.push_back(inked ? level : 0);
  }
  const auto* library = indexers::descriptorFunctions<Descriptor>();
  if (!library) throw std::runtime_error("no descriptor library");
  Descriptor descriptor;
  Bytes encoded(Descriptor::kEncodedSize);
  const DescriptorImage image{pixels.data(), kSide, kSide};
  DescriptorBitStream stream{encoded.data(), Descriptor::kEncodedSize};
  EXPECT_EQ(library->initialize(&descriptor) | library->Extract(&image, &descriptor), 0);
  EXPECT_EQ(library->Encode(&stream, &descriptor), 0);
  library->deinitialize();
  return encoded;
}

Bytes phonemes(const Bytes& codes) {
  Bytes data;
  for (const uint8_t code : codes) data.insert(data.end(), {9, 9, 9, 9, code, 0});
  return data;
}

CInterfacePtr<IQuery> similar(char digit, const char* option, const Bytes& reference = {0}) {
  const auto value = packs::record("opt0"_fcc + digit, CXString(option), "dat0"_fcc + digit, reference);
  return where(kContent, kSimilar, packs::bytes(value));
}

template <typename Descriptor>
void checkVisualIndexer(const GUID& id, char digit, const char* narrow, const char* wide) {
  SearchedCatalog catalog;
  catalog.addField(kContent, BaseType::kData, index_bits::kCustomIndexer, id);
  const Bytes red = describe<Descriptor>({250, 0, 0}, true);
  const Bytes blue = describe<Descriptor>({0, 60, 250}, false);
  const int32_t first = catalog.add(kContent, red);
  const int32_t second = catalog.add(kContent, describe<Descriptor>({240, 0, 0}, true));
  const int32_t third = catalog.add(kContent, blue);
  const int32_t undecodable = catalog.add(kContent, Bytes(red.begin(), red.end() - 1));

  EXPECT_THAT(catalog.find(similar(digit, narrow, red)), ElementsAre(first, second));
  EXPECT_THAT(catalog.find(similar(digit, "0", blue)), ElementsAre(third));
  EXPECT_THAT(catalog.find(similar(digit, wide, red)), ElementsAre(first, second, third));
  EXPECT_FAILS(catalog.browsing()->findRecords(similar(digit, "near", red), newIDList()), 8010);
  EXPECT_FAILS(catalog.browsing()->findRecords(similar(digit, "1", {1}), newIDList()), 8010);

  ASSERT_OK(catalog.table()->updateRecord(first, record(kContent, blue)));
  ASSERT_OK(catalog.table()->updateRecord(undecodable, record(kContent, blue)));
  ASSERT_OK(catalog.table()->deleteRecord(third));
  catalog.reopen();
  EXPECT_THAT(catalog.find(similar(digit, "0", blue)), ElementsAre(first, undecodable));
  EXPECT_THAT(catalog.find(similar(digit, narrow, red)), ElementsAre(second));
}

TEST(VisualIndexers, FindPicturesThatLookAlike) {
  checkVisualIndexer<ColorLayoutDescriptor>(kColorLayoutUID, 1, "3", "-200");
  checkVisualIndexer<EdgeHistogramDescriptor>("A30523B1-712D-417A-9BF3-69DC16ACFC04"_guid, 2, "0,1", "3");
  checkVisualIndexer<ScalableColorDescriptor>("3C8D6C2E-5E19-4C35-9279-83CDA44D670A"_guid, 3, "2.5", "200");
}

const ProcessStep kWithoutLibrary("withoutLibrary", [](const StepArguments&) {
  ASSERT_FALSE(indexers::descriptorFunctions<ColorLayoutDescriptor>());
  SearchedCatalog catalog;
  catalog.addField(kContent, BaseType::kData, index_bits::kCustomIndexer, kColorLayoutUID);
  const Bytes encoded(ColorLayoutDescriptor::kEncodedSize, 3);
  EXPECT_OK(catalog.table()->updateRecord(catalog.add(kContent, encoded), record(kContent, Bytes(encoded.size(), 4))));
  EXPECT_OK(catalog.table()->deleteRecord(catalog.add(kContent, encoded)));
  EXPECT_FAILS(catalog.browsing()->findRecords(similar(1, "3", encoded), newIDList()), 8010);
});

TEST(VisualIndexers, OnlyFindsFailWithoutTheDescriptorLibrary) {
  namespace fs = std::filesystem;
  const TempFolder installation;
  for (const fs::path& file : fs::directory_iterator(fs::read_symlink("/proc/self/exe").parent_path())) {
    if (file.stem() != kDescriptorLibraryName) fs::create_symlink(file, installation / file.filename().string());
  }
  const char* const inherited = getenv("LD_LIBRARY_PATH");
  const std::string before = inherited ? inherited : "";
  setenv("LD_LIBRARY_PATH", (installation.path() + ':' + before).c_str(), true);
  EXPECT_TRUE(kWithoutLibrary.run());
  setenv("LD_LIBRARY_PATH", before.c_str(), true);
}

TEST(AudioClassIndexer, FindsTheClassOfTheFirstCharacter) {
  SearchedCatalog catalog;
  catalog.addField(kContent, BaseType::kData, index_bits::kCustomIndexer, "D26BBD3B-A928-4F1A-A9B5-774D80305D7A"_guid);
  const int32_t seven = catalog.add(kContent, Bytes{'7'});
  catalog.add(kContent, Bytes{'8'});
  EXPECT_THAT(catalog.find(similar(4, "78")), ElementsAre(seven));
  EXPECT_THAT(catalog.find(similar(4, "9")), IsEmpty());
}

TEST(PhonemeIndexer, FindsASequenceAnywhere) {
  SearchedCatalog catalog;
  catalog.addField(kContent, BaseType::kData, index_bits::kCustomIndexer | index_bits::kWholeValue,
                   "63618391-C537-4354-B431-9431C484804C"_guid);
  const int32_t brief = catalog.add(kContent, phonemes({2, 0, 5}));
  Bytes codes(60, 31);
  codes.back() = 1;
  const int32_t lengthy = catalog.add(kContent, phonemes(codes));
  const int32_t unsound = catalog.add(kContent, phonemes({2, 32}));

  const std::pair<const char*, IDs> cases[] = {{"02", {brief}},
                                               {"0005", {brief}},
                                               {"0200059", {brief}},
                                               {"0502", {}},
                                               {"32", {}},
                                               {"31313131313131313131313101", {lengthy}},
                                               {"31313131313131313131313102", {}}};
  for (const auto& [digits, ids] : cases) EXPECT_EQ(catalog.find(similar(5, digits)), ids) << digits;

  ASSERT_OK(catalog.table()->updateRecord(brief, record(kContent, phonemes({7}))));
  ASSERT_OK(catalog.table()->deleteRecord(unsound));
  EXPECT_THAT(catalog.find(similar(5, "02")), IsEmpty());
  EXPECT_THAT(catalog.find(similar(5, "07")), ElementsAre(brief));
}

TEST(PhonemeIndex, KeepsEachKeysTableWhileEntriesAndTablesMove) {
  const TempFolder folder;
  const auto file = makeObject<CPhysicalFile>();
  ASSERT_OK(file->createPath(folder / "index", {.foreignByteOrder = true}));
  auto index = makeObject<CPhonemeIndex>();
  int32_t number = 0;
  ASSERT_OK(index->createIndex(file, &number));
  EXPECT_EQ(index->insertData(1, Bytes(7), nullptr), E_FAIL);

  // One more than fits before the first data page, with tables of different sizes that end in their key.
  constexpr int32_t kKeys = 4095;
  const auto tableOf = [](int32_t key) {
    Bytes table(8 + key % 3 * 4);
    storage::store<uint32_t>(table.data(), table.size());
    storage::store(&table[table.size() - 4], key);
    return table;
  };
  for (int32_t key = kKeys; key > 0; --key) ASSERT_OK(index->insertTable(key, tableOf(key), nullptr));
  int32_t page = 0;
  index->getDataStartPage(&page);
  EXPECT_EQ(page, 2);
  for (const int32_t key : {4000, 7, 2000}) ASSERT_OK(index->removeKey(key, nullptr));
  ASSERT_OK(index->insertCodes(0, Bytes{1, 0, 1, 0}, nullptr));

  index = makeObject<CPhonemeIndex>();
  ASSERT_OK(index->openIndex(file, number));
  index->getDataStartPage(&page);
  ASSERT_EQ(page, 1);
  CInterfacePtr<ILogicalFile> bytes;
  ASSERT_OK(file->openLogicalFile(number, bytes.out()));
  const auto read = [&](int32_t key, void* buffer, int32_t size) {
    int32_t position = 0, count = 1;
    uint32_t offset = 0;
    index->findKey(key, &position);
    ASSERT_OK(index->readTableOffsets(position, &count, &offset));
    ASSERT_OK(bytes->read(buffer, storage::kPageSize + offset, size));
  };
  for (const int32_t key : {1, 6, 8, 1999, 2001, kKeys}) {
    Bytes table(tableOf(key).size());
    read(key, table.data(), static_cast<int32_t>(table.size()));
    EXPECT_EQ(table, tableOf(key));
  }
  std::vector<uint32_t> words(1030);
  read(0, words.data(), 4 * 1030);
  EXPECT_THAT((std::array{words[0], words[2 + 1], words[2 + 32], words[1026], words[1027], words[1028]}),
              ElementsAre(4 * 1030, 1, 2, 1, 0, 2));
}

}  // namespace

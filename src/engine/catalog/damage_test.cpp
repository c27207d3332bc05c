// One damaged spot, wherever it lies in the file, costs a catalog at most the records that lie there.
#include "engine/catalog/catalog_test_support.h"
#include "engine/commands/db_selector.h"
#include "engine/storage/container/logical_file.h"
#include "engine/storage/master/definition_keys.h"
#include "tests/support/silent_progress.h"

namespace catalog_test {
namespace {

constexpr size_t kSector = 4096;

struct Spot {
  size_t offset;
  bool wholeSector;  ///< Zeroed; else one bit is flipped.

  void spoil(std::string& file) const {
    if (wholeSector) {
      std::fill_n(&file[offset / kSector * kSector], kSector, '\0');
    } else {
      file[offset] ^= static_cast<char>(1 << offset % 8);
    }
  }
};

/// The file of a catalog as it was written before there was a second copy of the definitions.
void removeSafetyCopy(const std::string& path) {
  constexpr int32_t kSlot = 4092;
  const auto container = storage::Container::open({.writesSafetyCopy = false}, ContainerKind::kCatalog, path);
  const storage::LogicalFile copy(*container, kSlot);
  ASSERT_GT(copy.pages(), 0);
  {
    const storage::Container::Change change(*container);
    copy.fillWithZeros(0, copy.size());
    container->commit();
    container->deleteFile(kSlot);
  }
  container->close();
}

class Damage : public testing::TestWithParam<bool> {
 protected:
  void SetUp() override {
    fill(catalog_, 200);
    ASSERT_OK(catalog_->setCatalogName(u"Holidays"));
    ASSERT_OK(catalog_->setWriteAccessPassword(u"secret"));
    ASSERT_OK(catalog_->closeCatalog());
    if (isOld()) removeSafetyCopy(catalog_.path());
    catalog_.reopen();
    original_ = wholeDumpOf(catalog_.get());
    ASSERT_OK(catalog_->closeCatalog());
    sound_ = readTestFile(catalog_.path());
  }
  bool isOld() const { return GetParam(); }

  Dump repaired(const Spot& spot) {
    std::string file = sound_;
    spot.spoil(file);
    const std::string path = catalog_.folder() / "Spoiled.kcf";
    writeTestFile(path, file);
    CInterfacePtr<IDatabase> spoiled;
    EXPECT_OK(makeObject<CDBSelector>()->openCatalogFile(newFileRef(path), spoiled.out()));
    if (!spoiled) return {};
    EXPECT_OK(spoiled->repairCatalog(nullptr));
    EXPECT_OK(spoiled->closeCatalog());
    const auto reopened = openTestCatalog(path);
    EXPECT_FALSE(isDamaged(reopened));
    return wholeDumpOf(reopened.get());
  }

  static Dump wholeDumpOf(IDatabase* catalog) {
    Dump dump = dumpOf(catalog);
    dump["name"] = engineOf(catalog).miscTable().getCatalogName().toUtf8();
    dump["password"] = engineOf(catalog).miscTable().getPassword().toUtf8();
    return dump;
  }

  /// Where the header area, the definitions and the settings lie, as far as they hold anything.
  std::vector<Spot> vitalSpots(size_t step) const {
    std::vector<Spot> spots;
    const auto add = [&](size_t first, size_t end) {
      for (size_t at = first; at < end; at += kSector) spots.push_back({at, true});
      size_t used = 0;
      for (size_t at = first; at < end; ++at) {
        if (sound_[at] != 0 && ++used % step == 0) spots.push_back({at, false});
      }
    };
    add(0, storage::kPageSize);
    const auto container = storage::Container::open({}, ContainerKind::kCatalog, catalog_.path());
    for (const int32_t file : {CSuperPage::kDefinitionsFile, CSuperPage::kSettingsFile}) {
      if (file == CSuperPage::kSettingsFile && isOld()) continue;  // without a copy the spot costs the settings there
      for (const uint64_t page : container->superPage().maps().map(file)) {
        add(page * storage::kPageSize, (page + 1) * storage::kPageSize);
      }
    }
    return spots;
  }

  TestCatalog catalog_;
  std::string sound_;
  Dump original_;
};

std::vector<std::string> differences(const Dump& found, const Dump& expected) {
  std::vector<std::string> names;
  for (const auto& [name, value] : expected) {
    if (!found.contains(name) || found.at(name) != value) names.push_back(name);
  }
  for (const auto& [name, value] : found) {
    if (!expected.contains(name)) names.push_back("new: " + name);
  }
  return names;
}

size_t stepFor(size_t quickStep) {
  const char* const rounds = std::getenv("FOLIONIX_ROUNDS");
  return rounds ? std::max<size_t>(1, quickStep / std::max(1, std::atoi(rounds))) : quickStep;
}

TEST_P(Damage, OfTheHeaderTheDefinitionsOrTheSettingsCostsNothing) {
  for (const Spot& spot : vitalSpots(stepFor(2000))) {
    SCOPED_TRACE(testing::Message() << "offset " << spot.offset << (spot.wholeSector ? ", sector" : ""));
    Dump found = repaired(spot);
    Dump expected = original_;
    // Without a copy, a field of the user's own keeps only its values, and a list only the built-in texts.
    if (isOld()) {
      const std::string ownField = "AssetRecords field " + std::to_string("Gen0"_fcc);
      for (Dump* const dump : {&found, &expected}) {
        dump->erase(ownField);
        dump->erase(CXString(table_name::kStatus).toUtf8());
      }
    }
    EXPECT_THAT(differences(found, expected), testing::IsEmpty());
    if (HasFailure()) return;
  }
}

TEST_P(Damage, ElsewhereCostsOnlyWhatLiesThere) {
  constexpr size_t kMostRecordsInASector = 40;
  for (size_t offset = storage::kPageSize + 5; offset < sound_.size(); offset += 8 * storage::kPageSize + 4321) {
    SCOPED_TRACE(offset);
    const Dump found = repaired({offset, offset % 2 == 0});
    size_t missing = 0;
    for (const auto& [name, value] : original_) {
      const bool isRecord = name.find(" record ") != std::string::npos;
      if (isRecord && !found.contains(name)) ++missing;
      if (isRecord && found.contains(name)) {
        EXPECT_EQ(found.at(name), value) << name;
      }
    }
    EXPECT_LE(missing, kMostRecordsInASector);
    if (HasFailure()) return;
  }
}

// Users rename files, and servers ask this of every file that they hand out.
TEST_P(Damage, OfTheBeginningLeavesACatalogRecognisableUnderAnyName) {
  const auto kindOf = [&](const std::string& content) {
    auto kind = CatalogFileKind::kOther;
    const std::string path = catalog_.folder().write("Renamed.old", content);
    writeTestFile(path + "-journal", "somebody else's");
    EXPECT_OK(makeObject<CCommonDatabase>()->getFileKind(newFileRef(path), &kind));
    EXPECT_EQ(readTestFile(path + "-journal"), "somebody else's");
    return kind;
  };
  for (const bool wholeSector : {false, true}) {
    std::string file = sound_;
    Spot{1, wholeSector}.spoil(file);
    EXPECT_EQ(kindOf(file), CatalogFileKind::kCatalog) << wholeSector;
  }
  std::string image(sound_.size(), '\0');
  EXPECT_EQ(kindOf(image), CatalogFileKind::kOther);
  // As a table of successors counts.
  for (uint32_t at = storage::kPageSize / 2; at + 4 <= image.size(); at += 4) {
    storage::store(reinterpret_cast<uint8_t*>(&image[at]), (at - storage::kPageSize / 2) / 4 + 1);
  }
  EXPECT_EQ(kindOf(image), CatalogFileKind::kOther);
}

// A list that is lost comes back with the built-in texts alone. Whoever then adds one must not rename what records
// have.
TEST(LostList, LeavesTheNumbersThatRecordsHaveUnused) {
  constexpr std::u16string_view kLostText = u"Approved by Anna";
  TestCatalog catalog;
  const auto status = [&] {
    CInterfacePtr<IStringListTable> list;
    EXPECT_OK(catalog->getStringListTable(table_name::kStatus, list.out()));
    return list;
  };
  int32_t field = 0;
  int32_t lost = 0;
  int32_t added = 0;
  ASSERT_OK(catalog.table()->newFieldID(&field));
  ASSERT_OK(catalog.table()->addField(field, u"Progress", {BaseType::kStringList, table_name::kStatus}));
  ASSERT_OK(status()->appendString(0, kLostText, &lost));
  const auto photo = newRecord();
  ASSERT_OK(photo->putLong(field, lost));
  ASSERT_OK(catalog.table()->addRecord(photo, nullptr));
  ASSERT_OK(catalog->closeCatalog());
  removeSafetyCopy(catalog.path());

  std::string file = readTestFile(catalog.path());
  const std::string text(reinterpret_cast<const char*>(kLostText.data()), kLostText.size() * sizeof(char16_t));
  file.at(file.find(text)) ^= 1;
  writeTestFile(catalog.path(), file);
  catalog.reopen();
  ASSERT_TRUE(isDamaged(catalog.get()));
  ASSERT_OK(catalog->repairCatalog(nullptr));
  ASSERT_OK(status()->appendString(0, u"Rejected", &added));
  EXPECT_GT(added, lost);
}

INSTANTIATE_TEST_SUITE_P(, Damage, testing::Bool(),
                         [](const auto& info) { return info.param ? "WithoutACopy" : "WithItsCopy"; });

// Nothing in a page tells whose it is when it holds only the middle of a picture. Its end may even look like the offset
// of another record.
TEST(LostHeader, CostsNoLargeRecordWhoseOrderOfPagesTheSecondCopyHas) {
  constexpr uint32_t kLikeAnOffset = storage::kPageSize - sizeof(uint32_t);
  TestCatalog catalog;
  for (int32_t number = 0; number < 40; ++number) {
    std::vector<uint32_t> picture(5'000 + number % 7 * 1'250, kLikeAnOffset);
    const auto values = newRecord();
    ASSERT_OK(values->putString(record_field_id::kRecordName, CXString(number)));
    ASSERT_OK(values->putBytes(record_field_id::kThumbnail, picture.data(),
                               static_cast<int32_t>(picture.size() * sizeof kLikeAnOffset)));
    ASSERT_OK(catalog.table()->addRecord(values, nullptr));
  }
  const Dump original = dumpOf(catalog.get());
  ASSERT_OK(catalog->closeCatalog());
  std::string file = readTestFile(catalog.path());
  std::fill_n(file.begin(), storage::kPageSize, '\0');
  writeTestFile(catalog.path(), file);

  const auto damaged = openTestCatalog(catalog.path());
  ASSERT_TRUE(isDamaged(damaged));
  ASSERT_OK(damaged->repairCatalog(nullptr));
  EXPECT_EQ(dumpOf(damaged), original);
  ASSERT_OK(damaged->closeCatalog());
}

// As in a copy that was made while the original was being changed, or after a write that the disk has lost. Together
// the two moments may name every page once.
TEST(LostHeader, WithPageNumbersOfAnEarlierMomentCostsNoRecords) {
  constexpr size_t kPageNumbersAt = 4 * kSector;
  for (const bool hasCopy : {true, false}) {
    SCOPED_TRACE(hasCopy);
    TestCatalog catalog;
    for (int32_t number = 0; number < 300; ++number) catalog.addRecord(CXString::formatted(u"picture %d", number));
    const auto close = [&] {
      ASSERT_OK(catalog->closeCatalog());
      if (!hasCopy) removeSafetyCopy(catalog.path());
    };
    close();
    const std::string earlier = readTestFile(catalog.path());
    catalog.reopen();
    const std::vector<uint8_t> picture(storage::kPageSize, 0xAB);
    const auto values = newRecord();
    ASSERT_OK(values->putBytes(record_field_id::kThumbnail, picture.data(), static_cast<int32_t>(picture.size())));
    ASSERT_OK(catalog.table()->addRecord(values, nullptr));
    const Dump original = dumpOf(catalog.get());
    close();

    std::string file = readTestFile(catalog.path());
    ASSERT_EQ(file.size(), earlier.size());
    ASSERT_NE(file.compare(kPageNumbersAt, kSector, earlier, kPageNumbersAt, kSector), 0);
    writeTestFile(catalog.path(), file.replace(kPageNumbersAt, kSector, earlier, kPageNumbersAt, kSector));
    const auto damaged = openTestCatalog(catalog.path());
    ASSERT_TRUE(isDamaged(damaged));
    ASSERT_OK(damaged->repairCatalog(nullptr));
    EXPECT_EQ(dumpOf(damaged), original);
    ASSERT_OK(damaged->closeCatalog());
  }
}

// Nothing but the pages themselves tells then whose they are.
TEST(LostHeader, AndADamagedPageCostOnlyTheRecordsOfThatPage) {
  constexpr int32_t kRecords = 3000;
  TestCatalog catalog;
  for (int32_t number = 0; number < kRecords; ++number) catalog.addRecord(CXString::formatted(u"picture %d", number));
  int32_t records = 0;
  ASSERT_OK(engineOf(catalog.get())
                .masterTable()
                .getTableFile(table_name::kAssetRecords, definition_key::kRecordFile, &records, nullptr));
  const Dump original = dumpOf(catalog.get());
  ASSERT_OK(catalog->closeCatalog());
  removeSafetyCopy(catalog.path());
  const CLFileMap pages = [&] {
    const auto container = storage::Container::open({}, ContainerKind::kCatalog, catalog.path());
    return container->superPage().maps().map(records);
  }();
  ASSERT_GT(pages.size(), 4u);
  const std::string sound = readTestFile(catalog.path());
  for (const uint64_t damaged : {0u, pages.front(), pages[pages.size() / 2], pages.back()}) {
    SCOPED_TRACE(damaged);
    std::string file = sound;
    for (const size_t at : {size_t{0}, size_t{storage::kPageSize / 2}}) std::fill_n(&file[at], kSector, '\0');
    if (damaged != 0) std::fill_n(&file[damaged * storage::kPageSize], storage::kPageSize, '\0');
    writeTestFile(catalog.path(), file);

    const auto spoiled = openTestCatalog(catalog.path());
    ASSERT_OK(spoiled->repairCatalog(nullptr));
    const Dump found = dumpOf(spoiled);
    ASSERT_OK(spoiled->closeCatalog());
    size_t missing = 0;
    for (const auto& [name, value] : original) {
      if (name.find("AssetRecords record ") != std::string::npos && (!found.contains(name) || found.at(name) != value))
        ++missing;
    }
    EXPECT_LE(missing, damaged == 0 ? 0 : kRecords / (pages.size() - 1) + 2);
  }
}

}  // namespace
}  // namespace catalog_test

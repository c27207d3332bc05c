/*
 * Old catalogs are written into a temporary folder and converted through OldCatalog, and the new
 * catalog is opened and compared with what went in. The fixture holds the started model and the
 * paths of Old.kcf and New.kcf; convert() writes and converts, while convertFile() takes Old.kcf
 * as a test has left it, be it cut, zeroed or changed. OpenedCatalog turns the result into sorted
 * lines of text, so that catalogs from files of different form can be compared. A failure leaves
 * its error pending, so tests that expect one take or drop it before they go on.
 */
#include <gmock/gmock.h>

#include <filesystem>

#include "base/language/language.h"
#include "base/pixels/thumbnail.h"
#include "base/security/password_hash.h"
#include "base/values/id_list_access.h"
#include "base/values/pack_access.h"
#include "interfaces/catalog/asset_information.h"
#include "interfaces/catalog/asset_tag.h"
#include "interfaces/catalog/asset_tag_collection.h"
#include "interfaces/catalog/catalog.h"
#include "interfaces/catalog/catalog_properties.h"
#include "interfaces/catalog/categories.h"
#include "interfaces/database/pseudo_fields.h"
#include "interfaces/database/qor_db.h"
#include "interfaces/database/string_list_table.h"
#include "interfaces/fields/common_fields.h"
#include "model/session/app_env.h"
#include "operations/catalogs/catalog_helpers.h"
#include "operations/exchange/field_values.h"
#include "operations/old_catalogs/old_catalog.h"
#include "services/permissions/permissions.h"
#include "tests/support/old_catalogs.h"
#include "tests/support/results.h"
#include "tests/support/silent_progress.h"
#include "tests/support/started_model.h"
#include "tests/support/test_pictures.h"

using namespace old_catalogs;
using namespace record_field_uid;
using testing::Contains;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsSupersetOf;
using testing::StartsWith;
using Lines = std::vector<std::string>;

namespace {

// Both generations in both byte orders. Tests that loop over these expect the same result from the
// four.
constexpr Form kForms[] = {{Generation::kVersion4, ByteOrder::kLittle},
                           {Generation::kVersion4, ByteOrder::kBig},
                           {Generation::kVersion6, ByteOrder::kLittle},
                           {Generation::kVersion6, ByteOrder::kBig}};

// Names the form in the trace of a failure, for example "version 6, big-endian", as the loops run
// the same checks on several forms.
std::string nameOf(const Form& form) {
  return std::string(form.generation == Generation::kVersion4 ? "version 4" : "version 6") +
         (form.order == ByteOrder::kBig ? ", big-endian" : ", little-endian");
}

/// A catalog as the program opens it, which repairs a damaged one.
class OpenedCatalog {
 public:
  // Throws because the ASSERT macros cannot be used in a constructor; the test framework reports
  // the exception as a failure of the test. The steps are chained, so database_ is not touched
  // unless the file was opened, and the collection is made after a repair, not before it.
  explicit OpenedCatalog(const std::string& path) {
    bool damaged = false;
    if (FAILED(CPictara::g_pILocalDBMgrCommands->openCatalogFile(newFileRef(path), database_.out())) ||
        FAILED(database_->queryDamaged(&damaged)) || (damaged && FAILED(database_->repairCatalog(nullptr))) ||
        !CCatalogCollection::createFromLocalDatabase(database_, collection_.out())) {
      throw std::runtime_error("the catalog cannot be opened: " + std::to_string(pendingErrorCode()));
    }
  }
  // Runs while database_ is still held, since the members are released after this body.
  ~OpenedCatalog() { collection_->reset(); }

  // Borrowed, like the catalog below: the pointer must not be used once this object is gone.
  IDatabase* database() const { return database_; }
  ICatalog* catalog() const { return collection_->peekICatalog(); }

  /// Without those that every catalog gets when it is opened.
  Lines categories() const {
    // A line reads "Places:Kiel of type 0", and an alias also names its original, as in "People
    // \U0001F600:Home town of type 4 for Places:Kiel". Numbers of categories are left out, because
    // they may differ between conversions.
    ICategories* const tree = collection_->peekICategories();
    int32_t count = 0;
    tree->countCategories(false, &count);
    Lines lines;
    for (int32_t row = 0; row < count; ++row) {
      int32_t id = 0;
      uint32_t flags = 0;
      // A row that cannot be read gives no line, so a test notices it by the missing text.
      if (FAILED(tree->getIndCategory(false, row, &id, nullptr, &flags, nullptr, nullptr))) continue;
      const std::string path = pathOf(id);
      if (path.starts_with('$')) continue;
      lines.push_back(path + " of type " + std::to_string(flags & kwTypeBits));
      int32_t original = 0;
      bool related = false;
      // The result is not checked: if the call fails without setting anything, `related` stays
      // false and the line ends with the type.
      tree->getAliasOriginal(id, &original, &related);
      if (related) lines.back() += " for " + pathOf(original);
    }
    // The order of the rows is not part of the comparison.
    std::ranges::sort(lines);
    return lines;
  }

  // One line for each record: five fields, each followed by a bar, then the size of the thumbnail
  // and the paths of its categories. For example, "beach.jpg|Sand \U0001F3D6 and sea|4711|", the
  // date, "|Checked|", the size and "|People \U0001F600|Places:Kiel".
  Lines records() const {
    Lines lines;
    forEachRecord([&](IAssetTag* record) {
      std::string line;
      for (const GUID& field : {kRecordName, kDescription, kDataSize, kAssetCreated, kStatus}) {
        line += valueOf(record, field) + '|';
      }
      uint32_t thumbnailSize = 0;
      queryInterface<IAssetInformation>(record)->getBinarySize(kThumbnail, &thumbnailSize);
      line += std::to_string(thumbnailSize);
      const auto assigned = queryInterface<IAssetTagCategories>(record);
      // A set puts the paths in order and drops repeated ones, so the line does not depend on the
      // order of assignment.
      std::set<std::string> paths;
      int32_t count = 0;
      assigned->countCategories(&count);
      for (int32_t index = 0, id = 0; index < count; ++index) {
        assigned->getCategoryID(index, &id);
        // A category without a path adds nothing to the line.
        if (const std::string path = pathOf(id); !path.empty()) paths.insert(path);
      }
      for (const std::string& path : paths) line += '|' + path;
      lines.push_back(line);
    });
    std::ranges::sort(lines);
    return lines;
  }

  /// The last one with that name.
  CInterfacePtr<IAssetTag> record(const std::string& name) const {
    // Each match overwrites the one before. Without a match it stays null, which value() relies
    // on.
    CInterfacePtr<IAssetTag> found;
    forEachRecord([&](IAssetTag* tag) {
      if (valueOf(tag, kRecordName) == name) found = tag;
    });
    return found;
  }

  // A missing record gives "no such record" and a value that cannot be formatted gives "none", so
  // a failed comparison tells the two apart.
  std::string value(const std::string& name, const GUID& field) const {
    const auto found = record(name);
    return found ? valueOf(found, field) : "no such record";
  }

 private:
  std::string pathOf(int32_t category) const {
    CXString path;
    collection_->peekICategories()->getCategoryPath(category, &path);
    return path.toUtf8();
  }

  // Values are compared as text: the layout says of which type the field is, and FieldValues
  // formats it accordingly. A width of 72 thus becomes "72".
  std::string valueOf(IAssetTag* record, const GUID& field) const {
    const auto layout = layoutOf(catalog(), LayoutKind::kRecords);
    tTypedString type;
    layout->getFieldType(field, &type);
    const auto text = FieldValues(layout, queryInterface<IAssetInformation>(record)).formatFieldValue(field, type.type);
    return text ? text->toUtf8() : "none";
  }

  void forEachRecord(const std::function<void(IAssetTag*)>& visit) const {
    IAssetTagCollection* const records = collection_->peekIAssetTagCollection();
    CInterfacePtr<IUnsortedIDList> list;
    int32_t count = 0;
    records->countRecords(&count);
    // An empty catalog has no range of IDs to ask for.
    if (count == 0) return;
    records->getRecordIDs(0, count, list.out());
    const auto ids = id_lists::read(list);
    for (const int32_t id : ids.value()) {
      CInterfacePtr<IAssetTag> record;
      // Skipping such a record would hide a broken conversion behind a shorter list, so it ends
      // the test.
      if (FAILED(records->getAssetTagByID(id, nullptr, record.out()))) {
        throw std::runtime_error("a record cannot be read: " + std::to_string(pendingErrorCode()));
      }
      visit(record);
    }
  }

  // Declared before collection_, and therefore released after it.
  CInterfacePtr<IDatabase> database_;
  CRefPtr<CCatalogCollection> collection_;
};

class OldCatalogs : public testing::Test {
 protected:
  // If this fails, the test body is not run, so the tests can use env_ without a check.
  void SetUp() override { ASSERT_TRUE(model_.session->getAppEnv({}, nullptr, nullptr, &env_)); }

  // Replaces Old.kcf, but leaves a New.kcf of an earlier round in place, so a second call also
  // tests the replacing.
  ConversionOutcome convert(const Form& form, const Content& content, IProgress* progress = nullptr) {
    write(content, form, old_);
    return convertFile(progress);
  }

  // A file that open() refuses counts as a failed conversion. The pending error tells why.
  ConversionOutcome convertFile(IProgress* progress = nullptr) {
    const auto old = OldCatalog::open(old_);
    return old ? old->convertTo(new_, env_->assetStoreMgr, progress) : ConversionOutcome::kFailed;
  }

  // Zeroes bytes of Old.kcf in place without changing its length. The range must lie within the
  // file, as nothing here checks it.
  void clear(size_t position, size_t count) const {
    std::string bytes = readTestFile(old_);
    std::fill_n(bytes.begin() + static_cast<ptrdiff_t>(position), count, '\0');
    folder_.write("Old.kcf", bytes);
  }

  // Shows whether a conversion has left a temporary file or a journal behind. Sorted, because a
  // directory is listed in no fixed order.
  Lines files() const {
    Lines names;
    for (const auto& file : std::filesystem::directory_iterator(folder_.path()))
      names.push_back(file.path().filename());
    std::ranges::sort(names);
    return names;
  }

  const StartedModel model_;
  // Must come before old_ and new_, whose initial values are made from it.
  const TempFolder folder_;
  const std::string old_ = folder_ / "Old.kcf";
  const std::string new_ = folder_ / "New.kcf";
  CAppEnv* env_ = nullptr;
};

TEST_F(OldCatalogs, BothGenerationsInBothByteOrdersGiveTheSameCatalog) {
  Content content = sampleContent();
  // Four rows of four pixels with three bytes each are the 48 bytes. Compressed once, the
  // thumbnail has the same size in each form, and that size is compared below.
  ASSERT_TRUE(
      uthCompressThumbnail(makePixelMap(4, 4, 24, std::vector<uint8_t>(48, 90)), true, *content.thumbnail.out()));
  Lines categories;
  Lines records;
  for (const Form& form : kForms) {
    SCOPED_TRACE(nameOf(form));
    write(content, form, old_);
    const std::string before = readTestFile(old_);
    ASSERT_EQ(convertFile(), ConversionOutcome::kComplete) << pendingErrorCode();
    // Compared inside EXPECT_TRUE, so that a failure does not print two binary files.
    EXPECT_TRUE(readTestFile(old_) == before);
    const OpenedCatalog converted(new_);
    // The first form sets what the others must match. Its own lines are checked against fixed
    // texts after the loop.
    if (records.empty()) {
      categories = converted.categories();
      records = converted.records();
    }
    EXPECT_EQ(converted.categories(), categories);
    EXPECT_EQ(converted.records(), records);
    // The program can open version 6 without a conversion, so its own reading of the file judges
    // the converted one. It gets a copy, because opening a catalog may write into it.
    if (form.generation == Generation::kVersion6) {
      const std::string copy = folder_.write("Copy.kcf", before);
      const OpenedCatalog judge(copy);
      EXPECT_EQ(judge.categories(), categories);
      EXPECT_EQ(judge.records(), records);
    }
  }
  // The alias is the line with an original. Parents and children are separate lines, with a colon
  // between the levels of a path.
  EXPECT_THAT(categories, ElementsAre("Disk of type 8", "People \U0001F600 of type 0",
                                      "People \U0001F600:Home town of type 4 for Places:Kiel", "Places of type 0",
                                      "Places:Kiel of type 0", "Scans of type 24"));
  const std::string thumbnailSize = std::to_string(content.thumbnail.bytes().size());
  ASSERT_EQ(records.size(), 3u);
  // The date follows the size and is not compared with a fixed text, so the checks stop before it
  // and go on behind it.
  EXPECT_THAT(records[0], StartsWith("alone.jpg|" + std::string(300, 'x') + "|0|"));
  EXPECT_THAT(records[1], StartsWith("beach.jpg|Sand \U0001F3D6 and sea|4711|"));
  EXPECT_THAT(records[1], HasSubstr("|Checked|" + thumbnailSize + "|People \U0001F600|Places:Kiel"));
  EXPECT_THAT(records[2], HasSubstr("|New|" + thumbnailSize + "|Places"));
}

TEST_F(OldCatalogs, SettingsUsersAndOtherFieldsComeOver) {
  ASSERT_EQ(convert({Generation::kVersion4, ByteOrder::kBig}, sampleContent()), ConversionOutcome::kComplete);
  {
    // The block closes New.kcf before the second conversion replaces it.
    const OpenedCatalog catalog(new_);
    EXPECT_EQ(catalog.value("city.jpg", kFolderName), "Holidays");
    EXPECT_EQ(catalog.value("city.jpg", kVolumeName), "ARCHIVE");
    EXPECT_EQ(catalog.value("city.jpg", kWidth), "72");
    CInterfacePtr<ICatalogProperties> properties;
    CInterfacePtr<IPack> users;
    CXString name;
    // These start with values other than the expected ones, so a getter that sets nothing fails
    // the test.
    int32_t thumbnailSize = 0;
    bool keepsDeleted = false;
    catalog.catalog()->getPropertiesObject(properties.out());
    properties->getName(&name);
    properties->getNativeThumbnailSize(&thumbnailSize);
    properties->getKeepDeleted(&keepsDeleted);
    EXPECT_EQ(name, u"Holidays");
    EXPECT_EQ(thumbnailSize, 256);
    EXPECT_TRUE(keepsDeleted);
    catalog.database()->getUserPermissions(users.out());
    const auto list = packs::listPacks(users).value();
    EXPECT_EQ(packs::find<CXString>(list.at(0), "User"_fcc), CXString("ann"));
    EXPECT_EQ(packs::find<int32_t>(list.at(0), "Prms"_fcc), 0x1F);
  }
  ASSERT_EQ(convert({Generation::kVersion6, ByteOrder::kBig}, sampleContent()), ConversionOutcome::kComplete);
  const OpenedCatalog catalog(new_);
  // A field that is known by its GUID alone must keep it, or its values could not be found here.
  EXPECT_EQ(catalog.value("city.jpg", "0E5D3C50-8A0B-4B8D-9E3A-6C2E1B7D9F10"_guid), "Ann city.jpg");
}

TEST_F(OldCatalogs, DamagedRecordsAreLeftOut) {
  Content content = sampleContent();
  // This is city.jpg. The other two must survive it, and the outcome must admit the loss.
  content.records[2].isDamaged = true;
  for (const Form& form : kForms) {
    SCOPED_TRACE(nameOf(form));
    ASSERT_EQ(convert(form, content), ConversionOutcome::kIncomplete);
    // The temporary OpenedCatalog is gone at the end of this statement, so the next form can
    // replace the file.
    EXPECT_THAT(OpenedCatalog(new_).records(), ElementsAre(StartsWith("alone.jpg"), StartsWith("beach.jpg")));
  }
}

TEST_F(OldCatalogs, AFileThatWasCutGivesWhatItHasOrNothing) {
  const Content content = largeContent(300, 3);
  for (const Generation generation : {Generation::kVersion4, Generation::kVersion6}) {
    // Written here to learn its full size. Each round writes it again, as the cut below shortens
    // it.
    write(content, {generation, ByteOrder::kBig}, old_);
    const auto size = std::filesystem::file_size(old_);
    size_t partial = 0;
    // The first cut leaves just 50 bytes, the second two thirds of the file, and the third takes a
    // little more than one page of 32768 bytes.
    for (const uintmax_t lost : {size - 50, size / 3, uintmax_t{40'000}}) {
      SCOPED_TRACE(lost);
      // Otherwise a catalog of the round before would pass for one of this round.
      std::filesystem::remove(new_);
      write(content, {generation, ByteOrder::kBig}, old_);
      std::filesystem::resize_file(old_, size - lost);
      const auto outcome = convertFile();
      EXPECT_EQ(done(outcome), std::filesystem::exists(new_));
      // A failure without an error would leave the user without a reason.
      EXPECT_TRUE(done(outcome) || pendingErrorCode() != 0);
      uerIgnoreError();
      if (outcome == ConversionOutcome::kIncomplete) ++partial;
    }
    // Without this, the test would also pass if each cut file were simply refused.
    EXPECT_GT(partial, 0u);
  }
}

TEST_F(OldCatalogs, RecordsAreFoundWhereTheirPartDoesNotSayHowLongItIs) {
  constexpr size_t kRecordPart = 32768;
  Content content = sampleContent();
  const auto convertWithoutHeader = [&] {
    write(content, {Generation::kVersion4}, old_);
    // The 20 bytes at the start of the part include its last ID, at 4, and its number of records,
    // at 8. The blocks behind them stay whole and can still be found.
    clear(kRecordPart, 20);
    return convertFile();
  };
  // The three records come over, yet the outcome is incomplete, since nothing says how many there
  // should have been.
  ASSERT_EQ(convertWithoutHeader(), ConversionOutcome::kIncomplete);
  EXPECT_EQ(OpenedCatalog(new_).records().size(), 3u);
  // With no number and no readable record, an empty catalog would look like a success, so the
  // conversion has to fail.
  for (Record& record : content.records) record.isDamaged = true;
  // Drops whatever the first conversion left, so that the code checked below is that of the
  // second.
  uerIgnoreError();
  EXPECT_EQ(convertWithoutHeader(), ConversionOutcome::kFailed);
  EXPECT_EQ(pendingErrorCode(), static_cast<int32_t>(OldCatalogError::kDamaged));
  uerIgnoreError();
}

TEST_F(OldCatalogs, DamagedPageMapsMakeNoEmptyCatalog) {
  constexpr size_t kFirstMapSize = 24;
  write(sampleContent(), {Generation::kVersion4}, old_);
  // Two zeroed bytes in the head of the file make a page map look empty. That must count as
  // damage, not as a catalog without content.
  clear(kFirstMapSize, 2);
  EXPECT_EQ(convertFile(), ConversionOutcome::kFailed);
  EXPECT_EQ(pendingErrorCode(), static_cast<int32_t>(OldCatalogError::kDamaged));
  uerIgnoreError();
}

TEST_F(OldCatalogs, LostCategoriesOfRecordsAreNoted) {
  constexpr uintmax_t kPage = 32768;  // The last one begins with the number of the pairs.
  // Half of the last page can go without loss, as the pairs lie in its first half. With 16 bytes
  // left, the number is there but pairs are missing; with the whole page gone, so is the number.
  // The records themselves come over in all three cases.
  for (const auto& [lost, outcome] : {std::pair(kPage / 2, ConversionOutcome::kComplete),
                                      {kPage - 16, ConversionOutcome::kIncomplete},
                                      {kPage, ConversionOutcome::kIncomplete}}) {
    write(sampleContent(), {Generation::kVersion6}, old_);
    std::filesystem::resize_file(old_, std::filesystem::file_size(old_) - lost);
    EXPECT_EQ(convertFile(), outcome) << lost;
    EXPECT_EQ(OpenedCatalog(new_).records().size(), 3u);
  }
  write(sampleContent(), {Generation::kVersion6}, old_);
  // Nothing is cut here: bytes 8 to 15 of the page are zeroed, so the length of the file gives no
  // hint of the damage.
  clear(std::filesystem::file_size(old_) - kPage + 8, 8);
  EXPECT_EQ(convertFile(), ConversionOutcome::kIncomplete);
}

/// The program opens catalogs of version 6 as they are, and writes into them.
TEST_F(OldCatalogs, WhatThisProgramHasWrittenIntoOneComesAlongEvenAfterACrash) {
  write(sampleContent(), {Generation::kVersion6}, old_);
  std::string file;
  std::string journal;
  {
    const OpenedCatalog opened(old_);
    ASSERT_OK(opened.database()->setWriteAccessPassword(u"secret"));
    ASSERT_OK(opened.database()->setCatalogName(u"Renamed"));
    // Commits the changes while the catalog stays open, so the conversion that follows meets a
    // file in use.
    ASSERT_OK(queryInterface<IQorDB>(opened.database())->commitForShutdown());
    EXPECT_EQ(convertFile(), ConversionOutcome::kComplete) << "while it is in use";
    // File and journal are read before the catalog is closed, which is the state a crash would
    // leave on the disk.
    file = readTestFile(old_);
    journal = readTestFile(old_ + "-journal");
  }
  // Closing has changed the files, so the state from before it is put back, the journal under the
  // name that belongs to Old.kcf.
  folder_.write("Old.kcf", file);
  folder_.write("Old.kcf-journal", journal);

  ASSERT_EQ(convertFile(), ConversionOutcome::kComplete) << pendingErrorCode();
  const OpenedCatalog converted(new_);
  CXString name;
  CXString password;
  EXPECT_OK(converted.database()->getCatalogName(&name));
  EXPECT_EQ(name, u"Renamed");
  EXPECT_OK(converted.database()->getWriteAccessPassword(&password));
  // What is stored is checked by passwordMatches(), not compared with the plain text.
  EXPECT_TRUE(passwordMatches(password, u"secret"));
  EXPECT_EQ(converted.records().size(), 3u);
}

TEST_F(OldCatalogs, WhoMayDoWhatAndWhatPeopleHaveEnteredComesAlong) {
  constexpr int32_t kNotes[] = {1, 2};
  const auto list = packs::record(permission_key::kNames, "someone");
  for (const ByteOrder order : {ByteOrder::kLittle, ByteOrder::kBig}) {
    write(sampleContent(), {Generation::kVersion6, order}, old_);
    {
      // The block closes the catalog, so the saved record is in the file before the conversion
      // reads it.
      const OpenedCatalog opened(old_);
      const auto record = opened.record("beach.jpg").as<IAssetInformation5>();
      CPermissions permissions(list);
      ASSERT_OK(record->setPermissions(&permissions));
      ASSERT_OK(record->setStringListValuesByID(pseudo_field::kAssetNotes, kNotes, std::ssize(kNotes)));
      ASSERT_OK(record.as<IAssetTag>()->saveRecord());
    }
    ASSERT_EQ(convertFile(), ConversionOutcome::kComplete) << pendingErrorCode();
    const OpenedCatalog converted(new_);
    const auto record = converted.record("beach.jpg").as<IAssetInformation5>();
    CPermissions permissions;
    EXPECT_OK(record->getPermissions(&permissions));
    // The packs are compared byte for byte, so a change of order or type inside them would show as
    // well.
    EXPECT_EQ(packs::bytes(permissions.peekIPermissionsPack()), packs::bytes(list));
    // Starts with zeros, which are not among the expected numbers, so a call that fills nothing is
    // noticed.
    int32_t notes[std::size(kNotes)] = {};
    int32_t count = std::ssize(notes);
    EXPECT_OK(record->getStringListValuesByID(pseudo_field::kAssetNotes, notes, &count));
    EXPECT_THAT(notes, testing::ElementsAreArray(kNotes));
  }
}

/// Records keep the number of an entry that was removed.
TEST_F(OldCatalogs, ANewListEntryGetsTheNumberOfNoFormerOne) {
  // Adds an entry to the status list and returns the list with the new number, which stays -1 if
  // the call sets none.
  const auto add = [](const OpenedCatalog& catalog, const char* text) {
    CXString name;
    CInterfacePtr<IStringListTable> list;
    int32_t id = -1;
    EXPECT_OK(layoutOf(catalog.catalog(), LayoutKind::kRecords)->getStringListTable(kStatus, &name, list.out()));
    EXPECT_OK(list->appendString(kLanguageNone, text, &id));
    return std::pair(list, id);
  };
  write(sampleContent(), {Generation::kVersion6}, old_);
  int32_t last = 0;
  {
    const OpenedCatalog opened(old_);
    // Each entry is removed at once, so the list ends as it began, while `last` holds the highest
    // number given out if the numbers rise.
    for (int i = 0; i < 20; ++i) {
      const auto [list, id] = add(opened, "Printed");
      EXPECT_OK(list->removeStringByID(last = id));
    }
  }
  ASSERT_EQ(convertFile(), ConversionOutcome::kComplete) << pendingErrorCode();
  const OpenedCatalog converted(new_);
  // If a former number came back, a record that still holds it would suddenly show "Urgent".
  EXPECT_GT(add(converted, "Urgent").second, last);
}

/// Saved collections keep the number of a record that was deleted.
TEST_F(OldCatalogs, ANewRecordGetsTheNumberOfNoFormerOne) {
  Content content = sampleContent();
  // The last record is deleted, so the highest number in use is lower than the highest ever given.
  content.records.back().isDeleted = true;
  for (const ByteOrder order : {ByteOrder::kLittle, ByteOrder::kBig}) {
    ASSERT_EQ(convert({Generation::kVersion6, order}, content), ConversionOutcome::kComplete) << pendingErrorCode();
    const OpenedCatalog converted(new_);
    CInterfacePtr<IAssetTag> added;
    int32_t id = 0;
    ASSERT_OK(converted.catalog()->newAssetTag(added.out()));
    ASSERT_OK(added->saveRecord());
    EXPECT_OK(added->getRecordID(&id));
    // With three records in the content, the new number must be 4 or more, although the third is
    // not in the catalog. Taking the highest number still in use plus one would give 3.
    EXPECT_GT(id, std::ssize(content.records));
  }
}

TEST_F(OldCatalogs, NothingIsLeftOfAConversionThatEndsEarly) {
  folder_.write("New.kcf", "what was there");
  for (const Generation generation : {Generation::kVersion4, Generation::kVersion6}) {
    EXPECT_EQ(convert({generation}, sampleContent(), cancelledProgress()), ConversionOutcome::kCancelled);
    // A cancel is no error, so nothing may be pending for the user to see.
    EXPECT_EQ(pendingErrorCode(), 0);
    EXPECT_EQ(readTestFile(new_), "what was there");
    // Neither a half-written catalog nor a journal may stay in the folder.
    EXPECT_THAT(files(), ElementsAre("New.kcf", "Old.kcf"));

    const std::string before = readTestFile(old_);
    // Source and target are the same file here. It must be refused before a byte of it changes.
    EXPECT_EQ(OldCatalog::open(old_)->convertTo(old_, env_->assetStoreMgr, nullptr), ConversionOutcome::kFailed);
    // Also takes the pending error, as the next round expects none after its cancel.
    EXPECT_EQ(errorOfCall(false), static_cast<int32_t>(OldCatalogError::kOntoItself));
    EXPECT_TRUE(readTestFile(old_) == before);
  }
}

TEST_F(OldCatalogs, AFileThatAppearsMeanwhileStays) {
  // Writes New.kcf in the middle of the conversion; returning false lets the conversion go on. At
  // the start there was no such file.
  const auto progress = makeObject<SilentProgress>([&] {
    folder_.write("New.kcf", "of somebody else");
    return false;
  });
  // A file that is there from the start may be replaced, but not one that came later, since nobody
  // agreed to lose it.
  EXPECT_EQ(convert({}, sampleContent(), progress), ConversionOutcome::kFailed);
  EXPECT_EQ(errorOfCall(false), static_cast<int32_t>(OldCatalogError::kCannotReplace));
  EXPECT_EQ(readTestFile(new_), "of somebody else");
  EXPECT_THAT(files(), ElementsAre("New.kcf", "Old.kcf"));
}

TEST_F(OldCatalogs, OtherFilesAreRefused) {
  const std::string current = folder_ / "Current.kcf";
  // Closed first, so that open() meets a finished file.
  createTestCatalog(current)->closeCatalog();
  EXPECT_EQ(errorOfCall(OldCatalog::open(current) != nullptr), static_cast<int32_t>(OldCatalogError::kTooNew));
  // The second text contains a zero byte, so its length of 10 is given. It begins with the
  // little-endian type and the version 9, so a known type alone does not make an old catalog.
  for (const std::string_view bytes : {std::string_view("text"), std::string_view("fck.\x09\0rest", 10)}) {
    EXPECT_EQ(errorOfCall(OldCatalog::open(folder_.write("Foreign.kcf", bytes)) != nullptr),
              static_cast<int32_t>(OldCatalogError::kNotAnOldCatalog));
  }
  // A missing file must be reported as such, not as a file of another kind.
  EXPECT_EQ(errorOfCall(OldCatalog::open(folder_ / "Missing.kcf") != nullptr),
            static_cast<int32_t>(Error::kFileNotFound));

  // A page that two parts share.
  write(sampleContent(), {Generation::kVersion6}, old_);
  std::string bytes = readTestFile(old_);
  // Copies one byte of a page number over that of its neighbour, two bytes on, so both name the
  // same page. open() has to notice this itself, before a conversion starts.
  bytes[32768] = bytes[32770];
  folder_.write("Old.kcf", bytes);
  EXPECT_EQ(errorOfCall(OldCatalog::open(old_) != nullptr), static_cast<int32_t>(OldCatalogError::kDamaged));
}

TEST_F(OldCatalogs, ACatalogOfUsersIsKnownByItsFieldsAndCategories) {
  Content content = sampleContent();
  // Writes the content in its present state and asks the opened file, so the cases below differ by
  // one change each.
  const auto hasUsers = [&] {
    write(content, {Generation::kVersion6, ByteOrder::kBig}, old_);
    return OldCatalog::open(old_)->hasUsersAndRoles();
  };
  content.categories.push_back({20, 0, u"$Roles"});
  content.hasUsersAndRoles = true;
  // The fields are there, but of the two categories only $Roles.
  EXPECT_FALSE(hasUsers());
  content.categories.push_back({21, 0, u"$Configuration"});
  EXPECT_TRUE(hasUsers());
  // Now both categories are there without the fields, so neither sign is enough alone.
  content.hasUsersAndRoles = false;
  EXPECT_FALSE(hasUsers());
}

TEST_F(OldCatalogs, PagesMayLieBeyondTheFirst65536) {
  // 0x10000 is 65536, the first page number that does not fit into 16 bits. With pages of 32768
  // bytes it begins at 2 GiB, so offsets must not be kept in signed 32 bits either.
  ASSERT_EQ(convert({Generation::kVersion6, ByteOrder::kBig, 0x10000}, sampleContent()), ConversionOutcome::kComplete);
  EXPECT_EQ(OpenedCatalog(new_).records().size(), 3u);
}

TEST_F(OldCatalogs, CategoriesMayLieDeepAndInACircle) {
  constexpr int32_t kDepth = 50'000;
  Content content;
  // Each category is the child of the one before, which makes one chain of 50,000 levels. Code
  // that calls itself for each level could run out of stack here.
  for (int32_t id = 1; id <= kDepth; ++id) content.categories.push_back({id, id - 1, u"Level"});
  // 50001 and 50002 are each other's parent, so following the parents would never end.
  content.categories.push_back({kDepth + 1, kDepth + 2, u"Head"});
  content.categories.push_back({kDepth + 2, kDepth + 1, u"Tail"});
  // One generation drops the circle, which no way leads to. The other keeps it, mended.
  for (const auto& [generation, outcome, count] :
       {std::tuple(Generation::kVersion4, ConversionOutcome::kIncomplete, kDepth),
        std::tuple(Generation::kVersion6, ConversionOutcome::kComplete, kDepth + 2)}) {
    ASSERT_EQ(convert({generation}, content), outcome);
    const auto catalog = openTestCatalog(new_);
    CInterfacePtr<ITable> table;
    int32_t converted = 0;
    // The rows are counted in the table, so no path of 50,000 levels has to be built for the
    // check.
    catalog->getTable(table_name::kCategories, table.out());
    table->getRecordCount(&converted);
    EXPECT_EQ(converted, count);
    catalog->closeCatalog();
  }
}

}  // namespace

// What the lines of a category list make of categories that are there already.
#include <gtest/gtest.h>

#include <regex>

#include "base/values/stream_access.h"
#include "interfaces/catalog/catalog_properties.h"
#include "operations/catalogs/catalog_helpers.h"
#include "operations/catalogs/environment.h"
#include "operations/exchange/export.h"
#include "operations/exchange/import.h"
#include "services/layout/super_layout.h"
#include "tests/support/catalog_object.h"
#include "tests/support/results.h"
#include "tests/support/started_model.h"

using namespace category_field_uid;

namespace {

// The import tests make categories in a source catalog, write them out as a list, in some cases
// alter that text as a spreadsheet would, and read it into a target catalog, whose tree and values
// they then look up. They pin down when a line means a category that the target has already, when
// it means a new one, and whose values win. Each test gets its own fixture with a started model,
// two catalogs and one environment. SetUp fetches the environment before the test body runs, since
// both export and import need it.
class ImportedCategories : public testing::Test {
 protected:
  void SetUp() override { ASSERT_TRUE(model_.session->getDefaultAppEnvByICatalog(target_.catalog, &env_)); }

  // The list is written as UTF-8 into memory and returned byte for byte, so tests can search and
  // replace in it. Without a choice the whole tree goes into it.
  std::string exported(CExport::CategoryChoice chosen = std::nullopt) {
    const auto stream = newMemoryStream();
    CExport writer;
    EXPECT_TRUE(
        writer.initialize(env_, source_.catalog, source_.categories, stream, true, LayoutKind::kCategories, true) &&
        writer.exportCategories(chosen, 0, false));
    const auto bytes = *streams::readAll(stream);
    return {bytes.begin(), bytes.end()};
  }

  /// The error, or -1.
  int32_t import(const std::string& text) {
    // When initialize fails, the && skips the import, so the error returned belongs to the step
    // that failed.
    CImport reader;
    const auto stream = newMemoryStream({reinterpret_cast<const uint8_t*>(text.data()), text.size()});
    return errorOfCall(
        reader.initialize(env_, target_.catalog, target_.categories, nullptr, stream, LayoutKind::kCategories, true) &&
        reader.ImportCategories(true, nullptr, nullptr));
  }

  // Members are destroyed in reverse order, so the model declared first outlives both catalogs.
  StartedModel model_;
  TestCatalogObject source_;
  TestCatalogObject target_;
  CAppEnv* env_ = nullptr;
};

TEST_F(ImportedCategories, ACopiedLineWithAnotherNameIsAnotherCategory) {
  int32_t id = 0;
  ASSERT_OK(source_.categories->createCategoryPath("Places:Rome:Forum", &id, false));
  // The match runs from the \r that ends the line before up to, but not including, the \r after
  // the Rome line. "$&" keeps that line and "$1Milan$2" puts a copy below it that differs in
  // nothing but the name.
  const std::string text = std::regex_replace(exported(), std::regex("(\r[^\r]*)Rome([^\r]*)"), "$&$1Milan$2");
  EXPECT_EQ(import(text), -1);
  for (const char* path : {"Places:Rome:Forum", "Places:Milan"}) {
    EXPECT_OK(target_.categories->findCategoryByPath(path, 0, &id)) << path;
  }
}

// Spreadsheets insert a copied line above the selected one.
TEST_F(ImportedCategories, ACopiedLineAboveItsOriginalTakesNothingFromThat) {
  int32_t id = 0;
  int32_t kids = 0;
  ASSERT_OK(source_.categories->createCategoryPath("Places:Rome:Forum", &id, false));
  const std::string text = exported();
  EXPECT_EQ(import(text), -1);
  // The first import has already put Rome and Forum into the target. Here the copy comes first, so
  // it meets the existing Rome before the original line does and must neither rename it nor take
  // over Forum.
  EXPECT_EQ(import(std::regex_replace(text, std::regex("(\r[^\r]*)Rome([^\r]*)"), "$1Milan$2$&")), -1);
  // Forum must still be the one child of Rome, and Milan must have none.
  for (const auto& [path, count] : {std::pair("Places:Milan", 0), {"Places:Rome", 1}}) {
    EXPECT_OK(target_.categories->findCategoryByPath(path, 0, &id)) << path;
    EXPECT_OK(target_.categories->countKids(id, &kids));
    EXPECT_EQ(kids, count) << path;
  }
}

TEST_F(ImportedCategories, AListInAnotherOrderGivesTheSameTree) {
  constexpr const char* kPaths[] = {"People:Family:Ann", "People:Bob", "Places:Europe:Rome"};
  int32_t id = 0;
  for (const char* path : kPaths) ASSERT_OK(source_.categories->createCategoryPath(path, &id, false));
  const std::string text = exported();
  // 6 is the length of "%Data\r", so start is the first character of the first category line. All
  // before it is kept as the head of the list.
  const size_t start = text.find("%Data\r") + 6;
  std::vector<std::string> lines;
  for (size_t at = start; at < text.size(); at += lines.back().size()) {
    // Each piece keeps its closing \r. If the last line had none, npos + 1 would be 0 and 0 - at a
    // huge count, which substr cuts down to the rest of the text, so the loop still ends.
    lines.push_back(text.substr(at, text.find('\r', at) + 1 - at));
  }
  // Sorting by bytes ignores the tree, so a child may come before its parent.
  std::ranges::sort(lines);
  // What lay in a category that is in no line comes to the top.
  std::erase_if(lines, [](const std::string& line) { return line.find("Europe") != line.npos; });
  std::string sorted = text.substr(0, start);
  for (const std::string& line : lines) sorted += line;
  // Counting before and after leaves out whatever categories the target starts with.
  int32_t before = 0;
  int32_t after = 0;
  EXPECT_OK(target_.categories->countCategories(false, &before));
  // The second round must find everything the first has made, including Rome, which has moved to
  // the top. Otherwise the count below would exceed 6.
  for (int i = 0; i < 2; ++i) EXPECT_EQ(import(sorted), -1);
  for (const char* path : {"People:Family:Ann", "People:Bob", "Places", "Rome"}) {
    EXPECT_OK(target_.categories->findCategoryByPath(path, 0, &id)) << path;
  }
  EXPECT_OK(target_.categories->countCategories(false, &after));
  // People, Family, Ann, Bob, Places and Rome make 6; Europe has no line and isn't created.
  EXPECT_EQ(after - before, 6);
}

TEST_F(ImportedCategories, MonthsWhoseZerosASpreadsheetHasTakenAreTheSame) {
  int32_t id = 0;
  int32_t months = 0;
  // Both catalogs get the same months, so the import has nothing to add.
  for (const TestCatalogObject* each : {&source_, &target_}) {
    for (const char* path : {"2024:05:Rome", "2024:10"}) {
      ASSERT_OK(each->categories->createCategoryPath(path, &id, false));
    }
  }
  // The tabs on both sides limit this to a cell that holds exactly 05; longer texts that contain
  // it stay as they are.
  std::string text = std::regex_replace(exported(), std::regex("\t05\t"), "\t5\t");
  // Two empty cells are added to the end of the first line, which must be recognized in spite of
  // them. insert changes text itself and returns it.
  EXPECT_EQ(import(text.insert(text.find('\r'), "\t\t")), -1);
  EXPECT_OK(target_.categories->findCategoryByPath("2024", 0, &id));
  EXPECT_OK(target_.categories->countKids(id, &months));
  // These are 05 and 10. A third would mean that "5" had become a month of its own.
  EXPECT_EQ(months, 2);
}

TEST_F(ImportedCategories, RelatedOnesBelowAnOriginalFindTheirs) {
  int32_t top = 0;
  int32_t original = 0;
  int32_t deeper = 0;
  int32_t id = 0;
  ICategories* const tree = source_.categories;
  // The chain keeps the order: the related categories need the numbers that the first three calls
  // fill in. Trips gets one that leads to Places:Rome, and that in turn gets Guide, which leads to
  // People:Ann.
  ASSERT_TRUE(SUCCEEDED(tree->createCategoryPath("Trips", &top, false)) &&
              SUCCEEDED(tree->createCategoryPath("Places:Rome", &original, false)) &&
              SUCCEEDED(tree->createCategoryPath("People:Ann", &deeper, false)) &&
              SUCCEEDED(tree->createRelatedCategory(top, original, "Rome", &id)) &&
              SUCCEEDED(tree->createRelatedCategory(original, deeper, "Guide", &id)));
  // Trips alone is chosen, so Places:Rome and what lies below it can reach the target only by way
  // of the related category.
  EXPECT_EQ(import(exported(std::span(&top, 1))), -1);
  bool isRelated = false;
  EXPECT_OK(target_.categories->findCategoryByPath("Places:Rome:Guide", 0, &id));
  EXPECT_OK(target_.categories->getAliasOriginal(id, &id, &isRelated));
  EXPECT_TRUE(isRelated);
}

TEST_F(ImportedCategories, AFolderThatIsSynchronizedStaysTheSame) {
  // Both paths have 16 characters, which is the size read back below.
  const std::pair<TestCatalogObject*, const char*> folders[] = {{&source_, "/home/bob/Photos"},
                                                                {&target_, "/home/ann/Photos"}};
  int32_t id = 0;
  for (const auto& [catalog, folder] : folders) {
    ASSERT_OK(catalog->categories->createWindowsDirectoryCategory(0, folder, "Photos", &id));
    ASSERT_OK(catalog->categories->setBinaryValue(id, kFolderReference, folder, std::string_view(folder).size()));
  }
  EXPECT_EQ(import(exported()), -1);
  // Filled with blanks, so a read that fails can't pass for the expected path.
  std::string reference(16, ' ');
  uint32_t size = 0;
  EXPECT_OK(target_.categories->getBinaryValue(id, kFolderReference, reference.data(), 16, &size));
  EXPECT_EQ(reference, "/home/ann/Photos");
}

TEST_F(ImportedCategories, ANamesakeElsewhereKeepsWhatIsWrittenThere) {
  constexpr GUID kNotes = "3E0D7C52-91F4-4B6A-A2C8-5D7E10B94F26"_guid;
  constexpr GUID kLink = "3E0D7C52-91F4-4B6A-A2C8-5D7E10B94F27"_guid;
  int32_t id = 0;
  for (TestCatalogObject* each : {&source_, &target_}) {
    const auto layout = layoutOf(each->catalog, LayoutKind::kCategories);
    ASSERT_OK(layout->createField(kNotes, "Notes", {BaseType::kString, {}}));
    ASSERT_OK(layout->createField(kLink, "Link", {BaseType::kString, {}}));
  }
  CInterfacePtr<ICatalogProperties> properties;
  ASSERT_OK(target_.catalog->getPropertiesObject(properties.out()));
  // From here on the target allows a name just once, so People:Paris from the list can't be added
  // beside Places:Paris.
  ASSERT_TRUE(SUCCEEDED(properties->setKeepCategoryNamesUnique(true)) && SUCCEEDED(properties->save()));
  ASSERT_OK(source_.categories->createCategoryPath("People:Paris", &id, false));
  ASSERT_OK(source_.categories->setStringValue(id, kNotes, "a singer"));
  ASSERT_OK(source_.categories->setStringValue(id, kLink, "from the list"));
  ASSERT_OK(target_.categories->createCategoryPath("Places:Paris", &id, false));
  ASSERT_OK(target_.categories->setStringValue(id, kNotes, "a city"));

  constexpr int32_t kMerged = 52011;
  // The import reports that it has merged the two, but still fills in what the target's category
  // lacked.
  EXPECT_EQ(import(exported()), kMerged);
  // id still is the target's Places:Paris, the last one created. Its own Notes stay, while the
  // empty Link takes the text from the list.
  for (const auto& [field, expected] : {std::pair(kNotes, "a city"), {kLink, "from the list"}}) {
    CXString text;
    EXPECT_OK(target_.categories->getStringValue(id, field, &text));
    EXPECT_EQ(text, expected);
  }
}

TEST_F(ImportedCategories, OneThatSeveralCatalogsHaveKeepsWhatTheFirstSays) {
  constexpr GUID kNotes = "3E0D7C52-91F4-4B6A-A2C8-5D7E10B94F26"_guid;
  constexpr GUID kLink = "3E0D7C52-91F4-4B6A-A2C8-5D7E10B94F27"_guid;
  constexpr GUID kPhone = "3E0D7C52-91F4-4B6A-A2C8-5D7E10B94F28"_guid;
  TestCatalogObject other;
  TestCatalogObject* const catalogs[] = {&source_, &other, &target_};
  // The merged layout collects the fields of all three catalogs, and the export takes its columns
  // from it.
  CSuperLayout fields;
  int32_t id = 0;
  for (TestCatalogObject* each : catalogs) {
    const auto layout = layoutOf(each->catalog, LayoutKind::kCategories);
    for (const GUID& field : {kNotes, kLink, kPhone}) {
      ASSERT_OK(layout->createField(field, field.toString(), {BaseType::kString, {}}));
    }
    int32_t count = 0;
    ASSERT_OK(layout->getFieldCount(&count));
    // Runs from the last index down to 0, and not at all for a count of 0.
    for (GUID field; count > 0;) {
      ASSERT_OK(layout->getIndFieldGUID(--count, &field));
      ASSERT_TRUE(fields.appendOneField(field, field, layout, 0));
    }
    ASSERT_OK(each->categories->createCategoryPath("People:Ann", &id, false));
    // The phone number is the same everywhere, so it is no conflict when the second catalog
    // repeats it.
    ASSERT_OK(each->categories->setStringValue(id, kPhone, "12 34"));
  }
  const auto set = [](const TestCatalogObject& catalog, const GUID& field, const char* text) {
    int32_t ann = 0;
    ASSERT_OK(catalog.categories->findCategoryByPath("People:Ann", 0, &ann));
    ASSERT_OK(catalog.categories->setStringValue(ann, field, text));
  };
  set(source_, kNotes, "my sister");
  set(other, kNotes, "the neighbour");
  set(other, kLink, "ann.example");
  set(target_, kNotes, "to be brought up to date");

  const auto stream = newMemoryStream();
  CExport writer;
  ASSERT_TRUE(writer.initializeMerged(&fields, env_, stream, true, LayoutKind::kCategories, true));
  // The order decides: source_ is written first, so its Notes win over those of other.
  for (const TestCatalogObject* each : {&source_, &other}) {
    ASSERT_TRUE(writer.exportCategoriesOfCatalog(each->catalog, each->categories, std::nullopt, 0, false));
  }
  const auto bytes = *streams::readAll(stream);
  constexpr int32_t kValuesLeftOut = 52025;
  // "the neighbour" is the value left out, since "my sister" was there before it.
  EXPECT_EQ(import({bytes.begin(), bytes.end()}), kValuesLeftOut);
  // Notes replace the target's older text, as the path is the same here and not just the name.
  // Link comes from the second catalog because the first has none.
  for (const auto& [field, expected] : {std::pair(kNotes, "my sister"), {kLink, "ann.example"}, {kPhone, "12 34"}}) {
    CXString text;
    EXPECT_OK(target_.categories->getStringValue(id, field, &text));
    EXPECT_EQ(text, expected);
  }
}

TEST_F(ImportedCategories, AnExportTellsOfCharactersThatItsEncodingLacks) {
  int32_t id = 0;
  constexpr int32_t kCharactersLost = 52027;
  // The order matters, as categories stay in the catalog and each export writes the whole tree.
  // With the second name first, the other would be reported as well. The question mark in the
  // first one belongs to the name and must not count as a lost character.
  for (const auto& [name, error] : {std::pair(u"Caf\u00E9 where?", -1), {u"\u0141\u00F3d\u017A", kCharactersLost}}) {
    ASSERT_OK(source_.categories->createCategoryPath(name, &id, false));
    for (const bool utf8 : {false, true}) {
      CExport writer;
      ASSERT_TRUE(writer.initialize(env_, source_.catalog, source_.categories, newMemoryStream(), utf8,
                                    LayoutKind::kCategories, true) &&
                  writer.exportCategories(std::nullopt, 0, false));
      // UTF-8 can hold both names, so an error is expected for the other encoding alone.
      EXPECT_EQ(errorOfCall(writer.checkAllWasWritten()), utf8 ? -1 : error);
    }
  }
}

}  // namespace

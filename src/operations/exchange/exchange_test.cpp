/*
 * Exchanges records and categories between two catalogs as text and checks what arrives. A test
 * takes its list from `exported` or writes it by hand, often changes it as an editor or a
 * spreadsheet would, and gives it to `import`. That leaves the new IDs in `imported_` and the
 * parameter of the error in `complaint_`; the next call replaces both, so they have to be looked
 * at before it. Records and categories stay in the catalogs between the imports of one test.
 */
#include <gmock/gmock.h>

#include <regex>

#include "base/error/error_state.h"
#include "base/time/date_only.h"
#include "base/values/pack_access.h"
#include "base/values/stream_access.h"
#include "interfaces/catalog/catalog_properties.h"
#include "model/record/record_list.h"
#include "model/session/pictara_session.h"
#include "operations/catalogs/catalog_helpers.h"
#include "operations/catalogs/environment.h"
#include "operations/exchange/export.h"
#include "operations/exchange/field_values.h"
#include "operations/exchange/import.h"
#include "operations/operations_error.h"
#include "operations/saving/record_saving.h"
#include "operations/selection/selection_helper.h"
#include "services/values/asset_xref_field.h"
#include "tests/support/catalog_object.h"
#include "tests/support/started_model.h"
#include "tests/support/test_pictures.h"

using namespace record_field_uid;
using testing::ElementsAre;
using testing::HasSubstr;

namespace {

// `env_` comes from the source catalog and serves the export and the import alike. GoogleTest
// builds a new fixture for each test, so its members carry nothing over from one test to the next.
class Exchange : public testing::Test {
 protected:
  void SetUp() override { ASSERT_TRUE(model_.session->getDefaultAppEnvByICatalog(source_.catalog, &env_)); }

  static CInterfacePtr<IAssetTag> recordOf(TestCatalogObject& catalog, int32_t id) {
    CInterfacePtr<IAssetTagCollection> all;
    CInterfacePtr<IAssetTag> record;
    // The collection is there only to get the record, and is closed before the record is handed
    // out.
    EXPECT_TRUE(duCreateAssetTagCollection(catalog.catalog, all.out()) &&
                duGetNewAssetTag(catalog.catalog, all, record.out(), id));
    all->close();
    return record;
  }

  std::string exported(TestCatalogObject& from, LayoutKind kind, const std::vector<int32_t>& records = {}) {
    const auto stream = newMemoryStream();
    CExport writer;
    EXPECT_TRUE(writer.initialize(env_, from.catalog, from.categories, stream, true, kind, true));
    for (const int32_t id : records) EXPECT_TRUE(writer.exportAssetTag(recordOf(from, id)));
    // The short circuit ends a list of records here; only the other kind goes on to write
    // categories.
    EXPECT_TRUE(kind == LayoutKind::kRecords || writer.exportCategories(std::nullopt, 0, false));
    const auto bytes = *streams::readAll(stream);
    return {bytes.begin(), bytes.end()};
  }

  /// Answers the error, and leaves the new IDs in `imported_`.
  int32_t import(std::string_view text, LayoutKind kind) {
    imported_.clear();
    CImport reader;
    const auto stream = newMemoryStream({reinterpret_cast<const uint8_t*>(text.data()), text.size()});
    const bool read = reader.initialize(env_, target_.catalog, target_.categories, nullptr, stream, kind, true) &&
                      (kind == LayoutKind::kRecords ? reader.ImportAssetTags(&imported_)
                                                    : reader.ImportCategories(true, nullptr, &imported_));
    complaint_ = pendingErrorParameter();
    return read ? 0 : SavedError::take().code();
  }

  int32_t categoryAt(const CXString& path) {
    // Negative until a category is found, so the tests take a positive result as found.
    int32_t id = -1;
    target_.categories->findCategoryByPath(path, 0, &id);
    return id;
  }

  // Declared first, so the model exists before the catalogs and outlasts them.
  StartedModel model_;
  TestCatalogObject source_;
  TestCatalogObject target_;
  CAppEnv* env_ = nullptr;
  std::vector<int32_t> imported_;
  std::u16string complaint_;
};

TEST_F(Exchange, RecordsOfEveryKindOfValueComeBackTheSame) {
  constexpr GUID kLarge = "1B0E7A52-64C1-4D0B-9B57-3A8F20C6D911"_guid;
  for (TestCatalogObject* each : {&source_, &target_}) {
    ASSERT_EQ(layoutOf(each->catalog, LayoutKind::kRecords)->createField(kLarge, "Large", {BaseType::kInt64, {}}),
              S_OK);
  }
  const auto thumbnail = makePicture(quadrantArguments(16, 8), "jpg");
  const auto fill = [&](IAssetInformation* values) {
    // This is -(2^53 + 1), which a double cannot hold exactly, so a detour over floating point
    // would show.
    queryInterface<IAssetInformation4>(values)->setLong64(kLarge, -9'007'199'254'740'993);
    values->setBinary(kThumbnail, thumbnail.data(), thumbnail.size());
    const uint8_t bytes[] = {0, 10, 255};
    values->setString(kCaption, u"tab\t, break\r, feed\n, \u00C4 \u65E5\u672C");
    values->setBool(kDontDelete, true);
    values->setLong(kDataSize, -7);
    values->setDouble(kHorizontalResolution, 72.125);
    values->setDate(kAssetModified, 1'000'000'000);
    values->setStringListValue(kRating, 3);
    const int32_t labels[] = {2, 5};
    queryInterface<IAssetInformation4>(values)->setStringListValues(kLabel, labels, 2);
    values->setBinary(kAnnotation, bytes, sizeof bytes);
  };
  const std::string text =
      exported(source_, LayoutKind::kRecords, {source_.addRecord("full", fill, "Top:A::B"), source_.addRecord("bare")});
  // The caption's tab, CR and LF travel as 1D, 1E and 1F, so that they divide nothing. The bytes
  // 0, 10 and 255 become 000AFF, and 72.125 gets four decimals. The 64-bit number is written as a
  // minus sign and its bits read as unsigned: 2^64 - 9007199254740993 = 18437736874454810623. One
  // literal is split after 1F, because a hex escape would swallow the digit that follows.
  for (const char* part :
       {"tab\x1D, break\x1E, feed\x1F, \xC3\x84", "\t72.1250\t", "000AFF", "\t-18437736874454810623", "FFD8FF",
        "\t-214440\x1F"
        "6597630\t",
        "\tTop:A::B\r"})
    EXPECT_THAT(text, HasSubstr(part));

  ASSERT_EQ(import(text, LayoutKind::kRecords), 0);
  // Exporting the copies must give the same text again, which compares all exported values in one
  // go. The number of labels is checked apart from that.
  EXPECT_EQ(exported(target_, LayoutKind::kRecords, imported_), text);
  int32_t labels = 0;
  recordOf(target_, imported_.at(0)).as<IAssetInformation4>()->getStringListValues(kLabel, nullptr, &labels);
  EXPECT_EQ(labels, 2);

  int64_t large = 0;
  // A negative number in its usual notation has to be understood as well as the one that the
  // export writes.
  ASSERT_EQ(import("v5.0 Orvid(r) Pictara(r) Record Export\r%FieldUIDs\r" + kLarge.toString() + "\r%Data\r-5\r",
                   LayoutKind::kRecords),
            0);
  recordOf(target_, imported_.at(0)).as<IAssetInformation4>()->getLong64(kLarge, &large);
  EXPECT_EQ(large, -5);
}

/// OpenDocument has no room for the control characters that stand for them in a list.
TEST_F(Exchange, TextsKeepTheirLinesInASpreadsheetThatDropsThem) {
  const std::tuple<GUID, CXString, CXString> texts[] = {{kKeywords, u"Beach\rSummer\r2024", u"Beach\rSummer\r2024"},
                                                        {kCopyrightNotice, u"BeachSummer2024", u"BeachSummer2024"},
                                                        {kDescription, u"one\t\ntwo\n", u"one\t\ntwo\n"},
                                                        {kCaption, u"old\nnew", u"a new one"}};
  const int32_t id = source_.addRecord("photo", [&](IAssetInformation* values) {
    for (const auto& [field, text, expected] : texts) values->setString(field, text);
  });
  std::string list = exported(source_, LayoutKind::kRecords, {id});
  std::erase_if(list, [](char byte) { return byte >= '\x1D' && byte <= '\x1F'; });
  list.insert(list.find('\r'), 100, '\t');
  const std::string typed = "oldnew";
  list.replace(list.find(typed), typed.size(), "a new one");
  ASSERT_EQ(import(list, LayoutKind::kRecords), 0);
  for (const auto& [field, text, expected] : texts) {
    CXString imported;
    recordOf(target_, imported_.at(0)).as<IAssetInformation>()->getString(field, &imported);
    EXPECT_EQ(imported, expected);
  }
}

TEST_F(Exchange, TextsKeepTheirZerosAndQuotesInASpreadsheetThatDropsThem) {
  // Plays a spreadsheet: pads the first line with 100 empty cells and puts what a cell shows in
  // place of what was written. The search includes the tab before the value, and the `+ 1` keeps
  // that tab.
  const auto savedAgain = [](std::string list, const std::string& written, const std::string& shown) {
    list.insert(list.find('\r'), 100, '\t');
    return list.replace(list.find('\t' + written) + 1, written.size(), shown);
  };
  // Each case has the written text, what the spreadsheet saves and what should arrive. 417 and 3.1
  // are 00417 and 3.10 with their zeros dropped, so the written form returns. 816 is another
  // number than 0815, and 1.2.30 is no number that could lose a zero, so these count as edits and
  // stay as saved.
  const std::tuple<std::string, std::string, std::string> cases[] = {
      {"00417", "417", "00417"},
      {"000", "0", "000"},
      {"3.10", "3.1", "3.10"},
      {"5,00", "5", "5,00"},
      {"0815", "816", "816"},
      {"1.2.30", "1.2.3", "1.2.3"},
      {"\"Sunset\"", "Sunset", "\"Sunset\""},
      {"\"A\" and \"B\"", "\"A\"\" and \"\"B\"", "\"A\" and \"B\""}};
  for (const auto& [written, shown, expected] : cases) {
    const int32_t id =
        source_.addRecord("vase", [&](IAssetInformation* values) { values->setString(kCaption, written); });
    ASSERT_EQ(import(savedAgain(exported(source_, LayoutKind::kRecords, {id}), written, shown), LayoutKind::kRecords),
              0);
    CXString caption;
    recordOf(target_, imported_.at(0)).as<IAssetInformation>()->getString(kCaption, &caption);
    EXPECT_EQ(caption, CXString(expected));
  }
  // None can tell what these were.
  for (const auto& [written, shown] :
       {std::pair("9783161484100", "9.78316E+12"), {"=> Rome", "Err:510"}, {"-beach", "#NAME?"}}) {
    // `9.78316E+12` keeps 6 of 13 digits, and the other two cells show error messages, so the
    // import must answer 52025.
    const int32_t book =
        source_.addRecord("book", [&](IAssetInformation* values) { values->setString(kCaption, written); });
    EXPECT_EQ(import(savedAgain(exported(source_, LayoutKind::kRecords, {book}), written, shown), LayoutKind::kRecords),
              52025)
        << shown;
  }
  // The names of categories are restored in the same way, first in the path of a record and then
  // in a list of categories. The shortened name must not appear beside the right one.
  const int32_t id = source_.addRecord("vase", nullptr, "00712");
  ASSERT_EQ(import(savedAgain(exported(source_, LayoutKind::kRecords, {id}), "00712", "712"), LayoutKind::kRecords), 0);
  EXPECT_GT(categoryAt(u"00712"), 0);
  EXPECT_LT(categoryAt(u"712"), 0);
  source_.addRecord("vase", nullptr, "2024:01");
  ASSERT_EQ(import(savedAgain(exported(source_, LayoutKind::kCategories), "01", "1"), LayoutKind::kCategories), 0);
  EXPECT_GT(categoryAt(u"2024:01"), 0);
  EXPECT_LT(categoryAt(u"2024:1"), 0);
}

TEST_F(Exchange, AFaultyLineBringsInNothingOfItself) {
  const std::string header =
      "v5.0 Orvid(r) Pictara(r) Record Export\r\n%Fieldnames\r\nRecord Name\tUnknown\r\n%Data\r\n";
  // A header alone is a valid empty list. In the third case `short` lacks a column: the line
  // before it stays, while neither it nor the line after it comes in. The other faulty lists bring
  // in nothing, as they lack the fields or the data, or give two names but one ID.
  const std::tuple<std::string, int32_t, size_t> cases[] = {
      {header, 0, 0},
      {header + "a\tb\tTop\r\n", 0, 1},
      {header + "a\tb\rshort\rc\td\r", 51103, 1},
      {"v5.0 Orvid(r) Pictara(r) Record Export\r%Data\r", 51103, 0},
      {"v5.0 Orvid(r) Pictara(r) Record Export\r%Fieldnames\ra\tb\r%FieldUIDs\rx\r%Data\r", 51103, 0},
      {"v5.0 Orvid(r) Pictara(r) Record Export\r", 51103, 0},
  };
  for (const auto& [text, error, count] : cases) {
    EXPECT_EQ(import(text, LayoutKind::kRecords), error) << text;
    EXPECT_EQ(imported_.size(), count) << text;
  }
}

TEST_F(Exchange, ValuesFromOtherCountriesAreReadOrNamedAndLeftOut) {
  const std::pair<const char*, BaseType> fields[] = {
      {"Shot", BaseType::kDate}, {"Price", BaseType::kReal}, {"Paid", BaseType::kBool}, {"Copies", BaseType::kInteger}};
  std::vector<GUID> ids;
  std::string uids = kRecordName.toString();
  for (const auto& [name, type] : fields) {
    ids.push_back(GUID::generate());
    uids += '\t' + ids.back().toString();
    ASSERT_EQ(layoutOf(target_.catalog, LayoutKind::kRecords)->createField(ids.back(), name, {type, {}}), S_OK);
  }
  const std::string text =
      "v5.0 Orvid(r) Pictara(r) Record Export\r%Fieldnames\rName\tShot\tPrice\tPaid\tCopies\r%FieldUIDs\r" + uids +
      "\r%Data\r"
      "a\t05.01.2024\t-33,86785\tTRUE\t12\r"
      "b\t24.12.2024, 14:30\t1.234,56\tno\t12\r"
      "c\tnext week\tMiller & Sons\tyes\t1,200\r";
  EXPECT_EQ(import(text, LayoutKind::kRecords), 52025);
  EXPECT_EQ(CXString(complaint_), u"\nShot: 1, first in line 9\nPrice: 2, first in line 8\nCopies: 1, first in line 9");
  ASSERT_EQ(imported_.size(), 3u);

  const auto lineOf = [&](int32_t id) {
    const auto record = recordOf(target_, id).as<IAssetInformation>();
    const FieldValues values(layoutOf(target_.catalog, LayoutKind::kRecords), record);
    std::string line;
    for (size_t i = 0; i < ids.size(); ++i) line += values.formatFieldValue(ids[i], fields[i].second)->toUtf8() + ';';
    return line;
  };
  EXPECT_EQ(lineOf(imported_[0]), "2024-01-05 00:00:00;-33.86785;1;12;");
  EXPECT_EQ(lineOf(imported_[1]), "2024-12-24 14:30:00;;0;12;");
  EXPECT_EQ(lineOf(imported_[2]), ";;1;;");
}

TEST_F(Exchange, FieldsForDatesAloneTakeThemAsPeopleWriteThem) {
  const GUID field = GUID::generate();
  const auto layout = layoutOf(target_.catalog, LayoutKind::kRecords);
  ASSERT_EQ(layout->createField(field, "Day", {BaseType::kInteger, {}}), S_OK);
  const auto dateOnly = packs::record(field_property::kValueInterpretation, ValueInterpretation::kDateOnly);
  ASSERT_EQ(layout->setFieldPack(field, dateOnly), S_OK);
  uint32_t packed = 0;
  // Month and day 0 stand for a date of which only the year is given.
  ASSERT_TRUE(uiuMakeDateOnly(1987, 0, 0, &packed));
  const std::string year = std::to_string(packed);
  ASSERT_TRUE(uiuMakeDateOnly(2024, 1, 5, &packed));
  const std::string day = std::to_string(packed);
  // A number that is already packed passes unchanged, and `05.01.24` is taken with its day first,
  // so it equals `5 Jan 2024`.
  for (const auto& [typed, stored] : {std::pair{day, day}, {"05.01.24", day}, {"5 Jan 2024", day}, {"1987", year}}) {
    ASSERT_EQ(
        import("v5.0 Orvid(r) Pictara(r) Record Export\r%FieldUIDs\r" + field.toString() + "\r%Data\r" + typed + "\r",
               LayoutKind::kRecords),
        0);
    const auto record = recordOf(target_, imported_.at(0)).as<IAssetInformation>();
    EXPECT_EQ(FieldValues(layout, record).formatFieldValue(field, BaseType::kInteger), CXString(stored)) << typed;
  }
}

// Editors and spreadsheets change more than the line that somebody wanted to change.
TEST_F(Exchange, FilesThatOtherProgramsHaveSavedAgainAreRead) {
  const std::string version = "v5.0 Orvid(r) Pictara(r) Record Export";
  const std::string mark = "\xEF\xBB\xBF";
  const auto lines = [&](const std::string& end, const std::string& values) {
    return version + end + "%Fieldnames" + end + "Record Name\tCaption" + end + "%Data" + end + values + end;
  };
  const std::string utf8 = "\xC3\x84 \"b\"\t\"c\"";
  // The same two values in a spreadsheet's quoting, where a quote inside a text is doubled and the
  // whole text is put in quotes: `"c"` becomes `"""c"""`.
  const std::string spreadsheet = "\"\xC3\x84 \"\"b\"\"\"\t\"\"\"c\"\"\"";
  std::string utf16 = "\xFF\xFE";
  const CXString converted = lines("\r\n", utf8);
  for (const char16_t unit : converted.view()) {
    // Low byte first, to agree with the byte order mark FF FE.
    utf16 += {static_cast<char>(unit), static_cast<char>(unit >> 8)};
  }
  // These hold the same record each time, with changes of line ends, encoding, quoting and
  // padding. In the second case C4 is followed by a space, which is not valid UTF-8, so it has to
  // be read as Latin-1. The third ends in an empty line, which must not become a record.
  const std::string cases[] = {
      lines("\r", utf8),
      lines("\r", "\xC4 \"b\"\t\"c\""),
      lines("\n", utf8) + "\n",
      mark + lines("\r\n", utf8),
      utf16,
      lines("\n", spreadsheet),
      version + "\t\t\r\n%Fieldnames\t\t\r\nRecord Name\tCaption\t\r\n%Data\t\t\r\n" + spreadsheet + "\t\r\n",
      "\"" + version + "\"\n\"%Fieldnames\"\n\"Record Name\"\t\"Caption\"\n\"%Data\"\n" + spreadsheet + "\n",
  };
  for (const std::string& text : cases) {
    ASSERT_EQ(import(text, LayoutKind::kRecords), 0) << text;
    ASSERT_EQ(imported_.size(), 1u) << text;
    const auto record = recordOf(target_, imported_.front()).as<IAssetInformation>();
    CXString name;
    CXString caption;
    record->getString(kRecordName, &name);
    record->getString(kCaption, &caption);
    EXPECT_EQ(name, CXString(u"\u00C4 \"b\"")) << text;
    EXPECT_EQ(caption, CXString("\"c\"")) << text;
  }

  // The line feed lies inside quotes, so it belongs to the caption and does not end the record:
  // two records come in, not three.
  ASSERT_EQ(import(version + "\t\r\n%Fieldnames\t\r\nRecord Name\tCaption\r\n%Data\t\r\na\t\"two\nlines\"\r\nb\t\r\n",
                   LayoutKind::kRecords),
            0);
  EXPECT_EQ(imported_.size(), 2u);
  CXString caption;
  recordOf(target_, imported_.front()).as<IAssetInformation>()->getString(kCaption, &caption);
  EXPECT_EQ(caption, CXString("two\nlines"));
}

TEST_F(Exchange, ListsFromSpreadsheetsComeInWholeOrAreRefused) {
  const std::string version = "v5.0 Orvid(r) Pictara(r) Record Export";
  const std::string plain = version + "\t\n%Fieldnames\t\nRecord Name\tCaption\n%Data\t\n";
  const std::string quoted = "\"" + version + "\"\t\n\"%Fieldnames\"\t\n\"Record Name\"\t\"Caption\"\n\"%Data\"\t\n";
  // A quote inside a text is plain, as in `5" print`, and so is a pair that ends before its cell
  // does, as around `Sunset`. `"own"` keeps its quotes, whereas `"a, b"` and the text with a line
  // end lose them. In the cases with 51103 the quotes allow more than one reading or never close;
  // the record before that place stays, and nothing behind it comes in.
  const std::tuple<std::string, int32_t, std::vector<CXString>> cases[] = {
      {plain + "a\t5\" print\nb\tx\nc\t7\" print\n", 0, {"5\" print", "x", "7\" print"}},
      {plain + "a\t\"Sunset\" at sea\nb\t\"two\nlines\"\nc\tx\n", 0, {"\"Sunset\" at sea", "two\nlines", "x"}},
      {plain + "a\t\"own\"\nb\t\"a, b\"\nc\t'a, b; c''d'\n", 0, {"\"own\"", "a, b", "a, b; c'd"}},
      // Either nothing is quoted here, or one text reaches over several records.
      {plain + "a\tx\nb\t\"cut\nc\"\ty\nd\tz\n", 51103, {"x"}},
      {plain + "a\tx\n\"b\ty\nc\tz\"\n", 51103, {"x"}},
      {plain + "a\tx\n\"b\ty\"\n", 51103, {"x"}},
      // The spreadsheet has joined texts when it opened the list, as the first one began with a quote.
      {plain + "\"Kiss\"\" by Klimt\tThe \"\"Kiss\"\t\nb\tx\n", 0, {"The \"Kiss\"", "x"}},
      {quoted + "\"Kiss\"\" by Klimt\t\"\"Kiss\"\t\"\"\n\"b\"\t\"x\"\n", 0, {"\"Kiss\"", "x"}},
      {plain + "a\tx\n\"Kiss\ty\nc\tThe \"\"Kiss\"\t\nd\tz\n", 51103, {"x"}},
      {plain + "a\t\"pasted\ttab\"\n", 0, {"pasted\ttab"}},
      {quoted + "\"a\"\t\"tab\tand\nline\"\n\"b\"\t\"x\"\n", 0, {"tab\tand\nline", "x"}},
      {quoted + "\"a\"\t\"x\"\n\"b\"\t\"y\n\"c\"\t\"z\"\n", 51103, {"x"}},
      {quoted + "\"a\"\t\"x\"\n\"b\"\t\"y\n", 51103, {"x"}},
  };
  for (const auto& [text, error, captions] : cases) {
    std::vector<CXString> found;
    EXPECT_EQ(import(text, LayoutKind::kRecords), error) << text;
    for (const int32_t id : imported_) {
      recordOf(target_, id).as<IAssetInformation>()->getString(kCaption, &found.emplace_back());
    }
    EXPECT_EQ(found, captions) << text;
  }
}

/// Commas and semicolons are among the separators that spreadsheets propose.
TEST_F(Exchange, ListsThatASpreadsheetHasDividedAtCommasAreRefused) {
  const auto fill = [](IAssetInformation* values) { values->setString(kCaption, u"Anna, Bert; and me"); };
  const int32_t id = source_.addRecord("photo", fill, "Paris, France");
  for (const LayoutKind kind : {LayoutKind::kRecords, LayoutKind::kCategories}) {
    const std::string list = exported(source_, kind, {id});
    // The untouched list must be read, so the refusals below are due to the division alone.
    ASSERT_EQ(import(list, kind), 0);
    for (const char* separators : {"[,;\t]", ",", ";"}) {
      const std::string divided = std::regex_replace(list, std::regex(separators), "\"\t\"");
      const std::string inQuotes = '"' + std::regex_replace(divided, std::regex("\r"), "\"\n\"") + '"';
      EXPECT_EQ(import(inQuotes, kind), 52028) << separators;
      EXPECT_TRUE(imported_.empty());
    }
    // Here only the first line is given, as if saved with commas between the cells, with and
    // without quotes around its text.
    for (const std::string start : {"\"", ""}) {
      EXPECT_EQ(import(start + list.substr(0, list.find('\r')) + start + ",,,\n", kind), 52028);
    }
  }
}

// As spreadsheets do that save the bare contents of their cells.
TEST_F(Exchange, NumbersAreReadOutOfQuotes) {
  // `"1984"` loses its quotes, while `"""1984"""` stands for a text that has quotes of its own.
  // The size is a number, so the quotes around it can only belong to the notation.
  ASSERT_EQ(import("v5.0 Orvid(r) Pictara(r) Record Export\t\t\n%Fieldnames\t\t\nRecord Name\tCaption\tFile Data Size\n"
                   "%Data\t\t\na\t\"1984\"\t\"12\"\nb\t\"\"\"1984\"\"\"\t\"13\"\n",
                   LayoutKind::kRecords),
            0);
  std::vector<std::pair<CXString, int32_t>> found;
  for (const int32_t id : imported_) {
    const auto record = recordOf(target_, id).as<IAssetInformation>();
    auto& [caption, size] = found.emplace_back();
    record->getString(kCaption, &caption);
    record->getLong(kDataSize, &size);
  }
  EXPECT_THAT(found, testing::ElementsAre(std::pair(CXString("1984"), 12), std::pair(CXString("\"1984\""), 13)));
}

TEST_F(Exchange, AListIsReadInTheEncodingThatItNames) {
  // 300 KB, so that the first byte beyond ASCII comes only after a long stretch without any.
  constexpr size_t kBehindTheFirstPart = 300 << 10;
  const CXString caption(u"f\u00FCr M\u00FCller");
  const std::string header =
      "v5.0 Orvid(r) Pictara(r) Record Export\r%UTF-8\r%Fieldnames\rRecord Name\tCaption\r%Data\r";
  const std::string start = header + std::string(kBehindTheFirstPart, 'x') + "\t\r";
  // The first list is UTF-8 as its header says, except for one FC in a record's name, and the
  // caption after it must still be read as UTF-8. The second also says UTF-8 but has Latin-1 bytes
  // throughout, and its caption must come out the same.
  const std::string cases[] = {
      start + "old \xFC.jpg\t\rb\t" + caption.toUtf8() + "\r",
      // Saved again in Latin-1.
      std::regex_replace(header, std::regex("\r"), "\r\n") + "b\tf\xFCr M\xFCller\r\n",
  };
  for (const std::string& text : cases) {
    ASSERT_EQ(import(text, LayoutKind::kRecords), 0);
    CXString found;
    recordOf(target_, imported_.back()).as<IAssetInformation>()->getString(kCaption, &found);
    EXPECT_EQ(found, caption);
  }
}

TEST_F(Exchange, TheOldestFilesHaveFixedColumns) {
  // Six tabs put the 3 in column 7, nine more put the name in column 16, and seven more with the
  // one before `Top` put the category in column 24.
  const std::string line = std::string(6, '\t') + "3" + std::string(9, '\t') + "sixteenth" + std::string(7, '\t');
  ASSERT_EQ(import("Orvid(r) Pictara(r)\r" + line + "\tTop\r", LayoutKind::kRecords), 0);
  const auto record = recordOf(target_, imported_.at(0));
  CXString name;
  int32_t colorMode = 0;
  duGetRecordName(record, &name);
  record.as<IAssetInformation>()->getStringListValue(kColorMode, &colorMode);
  EXPECT_EQ(name, CXString("sixteenth"));
  EXPECT_EQ(colorMode, 3);
  EXPECT_GT(categoryAt("Top"), 0);
}

TEST_F(Exchange, ALineThatFailsLateTakesItsCategoriesBack) {
  int32_t old = 0;
  target_.categories->createCategoryPath("Old", &old, false);
  // A strict catalog refuses a record without an asset only after it has been stored.
  CInterfacePtr<ICatalogProperties> properties;
  ASSERT_EQ(target_.catalog->getPropertiesObject(properties.out()), S_OK);
  ASSERT_EQ(properties->setCentralAssetLocationUsage(3), S_OK);
  ASSERT_EQ(properties->save(), S_OK);

  // The paths ask for `New`, `Newer` and `Other`, which must be gone after the refusal, while
  // `Old`, which was there before, keeps its ID.
  EXPECT_EQ(import("v5.0 Orvid(r) Pictara(r) Record Export\r%Fieldnames\rRecord Name\r%Data\ra\tOld:New:Newer\tOther\r",
                   LayoutKind::kRecords),
            46071);
  EXPECT_EQ(categoryAt("Old"), old);
  EXPECT_LE(categoryAt("Old:New"), 0);
  EXPECT_LE(categoryAt("Other"), 0);
}

TEST_F(Exchange, CategoriesMergeAndAliasesFindTheirOriginals) {
  int32_t first = 0;
  int32_t original = 0;
  int32_t alias = 0;
  source_.categories->createCategoryPath("A", &first, false);
  source_.categories->createCategoryPath("Z:Original", &original, false);
  source_.categories->createRelatedCategory(first, original, "Alias", &alias);
  // Other categories come first in the target, so its IDs need not match those of the source, and
  // the alias cannot rely on them to find its original.
  target_.categories->createCategoryPath("Other:Than:Those", &first, false);

  const std::string text = exported(source_, LayoutKind::kCategories);
  ASSERT_EQ(import(text, LayoutKind::kCategories), 0);
  // Further imports must return these same IDs, which shows that they find the categories again
  // instead of creating new ones.
  const auto once = imported_;
  const std::string fromSpreadsheet = std::regex_replace(text, std::regex("\r"), "\t\t\r\n");
  for (const std::string& again : {text, fromSpreadsheet}) {
    ASSERT_EQ(import(again, LayoutKind::kCategories), 0);
    EXPECT_EQ(imported_, once);
  }
  bool related = false;
  target_.categories->getAliasOriginal(categoryAt("A:Alias"), &original, &related);
  EXPECT_TRUE(related);
  EXPECT_EQ(original, categoryAt("Z:Original"));

  // Categories of the old format are there although the import ends with 51103. `Lost` points to
  // an original that the list does not have, and its name says so afterwards.
  const std::string old =
      "v4.0 Orvid(r) Pictara(r) Keyword Export\rPets\rCats\tPets\rLost\t\t9\t0\tA\t77\rOdd\t\t10\t0\tX\r";
  EXPECT_EQ(import(old, LayoutKind::kCategories), 51103);
  EXPECT_GT(categoryAt("Pets:Cats"), 0);
  EXPECT_GT(categoryAt("Lost (original missing)"), 0);
}

TEST_F(Exchange, CategoriesJoinThoseOfFoldersByTheFolderAlone) {
  int32_t top = 0;
  int32_t id = 0;
  ASSERT_EQ(source_.categories->createCategoryPath("Rome:Sights", &id, false), S_OK);
  ASSERT_EQ(source_.categories->createCategoryPath("Photos", &top, false), S_OK);
  for (const char* folder : {"/a/Oslo", "/b/Oslo"}) {
    ASSERT_EQ(source_.categories->createWindowsDirectoryCategory(top, folder, "Oslo", &id), S_OK);
  }
  CInterfacePtr<ICatalogProperties> properties;
  ASSERT_EQ(target_.catalog->getPropertiesObject(properties.out()), S_OK);
  ASSERT_EQ(properties->setKeepCategoryNamesUnique(true), S_OK);
  ASSERT_EQ(properties->save(), S_OK);
  int32_t rome = 0;
  int32_t oslo = 0;
  ASSERT_EQ(target_.categories->createCategoryPath("Own", &top, false), S_OK);
  // The target's Rome and `Rome 1` belong to folders and are not the plain Rome of the source, and
  // its /b/Oslo lies under another parent. Names are kept unique here, so a newcomer has to take a
  // free number.
  ASSERT_EQ(target_.categories->createWindowsDirectoryCategory(top, "/c/Rome", "Rome", &rome), S_OK);
  ASSERT_EQ(target_.categories->createWindowsDirectoryCategory(top, "/b/Oslo", "Oslo", &oslo), S_OK);
  ASSERT_EQ(target_.categories->createWindowsDirectoryCategory(kTopLevelCategory, "/d/Rome", "Rome 1", &id), S_OK);

  const std::string text = exported(source_, LayoutKind::kCategories);
  TestCatalogObject plain;
  {
    // The helper `import` fills only `target_`, so this catalog gets a reader of its own. It has
    // not been told to keep names unique, and the two folders called Oslo must stay two
    // categories.
    CImport reader;
    const auto stream = newMemoryStream({reinterpret_cast<const uint8_t*>(text.data()), text.size()});
    ASSERT_TRUE(
        reader.initialize(env_, plain.catalog, plain.categories, nullptr, stream, LayoutKind::kCategories, true) &&
        reader.ImportCategories(true, nullptr, nullptr));
    int32_t other = 0;
    ASSERT_EQ(plain.categories->findWindowsDirectoryCategory("/a/Oslo", &id), S_OK);
    ASSERT_EQ(plain.categories->findWindowsDirectoryCategory("/b/Oslo", &other), S_OK);
    EXPECT_NE(id, other);
  }
  // The plain Rome becomes `Rome 2`, as Rome and `Rome 1` are taken by folders; /a/Oslo becomes
  // `Oslo 1`, and /b/Oslo joins the existing category in spite of its other parent. The second
  // round must find all of these again, so no `Rome 3` appears.
  for (int round = 0; round < 2; ++round) {
    EXPECT_EQ(import(text, LayoutKind::kCategories), 0);
    EXPECT_GT(categoryAt("Rome 2:Sights"), 0);
    EXPECT_LE(categoryAt("Rome 1:Sights"), 0);
    EXPECT_LE(categoryAt("Own:Rome:Sights"), 0);
    EXPECT_LE(categoryAt("Rome 3"), 0);
    ASSERT_EQ(target_.categories->findWindowsDirectoryCategory("/a/Oslo", &id), S_OK);
    EXPECT_EQ(id, categoryAt("Photos:Oslo 1"));
    ASSERT_EQ(target_.categories->findWindowsDirectoryCategory("/b/Oslo", &id), S_OK);
    EXPECT_EQ(id, oslo);
  }
}

TEST_F(Exchange, RecordsJoinNoCategoryOfAnotherFolderWhereNamesAreUnique) {
  CInterfacePtr<ICatalogProperties> properties;
  ASSERT_EQ(target_.catalog->getPropertiesObject(properties.out()), S_OK);
  ASSERT_EQ(properties->setKeepCategoryNamesUnique(true), S_OK);
  ASSERT_EQ(properties->save(), S_OK);
  int32_t sources = 0;
  ASSERT_EQ(target_.categories->createCategoryPath("$Sources", &sources, false), S_OK);
  ASSERT_EQ(target_.categories.as<ICategories2>()->makeMasterCategory(sources, false), S_OK);
  const std::string text = exported(source_, LayoutKind::kRecords,
                                    {source_.addRecord("kitchen", {}, "$Sources:Lake Road 3:Photos"),
                                     source_.addRecord("garden", {}, "$Sources:Market 7:Photos")});
  // The first round gives the second `Photos` the name `Photos 1`, which is not in the list. The
  // next round must lead the garden there again, and not to the kitchen's `Photos` or to a further
  // copy.
  for (int round = 0; round < 2; ++round) {
    ASSERT_EQ(import(text, LayoutKind::kRecords), 0);
    std::vector<int32_t> categories(imported_.size());
    for (size_t index = 0; index < imported_.size(); ++index) {
      const auto record = recordOf(target_, imported_[index]);
      ASSERT_EQ(record.as<IAssetTagCategories>()->getCategoryID(0, &categories[index]), S_OK);
    }
    EXPECT_THAT(categories,
                ElementsAre(categoryAt("$Sources:Lake Road 3:Photos"), categoryAt("$Sources:Market 7:Photos 1")));
  }
}

TEST_F(Exchange, RecordsThatJoinACategoryOfTheSameNameElsewhereAreTold) {
  CInterfacePtr<ICatalogProperties> properties;
  ASSERT_EQ(target_.catalog->getPropertiesObject(properties.out()), S_OK);
  ASSERT_EQ(properties->setKeepCategoryNamesUnique(true), S_OK);
  ASSERT_EQ(properties->save(), S_OK);
  const int32_t first = source_.addRecord("beach", {}, "2023:June");
  EXPECT_EQ(import(exported(source_, LayoutKind::kRecords, {first}), LayoutKind::kRecords), 0);
  const int32_t second = source_.addRecord("lake", {}, "2024:June");
  // `June` exists under 2023 already and names are kept unique, so the lake joins that one. The
  // record comes in all the same, and the code tells of the merger.
  EXPECT_EQ(import(exported(source_, LayoutKind::kRecords, {second}), LayoutKind::kRecords),
            static_cast<int32_t>(DataError::kCategoriesMerged));
  EXPECT_EQ(imported_.size(), 1u);
}

TEST_F(Exchange, SavingMirrorsReferencesIntoTheRelatedRecord) {
  const int32_t master = source_.addRecord("master");
  const int32_t variant = source_.addRecord("variant");
  // Replaces the references of the master record; an empty value takes them all away.
  const auto save = [&](const CAssetXRefField& value) {
    const auto record = recordOf(source_, master);
    const auto bytes = value.getData();
    record.as<IAssetInformation>()->setBinary(kRelatedSubAssets, bytes.data(), bytes.size());
    return duSaveAssetTag(env_, record, tWriteMetaMode::kNeverAsk, true);
  };
  // Fetches the variant anew on each call, so it sees what saving the master has stored and not an
  // old copy.
  const auto pointsBack = [&] {
    CAssetXRefField value;
    const auto bytes = *readBinaryValue(recordOf(source_, variant).as<IAssetInformation>(), kRelatedMasterAssets);
    return !bytes.empty() && value.setData(bytes) && value.findAssetXRef({}, master);
  };
  CAssetXRefField linked;
  linked.appendAssetXRefThisCatalog("variant", variant, kVariantRelation);

  ASSERT_TRUE(save(linked));
  EXPECT_TRUE(pointsBack());
  ASSERT_TRUE(save({}));
  EXPECT_FALSE(pointsBack());
  // Linked once more, so that the deletion below has a reference to take away.
  ASSERT_TRUE(save(linked));
  int32_t catalogID = 0;
  CRecordList gone;
  ASSERT_TRUE(duGetDatabaseID(source_.catalog, &catalogID) && gone.addRecord(catalogID, master));
  ASSERT_TRUE(deleteListedRecords(sessionOf(env_), source_.catalog, gone));
  EXPECT_FALSE(pointsBack());
}

}  // namespace

// On documents of LibreOffice, Gnumeric, Spreadsheet::WriteExcel and xlwt.
#include "tests/support/filter_rig.h"
#include "tests/support/results.h"
#include "tests/support/temp_folder.h"

#include "plugins/filters/office/field_ids.h"
#include "plugins/filters/office/text_options.h"

namespace {

using namespace record_field_uid;
using namespace office_field_uid;

std::string fixture(std::string_view name) { return readTestFile(OFFICE_FIXTURES "/" + std::string(name)); }

std::string slideShow() { return readDeflatedFile(OFFICE_FIXTURES "/tour.ppt.z"); }

CInterfacePtr<IFilter> filterWith(const tOfficeTextOptions& chosen) {
  const auto options = makeObject<MemoryOptions>();
  kWordTextOptions.save(options, chosen);
  kExcelTextOptions.save(options, chosen);
  kPowerPointTextOptions.save(options, chosen);
  return loadFilter(CLSID_OleDocReader, options);
}

CInterfacePtr<NotingRecord> read(const CXString& name, const std::string& bytes, tOfficeTextOptions chosen = {true}) {
  return readWith(filterWith(chosen), memoryAsset(name, bytesOf(bytes)));
}

constexpr size_t kPageNumber = 7264;  ///< In the text of report.doc.

TEST(OfficeFilter, ReadsADocumentWithoutItsFieldCodes) {
  const auto record = read(u"report.doc", fixture("report.doc"));
  ASSERT_TRUE(record);
  const std::pair<GUID, CXString> expected[] = {
      {kFileFormat, u"Word Document"},
      {kTitle, u"Harbour Report"},
      {kAuthor, u"Ida Larsen"},
      {kKeywords, u"red\rgreen\rblue"},
      {kUserProperties, u"Client : Nordsø A/S\r\nSigned : Yes"},
      {kFootnotes, u"\tPilots were on strike.\r"},
      {kDocumentText,
       u"The harbour opened in spring. See page 1.\rГавань открыта. 港は開いている。\rcrane seven\r"
       u"tugboat three\r\rThe last paragraph praises the lighthouse.\r"},
  };
  for (const auto& [field, text] : expected) EXPECT_EQ(record->texts[field].toUtf8(), text.toUtf8());
  EXPECT_EQ(record->numbers[kCreated], 1046865600);  // 2003-03-05 12:00
  EXPECT_TRUE(record->pictures.contains(kThumbnail));

  EXPECT_FALSE(read(u"report.doc", fixture("report.doc"), {})->texts.contains(kDocumentText));
  EXPECT_EQ(read(u"report.doc", fixture("report.doc"), {true, true, 11})->texts[kDocumentText], u"The harbour");
}

TEST(OfficeFilter, KeepsTheWordsOfTwoPagesApartAndThoseOfTwoLinesWhole) {
  std::string document = fixture("report.doc");
  document[kPageNumber] = '\f';
  EXPECT_TRUE(read(u"a.doc", document)->texts[kDocumentText].contains(u"See page \r."));
  document[kPageNumber] = '\x1F';
  EXPECT_TRUE(read(u"a.doc", document)->texts[kDocumentText].contains(u"See page ."));
}

TEST(OfficeFilter, ReadsTheCharactersOfSymbolFonts) {
  // The page number becomes a symbol: a parenthesis whose properties name the character to show.
  constexpr size_t kItsProperties = 7758;
  constexpr size_t kSharedProperties = 8167;
  std::string document = fixture("report.doc");
  document[kPageNumber] = '(';
  document[kItsProperties] = document[kItsProperties - 1];
  document.replace(kSharedProperties, 6, std::string_view("\x09\x6A\0\0\x61\xF0", 6));
  EXPECT_TRUE(read(u"a.doc", document)->texts[kDocumentText].contains(u"See page α."));
  document[kSharedProperties + 1] = 0x2A;
  EXPECT_TRUE(read(u"a.doc", document)->texts[kDocumentText].contains(u"See page (.")) << "an ordinary one";
}

TEST(OfficeFilter, GivesEachFileToOneFormat) {
  const std::string word = fixture("report.doc");
  const std::string withoutClass = fixture("stock_gnumeric.xls");
  std::string unknownClass = word;
  const size_t root = word.rfind(std::string_view("R\0o\0o\0t\0", 8));
  ASSERT_NE(root, word.npos);
  unknownClass[root + 80] = 'x';
  const std::tuple<CXString, std::string, std::vector<int32_t>> cases[] = {
      {u"a.doc", word, {19}},         {u"a.DOT", word, {18}},         {u"a.xyz", word, {19}},
      {u"a.xls", word, {19}},         {u"a.xls", withoutClass, {16}}, {u"a.xlt", withoutClass, {15}},
      {u"a.xyz", withoutClass, {}},   {u"a.doc", unknownClass, {20}}, {u"a.ppt", slideShow(), {13}},
      {u"a.doc", word.substr(1), {}}, {u"a.doc", "short", {}},
  };
  const auto filter = filterWith({});
  for (const auto& [name, bytes, expected] : cases) {
    std::vector<int32_t> taken;
    int32_t count = 0;
    filter->GetFormatCount(&count);
    const auto asset = memoryAsset(name, bytesOf(bytes));
    for (int32_t format = 0; format < count; ++format) {
      if (SUCCEEDED(filter->GetAssetInformation(asset, format, makeObject<NotingRecord>()))) taken.push_back(format);
    }
    EXPECT_EQ(taken, expected) << name.toUtf8();
  }
}

TEST(OfficeFilter, ReadsTheSameCellsWhoeverSavedThem) {
  const CXString text = read(u"stock.xls", fixture("stock.xls"))->texts[kDocumentText];
  EXPECT_EQ(read(u"stock.xls", fixture("stock_gnumeric.xls"))->texts[kDocumentText], text);
  EXPECT_TRUE(text.startsWith(CXString(u"Stock:\r\n\r\nbarrel0\t100\t2003-03-06\t12.34%\r\nbarrel1\t")));
  EXPECT_TRUE(text.endsWith(CXString(u"barrel39\t139\t2003-03-05\t12.34%\r\n\r\nNotes:\r\n\r\ncounted twice\r\n")));
  EXPECT_EQ(read(u"stock.xls", fixture("stock.xls"), {true, true, 10})->texts[kDocumentText],
            u"Stock:\r\n\r\nbarrel0\t10");
}

TEST(OfficeFilter, ReadsWorkbooksOfSmallWriters) {
  // The first one claims to be a text document; the second says nothing about itself.
  for (const auto& [name, author] : {std::pair("cranes_perl.xls", u"Ida Larsen"), {"cranes_xlwt.xls", u""}}) {
    SCOPED_TRACE(name);
    const auto record = read(u"cranes.xls", fixture(name));
    ASSERT_TRUE(record);
    EXPECT_EQ(record->texts[kFileFormat], u"Excel Workbook");
    EXPECT_EQ(record->texts[kAuthor], author);
    EXPECT_EQ(record->texts[kDocumentText], u"Cranes:\r\n\r\ncrane\t32423\t1234.5\r\n");
  }
}

TEST(OfficeFilter, ReadsTheSlidesOfAShowInTheirOrder) {
  const auto record = read(u"tour.ppt", slideShow());
  EXPECT_EQ(record->texts[kSlideText],
            u"Welcome aboard\r\nFirst the harbour\r\nCargo\r\nBarrels and ropes\r\nFarewell\r\nДо свидания");
  EXPECT_TRUE(record->texts[kFonts].contains(u"Times New Roman"));
  const ReadPixels picture(record->pictures[kThumbnail]);
  EXPECT_GT(picture.width, picture.height);
  EXPECT_EQ(read(u"tour.ppt", slideShow(), {true, true, 7})->texts[kSlideText], u"Welcome");
}

TEST(OfficeFilter, ReadsTheNotesOfAShow) {
  std::string show = slideShow();
  EXPECT_EQ(read(u"tour.ppt", show)->texts[kNotesText], u"Greet the mayor");
  // Other programs mark the text of the notes as such, and what else stands on the page as something else.
  const size_t text = show.find(std::string_view("G\0r\0e\0e\0t\0", 10));
  ASSERT_NE(text, show.npos);
  show[text - 12] = 2;
  EXPECT_EQ(read(u"tour.ppt", show)->texts[kNotesText], u"Greet the mayor");
}

TEST(OfficeFilter, MeasuresFlashPixPictures) {
  auto numbers = read(u"a.fpx", fixture("picture.fpx"))->numbers;
  EXPECT_EQ(numbers[kWidth], 20);
  EXPECT_EQ(numbers[kHeight], 10);
  EXPECT_EQ(numbers[kHorizontalResolution], 72);
  EXPECT_EQ(numbers[kColorMode], color_mode::kColor);
}

TEST(OfficeFilter, DrawsTheMetafileOfADocument) {
  const auto record = read(u"drawing.doc", fixture("drawing.doc"));
  EXPECT_EQ(record->texts[kTitle], u"Drawing");
  const ReadPixels picture(record->pictures[kThumbnail]);
  EXPECT_EQ(picture.width, 256u);
  EXPECT_EQ(picture.height, 128u);
  EXPECT_EQ(picture.at(128, 64), (std::vector<uint8_t>{255, 0, 0}));
}

TEST(OfficeFilter, KeepsWhatCanBeReadOfADamagedDocument) {
  for (const std::string& whole : {fixture("report.doc"), fixture("stock.xls"), slideShow().substr(0, 40000)}) {
    for (size_t size = 512; size < whole.size(); size += 509) read(u"a.doc", whole.substr(0, size));
  }
  std::string encrypted = fixture("report.doc");
  const size_t header = encrypted.find("\xEC\xA5");
  ASSERT_NE(header, encrypted.npos);
  encrypted[header + 11] |= 1;
  const auto record = read(u"a.doc", encrypted);
  EXPECT_EQ(record->texts[kTitle], u"Harbour Report");
  EXPECT_FALSE(record->texts.contains(kDocumentText));
}

}  // namespace

// Small files that are written here, to meet what the fixtures lack.
#include "plugins/filters/pdf/document/pdf_reader.h"

#include "base/values/value_objects.h"
#include "plugins/filters/pdf/pages/image_pixmap.h"
#include "plugins/filters/pdf/pages/page_drawing.h"
#include "tests/support/filter_rig.h"
#include "tests/support/test_pictures.h"

namespace {

using Objects = std::vector<std::string>;
using pdf_streams::ColorModel;

std::string stream(const std::string& data, const std::string& entries = {}) {
  return "<</Length " + std::to_string(data.size()) + entries + ">>stream\n" + data + "\nendstream";
}

/// Object 1 is the catalog, which names object 2 as the root of the pages.
std::string makePdf(const Objects& objects, const std::string& trailer = {}) {
  std::string file = "%PDF-1.4\n";
  CXRefList table(objects.size() + 2);
  for (size_t i = 0; i <= objects.size(); ++i) {
    table[i + 1] = {.offset = file.size(), .kind = CXRefEntry::Kind::kInUse};
    file += std::to_string(i + 1) + " 0 obj " + (i == 0 ? "<</Pages 2 0 R>>" : objects[i - 1]) + " endobj\n";
  }
  const std::string start = std::to_string(file.size());
  file += "xref\n0 " + std::to_string(table.GetCount()) + "\n";
  for (size_t i = 0; i < table.GetCount(); ++i) file += table[i].toSyntax();
  return file + "trailer<</Root 1 0 R" + trailer + ">>\nstartxref\n" + start + "\n%%EOF\n";
}

std::unique_ptr<CPDFReader> open(const std::string& file) {
  auto reader = std::make_unique<CPDFReader>();
  return reader->Open(newMemoryStream(bytesOf(file))) ? std::move(reader) : nullptr;
}

std::string textOf(const std::string& pdf) {
  const auto reader = open(pdf);
  return reader ? reader->GetText(false, 100).toUtf8() : "unreadable";
}

TEST(PdfReader, FollowsOnlyTheTextOfPages) {
  const auto composite = [](const std::string& encoding, const std::string& ordering = "Korea1") {
    return "<</BaseFont/C/Subtype/Type0/Encoding" + encoding + "/DescendantFonts[<</CIDSystemInfo<</Ordering(" +
           ordering + ")>>>>]>>";
  };
  const std::pair<std::string, std::string> cases[] = {
      {"(no) Tj BT [(Hello) -200 (World) -50 (s)] TJ ET (no) Tj", "Hello Worlds"},
      {"BT (a) Tj 0 -12 Td (b) Tj ET", "a\rb"},
      {"BT /A 10 Tf (salte) Tj 21.12 0 Td (d) Tj 10 0 Td (s) Tj ET", "salted s"},
      {"BT /A 10 Tf (a) Tj ET q 2 0 0 2 5.56 0 cm BT /A 5 Tf (b) Tj ET Q 1 0 0 1 0 -12 cm BT (c) Tj ET", "ab\rc"},
      {"BT 1 0 0 1 0 7 Tm (a)Tj 1 0 0 1 0 2 Tm (b)Tj ET", "a\rb"},
      {"BT /Span<</MCID 0/T(x)>>BDC (a) Tj EMC /P /Q BDC <6 2>Tj EMC ET", "ab"},
      {"BT /A 9 Tf 9 TL[<61>]TJ(\\1012\\q)' ET", "a\rA2q"},
      {"BT /K 9 Tf <0022> Tj /J 9 Tf <0022> Tj ET", "A"},
      {"BT /U 9 Tf <01590061FB01> Tj /S 9 Tf <82A061> Tj /M 9 Tf <21> Tj ET", "řafiあaA"},
      {"BI /W 9 ID \1 BT ( EIx EI BT (a) Tj ET", "a"},
      {"BT (a) Tj ET BI /W 9 ID \1 BT (b) Tj ET", "a"},
      {"BT BT (a) Tj 5 Td (b) Tj ET", "a\rb"},
      {"BT ) > ] (a) Tj ET", "a"},
  };
  for (const auto& [content, expected] : cases) {
    EXPECT_EQ(
        textOf(makePdf({"<</Kids[3 0 R]/MediaBox[0 0 9 9]/Resources<</Font"
                        "<</A 5 0 R/J 6 0 R/K 7 0 R/U 8 0 R/S 9 0 R/M 10 0 R>>>>>>",
                        "<</Parent 2 0 R/Contents[4 0 R]>>", stream(content), "<</BaseFont/A>>",
                        composite("/Identity-H", "Japan1"), composite("/Identity-H"), composite("/UniJIS-UCS2-H"),
                        composite("/90ms-RKSJ-H"), composite(" 11 0 R", "Japan1"),
                        stream("begincodespacerange <00><FF> endcodespacerange begincidchar <21> 34 endcidchar")})),
        expected)
        << content;
  }
}

TEST(PdfReader, ReadsWhatPagesShowByWayOfForms) {
  const std::string form = "/Subtype/Form/BBox[0 0 50 10]";
  const auto reader = open(
      makePdf({"<</Kids[3 0 R]>>",
               "<</MediaBox[0 0 99 99]/Contents 4 0 R/Resources<</Font<</F 5 0 R>>/XObject<</X 6 0 R>>>>"
               "/Annots[<</Rect[9 9 59 19]/AP<</N 7 0 R>>>><</F 2/AP<</N 7 0 R>>>><</AS/On/AP<</N<</On 8 0 R/Off 7 0 "
               "R>>>>>>]>>",
               stream("BT /F 9 Tf 1 0 0 1 0 80 Tm (page) Tj ET /X Do"),
               "<</BaseFont/Page/Encoding<</Differences[65/ccaron]>>>>",
               stream("BT /F 9 Tf 1 0 0 1 0 80 Tm (A) Tj ET /X Do",
                      form + "/Matrix[1 0 0 1 0 -30]/Resources<</Font<</F 9 0 R>>/XObject<</X 6 0 R>>>>"),
               stream("BT /F 9 Tf (value) Tj ET", form), stream("BT /F 9 Tf (A) Tj ET", form), "<</BaseFont/Form>>"}));
  ASSERT_TRUE(reader);
  const std::string text = reader->GetText(false, 1000).toUtf8();
  EXPECT_TRUE(text.starts_with("page\rA")) << text;
  EXPECT_TRUE(text.ends_with("\rvalue\rč")) << text;
  EXPECT_EQ(text.find("value"), text.rfind("value")) << "the hidden one";
  EXPECT_EQ(reader->GetDocumentInfo().fonts, (std::vector<CXString>{u"Page", u"Form"}));
}

TEST(PdfReader, ReadsFormValuesThatNobodyHasDrawn) {
  const std::string field = "<</Subtype/Widget/Rect[9 9 59 19]";
  EXPECT_EQ(textOf(makePdf({"<</Kids[3 0 R]>>",
                            "<</Contents 4 0 R/Annots[" + field + "/FT/Tx/V(Ann)>>" + field + "/Parent 5 0 R>>" +
                                field + "/F 2/FT/Tx/V(hidden)>>" + field + "/FT/Tx/Ff 8192/V(password)>>" + field +
                                "/FT/Btn/V(button)>>]>>",
                            stream("BT (Name) Tj ET"), "<</FT/Ch/V(Kiel)>>"})),
            "Name\rAnn\rKiel");
}

TEST(PdfReader, KeepsTheTextAroundDamage) {
  const std::string page = "<</Kids[3 0 R]>>";
  EXPECT_EQ(textOf(makePdf({page, "<</Contents[4 0 R 5 0 R 6 0 R]>>", stream("BT (a) Tj ET"),
                            stream("x", "/Filter/Unknown"), stream("BT 0 -9 Td (b) Tj ET")})),
            "a\rb");
  for (const std::string length : {"", "/Length 3", "/Length 4000", "/Length 4 0 R"}) {
    EXPECT_EQ(textOf(makePdf({page, "<</Contents 4 0 R>>", "<<" + length + ">>stream\nBT (abc) Tj ET\nendstream"})),
              "abc")
        << length;
  }
}

TEST(PdfReader, InheritsWhatAPageLacks) {
  const auto reader =
      open(makePdf({"<</Kids[3 0 R 4 0 R 5 0 R 99 0 R]/MediaBox[0 0 612 792]/Rotate 450>>", "<</Parent 2 0 R>>",
                    "<</Parent 2 0 R/CropBox[512 -10 700 60]/Rotate -180>>", "<</Parent 2 0 R/Rotate 45>>"}));
  ASSERT_TRUE(reader);
  EXPECT_EQ(reader->GetPageCount(), 3u) << "without the missing one";
  const auto first = reader->GetRotatedPageBox(0);
  ASSERT_TRUE(first);
  EXPECT_EQ(first->toSyntax(), "[ -90 90 702 702 ]");
  EXPECT_EQ(reader->GetPageBox(1)->box.Width(), 100);
  EXPECT_EQ(reader->GetPageBox(1)->quarterTurns, 2);
  EXPECT_FALSE(reader->GetPageBox(2));
  EXPECT_FALSE(reader->GetPageBox(3));
}

TEST(PdfReader, EndsWhereFilesLeadInCircles) {
  EXPECT_FALSE(open(makePdf({"<</Kids[2 0 R]>>"})));
  EXPECT_FALSE(open(makePdf({"<</Kids 2 0 R>>"})));
  const std::string loop = makePdf({"<</X 1>>"});
  EXPECT_TRUE(open(makePdf({"<</X 1>>"}, "/Prev " + std::to_string(loop.find("xref\n0")))));
  EXPECT_FALSE(open(makePdf({std::string(100'000, '[')})));
  const auto reader =
      open(makePdf({"<</Kids[3 0 R]>>", "<</Parent 3 0 R/Contents 4 0 R>>", "<</Length 4 0 R>>stream\nx\nendstream"}));
  ASSERT_TRUE(reader);
  EXPECT_FALSE(reader->GetPageBox(0));
  EXPECT_TRUE(reader->GetText(true, 100).isEmpty());
}

TEST(PdfReader, ReadsTablesOfAnyLength) {
  Objects objects(10'000, "null");
  objects.front() = "<</Kids[9000 0 R]>>";
  objects[8998] = "<</MediaBox[0 0 9 9]>>";
  objects.back() = "<</Title(Far)>>";
  const std::string file = makePdf(objects, "/Info 10001 0 R");
  const auto reader = open(file);
  ASSERT_TRUE(reader);
  EXPECT_TRUE(reader->GetPageBox(0));
  EXPECT_EQ(reader->GetDocumentInfo().title, u"Far");
}

TEST(PdfReader, FindsObjectsWithoutTheirTable) {
  const std::string file = makePdf({"<</Kids[3 0 R]>>", "<</Contents 4 0 R>>", stream("BT (new) Tj ET")});
  std::string damaged = file;
  damaged[damaged.rfind(" n ") + 1] = 'x';
  EXPECT_EQ(textOf(damaged), "new");
  const std::string old = "%PDF-1.4\n4 0 obj " + stream("BT (old) Tj ET") + "endobj\n";
  EXPECT_EQ(textOf(old + file.substr(0, file.find("xref"))), "unreadable") << "nothing names the catalog";
  std::string typed = old + file.substr(0, file.find("xref"));
  typed.replace(typed.find("<</Pages"), 2, "<</Type/Catalog");
  EXPECT_EQ(textOf(typed), "new");
}

TEST(PdfReader, ReadsPagesThatWereCutOutOfLongDocuments) {
  std::string file =
      "%PDF-1.4\n4000000000 0 obj<</Pages 700000 0 R>>endobj 700000 0 obj<</Kids[1 0 R]>>endobj 1 0 obj<<>>";
  const std::string start = std::to_string(file.size());
  for (const auto& [number, object] :
       {std::pair("4000000000", "4000000000 0 obj"), {"700000", "700000 0 obj"}, {"1", " 1 0 obj"}})
    file += (file.ends_with("n\n") ? "" : "xref\n") + std::string(number) + " 1\n" + std::to_string(file.find(object)) +
            " 0 n\n";
  const auto reader = open(file + "trailer<</Root 4000000000 0 R>>startxref " + start);
  ASSERT_TRUE(reader);
  EXPECT_EQ(reader->GetPageCount(), 1u);
}

TEST(PdfReader, KeepsTheRestOfADescriptionWithBadEntries) {
  const auto reader = open(makePdf(
      {"<</X 1>>", "<</Title 4 0 R/Author null/Creator 12/Subject(a\\qb)/Keywords(k)>>", "(Far)"}, "/Info 3 0 R"));
  ASSERT_TRUE(reader);
  const CTypeSpecificRec info = reader->GetDocumentInfo();
  EXPECT_EQ(info.title, u"Far");
  EXPECT_EQ(info.subject, u"aqb");
  EXPECT_EQ(info.keywords, u"k");
  EXPECT_EQ(info.version, 1.4);
}

TEST(PdfReader, LeavesWhatIsNotEncryptedAsItIs) {
  const auto reader = open(
      makePdf({"<</X 1>>", "<</Title(Far)>>", "<</Filter/Standard/V 4/R 4/StmF/Identity/StrF/Identity/O()/U()/P 0>>"},
              "/Info 3 0 R/Encrypt 4 0 R"));
  ASSERT_TRUE(reader);
  EXPECT_TRUE(reader->GetDocumentInfo().isEncrypted);
  EXPECT_EQ(reader->GetDocumentInfo().title, u"Far");
}

TEST(PdfReader, ShowsStoredThumbnailsInTheirColours) {
  const auto thumbnail = [](const std::string& image, const std::string& other = "null") {
    const auto reader = open(makePdf({"<</Thumb 3 0 R>>", image, other}));
    return ReadPixels(reader->GetPageThumbnail(0)).bytes;
  };
  using Bytes = std::vector<uint8_t>;
  const std::string size = "/Width 2/Height 1/BitsPerComponent ";
  EXPECT_EQ(thumbnail(stream("\x01\xFF", size + "8/ColorSpace/DeviceGray")), (Bytes{0xFE, 0})) << "0 is white";
  EXPECT_EQ(thumbnail(stream("\x80", size + "1/ColorSpace/DeviceGray")), Bytes{0x40});
  EXPECT_EQ(thumbnail(stream("abcdef", size + "8/ColorSpace/DeviceRGB")), (Bytes{'a', 'b', 'c', 'd', 'e', 'f'}));
  EXPECT_EQ(thumbnail(stream("\x70", size + "4/ColorSpace[/Indexed/DeviceRGB 1 4 0 R]"), stream("abcdef")),
            (Bytes{'d', 'e', 'f', 'a', 'b', 'c'}))
      << "an index beyond the table is its last";
  const auto jpeg = makePicture("-size 2x1 xc:gray25 -colorspace Gray", "jpg");
  const Bytes grey =
      thumbnail(stream(std::string(jpeg.begin(), jpeg.end()), size + "8/ColorSpace/DeviceGray/Filter/DCTDecode"));
  ASSERT_EQ(grey.size(), 2u);
  EXPECT_NEAR(grey[0], 255 - 64, 3);
  EXPECT_FALSE(CPDFImagePixmap::create(
      {.width = 1U << 31, .height = 1U << 31, .bitsPerComponent = 8, .model = ColorModel::kRGB}));
  EXPECT_FALSE(CPDFImagePixmap::create({.width = 1,
                                        .height = 1,
                                        .bitsPerComponent = 8,
                                        .model = ColorModel::kRGB,
                                        .highValue = 1,
                                        .lookup = Bytes(5),
                                        .data = Bytes(1)}));
}

TEST(PdfReader, FindsWhatIllustratorHasAdded) {
  std::string palette(768, '\0');
  palette.replace(3, 3, "abc");
  std::string hex;
  for (const char c : palette + "RLE\xFD\x02\x01") {
    hex += "0123456789abcdef"[static_cast<uint8_t>(c) >> 4];
    hex += "0123456789abcdef"[c & 15];
    if (hex.size() % 61 == 0) hex += "\r\n";
  }
  const auto reader = open(makePdf({"<</PieceInfo<</Illustrator 3 0 R>>>>", "<</Private 4 0 R>>",
                                    "<</NumBlock 3/AIPrivateData1 5 0 R/AIPrivateData2 6 0 R/AIPrivateData3 7 0 R>>",
                                    stream("%AI7_Thumbnail: 3 1 8\r%%BeginData: 9 Hex\r" + hex + "\r%%EndData"),
                                    stream("native "), stream("data")}));
  ASSERT_TRUE(reader && reader->IsIllustratorPDF());
  const auto data = reader->GetIllustratorPrivateData(0);
  ASSERT_TRUE(data);
  EXPECT_EQ(std::string(data->begin(), data->end()), "native data");
  const std::string pixels = std::string("abcabc") + '\0' + '\0' + '\0';
  EXPECT_EQ(ReadPixels(reader->GetIllustratorThumbnail(0)).bytes, std::vector<uint8_t>(pixels.begin(), pixels.end()));
}

TEST(PdfReader, FitsPagesIntoBoxesAtWholePercents) {
  const CPDFReader::PageBox letter{CPDFRect(0, 0, 612, 792), 0};
  const std::tuple<CPDFReader::PageBox, uint32_t, double, double> cases[] = {
      {letter, 0, 612, 792}, {letter, 100, 122, 158}, {{letter.box, 1}, 0, 792, 612}};
  for (const auto& [page, side, width, height] : cases) {
    const PageCanvas canvas(page, side, side);
    EXPECT_EQ(canvas.width, width);
    EXPECT_EQ(canvas.height, height);
  }
  const PageCanvas banner(CPDFReader::PageBox{CPDFRect(0, 0, 1, 100'000), 0}, 0, 0);
  EXPECT_LE(banner.width * banner.height, 17e6);
}

}  // namespace

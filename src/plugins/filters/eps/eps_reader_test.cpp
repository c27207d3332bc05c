/*
 * Feeds the EPS filter with small files, built in memory but for one fixture, and checks what
 * comes out. Tests of fields and thumbnails go through read, which returns the filled record;
 * tests of exact pixels go through drawImage or ask for the picture directly. Most of the files
 * begin with the page that header writes, whose size suits pictures of 2 x 1 pixels. Expected
 * colours are given as bytes or, for the ink profile, computed with Little CMS.
 */
#include "interfaces/fields/plug_in_fields.h"
#include "interfaces/pixmap/icc_pixmap.h"
#include "plugins/filters/eps/eps_options.h"
#include "tests/support/color_profiles.h"
#include "tests/support/filter_rig.h"
#include "tests/support/results.h"
#include "tests/support/temp_folder.h"

namespace {

using namespace record_field_uid;
using namespace std::string_literals;
using Pixel = std::vector<uint8_t>;

CInterfacePtr<NotingRecord> read(std::string_view file, ByteSpan fork = {}, IOptions* options = nullptr) {
  return readWith(loadFilter(CLSID_EpsReader, options), memoryAsset(u"a", bytesOf(file), fork));
}

// The page of 4 x 2 units is 4/72 inch wide, so a picture of 2 x 1 pixels has 36 pixels per inch
// and is drawn at its own size.
std::string header(const std::string& comments) {
  return "%!PS-Adobe-3.0 EPSF-3.0\r%%BoundingBox: 0 0 4 2\r" + comments;
}

std::string toHex(std::string_view bytes) {
  std::string digits;
  for (const char byte : bytes) {
    char pair[3];
    // Without the cast, a signed char of 0x80 would be widened to ffffff80, and the two digits
    // that fit would read "ff".
    std::snprintf(pair, sizeof pair, "%02x", static_cast<uint8_t>(byte));
    digits += pair;
  }
  return digits;
}

/// Of 2 x 1 pixels, drawn at their own size. Throws when there is no picture.
ReadPixels drawImage(const std::string& parameters, const std::string& data) {
  // The name in quotes is the line after which the samples start.
  const std::string file = header("%ImageData: 2 1 " + parameters + " \"begin\"\r%%EndComments\rbegin\r" + data);
  const auto filter = loadFilter(CLSID_EpsReader);
  CInterfacePtr<IPixmap> pixmap;
  // No size is given, so the filter uses the document's own. The result is not checked here; a
  // missing picture shows when the pixels are read.
  filter->GetAssetObject(memoryAsset(u"a", bytesOf(file)), 0, IPixmap::kIID, 0, 0, pixmap.outVoid());
  return ReadPixels(pixmap);
}

TEST(EpsFilter, DecodesPhotoshopPictures) {
  const std::string interleaved = "\n\x14\x1E\x28\x32\x3C";  // The first byte looks like the end of a line.
  // The same six values as above, by colour: 10 and 40 for red, 20 and 50 for green, 30 and 60 for
  // blue.
  const std::string planar = "\n\x28\x14\x32\x1E\x3C";
  const Pixel first{10, 20, 30};
  const Pixel second{40, 50, 60};
  // The last number says how the samples are written, 1 for bytes and 2 for hex digits. The one
  // before it is 1 for samples by pixel and 2, the width of a row, for samples by colour. The
  // third announces extra channels, here one of two bytes that must not show.
  for (const auto& [parameters, data] : {std::pair("8 3 0 1 1"s, interleaved),
                                         {"8 3 0 2 1", planar},
                                         {"8 3 0 1 2", toHex(interleaved)},
                                         {"8 3 0 2 2", toHex(planar)},
                                         {"8 3 1 2 1", planar + "\xFF\xFF"}}) {
    SCOPED_TRACE(parameters);
    const ReadPixels pixels = drawImage(parameters, data);
    EXPECT_EQ(pixels.at(0, 0), first);
    EXPECT_EQ(pixels.at(1, 0), second);
  }
  EXPECT_EQ(drawImage("8 3 0 1 1", "0a141e\n28323c\n%%EndBinary").at(1, 0), second) << "digits that are called binary";
  // Six bytes are needed, or twelve digits, and here are twenty characters. Read as bytes, each
  // channel is the code of the letter f; read as digits, it would be 255.
  EXPECT_EQ(drawImage("8 3 0 1 1", "ffffffffffffffffffff").at(1, 0), Pixel(3, 'f')) << "grey that looks like digits";
  // In a pixmap 0 is white.
  EXPECT_EQ(drawImage("8 1 0 1 1", "\x0A\xF0").at(1, 0), Pixel{0x0F});
  // The first bit of 0x40 is 0, which means black and so becomes 0xFF in the pixmap.
  EXPECT_EQ(drawImage("1 1 0 1 1", "\x40").at(0, 0), Pixel{0xFF});
  // Zero means no ink here, so the first pixel is white. The suffix keeps the zeros from ending
  // the string.
  EXPECT_EQ(drawImage("8 4 0 1 1", "\0\0\0\0\0\0\0\xFF"s).at(0, 0), (Pixel{255, 255, 255}));
}

std::string toASCII85(const std::vector<uint8_t>& bytes) {
  std::string text;
  for (size_t i = 0; i < bytes.size(); i += 4) {
    const size_t count = std::min<size_t>(bytes.size() - i, 4);
    uint32_t value = 0;
    // The last group is filled up with zeros, and one character more than it has bytes is kept:
    // the single byte 0x41 becomes "5l".
    for (size_t j = 0; j < 4; ++j) value = value << 8 | (j < count ? bytes[i + j] : 0);
    std::string group(5, '!');
    for (size_t j = 5; j-- > 0; value /= 85) group[j] = static_cast<char>('!' + value % 85);
    // Breaks the line after every fifteen groups, and after the very first one, so that the
    // decoder also has to skip white space.
    text += group.substr(0, count + 1) + (i % 60 == 0 ? "\r" : "");
  }
  return text + "~>";
}

TEST(EpsFilter, DecodesJpegDataInAnyColors) {
  // The parameters name three channels in both cases, even though the second JPEG holds four inks.
  // Its red has passed through ink colours and so is duller; the tolerance covers the losses of
  // JPEG.
  for (const auto& [colors, red] : {std::pair("", Pixel{255, 0, 0}), {" -colorspace CMYK", Pixel{204, 20, 28}}}) {
    const ReadPixels pixels = drawImage("8 3 0 1 3", toASCII85(makePicture("-size 2x1 xc:red"s + colors, "jpg")));
    EXPECT_LT(largestDifference(pixels.at(1, 0), red), 10) << colors;
  }
}

TEST(EpsFilter, JoinsThePlatesOfOneFile) {
  // The plates lie behind a header of fixed length, so that their offsets are known before the
  // header is complete. It has to be longer than all the comments, since resize would cut them
  // off.
  constexpr size_t kHeaderSize = 400;
  std::string comments;
  std::string plates;
  // On a plate 00 is full ink and FF none. The first pixel therefore gets magenta and yellow,
  // which make red, and the second one cyan.
  for (const auto& [ink, levels] :
       {std::pair("Cyan"s, "FF00"), {"Magenta", "00FF"}, {"Yellow", "00FF"}, {"Black", "FFFF"}}) {
    const std::string plate = header("%ImageData: 2 1 8 1 0 1 2 \"x\"\rx\r") + levels + "\r";
    comments += "%%PlateFile: (" + ink + ") EPS #" + std::to_string(kHeaderSize + plates.size()) + " " +
                std::to_string(plate.size()) + "\r";
    plates += plate;
  }
  std::string file = header(comments);
  file.resize(kHeaderSize, ' ');
  const auto record = read(file + plates);
  ASSERT_TRUE(record);
  // The main header names no picture, so the resolution comes from the plates: 2 pixels on 4/72
  // inch.
  EXPECT_EQ(record->numbers[kHorizontalResolution], 36);
  const ReadPixels pixels(record->pictures[kThumbnail]);
  EXPECT_GT(pixels.at(0, 0)[0], 200) << "magenta and yellow";
  EXPECT_LT(pixels.at(0, 0)[2], 80);
  EXPECT_LT(pixels.at(1, 0)[0], 80) << "cyan";
}

TEST(EpsFilter, HandsOutInksAsStoredWithTheirProfile) {
  const std::string file = header(
      "%%BeginICCProfile: (press) 3 Hex\r% 010203\r%%EndICCProfile\r"
      "%ImageData: 2 1 8 4 0 1 1 \"x\"\r%%EndComments\rx\r12345678");
  CInterfacePtr<IICCPixmap> picture;
  {
    CInterfacePtr<IUnknown> found;
    ASSERT_OK(loadFilter(CLSID_EpsReader)
                  ->GetAssetObject(memoryAsset(u"a", bytesOf(file)), 0, IColorSyncPixmap::kIID, 0, 0, found.outVoid()));
    picture = found.as<IICCPixmap>();
  }
  ASSERT_TRUE(picture);
  std::vector<uint8_t> profile;
  EXPECT_OK(picture->getProfile(&profile));
  // Three bytes are no usable profile, which shows that it is handed out unread.
  EXPECT_EQ(profile, (std::vector<uint8_t>{1, 2, 3}));
  std::string inks(8, '\0');
  // A row takes 8 bytes, 2 pixels of 4 inks each, and they come back neither inverted nor
  // converted.
  EXPECT_OK(picture->getSamples({0, 0, 2, 1}, 8, inks.data()));
  EXPECT_EQ(inks, "12345678");
}

TEST(EpsFilter, ShowsInksInTheColorsOfTheirProfile) {
  // None of the bytes is zero, because appending the array to the header stops at the first zero.
  constexpr char kInks[] = "\x10\x80\x20\x40\xF0\x08\x90\x05";
  const TempFolder folder;
  saveAndClose(inkProfile(), folder / "own.icc");
  constexpr size_t kDigitsPerLine = 64;
  const std::string digits = toHex(readTestFile(folder / "own.icc"));
  std::string comments = "%%BeginICCProfile: (press) " + std::to_string(digits.size()) + " Hex\r";
  for (size_t at = 0; at < digits.size(); at += kDigitsPerLine) {
    comments += "% " + digits.substr(at, kDigitsPerLine) + "\r";
  }
  comments += "%%EndICCProfile\r%ImageData: 2 1 8 4 0 1 1 \"x\"\r%%EndComments\rx\r";
  const auto record = read(header(comments + kInks));
  ASSERT_TRUE(record);
  const cmsHPROFILE inks = inkProfile();
  const cmsHPROFILE standard = cmsCreate_sRGBProfile();
  const cmsHTRANSFORM transform = cmsCreateTransform(inks, TYPE_CMYK_8, standard, TYPE_RGB_8, INTENT_PERCEPTUAL, 0);
  // The transform stays usable after its profiles are closed.
  cmsCloseProfile(inks);
  cmsCloseProfile(standard);
  const ReadPixels pixels(record->pictures[kThumbnail]);
  for (uint32_t x = 0; x < 2; ++x) {
    Pixel expected(3);
    // Pixel x of the thumbnail is compared with pixel x of the file, which works because a picture
    // smaller than the box is not enlarged. The tolerance of 1 allows for rounding.
    cmsDoTransform(transform, kInks + 4 * x, expected.data(), 1);
    EXPECT_LE(largestDifference(pixels.at(x, 0), expected), 1);
  }
  cmsDeleteTransform(transform);
}

TEST(EpsFilter, ShowsAPictureWithoutAPageInASquare) {
  // There is no bounding box, so the page has no size and counts as a square. The 12 characters
  // are exactly the samples of 2 x 2 pixels in three colours.
  const auto record = read("%!PS-Adobe-3.0 EPSF-3.0\r%ImageData: 2 2 8 3 0 1 1 \"x\"\rx\r123456789abc");
  ASSERT_TRUE(record);
  const ReadPixels pixels(record->pictures[kThumbnail]);
  EXPECT_EQ(pixels.width, pixels.height);
  EXPECT_EQ(pixels.at(0, 0), (Pixel{'1', '2', '3'}));
}

TEST(EpsFilter, RefusesPicturesThatReachOutsideTheirData) {
  // In turn: a block far longer than the data, a negative number of extra channels, a block of no
  // length, a depth of 16 bits and an unknown encoding. The six bytes would be enough for a valid
  // picture.
  for (const char* parameters : {"8 3 0 1000000 1", "8 3 -9 1 1", "8 3 0 0 1", "16 4 0 1 1", "8 3 0 1 7"}) {
    EXPECT_ANY_THROW(drawImage(parameters, "123456")) << parameters;
  }
}

TEST(EpsFilter, ShowsTheTiffPreviewOfAFileForWindows) {
  const auto tiff = makePicture(quadrantArguments(64, 64), "tif");
  const std::string text = header("%%EndComments\r");
  ByteWriter file;
  // The binary header has eight entries of four bytes, 32 in all; the PostScript text follows and
  // then the TIFF.
  const auto tiffStart = static_cast<uint32_t>(32 + text.size());
  file.text("\xC5\xD0\xD3\xC6").u32(32).u32(static_cast<uint32_t>(text.size())).u32(0).u32(0);
  file.u32(tiffStart).u32(static_cast<uint32_t>(tiff.size())).u32(0xFFFF).text(text).bytes(tiff);
  const auto record = readWith(loadFilter(CLSID_EpsReader), memoryAsset(u"a.eps", file.view()));
  ASSERT_TRUE(record);
  const ReadPixels pixels(record->pictures[kThumbnail]);
  // Both points lie in the middle of a quadrant, where scaling does not mix the colours.
  EXPECT_EQ(pixels.at(pixels.width / 4, pixels.height / 4), (Pixel{255, 0, 0}));
  EXPECT_EQ(pixels.at(pixels.width / 4, pixels.height * 3 / 4), (Pixel{0, 0, 255}));
}

// The left half of the page is red. The right half is a blue compound path with a square hole from
// 65 to 85 and from 15 to 35. The words in the procedure set must not appear in the text.
constexpr std::string_view kDrawing =
    "%!PS-Adobe-3.0\r%%Creator: Adobe Illustrator(TM) 7.0\r%%BoundingBox: 0 0 100 50\r%%EndComments\r"
    "%%BeginProcSet: x\rlong words here\r%%EndProcSet\r%%EndSetup\r"
    "1 0 0 Xa\r0 0 m\r50 0 L\r50 50 L\r0 50 L\rf\r"
    "*u\r0 0 1 Xa\r1 XR\r50 0 m\r100 0 L\r100 50 L\r50 50 L\rf\r65 15 m\r85 15 L\r85 35 L\r65 35 L\rf\r*U\r"
    "0 To\r1 0 0 1 5 5 0 Tp\r0 Tr\r/_Arial 4 Tf\r(small) Tx\r/_Arial 24 Tf\r(Large) Tx\r(words) Tx\rTO\r"
    "%%PageTrailer\rgsave annotatepage\r%%EOF\r";

TEST(EpsFilter, DrawsIllustratorFilesAndReadsTheirText) {
  const auto options = makeObject<MemoryOptions>();
  kEPSOptions.save(options, {.extractText = true});
  const auto record = read(kDrawing, {}, options);
  ASSERT_TRUE(record);
  EXPECT_EQ(record->texts[kFileFormat], u"Adobe Illustrator");
  // The larger type comes first, although the small text stands before it in the file.
  EXPECT_EQ(record->texts[kDocumentText], u"Large words\n\rsmall\n\r");
  const ReadPixels pixels(record->pictures[kThumbnail]);
  EXPECT_EQ(pixels.width, 256u);
  EXPECT_EQ(pixels.height, 128u);
  EXPECT_EQ(pixels.at(20, 10), (Pixel{255, 0, 0}));
  EXPECT_EQ(pixels.at(140, 10), (Pixel{0, 0, 255}));
  // At 2.56 pixels per unit this is the point 75, 25, the middle of the hole.
  EXPECT_EQ(pixels.at(192, 64), (Pixel{255, 255, 255}));
}

TEST(EpsFilter, ReadsADrawingOfLibreOffice) {
  const auto record = read(readTestFile(EPS_FIXTURES "/drawing.eps"));
  ASSERT_TRUE(record);
  EXPECT_EQ(record->texts[kFileFormat], u"Encapsulated PostScript");
  EXPECT_NE(record->texts[kSoftware].toUtf8().find("LibreOffice"), std::string::npos);
  EXPECT_DOUBLE_EQ(record->numbers[kWidth], 539.0 / 72);
  EXPECT_DOUBLE_EQ(record->numbers[kHeight], 785.0 / 72);
  EXPECT_TRUE(record->pictures.contains(kThumbnail));
}

TEST(EpsFilter, LeavesOtherFilesAlone) {
  // An empty file, one that breaks off within the signature, a PDF, and a binary header whose
  // entries are all zero. Both reading and writing have to refuse them.
  for (const auto& file : {""s, "%!P"s, "%PDF-1.4 and more"s, "\xC5\xD0\xD3\xC6"s + std::string(40, '\0')}) {
    EXPECT_FALSE(read(file));
    const auto writer = loadFilter(CLSID_EpsReader).as<IFilter3>();
    EXPECT_EQ(writer->WriteAssetInformation(makeObject<NotingRecord>(), 0, memoryAsset(u"a", bytesOf(file))),
              E_NOTIMPL);
  }
}

}  // namespace

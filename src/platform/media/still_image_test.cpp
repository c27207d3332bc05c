/*
 * Feeds pictures to StillImage, made by ImageMagick or put together byte by byte, and compares a
 * few drawn pixels with known colours. Most tests build a file in memory, wrap it in a
 * MemorySource that outlives the image, and open and draw it. Damaged, cut off and falsely sized
 * files must end in a status or a consistent picture. One test stands apart and checks how
 * DecodingRoom makes threads wait.
 */
#include "platform/media/still_image.h"

#include <zlib.h>

#include <future>

#include "base/bytes/byte_writer.h"
#include "platform/media/importers/decoding_room.h"
#include "tests/support/color_profiles.h"
#include "tests/support/temp_folder.h"

namespace media {
namespace {

using namespace std::string_literals;
using Bytes = std::vector<uint8_t>;

const Bytes kQuadrantColors{255, 0, 0, 0, 255, 0, 0, 0, 255, 255, 255, 255};
/// The same with two full inks each.
const Bytes kPrintedQuadrants{204, 20, 28, 0, 146, 69, 38, 34, 122, 255, 255, 255};

// Goes through the quadrants in reading order, the order of the expected colours. A picture of 15
// x 9 is read at x = 3 and 11 and y = 2 and 6. Grey pictures give one byte for each quadrant,
// others three.
Bytes quadrantCentres(const Picture& picture) {
  Bytes centres;
  for (const uint32_t y : {picture.size.height / 4, picture.size.height * 3 / 4}) {
    for (const uint32_t x : {picture.size.width / 4, picture.size.width * 3 / 4}) {
      const uint8_t* pixel = picture.row(y) + x * picture.channels;
      centres.insert(centres.end(), pixel, pixel + picture.channels);
    }
  }
  return centres;
}

struct Variant {
  const char* format;
  const char* options;
  ColorModel model;
};

using enum ColorModel;
// The model is what `info()` must report, which need not be the one in the options: a PICT with a
// palette counts as RGB. Where white is made transparent, the colour hidden beneath it is set to
// black, so the fourth quadrant comes out white only if the alpha is applied over white.
constexpr Variant kVariants[] = {
    {"jpg", "", kRgb},
    {"jpg", "-interlace JPEG", kRgb},
    {"jpg", "-colorspace CMYK", kCmyk},
    {"jpg", "-colorspace Gray", kGrey},
    {"png8", "", kPalette},
    {"png48", "-interlace PNG", kRgb},
    {"png32", "-transparent white -background black -alpha background", kRgb},
    {"tiff", "-type TrueColor -compress LZW", kRgb},
    {"tiff", "-type TrueColor -compress JPEG", kRgb},
    {"tiff", "-type TrueColor -depth 16 -interlace Plane -endian MSB", kRgb},
    {"tiff", "-type TrueColor -depth 12", kRgb},
    {"tiff", "-type TrueColor -define tiff:tile-geometry=32x32", kRgb},
    {"tiff", "-type TrueColor -depth 32 -compress Zip -define quantum:format=floating-point", kRgb},
    {"tiff", "-transparent white -background black -alpha background -type TrueColorAlpha", kRgb},
    {"tiff", "-type Palette", kPalette},
    {"tiff", "-colorspace CMYK", kCmyk},
    {"tiff", "-colorspace Gray -threshold 50% -compress Group4", kBlackAndWhite},
    {"gif", "-transparent white -interlace GIF", kPalette},
    {"bmp", "-type TrueColor", kRgb},
    {"bmp", "-type TrueColor -define bmp:subtype=RGB565", kRgb},
    {"bmp3", "-type Palette -compress RLE", kPalette},
    {"bmp2", "-type Palette", kPalette},
    {"psd", "-type TrueColor -compress RLE", kRgb},
    {"psd", "-depth 16 -colorspace CMYK", kCmyk},
    {"psd", "-type Palette", kPalette},
    {"tga", "-type TrueColor -compress RLE -orient TopLeft", kRgb},
    {"sgi", "-type TrueColor", kRgb},
    {"pict", "-type TrueColor", kRgb},
    {"pict", "-type Palette", kRgb},
    {"pict", "-type TrueColor -compress JPEG", kRgb},
    {"pict", "-transparent white -background black -alpha background -type TrueColorAlpha", kRgb},
};

TEST(StillImage, ReadsEveryFormatAndSurvivesItsDamage) {
  // A fixed seed, so each run damages the files in the same way.
  std::mt19937 random(1);
  for (const Variant& variant : kVariants) {
    SCOPED_TRACE(std::string(variant.format) + ' ' + variant.options);
    const Bytes file = makePicture(quadrantArguments(100, 60) + variant.options, variant.format);
    MemorySource source(file);
    auto image = StillImage::open(source);
    ASSERT_TRUE(image);
    EXPECT_EQ(image->info().size, (Size{100, 60}));
    EXPECT_EQ(image->info().model, variant.model);
    Bytes colors = kQuadrantColors;
    // The luminance of pure red, green and blue: 0.2126, 0.7152 and 0.0722 of 255. At a threshold
    // of 50% only the green of 182 and the white stay light, hence the next line.
    if (variant.model == kGrey) colors = {54, 182, 18, 255};
    if (variant.model == kBlackAndWhite) colors = {0, 255, 0, 255};
    if (variant.model == kCmyk) colors = kPrintedQuadrants;
    for (const Size size : {Size{100, 60}, Size{15, 9}}) {
      // The box is square, so the height follows from the proportions: 60 * 15 / 100 = 9.
      const auto picture = image->draw({size.width, size.width});
      ASSERT_TRUE(picture);
      EXPECT_EQ(picture->size, size);
      EXPECT_LE(largestDifference(quadrantCentres(*picture), colors), 8);
    }

    for (int round = 0; round < 20; ++round) {
      Bytes damaged = file;
      // The changed byte lies among the first 600, where headers and tables stand. Odd rounds also
      // cut the file, possibly down to nothing.
      damaged[random() % std::min<size_t>(file.size(), 600)] = static_cast<uint8_t>(random());
      if (round % 2 != 0) damaged.resize(random() % file.size());
      MemorySource damagedSource(damaged);
      if (auto opened = StillImage::open(damagedSource)) {
        const auto picture = opened->draw({16, 16});
        // Failing is fine, but a picture that is returned must have as many bytes as its size
        // says.
        EXPECT_TRUE(!picture || picture->pixels.size() == picture->size.area() * picture->channels);
      }
    }
  }
}

TEST(StillImage, StandsUprightWithItsTrueResolution) {
  const TempFolder folder;
  // Each turn is the inverse of what its tag asks a viewer to do, so the drawn pictures must all
  // look the same.
  const std::pair<std::string, std::string> storedForms[] = {
      {"TopRight", "-flop"},       {"BottomRight", "-rotate 180"}, {"BottomLeft", "-flip"},
      {"LeftTop", "-transpose"},   {"RightTop", "-rotate 270"},    {"RightBottom", "-transverse"},
      {"LeftBottom", "-rotate 90"}};
  std::vector<Bytes> files;
  for (const auto& [tag, turn] : storedForms) {
    files.push_back(makePicture(
        quadrantArguments(6000, 40) + turn + " +repage -units PixelsPerInch -density 300 -orient " + tag, "tiff"));
  }
  const Bytes jpeg = makePicture(quadrantArguments(6000, 40) + "-rotate 270", "jpg");
  // The same quarter turn as RightTop above, but told by Exif data in a JPEG.
  runTool({"exiftool", "-q", "-n", "-Orientation=6", "-XResolution=300", "-YResolution=300", "-ResolutionUnit=2",
           folder.write("a.jpg", std::string(jpeg.begin(), jpeg.end()))});
  std::ranges::copy(folder.read("a.jpg"), std::back_inserter(files.emplace_back()));

  for (const Bytes& file : files) {
    MemorySource source(file);
    auto image = StillImage::open(source);
    ASSERT_TRUE(image);
    EXPECT_EQ(image->info().size, (Size{6000, 40}));
    EXPECT_EQ(image->info().horizontalResolution, 300);
    EXPECT_LE(largestDifference(quadrantCentres(*image->draw({3000, 0})), kQuadrantColors), 8);
  }
}

/// The first component of each pixel.
Bytes levelsOf(ByteSpan file) {
  MemorySource source(file);
  auto image = StillImage::open(source);
  // A failed opening becomes a failed Result by conversion from its status, so the answer is empty
  // whether opening or drawing fails.
  const auto picture = image ? image->draw() : image.status();
  Bytes levels;
  for (size_t at = 0; picture && at < picture->pixels.size(); at += picture->channels) {
    levels.push_back(picture->pixels[at]);
  }
  return levels;
}

TEST(StillImage, ReadsTheRarerVariants) {
  const auto targa = [](uint8_t type, uint8_t depth) {
    // The header's 18 bytes: no identification and no colour map, the type, nine zeros, a size of
    // 2 x 1, the depth, and a descriptor that claims 8 bits of alpha.
    return ByteWriter().u16(0).u8(type).zeros(9).u16(2).u16(1).u8(depth).u8(8).take();
  };
  // Both pixels have grey 70. The opaque one keeps it, and the transparent one shows the white
  // beneath.
  EXPECT_EQ(levelsOf(ByteWriter().bytes(targa(3, 16)).bytes(Bytes{70, 255, 70, 0}).view()), (Bytes{70, 255}))
      << "grey with alpha";
  // Blue comes first in a pixel, so the shift by 16 sets red. Alpha is 0 throughout, which must
  // count as no alpha, or the picture would be blank.
  EXPECT_EQ(levelsOf(ByteWriter().bytes(targa(2, 32)).u32(10 << 16).u32(20 << 16).view()), (Bytes{10, 20}))
      << "unused alpha";

  ByteWriter bmp;
  // The pixels start at 38, after 14 bytes of file header and an information header of 24 instead
  // of the usual 40.
  bmp.text("BM").zeros(8).u32(38).u32(24).i32(1).i32(1).u16(1).u16(24).zeros(8).u32(90 << 16);
  EXPECT_EQ(levelsOf(bmp.view()), Bytes{90}) << "a shortened header";

  // Tag and value. The strip's offset of 122 is 8 bytes of header, 2 for the count, 9 fields of 12
  // and 4 for the end of the list. Tag 339 calls the samples signed, yet 200 must stay 200.
  constexpr std::pair<int, int> kTags[] = {{256, 2}, {257, 1}, {258, 8}, {262, 1}, {273, 122},
                                           {277, 1}, {278, 1}, {279, 2}, {339, 2}};
  ByteWriter tiff;
  tiff.text("II").u16(42).u32(8).u16(std::size(kTags));
  for (const auto& [tag, value] : kTags) tiff.u16(tag).u16(3).u32(1).u32(value);
  EXPECT_EQ(levelsOf(tiff.u32(0).u8(70).u8(200).view()), (Bytes{70, 200})) << "levels that call themselves signed";

  // Version 1, with a frame away from the origin: a text, then two bands, of which the second is stretched.
  ByteWriter pict(ByteOrder::kBig);
  const auto rect = [&](int top, int left, int bottom, int right) { pict.i16(top).i16(left).i16(bottom).i16(right); };
  pict.u16(0);
  rect(10, 20, 12, 24);
  // The text consists of the two byte values that start a band and end the picture below. A reader
  // that does not skip the text by its length would take them for commands.
  pict.u16(0x1101).u8(0x29).u8(0).u8(2).text("\x90\xFF");
  for (const int band : {0, 1}) {
    pict.u8(0x90).u16(2);
    rect(0, 0, 1, 16);
    // The bits of 0x5000 begin 0, 1, 0, 1, 0, and a set bit is black. Columns 1 to 4 give 0, 255,
    // 0, 255. In the second band columns 1 and 2 are stretched over four pixels and give 0, 0,
    // 255, 255.
    rect(0, 1, 1, band == 0 ? 5 : 3);
    rect(10 + band, 20, 11 + band, 24);
    pict.u16(0).u16(0x5000);
  }
  EXPECT_EQ(levelsOf(pict.u8(0xFF).view()), (Bytes{0, 255, 0, 255, 0, 0, 255, 255}));
}

TEST(StillImage, TellsRowsThatARunLengthCodeLeavesOutFromLostOnes) {
  // 14 bytes of file header, 40 of information header and two palette entries of 4.
  constexpr uint32_t kPixelsAt = 62;
  const auto draw = [](Bytes runs, bool wantsAll) {
    ByteWriter file;
    file.text("BM").zeros(8).u32(kPixelsAt).u32(40).i32(2).i32(3).u16(1).u16(8).u32(1).zeros(12).u32(2).u32(0);
    // Colour 0 has red 5 and colour 1 has red 90. Rows that the code skips take colour 0, while
    // lost ones stay white, so 5 and 255 tell them apart.
    const Bytes bytes = file.u32(5 << 16).u32(90 << 16).bytes(runs).take();
    MemorySource source(bytes);
    auto image = StillImage::open(source);
    if (wantsAll) image->requireWholePicture();
    auto picture = image->draw();
    Bytes levels;
    for (uint32_t y = 0; picture && y < picture->size.height; ++y) levels.push_back(*picture->row(y));
    return levels;
  };
  // The lowest row comes first.
  EXPECT_EQ(draw({2, 1, 0, 1}, true), (Bytes{5, 5, 90}));
  EXPECT_EQ(draw({2, 1, 0, 0, 0, 1}, true), (Bytes{5, 5, 90}));
  EXPECT_EQ(draw({2, 1, 0, 0, 2, 1, 0, 0, 2, 1}, true), (Bytes{90, 90, 90})) << "only the end mark is missing";
  EXPECT_EQ(draw({2, 1, 0, 0, 2, 1, 0, 0, 1, 1}, true), Bytes()) << "cut off in the last row";
  // The data stops after one row without an end mark, so the other two are lost. Somebody who
  // needs the whole picture gets none; otherwise they are drawn white, as the next line expects.
  EXPECT_EQ(draw({2, 1, 0, 0}, true), Bytes());
  EXPECT_EQ(draw({2, 1, 0, 0}, false), (Bytes{255, 255, 90}));
}

/// How a file is drawn by somebody who needs all of it, and by somebody who doesn't.
std::pair<bool, bool> drawAllAndSome(std::span<const uint8_t> file) {
  MemorySource source(file);
  auto image = StillImage::open(source);
  auto needy = StillImage::open(source);
  // Set on one of two images over the same source, which shows that the demand belongs to the
  // image and not to the file.
  needy->requireWholePicture();
  return {static_cast<bool>(needy->draw()), static_cast<bool>(image->draw())};
}

TEST(StillImage, KnowsACutOffPictureFromAWholeOne) {
  constexpr std::pair whole{true, true};
  constexpr std::pair partly{false, true};
  // Noise packs badly, so the data is spread over the file and a cut of a tenth really removes
  // part of the picture.
  const std::string noise = "-size 300x200 gradient:red-blue -attenuate 2 +noise Gaussian ";
  const auto startOf = [](std::span<const uint8_t> file) { return file.first(file.size() * 9 / 10); };
  for (const auto& [options, format] : {std::pair("", "jpg"),
                                        {"-interlace GIF -colors 3", "gif"},
                                        {"", "png"},
                                        {"-compress RLE", "psd"},
                                        {"-type TrueColor", "pict"},
                                        {"", "bmp"}}) {
    const Bytes file = makePicture(noise + options, format);
    EXPECT_EQ(drawAllAndSome(file), whole) << format;
    EXPECT_EQ(drawAllAndSome(startOf(file)), partly) << format;
  }
  const Bytes planes = makePicture(noise + "-compress None", "psd");
  // The planes lie one after another, so the first is complete here and only later ones lose data.
  // Counting the rows of one plane would not notice.
  EXPECT_EQ(drawAllAndSome(std::span(planes).first(planes.size() * 7 / 10)), partly) << "without the last colours";
  const Bytes progressive = makePicture(noise + "-interlace JPEG", "jpg");
  // Each scan of a progressive file refines the picture, so a cut can leave all rows present but
  // coarse.
  EXPECT_EQ(drawAllAndSome(startOf(progressive)), partly);
  EXPECT_EQ(drawAllAndSome(std::span(progressive).first(progressive.size() - 2)), whole)
      << "only the end mark is missing";

  Bytes gif = makePicture(noise, "gif");
  EXPECT_EQ(drawAllAndSome(gif), whole);
  // The file keeps its length here, so its size cannot give the damage away.
  std::fill(gif.begin() + static_cast<ptrdiff_t>(startOf(gif).size()), gif.end(), 0);
  EXPECT_EQ(drawAllAndSome(gif), partly) << "the zeros of a broken transfer";
}

TEST(DecodingRoom, LetsLargePicturesWaitForEachOther) {
  constexpr uint64_t kMegabyte = 1 << 20;
  const auto decode = [](uint64_t bytes) {
    // The room is held only within the task, so a finished future means that it was granted and
    // given back.
    return std::async(std::launch::async, [bytes] { DecodingRoom room(bytes); });
  };
  std::optional<DecodingRoom> huge(2000 * kMegabyte);
  // Kept in a variable, because the destructor of a future from std::async waits for its task. A
  // temporary would block here for good, since the task needs `huge` to go first.
  auto large = decode(100 * kMegabyte);
  // A small picture must pass even now; if it had to wait, the test would hang here.
  decode(kMegabyte).get();
  EXPECT_EQ(large.wait_for(std::chrono::milliseconds(50)), std::future_status::timeout);
  huge.reset();
  large.get();
  const DecodingRoom one(100 * kMegabyte);
  // Two rooms of 100 MB fit beside each other, so this must return while `one` is still held.
  decode(100 * kMegabyte).get();
}

TEST(StillImage, MatchesColorsByTheirProfile) {
  const TempFolder folder;
  saveAndClose(cmsCreate_sRGBProfile(), folder / "standard.icc");
  saveAndClose(wideProfile(), folder / "wide.icc");
  saveAndClose(greyProfile(), folder / "grey.icc");
  const std::string colors = "-size 60x40 gradient:#c04020-#3070a0 ";
  const std::string greys = "-size 60x40 gradient:gray20-gray90 -colorspace Gray ";
  for (const auto& [content, profile, format] : {std::tuple(colors, "wide.icc", "tiff"),
                                                 {colors, "wide.icc", "png"},
                                                 {colors, "standard.icc", "jpg"},
                                                 {greys, "grey.icc", "tiff"}}) {
    SCOPED_TRACE(profile);
    // Another program takes the same picture into the profile's space.
    const Bytes plain = makePicture(content + "-quality 100 -depth 8", "png");
    // Assigns sRGB to the plain picture and converts it to the other profile: the numbers change,
    // but the colours they mean do not. Drawing with the profile must therefore lead back to the
    // plain pixels.
    const Bytes own = convertPicture(
        plain, "-profile " + folder / "standard.icc" + " -profile " + folder / profile + " -quality 100", format);
    MemorySource plainSource(plain);
    MemorySource ownSource(own);
    const auto wanted = StillImage::open(plainSource)->draw();
    auto image = StillImage::open(ownSource);
    const auto matched = image->drawMatched();
    ASSERT_TRUE(wanted && matched);
    EXPECT_LE(largestDifference(matched->pixels, wanted->pixels), 4);
    // Checks that the test can tell the difference: without matching, the colours are clearly off,
    // except where the profile is sRGB itself.
    EXPECT_EQ(largestDifference(image->draw()->pixels, wanted->pixels) > 20, profile != "standard.icc"s);
  }
}

TEST(StillImage, TakesNoMemoryForASizeThatTheDataCannotFill) {
  // Both bytes are equal, so the value reads as 8224 in the little-endian GIF as well as in the
  // big-endian JPEG.
  constexpr uint16_t kSide = 0x2020;
  Bytes gif = makePicture("-size 8x8 xc:red", "gif");
  Bytes jpeg = makePicture("-size 8x8 xc:red -interlace JPEG", "jpg");
  // The marker of a progressive frame. After its two bytes come a length of two and the precision,
  // so the height is at 5 and the width at 7.
  const auto frameHeader = std::ranges::search(jpeg, Bytes{0xFF, 0xC2}).begin();
  for (uint8_t* side : {&gif[6], &gif[8], &frameHeader[5], &frameHeader[7]}) storeValue(side, kSide);
  for (const Bytes& file : {gif, jpeg}) {
    MemorySource source(file);
    auto image = StillImage::open(source);
    ASSERT_TRUE(image);
    EXPECT_EQ(image->draw({256, 256}).status(), Status::kDamaged);
  }
}

TEST(StillImage, RefusesPackedDataThatCannotFillTheSize) {
  // Claims 3.6 billion pixels, run-length coded, with 2000 bytes behind the header.
  const Bytes bmp = ByteWriter()
                        .text("BM")
                        .zeros(8)
                        .u32(54)
                        .u32(40)
                        .i32(60000)
                        .i32(60000)
                        .u16(1)
                        .u16(8)
                        .u32(1)
                        .zeros(20)
                        .zeros(2000)
                        .take();
  ByteWriter psd(ByteOrder::kBig);
  psd.text("8BPS").u16(1).zeros(6).u16(1).u32(2000).u32(300000).u16(8).u16(1).zeros(12).u16(1);
  // Each row of 300,000 pixels gets two packed bytes, which can stand for 128 pixels at most.
  for (int row = 0; row < 2000; ++row) psd.u16(2);
  psd.zeros(4000);

  // 600 strips of 10,000 grey pixels, all at one place.
  constexpr uint32_t kStrips = 600;
  constexpr uint32_t kSide = 10000;
  ByteWriter tiff;
  tiff.text("II*").u8(0).u32(8).u16(8);
  const auto field = [&](uint16_t tag, uint32_t count, uint32_t value) { tiff.u16(tag).u16(4).u32(count).u32(value); };
  // The header, the field count, eight fields and the end of the list make 110 bytes. The 600
  // offsets stand there, the 600 lengths at 2510, and the shared pixels at 4910. Six million
  // pixels thus rest on 10,000 bytes.
  constexpr uint32_t kListsAt = 8 + 2 + 8 * 12 + 4;
  field(256, 1, kSide);
  field(257, 1, kStrips);
  field(258, 1, 8);
  field(259, 1, 1);
  field(262, 1, 1);
  field(273, kStrips, kListsAt);
  field(278, 1, 1);
  field(279, kStrips, kListsAt + kStrips * 4);
  tiff.u32(0);
  for (uint32_t strip = 0; strip < kStrips; ++strip) tiff.u32(kListsAt + kStrips * 8);
  for (uint32_t strip = 0; strip < kStrips; ++strip) tiff.u32(kSide);
  tiff.zeros(kSide);

  for (const Bytes& file : {bmp, psd.take(), tiff.take()}) {
    MemorySource source(file);
    auto image = StillImage::open(source);
    ASSERT_TRUE(image);
    EXPECT_EQ(image->draw({256, 256}).status(), Status::kDamaged);
  }
}

/// The left and the right half of each page, as one digit for each channel: 0 is dark, 1 is light.
std::vector<std::string> halvesOfPages(ByteSpan file) {
  MemorySource source(file);
  auto image = StillImage::open(source);
  if (!image) return {};
  std::vector<std::string> pages;
  // Goes from the last page to the first, so a page must come out right without its predecessors
  // having been selected before. The order is restored at the end.
  for (uint32_t page = image->pageCount(); page-- > 0;) {
    if (image->selectPage(page) != Status::kOk) break;
    const auto picture = image->draw();
    // Added before anything is read from the picture, so a page that can be selected but not drawn
    // appears as an empty text.
    std::string& halves = pages.emplace_back();
    // Steps two pixels at a time through the top row. In a picture four wide that reads columns 0
    // and 2, the first of each half.
    for (size_t at = 0; picture && at < picture->rowBytes(); at += picture->channels * 2) {
      for (size_t channel = 0; channel < picture->channels; ++channel) {
        halves += picture->row(0)[at + channel] < 128 ? '0' : '1';
      }
      halves += ' ';
    }
  }
  std::ranges::reverse(pages);
  return pages;
}

/// A grey picture of 4 x 1 black pixels and two layers, as Photoshop stores them with more than 8 bits a sample.
Bytes deepPicture(uint16_t depth, const std::array<Bytes, 2>& layers) {
  ByteWriter records(ByteOrder::kBig);
  ByteWriter pixels(ByteOrder::kBig);
  records.u16(layers.size());
  for (const Bytes& layer : layers) {
    uLongf size = compressBound(layer.size());
    Bytes packed(size);
    EXPECT_EQ(compress(packed.data(), &size, layer.data(), layer.size()), Z_OK);
    packed.resize(size);
    // The code 3 marks deflated differences. It takes two bytes, which the length in the layer's
    // record includes.
    pixels.u16(3).bytes(packed);
    records.u32(0).u32(0).u32(1).u32(4).u16(1).u16(0).u32(static_cast<uint32_t>(size) + 2).zeros(16);
  }
  // The records of both layers come first and their pixels follow in the same order.
  const Bytes block = records.bytes(pixels.take()).take();
  const auto blockSize = static_cast<uint32_t>(block.size());
  ByteWriter file(ByteOrder::kBig);
  file.text("8BPS").u16(1).zeros(6).u16(1).u32(1).u32(4).u16(depth).u16(1).zeros(8);
  // The 32 bytes are what surrounds the block inside the section: 8 zeros, the empty Mt16 entry of
  // 12, and 12 for the signature, key and length of the layers' own entry.
  file.u32(blockSize + 32).zeros(8).text("8BIMMt16").u32(0).text("8BIM").text(depth == 16 ? "Lr16" : "Lr32");
  return file.u32(blockSize).bytes(block).u16(0).zeros(size_t{4} * depth / 8).take();
}

TEST(StillImage, ShowsFramesAndLayersAsPages) {
  using Pages = std::vector<std::string>;
  const std::string layers = "-size 4x2 xc:#00F -size 2x2 xc:#F00 ( -size 2x2 xc:#0F0 -repage 4x2+2+0 ) ";
  // GIF frames build on each other: red covers the left half of the blue, then green the right
  // half.
  EXPECT_EQ(halvesOfPages(makePicture(layers, "gif")), (Pages{"001 001 ", "100 001 ", "100 010 "}));
  // Red is cleared after it was shown, so the left half is empty, and white, beneath the green.
  // Green is then undone, which brings the blue back on the right, and the last frame adds a black
  // pixel at the left.
  EXPECT_EQ(halvesOfPages(makePicture("-dispose None -size 4x2 xc:#00F -dispose Background -size 2x2 xc:#F00 "
                                      "-dispose Previous ( -size 2x2 xc:#0F0 -repage 4x2+2+0 ) -size 1x1 xc:#000",
                                      "gif")),
            (Pages{"001 001 ", "100 001 ", "111 010 ", "000 001 "}));
  for (const char* compression : {"RLE", "None"}) {
    // Layers, unlike frames, are shown alone, so what they do not cover is white.
    EXPECT_EQ(halvesOfPages(makePicture(layers + "-compress " + compression, "psd")),
              (Pages{"001 001 ", "100 111 ", "111 010 "}));
  }
  // ImageMagick 7 deflates the flat picture, too, which is not supported.
  EXPECT_THAT(halvesOfPages(makePicture(layers + "-compress Zip", "psd")),
              testing::ElementsAre(testing::AnyOf("001 001 ", ""), "100 111 ", "111 010 "));
  EXPECT_EQ(halvesOfPages(makePicture(layers + "-colorspace CMYK", "psd")), (Pages{"000 000 ", "100 111 ", "111 010 "}))
      << "printed blue is dark";
  for (const char* compression : {"RLE", "None", "Zip"}) {
    // The red and green layer starts two rows above the picture. Its red part lies outside, so the
    // top row shows green, provided that the hidden rows are skipped.
    const std::string above =
        "-size 4x2 xc:#00F xc:#00F ( -size 2x2 xc:#F00 xc:#0F0 -append -repage 4x2+0-2 ) -compress ";
    EXPECT_EQ(halvesOfPages(makePicture(above + compression, "psd")).back(), "010 111 ");
  }
  EXPECT_EQ(halvesOfPages(makePicture("-size 4x2 xc:#00F", "psd")).size(), 1u);
  // Differences between neighbours.
  EXPECT_EQ(halvesOfPages(deepPicture(16, {Bytes{0, 0, 0, 0, 255, 255, 0, 0}, Bytes{255, 255, 0, 0, 0, 1, 0, 0}})),
            (Pages{"0 0 ", "0 1 ", "1 0 "}));
  // Here bytes are added, modulo 256, and a row holds the highest bytes of its four numbers first,
  // then the next ones. In the first layer 0x3F + 0xC1 wraps to 0 before the second group, whose
  // 0x80 completes 0x3F80, the start of 1.0. The pixels are 0, 0, 1, 1.
  EXPECT_EQ(halvesOfPages(deepPicture(32, {Bytes{0, 0, 0x3F, 0, 0xC1, 0, 0x80, 0, 0x80, 0, 0, 0, 0, 0, 0, 0},
                                           Bytes{0x3F, 0, 0xC1, 0, 0x80, 0, 0x80, 0, 0, 0, 0, 0, 0, 0, 0, 0}})),
            (Pages{"0 0 ", "0 1 ", "1 0 "}));

  std::mt19937 random(1);
  for (const char* format : {"gif", "psd"}) {
    const Bytes file = makePicture(layers, format);
    for (int round = 0; round < 300; ++round) {
      Bytes damaged = file;
      damaged[random() % file.size()] = static_cast<uint8_t>(random());
      if (round % 4 == 0) damaged.resize(random() % file.size());
      // Whatever count a damaged file claims, the pages that can be selected must stay few.
      EXPECT_LE(halvesOfPages(damaged).size(), 100u);
    }
  }
}

TEST(StillImage, RefusesOtherDataAndFalseSizes) {
  const std::string text(2000, 'a');
  MemorySource notAPicture(bytesOf(text));
  EXPECT_EQ(StillImage::open(notAPicture).status(), Status::kUnknownFormat);

  // The width follows 14 bytes of file header and the 4 that give the next header's size; the
  // height comes right after it.
  constexpr size_t kWidthField = 18;
  Bytes bmp = makePicture(quadrantArguments(4, 4) + "-type TrueColor", "bmp3");
  storeValue<int32_t>(&bmp[kWidthField], 60000);
  storeValue<int32_t>(&bmp[kWidthField + 4], 60000);
  MemorySource source(bmp);
  auto image = StillImage::open(source);
  ASSERT_TRUE(image);
  // 3.6 billion pixels are below the limit for opening, so the refusal comes from drawing at full
  // size. The small box below gets past that and fails because the data is too short.
  EXPECT_EQ(image->draw().status(), Status::kTooLarge);
  EXPECT_EQ(image->draw({256, 256}).status(), Status::kDamaged);
}

}  // namespace
}  // namespace media

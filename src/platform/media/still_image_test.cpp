#include "platform/media/still_image.h"

#include "tests/support/temp_folder.h"
#include "tests/support/test_pictures.h"

namespace media {
namespace {

using Bytes = std::vector<uint8_t>;

const Bytes kQuadrantColors{255, 0, 0, 0, 255, 0, 0, 0, 255, 255, 255, 255};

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
};

TEST(StillImage, ReadsEveryFormatAndSurvivesItsDamage) {
  std::mt19937 random(1);
  for (const Variant& variant : kVariants) {
    SCOPED_TRACE(std::string(variant.format) + ' ' + variant.options);
    const Bytes file = makePicture(quadrantArguments(100, 60) + variant.options, variant.format);
    MemorySource source(file);
    auto image = StillImage::open(source);
    ASSERT_TRUE(image);
    EXPECT_EQ(image->info().size, (Size{100, 60}));
    EXPECT_EQ(image->info().model, variant.model);
    const Bytes greys = variant.model == kGrey ? Bytes{54, 182, 18, 255} : Bytes{0, 255, 0, 255};
    for (const Size size : {Size{100, 60}, Size{15, 9}}) {
      const auto picture = image->draw({size.width, size.width});
      ASSERT_TRUE(picture);
      EXPECT_EQ(picture->size, size);
      EXPECT_LE(largestDifference(quadrantCentres(*picture), image->info().isGrey() ? greys : kQuadrantColors), 8);
    }

    for (int round = 0; round < 20; ++round) {
      Bytes damaged = file;
      damaged[random() % std::min<size_t>(file.size(), 600)] = static_cast<uint8_t>(random());
      if (round % 2 != 0) damaged.resize(random() % file.size());
      MemorySource damagedSource(damaged);
      if (auto opened = StillImage::open(damagedSource)) {
        const auto picture = opened->draw({16, 16});
        EXPECT_TRUE(!picture || picture->pixels.size() == picture->size.area() * picture->channels);
      }
    }
  }
}

TEST(StillImage, StandsUprightWithItsTrueResolution) {
  const TempFolder folder;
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

TEST(StillImage, RefusesOtherDataAndFalseSizes) {
  const std::string text(2000, 'a');
  MemorySource notAPicture(bytesOf(text));
  EXPECT_EQ(StillImage::open(notAPicture).status(), Status::kUnknownFormat);

  constexpr size_t kWidthField = 18;
  Bytes bmp = makePicture(quadrantArguments(4, 4) + "-type TrueColor", "bmp3");
  storeValue<int32_t>(&bmp[kWidthField], 60000);
  storeValue<int32_t>(&bmp[kWidthField + 4], 60000);
  MemorySource source(bmp);
  auto image = StillImage::open(source);
  ASSERT_TRUE(image);
  EXPECT_EQ(image->draw().status(), Status::kTooLarge);
  EXPECT_EQ(image->draw({256, 256}).status(), Status::kDamaged);
}

}  // namespace
}  // namespace media

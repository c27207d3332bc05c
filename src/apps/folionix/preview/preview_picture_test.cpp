#include "apps/folionix/preview/preview_picture.h"

#include <gtest/gtest.h>

#include <filesystem>

#include "apps/folionix/preview/pixmap.h"
#include "interfaces/pixmap/pixmap.h"
#include "model/session/app_env.h"
#include "platform/com/com_object.h"
#include "platform/media/color_matching.h"
#include "platform/system/file.h"
#include "tests/support/cataloging_rig.h"
#include "tests/support/color_profiles.h"

namespace {

constexpr char kPrinterName[] = "Dull printer";
constexpr gui::Color kAlarm{255, 0, 255};

std::vector<uint8_t> bytesOf(const std::string& path) {
  const std::string bytes = platform::readFile(path).value();
  return {bytes.begin(), bytes.end()};
}

class PreviewColors : public CatalogingTest {
 protected:
  gui::Image shown(const std::string& name, const PreviewColorSettings& colors) {
    PreviewPicture picture;
    EXPECT_TRUE(picture.load(env_->filterMgr, access(name), colors)) << name;
    return picture.cut(gui::Rect::at({}, picture.size()));
  }

  void makeProfiled(const std::string& name, const std::string& arguments, cmsHPROFILE profile) {
    saveAndClose(profile, files_ / "own.icc");
    const auto bytes = makePicture(arguments + " -depth 8", name.substr(name.rfind('.') + 1));
    files_.write(name, std::string(bytes.begin(), bytes.end()));
    embedProfile(files_ / "own.icc", files_ / name);
  }
};

TEST_F(PreviewColors, AgreeWithTheToolsOfLittleCms) {
  const std::string gradient = "-size 8x300 gradient:#d04020-#3070a0 ";
  const std::pair<std::string, cmsHPROFILE> cases[] = {
      {"-type TrueColor", wideProfile()}, {"-colorspace Gray", greyProfile()}, {"-colorspace CMYK", inkProfile()}};
  for (const auto& [space, profile] : cases) {
    makeProfiled("own.tif", gradient + space, profile);
    runTool({"tificc", files_ / "own.tif", files_ / "standard.tif"});
    const gui::Image wanted = shown("standard.tif", {});
    EXPECT_LE(largestDifference(shown("own.tif", {tPreviewDisplay::kColorMatched}).pixels(), wanted.pixels()), 2)
        << space;
    // Plain levels are shown as they are, but inks have to be matched to be shown at all.
    const int plain = largestDifference(shown("own.tif", {}).pixels(), wanted.pixels());
    EXPECT_TRUE(space.ends_with("CMYK") ? plain <= 2 : plain > 10) << space;
  }
  const auto profile = bytesOf(files_ / "own.icc");
  const auto transform = media::ColorTransform::toStandard(profile, media::SampleSpace::kCmyk);
  EXPECT_EQ(media::ColorTransform::toStandard(profile, media::SampleSpace::kCmyk), transform);
}

TEST_F(PreviewColors, MarkWhatThePrinterCannotReproduce) {
  cmsHPROFILE printer = rgbProfile({{0.45, 0.35, 1}, {0.32, 0.45, 1}, {0.27, 0.27, 1}});
  cmsSetDeviceClass(printer, cmsSigOutputClass);
  cmsMLU* name = cmsMLUalloc(nullptr, 1);
  cmsMLUsetASCII(name, "en", "US", kPrinterName);
  cmsWriteTag(printer, cmsSigProfileDescriptionTag, name);
  cmsMLUfree(name);
  const std::string folder = std::string(getenv("HOME")) + "/.color/icc";
  std::filesystem::create_directories(folder);
  saveAndClose(printer, folder + "/printer.icc");
  makeProfiled("own.tif", "-size 4x300 xc:gray50 xc:lime -append -type TrueColor", wideProfile());

  const gui::Image matched = shown("own.tif", {tPreviewDisplay::kColorMatched});
  const gui::Image proof = shown("own.tif", {tPreviewDisplay::kGamutAlarm, kAlarm, kPrinterName});
  EXPECT_EQ(proof.pixel({3, 299}), matched.pixel({3, 299}));
  EXPECT_EQ(proof.pixel({0, 300}), kAlarm);
  EXPECT_EQ(proof.pixel({3, 599}), kAlarm);
  EXPECT_EQ(shown("own.tif", {tPreviewDisplay::kGamutAlarm, kAlarm, "Unknown printer"}), matched);

  makeProfiled("lab.tif", "-size 4x4 xc:lime xc:gray50 -append -colorspace Lab", cmsCreateLab4Profile(nullptr));
  // The tool writes no Lab in this format, so the same samples go in as RGB and the header's mode is changed.
  makeProfiled("lab.psd", "-size 4x4 xc:#df29d2 xc:#878080 -append", cmsCreateLab4Profile(nullptr));
  files_.write("lab.psd", files_.read("lab.psd").replace(25, 1, 1, 9));
  for (const std::string type : {"tif", "psd"}) {
    const gui::Image lab = shown("lab." + type, {tPreviewDisplay::kGamutAlarm, kAlarm, kPrinterName});
    EXPECT_EQ(lab.pixel({0, 0}), kAlarm) << type;
    EXPECT_NE(lab.pixel({0, 7}), kAlarm) << type;
  }
}

TEST_F(PreviewColors, InksAndLabAreMatchedOverWhiteWhereTheyAreTransparent) {
  const std::pair<std::string, cmsHPROFILE (*)()> cases[] = {{"CMYK", inkProfile},
                                                             {"Lab", [] { return cmsCreateLab4Profile(nullptr); }}};
  for (const auto& [space, profile] : cases) {
    makeProfiled("opaque.tif", "-size 4x4 xc:#d04020 xc:white -append -colorspace " + space, profile());
    makeProfiled("clear.tif", "-size 4x4 xc:#d04020ff xc:#2040d000 -background none -append -colorspace " + space,
                 profile());
    const gui::Image wanted = shown("opaque.tif", {tPreviewDisplay::kColorMatched});
    // The tool writes its Lab white slightly off neutral.
    EXPECT_LE(largestDifference(shown("clear.tif", {tPreviewDisplay::kColorMatched}).pixels(), wanted.pixels()), 6)
        << space;
    if (space == "Lab") {
      EXPECT_LE(largestDifference(shown("opaque.tif", {}).pixels(), wanted.pixels()), 6);
    }
  }
}

TEST_F(PreviewColors, APictureOfManyBandsKeepsEveryPixel) {
  for (const std::string space : {"sRGB", "Gray"}) {
    const auto bytes = makePicture("-seed 1 -size 701x900 xc: +noise Random -depth 8 -colorspace " + space, "png");
    files_.write("large.png", std::string(bytes.begin(), bytes.end()));
    EXPECT_EQ(largestDifference(shown("large.png", {}).pixels(), gui::Image::decode(bytes).pixels()), 0) << space;
  }
}

TEST_F(PreviewColors, AProfileForAnotherSpaceLeavesThePicturePlain) {
  makeProfiled("own.tif", quadrantArguments(8, 8) + " -type TrueColor", greyProfile());
  EXPECT_EQ(shown("own.tif", {tPreviewDisplay::kColorMatched}), shown("own.tif", {}));
}

/// No filter has pages yet. Each of these is one pixel wider than the one before.
class ThreePages final : public ComObject<IPixmap, IMultiPage> {
 public:
  HRESULT getDimensions(uint32_t* depth, uint32_t* width, uint32_t* height) override {
    *depth = 8;
    *width = page_ + 1;
    *height = 1;
    return S_OK;
  }
  HRESULT getPixels(uint32_t, uint32_t, uint32_t, uint32_t, uint32_t size, void* buffer) override {
    std::memset(buffer, 0, size);
    return S_OK;
  }
  HRESULT getQuality(int32_t*) override { return E_NOTIMPL; }
  HRESULT setQuality(int32_t) override { return E_NOTIMPL; }
  HRESULT GetMaxPageSize(uint32_t*, uint32_t*) override { return E_NOTIMPL; }
  HRESULT GetPageCount(uint32_t* count) override {
    *count = 3;
    return S_OK;
  }
  HRESULT SetPage(uint32_t index) override {
    page_ = index;
    return S_OK;
  }

 private:
  uint32_t page_ = 1;
};

TEST(PreviewPicture, TurnsPagesWithoutWrapping) {
  PreviewPicture picture;
  ASSERT_TRUE(picture.take(makeObject<ThreePages>().as<IPixmap>()));
  EXPECT_EQ(picture.size().width, 1);
  for (const auto& [page, width] : {std::pair{1, 2}, {7, 3}, {-1, 1}}) {
    ASSERT_TRUE(picture.selectPage(page));
    EXPECT_EQ(picture.size().width, width);
  }
}

TEST(Pixmap, KeepsItsPictureWhenAFileIsRefused) {
  const TempFolder folder;
  const auto bytes = makePicture(quadrantArguments(100, 100), "bmp");
  const std::string file(bytes.begin(), bytes.end());
  CPixmap pixmap;
  ASSERT_TRUE(pixmap.ReadBMPFile(folder.write("whole.bmp", file)));
  EXPECT_FALSE(pixmap.ReadBMPFile(folder.write("headers.bmp", file.substr(0, 54))));

  gui::Image canvas({50, 60}, gui::kBlack);
  gui::Port port(canvas);
  pixmap.Draw(port, canvas.bounds());
  EXPECT_EQ(canvas.pixel({1, 58}), (gui::Color{0, 0, 255}));
}

}  // namespace

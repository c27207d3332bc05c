/*
 * Checks the text form of the parameters and the arithmetic of the size form. Most texts go
 * through read and toText, so a single comparison covers both directions. The size form cases
 * change units, sides, resolution and crops step by step and mostly compare what writeTo puts into
 * fresh default parameters. One picture of 1024 by 768 pixels at 72 per inch serves the cases with
 * a known picture, and an empty KnownPicture stands for unknown ones.
 */
#include "plugins/processors/pixel/parameters.h"

#include <gtest/gtest.h>

#include "plugins/processors/pixel/size_form.h"
#include "tests/support/results.h"

namespace {

constexpr char kDefaults[] =
    "Resolution=100.0% Width=100.00% Height=100.00% JPEGQuality=10 Format=JPEG Compression=None StoreIPTC=1 "
    "UseInterlace=0 UseICM=1";

/// The text that the parameters are written as, or an empty one.
std::string rewritten(const char* text) {
  const auto parameters = CParameters::read(text);
  uerIgnoreError();
  return parameters ? parameters->toText().toUtf8() : "";
}

TEST(PixelParameters, AreReadAsUsersWriteThem) {
  EXPECT_EQ(rewritten(""), kDefaults);
  EXPECT_EQ(rewritten(kDefaults), kDefaults);
  const auto startsWith = [](const char* text, const std::string& start) {
    EXPECT_EQ(rewritten(text).substr(0, start.size()), start) << text;
  };
  startsWith("scale=50%", "Resolution=100.0% Width=50.00% Height=50.00% BBox=1 EnlargeImage=1 ");
  startsWith("Scale=2in", "Resolution=100.0% Width=2.00 Height=2.00 BBox=1 ");
  startsWith("\tWidth=10 cm", "Resolution=100.0% Width=10.00 Height=100.00% JPEG");
  // The cm after the resolution is ignored, the comma is a decimal point, and "%in" is a unit of
  // its own.
  startsWith("Resolution=150cm SourceDPI=300 Width=2,5CM Height=50%in",
             "Resolution=150.0 SourceDPI=300.0 Width=2.50cm Height=50.00%in JPEG");
  startsWith("CropLeft=0.005 CropTop=3 RotD=89.6 FlipV=true FlipH=0 Filter=gauss FilterSize=L",
             "Resolution=100.0% Width=100.00% Height=100.00% CropTop=3.00 Filter=Gauss FilterSize=l FlipV=1 RotD=90 ");
  EXPECT_EQ(CParameters::read("JPEGQuality=8x")->jpegQuality, 8);
  // "1e400" fails because exponents are not read, and "ColorSpace=None" because keeping the space
  // has no name. In the last text one bad pair spoils the sound one after it.
  for (const char* bad :
       {"JPEGQuality=11", "JPEGQuality=-1", "Width=abc", "Width=1e400", "ColorSpace=None", "Format=XYZ Width=100"}) {
    EXPECT_EQ(rewritten(bad), "") << bad;
  }
}

class SizeFormTest : public testing::Test {
 protected:
  // Cutting at " JPEG" keeps just the resolutions, sizes and crops, which come from the form.
  static std::string result(const SizeForm& form) {
    CParameters parameters;
    CViewSettings view;
    form.writeTo(parameters, view);
    const std::string text = parameters.toText().toUtf8();
    return text.substr(0, text.find(" JPEG"));
  }

  SizeForm screen{KnownPicture{1024, 768, 72}, CViewSettings()};
};

// Half the width gives half of 768, that is 384 or 50 percent. Back at 100 percent the width is
// 1024 / 72 = 14.222 inches. At 144 per inch the paper size stays and the pixels double, so the
// height is written as 1536 and the width as 0.
TEST_F(SizeFormTest, AKnownPictureKeepsItsProportions) {
  screen.setConstrained(true);
  screen.setSide(SizeForm::kWidth, 512);
  EXPECT_EQ(screen.side(SizeForm::kHeight), 384);
  screen.setSideUnit(SizeForm::kHeight, SizeUnit::kPercent);
  EXPECT_EQ(screen.side(SizeForm::kHeight), 50);
  screen.setSide(SizeForm::kHeight, 100);
  screen.setSideUnit(SizeForm::kWidth, SizeUnit::kInches);
  EXPECT_NEAR(screen.side(SizeForm::kWidth), 14.222, 0.001);
  screen.setResolution(144);
  EXPECT_EQ(result(screen), "Resolution=144.0 Width=0.00 Height=1536.00") << "the width follows";
}

// The source now counts 300 per inch, so 50 percent is 150. The height is 2 * 150 = 300 pixels,
// and the width 1024 / 300 * 150 = 512.
TEST_F(SizeFormTest, AScanOfAnotherResolutionKeepsTheSizeShown) {
  screen.setResolutionUnit(ResolutionMode::kPercent);
  screen.setSideUnit(SizeForm::kWidth, SizeUnit::kPercent);
  screen.setSideUnit(SizeForm::kHeight, SizeUnit::kInches);
  screen.setSide(SizeForm::kHeight, 2);
  screen.setSourceResolution(300);
  EXPECT_EQ(screen.side(SizeForm::kWidth), 100);
  EXPECT_EQ(screen.side(SizeForm::kHeight), 2);
  screen.setResolution(50);
  EXPECT_EQ(result(screen), "Resolution=150.0 SourceDPI=300.0 Width=512.00 Height=300.00");
}

TEST_F(SizeFormTest, WhatIsCutOffLeavesAtLeastOnePixelAndTheScale) {
  screen.setCrop(SizeForm::kTop, 384);
  EXPECT_EQ(result(screen), "Resolution=72.0 Width=100.00% Height=100.00% CropTop=384.00") << "nobody chose a size";
  screen.setCrop(SizeForm::kRight, 100);
  // With 1000 cut from the left of 1024, 24 pixels are left. One must stay, so the right crop
  // shrinks from 100 to 23.
  screen.setCrop(SizeForm::kLeft, 1000);
  EXPECT_EQ(screen.crop(SizeForm::kRight), 23);
  EXPECT_EQ(screen.side(SizeForm::kWidth), 1);
}

TEST_F(SizeFormTest, UnknownPicturesKeepTheirSizeUnlessOneIsGiven) {
  SizeForm any{KnownPicture(), CViewSettings()};
  EXPECT_EQ(result(any), "Resolution=100.0% Width=100.00%in Height=100.00%in");
  for (const auto axis : {SizeForm::kWidth, SizeForm::kHeight}) {
    any.setSideUnit(axis, SizeUnit::kPixels);
    any.setSide(axis, 1000);
  }
  any.setResolutionUnit(ResolutionMode::kPerInch);
  any.setResolution(300);
  EXPECT_EQ(result(any), "Resolution=300.0 Width=1000.00 Height=1000.00");
}

// With no picture to measure, a percentage cannot be converted and its number stays: 800 percent
// becomes 800 pixels. Inches to centimetres need no picture, so 100 becomes 254.
TEST_F(SizeFormTest, ANumberForUnknownPicturesStaysWhenItIsNoPercentageAnyMore) {
  SizeForm any{KnownPicture(), CViewSettings()};
  any.setSide(SizeForm::kWidth, 800);
  EXPECT_FALSE(any.givesPicturesOneLength());
  any.setSideUnit(SizeForm::kWidth, SizeUnit::kPixels);
  EXPECT_TRUE(any.givesPicturesOneLength());
  EXPECT_EQ(result(any), "Resolution=100.0% Width=800.00 Height=100.00%in");
  any.setSideUnit(SizeForm::kHeight, SizeUnit::kInches);
  EXPECT_EQ(any.side(SizeForm::kHeight), 100);
  any.setSideUnit(SizeForm::kHeight, SizeUnit::kCentimetres);
  EXPECT_EQ(any.side(SizeForm::kHeight), 254);
}

TEST_F(SizeFormTest, OnePercentageSquashesNoUnknownPictures) {
  const SizeForm forms[] = {{KnownPicture(), CViewSettings()}, {*CParameters::read("Scale=80%"), CViewSettings()}};
  for (SizeForm any : forms) {
    for (const SizeUnit unit : {SizeUnit::kPixels, SizeUnit::kPercent}) {
      any.setSideUnit(SizeForm::kWidth, unit);
      any.setSideUnit(SizeForm::kHeight, unit);
    }
    // The untouched height follows the width to 50. Once it is set itself, both sides keep their
    // own numbers.
    any.setSide(SizeForm::kWidth, 50);
    EXPECT_EQ(any.side(SizeForm::kHeight), 50);
    any.setSide(SizeForm::kHeight, 25);
    EXPECT_EQ(any.side(SizeForm::kWidth), 50) << "both were chosen";
  }
}

TEST_F(SizeFormTest, UnknownPicturesGrowToTheOneLengthOfTheirBox) {
  for (const char* text : {"BBox=1", "BBox=1 Width=1920 Height=0"}) {
    SizeForm any{*CParameters::read(text), CViewSettings()};
    EXPECT_EQ(any.side(SizeForm::kHeight), 100) << text;
    any.setSideUnit(SizeForm::kWidth, SizeUnit::kPixels);
    any.setSide(SizeForm::kWidth, 1920);
    CParameters box;
    box.isBox = true;
    CViewSettings view;
    any.writeTo(box, view);
    // Nobody has set the height, so it is written as 0 although the form shows 100.
    EXPECT_EQ(box.height, 0) << text;
    any.setSide(SizeForm::kHeight, 100);
    any.writeTo(box, view);
    EXPECT_EQ(box.height, 100) << "it was chosen";
  }
}

TEST_F(SizeFormTest, EditedParametersComeBackAsTheyWere) {
  // The texts carry exactly the decimals that toText writes, as they are compared letter by
  // letter.
  for (const char* text : {"Resolution=150.0 Width=50.00% Height=25.00%", "Resolution=50.0% Width=2.50cm Height=6.00pc",
                           "Resolution=300.0 SourceDPI=200.0 Width=640.00 Height=50.00%in CropLeft=10.00%"}) {
    EXPECT_EQ(result(SizeForm(*CParameters::read(text), CViewSettings())), text);
  }
}

}  // namespace

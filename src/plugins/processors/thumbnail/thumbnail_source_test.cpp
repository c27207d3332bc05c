/*
 * Runs the processor as the module manager of a started model hands it out, with a record that
 * serves a prepared thumbnail and a temporary folder as the destination. The fixture's save does
 * one such run and returns the name of the resulting asset, or an empty string on failure. The
 * tests then look at the folder: at the pixels that another program reads from the files, at the
 * copied bytes, or at its being empty.
 */
#include "plugins/processors/thumbnail/thumbnail_source.h"

#include <gmock/gmock.h>

#include <filesystem>

#include "base/codec/lzw.h"
#include "base/pack/pack.h"
#include "base/pixels/thumbnail.h"
#include "base/values/pack_access.h"
#include "cataloging/assets/environments.h"
#include "model/session/app_env.h"
#include "tests/support/filter_rig.h"
#include "tests/support/results.h"
#include "tests/support/started_model.h"
#include "tests/support/temp_folder.h"
#include "tests/support/test_pictures.h"

namespace {

/// A record with a thumbnail, as a catalog stores it.
class RecordWithThumbnail final : public NotingRecord {
 public:
  // Copies first, so that upkSwap works on this record's own bytes and the caller's pack stays as
  // it was.
  explicit RecordWithThumbnail(const Pack& thumbnail) : stored_(Pack::copyOf(thumbnail)) {
    upkSwap(stored_.get(), false);
  }

  HRESULT hasValue(const GUID& field, bool* present) override {
    // Other fields, such as the record name set by the fixture, are left to the base class.
    if (field != record_field_uid::kThumbnail) return NotingRecord::hasValue(field, present);
    *present = static_cast<bool>(stored_);
    return S_OK;
  }
  // The field is ignored here and in getBinary, because the processor asks for no other binary
  // field.
  HRESULT getBinarySize(const GUID&, uint32_t* size) override {
    *size = static_cast<uint32_t>(stored_.bytes().size());
    return S_OK;
  }
  HRESULT getBinary(const GUID&, void* buffer, uint32_t capacity, uint32_t* size) override {
    // The size is set before the capacity is compared, so a caller with too small a buffer still
    // learns it.
    if (FAILED(getBinarySize({}, size)) || *size > capacity) return E_FAIL;
    std::ranges::copy(stored_.bytes(), static_cast<uint8_t*>(buffer));
    return S_OK;
  }

 private:
  Pack stored_;
};

Pack thumbnailOf(int32_t width, int32_t height, int32_t depth, int32_t compression, ByteSpan data) {
  Pack pack = Pack::record();
  pack.putLong(thumbnail::kWidth, width);
  pack.putLong(thumbnail::kHeight, height);
  pack.putLong(thumbnail::kDepth, depth);
  // Depths below 24 count as grey. A test that needs a shallow colour thumbnail has to replace
  // this value afterwards.
  pack.putLong(thumbnail::kColorKind, depth < 24 ? thumbnail::kGrey : thumbnail::kColor);
  pack.putLong(thumbnail::kCompression, compression);
  pack.putBytes(thumbnail::kData, data);
  return pack;
}

struct ThumbnailSource : testing::Test {
  /// The name of the file that was made; empty when there is none.
  std::string save(const Pack& thumbnail, IAssetAccess* asset, IPackSDK* parameters = nullptr) {
    const auto record = makeObject<RecordWithThumbnail>(thumbnail);
    // Matters only in runs without an asset. Its two dots show that just the last part is taken
    // off.
    record->texts[record_field_uid::kRecordName] = u"Summer.day.tif";
    CInterfacePtr<IPlugInModule> module;
    CInterfacePtr<IAssetAccess> result;
    bool created = false;
    EXPECT_OK(env->assetStoreMgr->GetModule(CLSID_ThumbSource, module.out()));
    if (FAILED(module.as<IAssetProcessor>()->Process(asset, record, parameters,
                                                     cataloging::accessFromString(env, folder.path()), false, &created,
                                                     result.out()))) {
      return "";
    }
    // The flag has to be false exactly when the incoming asset itself came back.
    EXPECT_EQ(created, !isSameObject(result, asset));
    CXString name;
    result->GetName(&name);
    return name.toUtf8();
  }

  // Must stay above env, which is made from its session.
  const StartedModel model;
  CAppEnv* const env = cataloging::environmentOf(model.session, {});
  const TempFolder folder;
};

TEST_F(ThumbnailSource, OtherProgramsShowThePixelsOfRawAndLzwThumbnails) {
  // Rows of 25 * 3 = 75 bytes are no multiple of four, so padding at the end of a row would shift
  // the pixels and show up.
  std::vector<uint8_t> pixels(25 * 11 * 3);
  for (size_t index = 0; index < pixels.size(); ++index) pixels[index] = static_cast<uint8_t>(index * 37 % 251);
  const auto shownPixels = [&](const std::string& name) {
    runTool({"sh", "-c", "convert '" + folder / name + "' -depth 8 rgb:'" + folder / "shown' 2>/dev/null || true"});
    const std::string shown = folder.read("shown");
    return std::vector<uint8_t>(shown.begin(), shown.end());
  };
  EXPECT_EQ(save(thumbnailOf(25, 11, 24, thumbnail::kUncompressed, pixels), nullptr), "Summer.day.tif");
  EXPECT_EQ(shownPixels("Summer.day.tif"), pixels);
  EXPECT_EQ(save(thumbnailOf(25, 11, 24, thumbnail::kLzw, ulzCompressLZW(pixels)), memoryAsset(u"photo.psd", {})),
            "photo.tif");
  EXPECT_EQ(shownPixels("photo.tif"), pixels);

  const std::vector<uint8_t> grey{0, 255, 100, 0};
  save(thumbnailOf(2, 2, 8, thumbnail::kUncompressed, grey), memoryAsset(u"grey.x", {}));
  // Stored grey runs from white at 0 to black at 255: 100 comes out as 255 - 100 = 155, three
  // times for each pixel.
  EXPECT_EQ(shownPixels("grey.tif"), (std::vector<uint8_t>{255, 255, 255, 0, 0, 0, 155, 155, 155, 255, 255, 255}));
}

TEST_F(ThumbnailSource, JpegAndPngAreSavedAsTheyAre) {
  // This need not be a real picture, since nothing decodes it on the way.
  const std::string data = "data";
  const auto asset = memoryAsset(u"photo.psd", {});
  EXPECT_EQ(save(thumbnailOf(1, 1, 24, thumbnail::kJpeg, bytesOf(data)), asset), "photo.jpg");
  EXPECT_EQ(save(thumbnailOf(1, 1, 24, thumbnail::kPng, bytesOf(data)), asset), "photo.png");
  EXPECT_EQ(folder.read("photo.jpg") + folder.read("photo.png"), data + data);
}

TEST_F(ThumbnailSource, FailuresLeaveNoFileAndAStepThatIsOffHandsTheAssetOn) {
  const auto asset = memoryAsset(u"photo.psd", {});
  const std::vector<uint8_t> pixels(3);
  Pack odd = thumbnailOf(1, 1, 12, thumbnail::kUncompressed, pixels);
  // Grey would be accepted at a depth of 12; colour has no layout for it, so writing fails after
  // the file was opened.
  odd.putLong(thumbnail::kColorKind, thumbnail::kColor);
  EXPECT_EQ(save(odd, asset), "");
  EXPECT_EQ(save(Pack(), asset), "");
  const auto off = packs::record("UThb"_fcc, false);
  // An empty pack does no harm here, because a step that is off does not read the thumbnail.
  EXPECT_EQ(save(Pack(), asset, off.as<IPackSDK>()), "photo.psd");
  EXPECT_TRUE(std::filesystem::is_empty(folder.path()));
}

}  // namespace

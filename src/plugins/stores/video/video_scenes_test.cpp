#include <gmock/gmock.h>

#include "base/values/stream_access.h"
#include "interfaces/assets/asset.h"
#include "interfaces/assets/network_stores.h"
#include "interfaces/plugins/movie_object.h"
#include "model/record/record_list.h"
#include "platform/media/movie.h"
#include "platform/system/folders.h"
#include "plugins/sdk/filter/filter_helpers.h"
#include "plugins/stores/video/class_ids.h"
#include "plugins/stores/video/scenes/program_stream_copy.h"
#include "plugins/stores/video/scenes/scene_asset.h"
#include "plugins/stores/video/scenes/scene_options.h"
#include "plugins/stores/video/scenes/scene_parser.h"
#include "plugins/stores/video/scenes/scene_reference.h"
#include "plugins/stores/video/video_fields.h"
#include "tests/support/cataloging_rig.h"
#include "tests/support/filter_rig.h"
#include "tests/support/results.h"
#include "tests/support/second_process.h"
#include "tests/support/test_pictures.h"

namespace {

using namespace record_field_uid;
using testing::Each;
using testing::ElementsAre;
using AssetPtr = CInterfacePtr<IAssetAccess>;
using Arguments = std::vector<std::string>;
using Ranges = std::vector<std::pair<int32_t, int32_t>>;

/// Two seconds each in red, green and blue.
constexpr char kThreeScenes[] =
    "color=red:176x144:25:2[a];color=lime:176x144:25:2[b];color=blue:176x144:25:2[c];[a][b][c]concat=n=3";

class VideoScenes : public CatalogingTest {
 protected:
  std::string encode(const std::string& name, const Arguments& options = {}, const std::string& video = kThreeScenes) {
    Arguments command = {"ffmpeg", "-nostdin", "-v", "error", "-y", "-f", "lavfi", "-i", video};
    command.insert(command.end(), options.begin(), options.end());
    command.push_back(files_ / name);
    runTool(command);
    return files_ / name;
  }

  static std::vector<AssetPtr> scenesOf(IAssetAccess* video, const SceneOptions& options = {}) {
    const auto parser = makeObject<CMPEGAssetParser>(options);
    std::vector<AssetPtr> scenes;
    if (!parser->Init(video)) return scenes;
    GUID type;
    for (AssetPtr scene; parser->Next(scene.out(), &type) == S_OK;) scenes.push_back(scene);
    return scenes;
  }
  static const VideoScene& sceneOf(IAssetAccess* asset) { return queryInterface<IVideoScene>(asset)->GetScene(); }
  static Ranges rangesOf(const std::vector<AssetPtr>& scenes) {
    Ranges ranges;
    for (const AssetPtr& scene : scenes) ranges.emplace_back(sceneOf(scene).first, sceneOf(scene).last);
    return ranges;
  }
  static std::vector<uint8_t> colourOf(IAssetAccess* scene) {
    CInterfacePtr<IPixmap> picture;
    queryInterface<IVideoScene>(scene)->GetKeyFrame(picture.out());
    return picture ? ReadPixels(picture).at(80, 70) : std::vector<uint8_t>();
  }
  static size_t strongestChannel(const std::vector<uint8_t>& colour) {
    return static_cast<size_t>(std::ranges::max_element(colour) - colour.begin());
  }
};

TEST_F(VideoScenes, AreFoundInEveryCarrierAndStillDecodedFromTheirReferences) {
  const std::pair<std::string, Arguments> videos[] = {
      {"a.mp4", {}},
      {"a.avi", {"-c:v", "mpeg4"}},
      {"a.wmv", {}},
      {"a.flv", {}},
      {"a.mpg", {"-c:v", "mpeg2video"}},
      {"a.m2v", {"-c:v", "mpeg2video"}},
      {"a.ts", {"-c:v", "mpeg2video"}},
      {"a_176x144_25.yuv", {"-f", "rawvideo", "-pix_fmt", "yuv420p"}},
  };
  for (const auto& [name, options] : videos) {
    SCOPED_TRACE(name);
    encode(name, options);
    const auto video = access(name);
    const auto scenes = scenesOf(video);
    ASSERT_EQ(scenes.size(), 3u);
    for (size_t i = 0; i < scenes.size(); ++i) {
      SCOPED_TRACE(i);
      EXPECT_NEAR(sceneOf(scenes[i]).first, 50 * static_cast<int32_t>(i), 1);
      EXPECT_NEAR(sceneOf(scenes[i]).last, 50 * static_cast<int32_t>(i) + 49, 1);
      EXPECT_EQ(strongestChannel(colourOf(scenes[i])), i);

      CMPEGAssetRef saved(sceneOf(scenes[i]), CXString(name));
      const auto stream = newMemoryStream();
      ASSERT_TRUE(SUCCEEDED(saved.SaveToPack(stream)));
      const auto loaded = makeObject<CMPEGAssetRef>();
      AssetPtr found;
      ASSERT_TRUE(SUCCEEDED(loaded->LoadFromPack(stream)) && SUCCEEDED(loaded->Resolve(0, video, found.out())));
      EXPECT_EQ(strongestChannel(colourOf(found)), i);
      bool same = false;
      found->IsSameAsset(scenes[i], &same);
      EXPECT_TRUE(same);
    }
  }
}

}  // namespace

#include <gmock/gmock.h>

#include <filesystem>
#include <fstream>

#include "base/thread/cancel_scope.h"
#include "base/values/stream_access.h"
#include "interfaces/assets/asset.h"
#include "interfaces/assets/network_stores.h"
#include "interfaces/plugins/movie_object.h"
#include "model/fields/plug_in_fields.h"
#include "model/record/record_list.h"
#include "platform/media/movie.h"
#include "platform/system/file_system.h"
#include "platform/system/folders.h"
#include "plugins/sdk/filter/filter_helpers.h"
#include "plugins/sdk/video/transport_data_stream.h"
#include "plugins/stores/video/class_ids.h"
#include "plugins/stores/video/scenes/outside_libraries.h"
#include "plugins/stores/video/scenes/program_stream_copy.h"
#include "plugins/stores/video/scenes/scene_asset.h"
#include "plugins/stores/video/scenes/scene_options.h"
#include "plugins/stores/video/scenes/scene_pack.h"
#include "plugins/stores/video/scenes/scene_parser.h"
#include "plugins/stores/video/scenes/scene_reference.h"
#include "plugins/stores/video/video_fields.h"
#include "services/options/options_wrapper.h"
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
  VideoScenes() { addPlugInFields(catalog()); }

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

/// The set is shipped, and the process has no memory of the scenes.
const ProcessStep kOpenScene("openScene", [](const StepArguments& arguments) {
  const StartedModel model;
  CAppEnv* env = nullptr;
  ASSERT_TRUE(model.session->getAppEnv(CXString(), &env));
  const std::string bytes = readTestFile(arguments[0]);
  const auto scene = cataloging::accessOf(cataloging::loadAsset(env, bytesOf(bytes)));
  ASSERT_TRUE(scene);
  CInterfacePtr<IQuickTimeMovie> object;
  media::Movie* movie = nullptr;
  ASSERT_TRUE(SUCCEEDED(env->filterMgr->GetAssetObject(scene, IQuickTimeMovie::kIID, 0, 0, object.outVoid(), nullptr)));
  ASSERT_TRUE(SUCCEEDED(object->GetMovie(&movie)) && movie->activeSegment());
  EXPECT_NEAR(movie->activeSegment()->start, 2, 0.05);
  EXPECT_NEAR(movie->activeSegment()->end, 4, 0.05);
});

TEST_F(VideoScenes, BecomeRecordsOnlyWhenAsked) {
  const std::string path = encode("a:b.mp4");
  const auto plain = run("a:b.mp4");
  ASSERT_EQ(plain.size(), 1u);
  EXPECT_THAT(categoryNames(record(plain[0].recordID)), Each(testing::Ne(CXString(u"a:b.mp4"))));

  CAppEnv* const usual = env_;
  ASSERT_TRUE(model_.session->getAppEnv(u"Standard with Video Scenes", &env_));
  const auto found = run("a:b.mp4");
  ASSERT_EQ(found.size(), 4u);
  const auto scene = record(found[2].recordID);
  EXPECT_EQ(text(scene, kRecordName), u"a:b.mp4 - Scene 2");
  EXPECT_EQ(text(scene, movie_field_uid::kSceneTime), u"00:00:02.000 - 00:00:03.024");
  EXPECT_THAT(categoryNames(scene), testing::Contains(CXString(u"a:b.mp4")));
  bool hasThumbnail = false;
  scene.as<IAssetInformation>()->hasValue(kThumbnail, &hasThumbnail);
  EXPECT_TRUE(hasThumbnail);

  CInterfacePtr<IAsset> asset;
  ASSERT_TRUE(SUCCEEDED(scene->createAsset(env_->assetStoreMgr, asset.out())));
  const auto reference = cataloging::saveAsset(asset);
  ASSERT_TRUE(reference);
  EXPECT_TRUE(kOpenScene.run({files_.write("reference", std::string(reference->begin(), reference->end()))}));

  // What needs a file fails, and leaves the video alone.
  const auto opened = cataloging::accessOf(asset);
  EXPECT_TRUE(FAILED(opened->Delete()));
  EXPECT_NE(pendingErrorCode(), 0);
  uerIgnoreError();
  EXPECT_TRUE(std::filesystem::exists(path));

  CInterfacePtr<IPlugInModule> store;
  CXString url;
  ASSERT_TRUE(SUCCEEDED(env_->assetStoreMgr->GetModule(CLSID_MPEGAssetStore, store.out())));
  ASSERT_TRUE(SUCCEEDED(store.as<IMPEGAssetStore>()->GetStreamingServerURL(scene, u"host", 554, u"movies", 0, &url)));
  EXPECT_EQ(url, u"rtsp://host:554/movies/a:b.mp4?start=00:00:02.000&end=00:00:03.960&duration=00:00:01.960");

  // Only a run that looks for scenes can miss them.
  encode("a:b.mp4", {}, "color=red:176x144:25:3");
  for (const auto& [env, missing] : {std::pair(usual, 0), std::pair(env_, 2)}) {
    CRecordList orphans;
    ASSERT_TRUE(CCataloger(env, catalog(), categories())
                    .CatalogAsset(model_.session, record(plain[0].recordID), access("a:b.mp4"), nullptr, true, &orphans,
                                  CCataloger::kNoCategory));
    int32_t catalogID = 0;
    orphans.getCatalogID(0, &catalogID);
    EXPECT_EQ(orphans.countRecords(catalogID), missing);
  }
}

TEST_F(VideoScenes, FollowTheOptionsWhenCatalogedAgain) {
  encode("a.mp4", {}, "color=red:176x144:25:4");
  CInterfacePtr<IOptions> ofStore;
  ASSERT_TRUE(COptionsWrapper::createOptionsWrapper(env_->options, CLSID_MPEGAssetStore.toString(),
                                                    OptionsModuleType::kPlugIn, ofStore.out()));
  const auto timeOfSecond = [&](int32_t seconds) {
    const SceneOptions options{.autoSceneDetection = false, .secondsPerScene = seconds, .catalogScenes = true};
    EXPECT_TRUE(kSceneOptions.save(ofStore, options));
    const auto found = run("a.mp4");
    return found.size() < 3 ? CXString() : text(record(found[2].recordID), movie_field_uid::kSceneTime);
  };
  EXPECT_EQ(timeOfSecond(2), u"00:00:02.000 - 00:00:03.024");
  EXPECT_EQ(timeOfSecond(1), u"00:00:01.000 - 00:00:01.024");
}

/// Its fields come from two filters, of which only the first opens the file.
TEST_F(VideoScenes, LeaveTheAnnotationsOfTheirVideo) {
  encode("a.mov", {"-metadata", "copyright=Ann", "-metadata", "comment=One"});
  const auto found = run("a.mov");
  ASSERT_EQ(found.size(), 1u);
  const auto video = record(found[0].recordID);
  EXPECT_EQ(text(video, kCopyrightNotice), u"Ann");
  int32_t mode = 0;
  EXPECT_EQ(video.as<IAssetInformation>()->getStringListValue(kColorMode, &mode), S_OK);
}

TEST_F(VideoScenes, StartAtRegularIntervals) {
  encode("a.mp4", {}, "color=red:176x144:25:4.8");
  const auto video = access("a.mp4");
  SceneOptions options{.autoSceneDetection = false, .secondsPerScene = 2};
  const auto scenes = scenesOf(video, options);
  EXPECT_EQ(rangesOf(scenes), (Ranges{{0, 49}, {50, 99}, {100, 119}}));
  EXPECT_EQ(sceneOf(scenes[2]).key, 109);
  EXPECT_TRUE(scenesOf(scenes[0], options).empty());
  options.fixedSceneMode = FixedScenes::kFrames;
  EXPECT_EQ(scenesOf(video, options).size(), 120u);
}

TEST_F(VideoScenes, EndWithTheFileWhateverItsHeaderClaims) {
  encode("a.flv", {}, "color=red:176x144:25:4.8");
  std::string bytes = files_.read("a.flv");
  const size_t duration = bytes.find("duration");
  ASSERT_NE(duration, bytes.npos);
  bytes.replace(duration + 9, 8, "\x41\x63\x12\xD0\0\0\0\0", 8);  // 10 million seconds.
  files_.write("a.flv", bytes);
  const auto scenes = scenesOf(access("a.flv"), {.autoSceneDetection = false, .secondsPerScene = 2});
  EXPECT_EQ(rangesOf(scenes), (Ranges{{0, 49}, {50, 99}, {100, 119}}));
}

TEST_F(VideoScenes, FollowTheFramesWhateverTimeOneOfThemClaims) {
  const auto timeOf = [](std::string& bytes, size_t tag) {
    return (bytes[tag + 4] & 0xFF) << 16 | (bytes[tag + 5] & 0xFF) << 8 | (bytes[tag + 6] & 0xFF);
  };
  encode("a.flv", {"-bf", "0"}, "color=red:176x144:25:2[a];color=blue:176x144:25:2.8[b];[a][b]concat");
  const std::string sound = files_.read("a.flv");
  for (const int32_t moved : {1960, 2000, 4760}) {
    SCOPED_TRACE(moved);
    std::string bytes = sound;
    constexpr char kVideoTag = 9;
    for (size_t tag = 13; tag + 11 < bytes.size();) {
      const bool isWanted = bytes[tag] == kVideoTag && timeOf(bytes, tag) == moved;
      // About 17 days, and 9 hours.
      if (isWanted) bytes.replace(tag + 4, 4, moved == 2000 ? "\xFF\xFF\xFF\x58" : "\xFF\xFF\xFF\1", 4);
      const auto size = [&](size_t i) { return static_cast<size_t>(bytes[tag + i] & 0xFF); };
      tag += 15 + (size(1) << 16 | size(2) << 8 | size(3));
    }
    files_.write("a.flv", bytes);
    const auto found = scenesOf(access("a.flv"));
    ASSERT_EQ(found.size(), 2u);
    const VideoScene& second = sceneOf(found[1]);
    EXPECT_NEAR(second.first / second.frameRate, 2, 0.05);
    EXPECT_NEAR(second.duration, 2.8, 0.1);
    const auto regular = rangesOf(scenesOf(access("a.flv"), {.autoSceneDetection = false, .secondsPerScene = 2}));
    EXPECT_GE(regular.size(), 3u);
    EXPECT_LE(regular.size(), 4u);
  }
}

TEST_F(VideoScenes, KeepAPictureThatStandsForLong) {
  constexpr char kSlides[] =
      "color=red:176x144:5:2402[a];color=blue:176x144:5:2[b];[a][b]concat,select='lt(t,2)+gte(t,";
  // Several frames follow it, or only one.
  for (const auto& [start, name] : {std::pair(2402.0, "a.mov"), {2403.8, "b.mp4"}, {2403.8, "c.wmv"}}) {
    SCOPED_TRACE(name);
    encode(name, {"-vsync", "vfr"}, kSlides + std::to_string(start - 0.1) + ")'");
    const auto found = scenesOf(access(name));
    ASSERT_EQ(found.size(), 2u);
    EXPECT_NEAR(sceneOf(found[0]).duration, start, 0.5);
    const auto regular = scenesOf(access(name), {.autoSceneDetection = false, .secondsPerScene = 300});
    EXPECT_EQ(regular.size(), 9u);
  }
}

/// A cancelled search leaves nothing, and a finished one is not repeated.
TEST_F(VideoScenes, AreSearchedForOnce) {
  encode("a.mp4");
  const auto video = access("a.mp4");
  {
    std::stop_source cancelled;
    cancelled.request_stop();
    const CancelScope scope(cancelled.get_token());
    EXPECT_TRUE(scenesOf(video).empty());
    EXPECT_TRUE(isPendingError(Error::kUserCancel));
    uerIgnoreError();
  }
  EXPECT_FALSE(platform::exists(platform::cacheHome() + "/folionix/scenes"));
  const Ranges found = rangesOf(scenesOf(video));
  EXPECT_EQ(found.size(), 3u);

  // Of the same size and age, so that only the cache can know the scenes.
  const std::string path = files_ / "a.mp4";
  const auto before = platform::fileStatus(path);
  std::string bytes = files_.read("a.mp4");
  const size_t media = bytes.find("mdat");
  std::fill(bytes.begin() + static_cast<ptrdiff_t>(media) + 4, bytes.begin() + static_cast<ptrdiff_t>(media) + 2000, 0);
  std::ofstream(path, std::ios::binary) << bytes;
  platform::setFileTimes(path, before->modified, std::nullopt);
  EXPECT_EQ(rangesOf(scenesOf(video)), found);
}

TEST_F(VideoScenes, KeepAConvertedCopyOnlyWhenAskedAndNeverTouchOtherFiles) {
  encode("a.ts", {"-c:v", "mpeg2video"});
  const auto video = access("a.ts");
  scenesOf(video);
  EXPECT_FALSE(platform::exists(files_ / "a.ts.tmp"));
  files_.write("a.ts.tmp", "mine");
  EXPECT_FALSE(makeProgramStreamCopy(video, tVideoKind::kVideoKindMpegTransport));
  EXPECT_EQ(findProgramStreamCopy(video), "");
  EXPECT_EQ(files_.read("a.ts.tmp"), "mine");
  std::filesystem::remove(files_ / "a.ts.tmp");

  const auto scenes = scenesOf(video, {.detectionLevel = 3, .keepConvertedFile = true});
  EXPECT_EQ(findProgramStreamCopy(video), files_ / "a.ts.tmp");
  const auto reference = makeObject<CMPEGAssetRef>(sceneOf(scenes.at(1)), CXString(u"a.ts"));
  AssetPtr found;
  ASSERT_TRUE(SUCCEEDED(reference->Resolve(0, video, found.out())));
  EXPECT_EQ(strongestChannel(colourOf(found)), 1u);
  platform::setFileTimes(files_ / "a.ts.tmp", platform::Timestamp{1000, 0}, std::nullopt);
  EXPECT_EQ(findProgramStreamCopy(video), "") << "older than the video";
}

TEST(ShotLibrary, TellsCutsFromFlashes) {
  constexpr int32_t kSide = 16;
  const ShotLibrary& shots = *findShotLibrary();
  /// The levels of the frames, and where scenes start.
  const auto firstFrames = [&](int32_t mode, const std::vector<uint8_t>& levels) {
    auto* const detector = shots.initialize(mode, kSide, kSide);
    for (const uint8_t level : levels) {
      shots.processFrame(detector, std::vector<uint8_t>(kSide * kSide, level).data());
    }
    shots.processFrame(detector, nullptr);
    std::vector<int32_t> starts;
    for (int32_t index = 0; const ShotSceneCut* cut = shots.getSceneCutData(detector, index); ++index) {
      starts.push_back(cut->first);
      EXPECT_TRUE(cut->first <= cut->key && cut->key <= cut->last);
    }
    shots.deinitialize(detector);
    return starts;
  };
  const auto join = [](std::initializer_list<std::pair<size_t, uint8_t>> runs) {
    std::vector<uint8_t> levels;
    for (const auto& [count, level] : runs) levels.insert(levels.end(), count, level);
    return levels;
  };
  EXPECT_THAT(firstFrames(2, join({{20, 50}, {20, 90}, {20, 150}})), ElementsAre(0, 20, 40));
  EXPECT_THAT(firstFrames(0, join({{20, 50}, {20, 90}, {20, 150}})), ElementsAre(0, 40));
  EXPECT_THAT(firstFrames(2, join({{20, 50}, {1, 250}, {20, 50}, {3, 250}, {20, 50}})), ElementsAre(0));
  EXPECT_THAT(firstFrames(2, join({{3, 50}})), ElementsAre(0));
  EXPECT_THAT(firstFrames(2, {}), ElementsAre());
  EXPECT_FALSE(shots.initialize(5, kSide, kSide));
}

TEST(SceneReferences, TellTimesAndRefuseDamage) {
  EXPECT_EQ(sceneTimeText(1526, 25, SceneTimeForm::kFrames), u"00:01:01.001");
  EXPECT_EQ(sceneTimeText(1526, 25, SceneTimeForm::kMilliseconds), u"00:01:01.040");
  EXPECT_EQ(sceneTimeText(59, 29.97, SceneTimeForm::kMilliseconds), u"00:00:01.966");

  VideoScene scene{.kind = tVideoKind::kVideoKindMpegProgram, .last = 9, .size = {16, 16}, .frameRate = 25};
  EXPECT_FALSE(packScene(scene, u"a.mpg")) << "without an index";
  scene.pictures = {{4, 100, 0.16}, {4, 200, 0.16}};
  scene.sequences = {{0, 0, 0}};
  Pack stored = packScene(scene, u"a.mpg");
  const auto read = unpackScene(stored);
  ASSERT_TRUE(read);
  EXPECT_EQ(read->first, 4) << "where decoding can begin";
  EXPECT_EQ(read->pictures[1].position, 200u);
  ASSERT_TRUE(stored.putLong("IFIC"_fcc, 1 << 30));
  EXPECT_FALSE(unpackScene(stored));

  scene = {.kind = tVideoKind::kVideoKindWindowsMedia, .last = 1, .size = {16, 16}, .frameRate = 25};
  stored = packScene(scene, u"a.wmv");
  EXPECT_FALSE(unpackScene(stored)) << "without times";
}

TEST(RawScenes, AreReadInPlace) {
  std::string bytes(384 * 6, '\0');
  bytes[768] = 'a';
  const auto video = memoryAsset(u"a_16x16_25.yuv", bytesOf(bytes));
  VideoScene scene{.kind = tVideoKind::kVideoKindRawYuv, .first = 2, .last = 4, .size = {16, 16}, .frameRate = 25};
  const auto read = streams::readAll(filter::openData(makeObject<CMPEGAssetAccess>(video, scene)));
  ASSERT_TRUE(read);
  EXPECT_EQ(read->size(), 3u * 384);
  EXPECT_EQ(read->front(), 'a');
}

/// A video on a disk that fails must not look like a shorter one.
TEST(RawScenes, EndWithAnErrorWhereTheVideoCannotBeRead) {
  constexpr uint64_t kHalf = 3 * 384;
  const auto data = makeObject<CTransportDataStream>(newMemoryStream(std::vector<uint8_t>(kHalf)));
  data->AddSection(0, kHalf);
  data->AddSection(1 << 30, kHalf);
  const auto parser = makeObject<CMPEGAssetParser>(SceneOptions());
  ASSERT_TRUE(parser->Init(makeObject<StreamAsset>(u"a_16x16_25.yuv", data, newMemoryStream())));
  AssetPtr scene;
  GUID type;
  EXPECT_EQ(parser->Next(scene.out(), &type), E_FAIL);
  EXPECT_NE(pendingErrorCode(), 0);
  uerIgnoreError();
}

}  // namespace

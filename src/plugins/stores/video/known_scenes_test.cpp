// Scenes are known again after their video was cut, encoded anew or renamed.
#include <gmock/gmock.h>

#include <filesystem>

#include "cataloging/run/asset_helpers.h"
#include "model/fields/plug_in_fields.h"
#include "model/record/record_list.h"
#include "operations/selection/selection_helper.h"
#include "platform/media/movie_readers.h"
#include "platform/system/file_system.h"
#include "plugins/stores/video/class_ids.h"
#include "plugins/stores/video/filter/scene_movie.h"
#include "plugins/stores/video/scenes/scene_asset.h"
#include "plugins/stores/video/scenes/scene_look.h"
#include "plugins/stores/video/scenes/scene_options.h"
#include "plugins/stores/video/scenes/scene_parser.h"
#include "plugins/stores/video/video_fields.h"
#include "services/options/options_wrapper.h"
#include "tests/support/cataloging_rig.h"
#include "tests/support/test_pictures.h"

namespace {

using namespace record_field_uid;
using testing::ElementsAre;

// Each test catalogs a video, changes the file and catalogs it again. Captions set on the scene
// records in between show which record each scene got, because a scene taken for a new one has the
// caption "(none)".
class KnownScenes : public CatalogingTest {
 protected:
  // A constructor cannot use ASSERT_TRUE, which returns from its function, so a missing
  // environment is reported here and the test still goes on.
  KnownScenes() {
    addPlugInFields(catalog());
    EXPECT_TRUE(model_.session->getAppEnv(u"Standard with Video Scenes", &env_));
  }

  /// Two seconds in each colour.
  void encode(const std::string& name, const std::vector<std::string>& colors, const std::string& quality) const {
    // Builds a filter graph with one source for each colour. The length of the text so far serves
    // as a unique label: red and white give [s0] and [s4], as "[s0]" has four characters, and the
    // inputs then read "[s0][s4]concat=n=2".
    std::string sources;
    std::string inputs;
    for (const std::string& color : colors) {
      const std::string label = "[s" + std::to_string(inputs.size()) + "]";
      sources += "color=" + color + ":176x144:25:2" + label + ";";
      inputs += label;
    }
    // The -y lets a test encode over a file of the same name, which is how a video gets edited
    // here.
    runTool({"ffmpeg", "-nostdin", "-v", "error", "-y", "-f", "lavfi", "-i",
             sources + inputs + "concat=n=" + std::to_string(colors.size()), "-b:v", quality, files_ / name});
  }

  /// The captions and times of the scenes, in the order of the video.
  std::vector<std::string> catalogAgain(const std::string& name) {
    std::vector<std::string> found;
    for (const Report& each : run(name)) {
      // A report without a record ID has no record to read.
      if (each.recordID == 0) continue;
      const auto tag = record(each.recordID);
      // The record of the video itself has no scene time and is left out. From the others, the
      // character at index 7 is the last digit of the seconds, so a red scene that begins at
      // second 2 becomes "red2". This only tells scenes apart in videos shorter than ten seconds.
      const CXString time = text(tag, movie_field_uid::kSceneTime);
      if (time != u"(none)") found.push_back(text(tag, kCaption).toUtf8() + time.substring(7, 1).toUtf8());
    }
    return found;
  }
};

TEST_F(KnownScenes, KeepTheirRecordsWhereverTheyAreInTheVideo) {
  encode("a.mp4", {"red", "white", "blue"}, "500k");
  const auto first = run("a.mp4");
  // The first report is the video itself and the three scenes follow in order, so index 1 is red.
  // The captions have an empty entry in front to keep the same indexes.
  ASSERT_EQ(first.size(), 4u);
  const char* const captions[] = {"", "red", "white", "blue"};
  for (size_t i = 1; i < first.size(); ++i) {
    const auto tag = record(first[i].recordID);
    tag.as<IAssetInformation>()->setString(kCaption, CXString(captions[i]));
    ASSERT_EQ(tag->saveRecord(), S_OK);
  }
  // The gray scene moves the others back by two seconds, and the lower bit rate changes their
  // pixels slightly. Only gray may come out without a caption.
  encode("a.mp4", {"gray", "red", "white", "blue"}, "200k");
  EXPECT_THAT(catalogAgain("a.mp4"), ElementsAre("(none)0", "red2", "white4", "blue6"));

  // The record of the video is pointed to the new path before the next run, so that its scenes are
  // compared with those of b.mp4 rather than b.mp4 being taken for a new video.
  std::filesystem::rename(files_ / "a.mp4", files_ / "b.mp4");
  ASSERT_TRUE(
      CCataloger(env_, catalog(), categories()).UpdateAssetRef(record(first[0].recordID), access("b.mp4"), false));
  encode("b.mp4", {"white", "blue", "red"}, "300k");
  EXPECT_THAT(catalogAgain("b.mp4"), ElementsAre("white0", "blue2", "red4"));

  // The -j stores the video without its folder. The loose file is then removed, so the scenes can
  // only be found inside the archive.
  runTool({"zip", "-qj", files_ / "a.zip", files_ / "b.mp4"});
  std::filesystem::remove(files_ / "b.mp4");
  EXPECT_THAT(catalogAgain("a.zip"), ElementsAre("white0", "blue2", "red4"));
}

TEST_F(KnownScenes, MoveAlongWhereTheyAreOfOneLength) {
  // With detection switched off, the video is divided every two seconds, which is exactly one
  // colour here. The options must be saved before the first run, as they decide how it divides the
  // video.
  CInterfacePtr<IOptions> ofStore;
  ASSERT_TRUE(COptionsWrapper::createOptionsWrapper(env_->options, CLSID_MPEGAssetStore.toString(),
                                                    OptionsModuleType::kPlugIn, ofStore.out()) &&
              kSceneOptions.save(ofStore, {.autoSceneDetection = false, .secondsPerScene = 2, .catalogScenes = true}));
  encode("a.mp4", {"red", "white", "blue"}, "500k");
  const auto first = run("a.mp4");
  ASSERT_EQ(first.size(), 4u);
  const auto white = record(first[2].recordID);
  white.as<IAssetInformation>()->setString(kCaption, u"white");
  ASSERT_EQ(white->saveRecord(), S_OK);
  encode("a.mp4", {"gray", "red", "white", "blue"}, "500k");
  // White was the second scene and is now the third. Matching by position alone would give its
  // caption to red, which now begins at second 2.
  EXPECT_THAT(catalogAgain("a.mp4"), ElementsAre("(none)0", "(none)2", "white4", "(none)6"));
}

/// Their frames show something else by then.
TEST_F(KnownScenes, KeepTheirPicturesUntilAnEditedVideoIsCatalogedAgain) {
  // Both encodings get the same whole second and differ only in the nanoseconds, so a comparison
  // by whole seconds would take the edited file for the old one.
  const auto encodeWithinSecond = [&](const std::vector<std::string>& colors, uint32_t nanoseconds) {
    encode("a.mp4", colors, "500k");
    const platform::Timestamp time{.seconds = 1'000'000'000, .nanoseconds = nanoseconds};
    ASSERT_TRUE(platform::setFileTimes(files_ / "a.mp4", time, {}));
  };
  encodeWithinSecond({"red", "white", "blue"}, 200'000'000);
  std::vector<int32_t> ids;
  for (const Report& each : run("a.mp4")) ids.push_back(each.recordID);
  ASSERT_EQ(ids.size(), 4u);
  // Gives the mean brightness of each scene's thumbnail, without the video's own at index 0.
  // Dividing by 20 absorbs small differences between encodings: means of 61 and 78 both become 3.
  // A text that is no number makes std::stoi throw, which fails the test.
  const auto pictures = [&] {
    std::vector<int32_t> means;
    for (size_t i = 1; i < ids.size(); ++i) {
      means.push_back(std::stoi(text(record(ids[i]), kThumbnailMean).toUtf8()) / 20);
    }
    return means;
  };
  const auto before = pictures();
  // The old time ranges now show black, red and white instead of red, white and blue. Thumbnails
  // made anew from those ranges would therefore change the means.
  encodeWithinSecond({"black", "red", "white", "blue"}, 700'000'000);
  // Updating the records alone does not find the scenes again, so their pictures have to stay,
  // even when the update is forced.
  for (const bool force : {false, true}) {
    CSelectionHelper all(model_.session, env_, catalog(), collection_->peekIAssetTagCollection(), categories(), &ids,
                         nullptr, false);
    EXPECT_TRUE(all.UpdateSelectedAssetTags(env_, force, false));
    EXPECT_EQ(pictures(), before) << force;
  }
  // Cataloging finds the scenes at their new times. The means stay equal because each record still
  // shows its own colour, and red now begins at second 2.
  run("a.mp4");
  EXPECT_EQ(pictures(), before);
  EXPECT_EQ(text(record(ids[1]), movie_field_uid::kSceneTime).substring(7, 1), u"2");
}

TEST_F(KnownScenes, LeaveNothingToNewOnesWhenTheyHaveGone) {
  // The second cataloging goes either through a run over the file or through the single record of
  // the video. Each way has its own file name, so the second pass does not meet the records of the
  // first.
  for (const bool isWholeFolder : {true, false}) {
    const std::string name = isWholeFolder ? "a.mp4" : "b.mp4";
    SCOPED_TRACE(name);
    encode(name, {"red", "white", "blue"}, "500k");
    const auto first = run(name);
    ASSERT_EQ(first.size(), 4u);
    const auto white = record(first[2].recordID);
    white.as<IAssetInformation>()->setString(kCaption, u"white");
    ASSERT_EQ(white->saveRecord(), S_OK);
    encode(name, {"red", "blue"}, "500k");
    CRecordList kept;
    isWholeFolder ? void(run(name))
                  : void(CCataloger(env_, catalog(), categories())
                             .CatalogAsset(model_.session, record(first[0].recordID), access(name), nullptr, true,
                                           &kept, CCataloger::kNoCategory));
    // The record of white still exists but must not lead to any asset, since its old range now
    // lies in the blue scene.
    EXPECT_FALSE(cataloging::accessOf(env_, record(first[2].recordID))) << "whose frames show the next scene";
    encode(name, {"red", "gray", "blue"}, "500k");
    // Gray stands where white was, between the same neighbours, and still must not inherit the
    // caption of the scene that went.
    EXPECT_THAT(catalogAgain(name), testing::Contains("(none)2"));
    if (!isWholeFolder) continue;  // The record is no longer related to the video.
    // When white itself returns, it gets its former record back, with the caption and with access
    // to its asset.
    encode(name, {"red", "white", "blue"}, "500k");
    EXPECT_THAT(catalogAgain(name), testing::Contains("white2"));
    EXPECT_TRUE(cataloging::accessOf(env_, record(first[2].recordID)));
  }
}

/// Cameras begin to number anew once a card is empty.
TEST_F(KnownScenes, LeaveNothingToTheNextVideoOfTheirNameOnceTheirOwnIsDeleted) {
  std::filesystem::create_directory(files_ / "new");
  encode("new/a.mp4", {"red", "white", "blue"}, "500k");
  const auto first = run("new");
  // Everything gets the same caption, the video included, so that anything inherited later would
  // show up as "Ann".
  for (const Report& each : first) {
    const auto tag = each.recordID != 0 ? record(each.recordID) : nullptr;
    if (!tag) continue;
    tag.as<IAssetInformation>()->setString(kCaption, u"Ann");
    ASSERT_EQ(tag->saveRecord(), S_OK);
  }
  std::filesystem::remove(files_ / "new/a.mp4");
  // This run lets the catalog notice that the video has gone. The file that comes next has the
  // same path and again shows white at second 2, yet it must start with fresh records.
  run("new");
  encode("new/a.mp4", {"gray", "white"}, "500k");
  EXPECT_THAT(catalogAgain("new"), ElementsAre("(none)0", "(none)2"));
}

/// Their frames begin at times that cannot be told exactly.
TEST_F(KnownScenes, OpenOnTheirOwnFirstFrame) {
  // Goes through several containers, since each keeps its frame times in its own way. The middle
  // scene is white between two black ones, so a range that is off by one frame at either end shows
  // the wrong brightness.
  for (const char* name : {"a.mpg", "a.ts", "a.wmv", "a.mp4"}) {
    SCOPED_TRACE(name);
    encode(name, {"black", "white", "black"}, "500k");
    const auto parser = makeObject<CMPEGAssetParser>(SceneOptions());
    ASSERT_TRUE(parser->Init(access(name)));
    GUID type;
    int32_t count = 0;
    for (CInterfacePtr<IAssetAccess> scene; parser->Next(scene.out(), &type) == S_OK; ++count) {
      CInterfacePtr<IQuickTimeMovie> object;
      media::Movie* movie = nullptr;
      const VideoScene& range = queryInterface<IVideoScene>(scene.get())->GetScene();
      ASSERT_EQ(CMPEG_QTMovie::Create(scene, range, object.outVoid()), S_OK);
      ASSERT_EQ(object->GetMovie(&movie), S_OK);
      const auto source = media::openFileSource(files_ / name);
      // Each name has one letter and a dot before its extension, so substr(2) turns "a.mpg" into
      // "mpg".
      const auto frames = media::FrameReader::open(*source, std::string(name).substr(2));
      ASSERT_TRUE(frames);
      // Both the start and the end of the segment must show a frame of the scene itself. Rendering
      // into one pixel reduces the frame to a single brightness, which is above 128 only for the
      // scene with count 1.
      for (const double time : {movie->activeSegment()->start, movie->activeSegment()->end}) {
        ASSERT_TRUE((*frames)->seek(time));
        const auto frame = (*frames)->render({1, 1});
        ASSERT_TRUE(frame);
        EXPECT_EQ(frame->pixels[0] > 128, count == 1) << count << " at " << time;
      }
    }
    // Without this check, a parser that stops early would pass the test with fewer comparisons.
    EXPECT_EQ(count, 3);
  }
}

TEST(SceneLooks, DecideBeforeTimes) {
  /// One letter stands for a second and its grey value; equal neighbours are one scene.
  const auto cut = [](std::string_view letters, bool hasLooks = true) {
    std::vector<VideoScene> scenes;
    for (size_t i = 0; i < letters.size(); ++i) {
      const auto frame = static_cast<int32_t>(i) * 25;
      if (i == 0 || letters[i] != letters[i - 1]) scenes.push_back({.first = frame, .frameRate = 25});
      scenes.back().last = frame + 24;
      if (hasLooks) scenes.back().look.assign(64, static_cast<uint8_t>((letters[i] - 'a') * 20));
    }
    return scenes;
  };
  // matches has one entry for each present scene: the index of the former scene it is, or -1 for a
  // new one. From "aabbcc" to "ccaabb" that is 2, 0, 1, because c comes first now and was at index
  // 2.
  const struct {
    std::string_view former, present;
    std::vector<int32_t> matches;
  } cases[] = {
      {"aabb", "aabb", {0, 1}},
      {"aabbc", "ddaabbc", {-1, 0, 1, 2}},
      {"aabbaabb", "dddaabbaabb", {-1, 0, 1, 2, 3}},  // A conversation.
      {"aabbaabb", "bbaabb", {1, 2, 3}},
      {"abbaababaabbaab", "abbaabaabbaab", {0, 1, 2, 3, 6, 7, 8, 9}},
      {"aabbbaabb", "abaab", {0, 1, 2, 3}},  // Each of them ends earlier.
      {"aabbcc", "aaddcc", {0, 1, 2}},       // Its colours were corrected.
      {"aabbcc", "ccaabb", {2, 0, 1}},
      {"aabbbbcc", "aaccdddd", {0, 2, -1}},  // One was taken out, and another came behind the last.
      {"aabbbbcc", "ddddaacc", {-1, 0, 2}},
      {"aabbbcc", "aaddcc", {0, 1, 2}},  // It may begin later, and so with another picture.
      {"aabbcc", "aadddcc", {0, -1, 2}},
      {"aabb", "ddee", {0, 1}},
      {"aabb", "dddee", {0, 1}},
      {"aabb", "dddcee", {-1, -1, -1}},  // Another video.
      {"aa", "d", {0}},
  };
  for (const auto& [former, present, matches] : cases) {
    EXPECT_EQ(recognizeScenes(cut(present), cut(former)), matches) << present;
  }
  auto former = cut("aabbcc");
  std::ranges::reverse(former);  // Their records come in any order.
  // The results are indexes into the list as it was given. Reversed, a is at 2 and c at 0, and d
  // takes the place of b at 1.
  EXPECT_THAT(recognizeScenes(cut("aaddcc"), former), ElementsAre(2, 1, 0));
  // Scenes stored without a look can only be matched by their times.
  EXPECT_THAT(recognizeScenes(cut("aabbc"), cut("aabbc", false)), ElementsAre(0, 1, 2)) << "of a former version";

  // The third scene, "aaa" in seconds 4 to 6, is marked as gone. It is matched again when it
  // returns at full length, but a scene of one second with the same grey is a new one.
  auto shortened = cut("aabbaaabcc");
  shortened[2].hasGone = true;
  EXPECT_THAT(recognizeScenes(cut("aabbaaabcc"), shortened), ElementsAre(0, 1, 2, 3, 4)) << "It is back.";
  EXPECT_THAT(recognizeScenes(cut("aabbabcc"), shortened), ElementsAre(0, 1, -1, 3, 4)) << "It is another one.";

  /// Of a second each, while it slowly dawns.
  const auto dawnWithout = [](size_t from, size_t to) {
    std::vector<VideoScene> scenes;
    for (size_t i = 0; i < 20; ++i) {
      const auto frame = static_cast<int32_t>(scenes.size()) * 25;
      if (i >= from && i < to) continue;
      scenes.push_back({.first = frame, .last = frame + 24, .frameRate = 25});
      scenes.back().look.assign(64, static_cast<uint8_t>(i * 5));
    }
    return scenes;
  };
  // Present scene 6 has grey 45 at frame 150, where former scene 6 had grey 30. It has to be
  // recognized as 9 although its neighbours look nearly the same.
  EXPECT_THAT(recognizeScenes(dawnWithout(6, 9), dawnWithout(0, 0)),
              ElementsAre(0, 1, 2, 3, 4, 5, 9, 10, 11, 12, 13, 14, 15, 16, 17, 18, 19));

  /// Each letter is light in another row.
  const auto exposed = [](std::vector<VideoScene> scenes, uint8_t dark, uint8_t light) {
    for (VideoScene& scene : scenes) {
      const auto row = static_cast<size_t>(scene.look[0] / 20);
      scene.look.assign(64, dark);
      std::fill_n(scene.look.begin() + static_cast<ptrdiff_t>(row * 8), 8, light);
    }
    return scenes;
  };
  // Going from 40 and 200 to 90 and 250 raises every value by 50, so the pattern stays while no
  // single value is equal.
  EXPECT_THAT(recognizeScenes(exposed(cut("ddaabbcc"), 90, 250), exposed(cut("aabbcc"), 40, 200)),
              ElementsAre(-1, 0, 1, 2))
      << "with another opening, and lighter";
  EXPECT_THAT(recognizeScenes(exposed(cut("abc"), 90, 250), exposed(cut("abbc"), 40, 200)), ElementsAre(0, 1, 2))
      << "cut more tightly, and lighter";
  for (const auto& [present, matches] : {std::pair("aabbccdd", std::vector{0, 1, 2, 3}), {"aabbdd", {0, 1, 3}}}) {
    EXPECT_EQ(recognizeScenes(exposed(cut(present), 90, 250), exposed(cut("aaabbbcccddd"), 40, 200)), matches)
        << "Each of them ends earlier, and is lighter.";
  }

  /// As a telephone takes them, between black bars.
  const auto upright = [](std::vector<VideoScene> scenes) {
    for (VideoScene& scene : scenes) {
      const auto grey = static_cast<uint8_t>(100 + scene.look[0] / 20 * 45);
      scene.look.assign(64, 0);
      for (size_t row = 0; row < 8; ++row)
        std::fill_n(scene.look.begin() + static_cast<ptrdiff_t>(row * 8 + 3), 2, grey);
    }
    return scenes;
  };
  for (const auto& [former, present, matches] : cases) {
    EXPECT_EQ(recognizeScenes(upright(cut(present)), upright(cut(former))), matches) << present;
  }
}

}  // namespace

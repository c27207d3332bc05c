// What is cataloged into a served catalog gets one record each.
#include "tests/served/server_fixture.h"
#include "tests/support/results.h"
#include "tests/support/started_model.h"

namespace {

using testing::ElementsAre;

class AddedAssets : public ServerFixture, public StartedModel {
 protected:
  void SetUp() override {
    copies("photos", 1);
    makeCatalog("Team", "photos");
    ASSERT_NO_FATAL_FAILURE(start());
  }
};

TEST_F(AddedAssets, ANewSceneTakesNoRecordOfAnotherOne) {
  const auto add = [&](const std::string& colors) {
    std::string sources;
    std::string inputs;
    int count = 0;
    for (const char letter : colors) {
      const std::string color = letter == 'r' ? "red" : letter == 'w' ? "white" : "gray";
      const std::string label = "[s" + std::to_string(count++) + "]";
      sources += "color=" + color + ":176x144:25:2" + label + ";";
      inputs += label;
    }
    runTool({"ffmpeg", "-nostdin", "-v", "error", "-y", "-f", "lavfi", "-i",
             sources + inputs + "concat=n=" + std::to_string(count), folder_ / "a.mp4"});
    return run({"add", served("Team"), "--set", "Standard with Video Scenes", folder_ / "a.mp4"});
  };
  EXPECT_EQ(add("rw").size(), 3u);
  EXPECT_THAT(add("grw"), ElementsAre("U\ta.mp4", "A\ta.mp4 - Scene 1", "U\ta.mp4 - Scene 2", "U\ta.mp4 - Scene 3"));
  stop();
}

}  // namespace

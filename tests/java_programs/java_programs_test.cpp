#include <filesystem>

#include "base/system/system_paths.h"
#include "tests/support/program.h"

namespace {

std::vector<std::string> programs() {
  std::vector<std::string> names;
  for (const auto& file : std::filesystem::directory_iterator(SOURCES)) {
    if (file.path().string().ends_with("Test.java")) names.push_back(file.path().stem());
  }
  std::ranges::sort(names);
  return names;
}

class JavaProgram : public testing::TestWithParam<std::string> {};

/// Assertions that fail, and what the VM finds wrong with the natives, are written out.
TEST_P(JavaProgram, RunsWithoutComplaint) {
#ifdef __SANITIZE_ADDRESS__
  GTEST_SKIP() << "A program of another maker cannot load a library with a sanitizer.";
#endif
  const std::string folder = getAppFolderPath().toUtf8();
  // Java doesn't ask TMPDIR, which is the test's own folder.
  Program program({JAVA, "-ea", "-Xcheck:jni", "-Djava.io.tmpdir=" + std::filesystem::temp_directory_path().string(),
                   "-cp", folder + "/java/folionix.jar:" PROGRAMS, "-Dserver=" + folder + "/FolionixServer",
                   "-Dcatalog-driver=" + folder + "/catalog-driver", GetParam()});
  EXPECT_THAT(program.lines(), testing::IsEmpty());
  EXPECT_EQ(program.waitForEnd(), 0);
}

INSTANTIATE_TEST_SUITE_P(Sources, JavaProgram, testing::ValuesIn(programs()),
                         [](const auto& info) { return info.param; });

}  // namespace

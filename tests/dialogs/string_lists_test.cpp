// The texts of a module lie in one list, whichever topic they belong to.
#include <map>
#include <regex>

#include "platform/system/file.h"
#include "platform/system/folders.h"

namespace {

namespace fs = std::filesystem;

// Walks the folder of the test program and remembers, for each folder and string number, the first
// topic file that uses it; a second use of the number in the same folder fails.
TEST(StringLists, TopicsOfAModuleShareNoNumber) {
  const std::regex text("<string id=\"(-?[0-9]+)\"");
  std::map<std::pair<fs::path, std::string>, std::string> topics;
  for (const auto& entry : fs::recursive_directory_iterator(fs::path(platform::executablePath()).parent_path())) {
    const std::string topic = entry.path().filename();
    if (!topic.starts_with("Strings.") || !topic.ends_with(".xml") || topic == "Strings.xml") continue;
    // A file that cannot be read counts as empty and adds no numbers.
    const std::string list = platform::readFile(entry.path()).value_or("");
    for (std::sregex_iterator match(list.begin(), list.end(), text), end; match != end; ++match) {
      const auto [other, isNew] = topics.try_emplace({entry.path().parent_path(), match->str(1)}, topic);
      EXPECT_TRUE(isNew) << entry.path() << " and " << other->second << " share " << match->str(1);
    }
  }
  // Without a single topic the loop would prove nothing.
  EXPECT_FALSE(topics.empty());
}

}  // namespace

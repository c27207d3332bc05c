// Whatever people do with their files between two runs, captions stay with them. In random steps, beside a model.
#include <gtest/gtest.h>

#include <filesystem>
#include <random>

#include "operations/saving/record_saving.h"
#include "platform/system/file_on_disk.h"
#include "tests/support/cataloging_rig.h"

namespace {

namespace fs = std::filesystem;
using namespace record_field_uid;

class FollowedFiles : public CatalogingTest {
 protected:
  /// A text that is its own caption. No two have one size, since some get the same time.
  void write(const std::string& name) {
    story_ += "new " + name + ", ";
    const std::string text(++count_, '*');
    files_.write(name, text);
    contents_[name] = text;
  }
  void move(const std::string& from, const std::string& to) {
    story_ += from + " to " + to + ", ";
    fs::rename(files_ / from, files_ / to);
    contents_[to] = contents_.at(from);
    contents_.erase(from);
  }
  void exchangeFolders() {
    story_ += "folders exchanged, ";
    fs::rename(files_ / "a", files_ / "c");
    fs::rename(files_ / "b", files_ / "a");
    fs::rename(files_ / "c", files_ / "b");
    std::map<std::string, std::string> exchanged;
    for (const auto& [name, text] : contents_) exchanged[(name[0] == 'a' ? 'b' : 'a') + name.substr(1)] = text;
    contents_ = exchanged;
  }
  void doSomething() {
    const auto pick = [this](size_t count) { return random_() % count; };
    const auto any = [&] {
      return std::next(contents_.begin(), static_cast<ptrdiff_t>(pick(contents_.size())))->first;
    };
    const std::string file = any();
    const std::string other = any();
    const std::string free = std::string(pick(2) ? "a/" : "b/") + std::to_string(pick(10)) + ".txt";
    const bool isFree = !contents_.contains(free);
    switch (pick(5)) {
      case 0:
        if (isFree) write(free);
        break;
      case 1:
        if (isFree) move(file, free);
        break;
      case 2:
        if (!isFree || free[0] != file[0]) break;
        move(file, free);
        write(file);
        break;
      case 3:
        if (file == other) break;
        move(file, "between");
        move(other, file);
        move("between", other);
        break;
      default:
        exchangeFolders();
    }
  }
  std::vector<int32_t> recordsOf(const std::string& name) const {
    return CCataloger::recordsOfAsset(env_, catalog(), categories(), access(name)).value_or(std::vector<int32_t>());
  }

  std::mt19937 random_{static_cast<uint32_t>(testing::UnitTest::GetInstance()->random_seed())};
  std::map<std::string, std::string> contents_;
  size_t count_ = 0;
  std::string story_;
};

TEST_F(FollowedFiles, KeepTheirCaptions) {
  for (const char* name : {"a/1.txt", "a/2.txt", "a/3.txt", "b/1.txt", "b/2.txt"}) write(name);
  if (platform::identityOnDisk(files_ / "a/1.txt").empty()) GTEST_SKIP() << "The disk keeps no birth times.";
  std::set<std::string> described;
  for (int round = 0; round < 40; ++round) {
    run("");
    for (const auto& [name, content] : contents_) {
      const auto ids = recordsOf(name);
      ASSERT_EQ(ids.size(), 1u) << name << " after " << story_;
      const auto tag = record(ids.front());
      ASSERT_EQ(text(tag, kCaption).toUtf8(), described.contains(content) ? content : "(none)")
          << name << " after " << story_;
      if (!described.insert(content).second) continue;
      queryInterface<IAssetInformation>(tag.get())->setString(kCaption, content);
      ASSERT_EQ(tag->saveRecord(), S_OK);
    }
    story_.clear();
    doSomething();
  }
}

}  // namespace

// A backup is made while people work: it must hold one state, and keep nobody waiting.
#include <gtest/gtest.h>

#include "engine/storage/container/logical_file.h"
#include "engine/storage/storage_test_support.h"

namespace storage::testing {
namespace {

constexpr char kPath[] = "catalog.kcf", kCopy[] = "copy.kcf";

using Files = std::map<int32_t, std::vector<uint8_t>>;

Files contentOf(Container& container, int32_t files) {
  Files content;
  for (int32_t file = 1; file <= files; ++file) {
    if (container.pagesOf(file) == CPageMaps::kVacant) continue;
    content[file].resize(uint64_t{kPageSize} * container.pagesOf(file));
    if (!content[file].empty()) LogicalFile(container, file).read(0, content[file]);
  }
  return content;
}

/// Changes pages, lengths and the set of files, and lets the journal go into the file at any time.
void changeAtRandom(Container& container, int32_t files, std::mt19937& random) {
  const Container::Change change(container);
  const auto file = static_cast<int32_t>(random() % files + 1);
  if (container.pagesOf(file) == CPageMaps::kVacant) return container.createFileAt(file);
  switch (random() % 16) {
    case 0:
      return container.deleteFile(file);
    case 1:
      return container.compact();
    case 2:
    case 3:
      return container.resizeFile(file, static_cast<int32_t>(random() % 40));
    case 4:
      container.commitStep([] {}, Container::Checkpoint::kNow);
      while (container.copyAhead(Container::Checkpoint::kNow)) {
      }
      return;
    case 5:
      return container.commit();
    default:
      if (container.pagesOf(file) == 0) return;
      const auto value = static_cast<uint8_t>(random());
      LogicalFile(container, file).write(random() % (uint64_t{kPageSize} * container.pagesOf(file)), {&value, 1});
  }
}

TEST(Backup, HoldsTheStateAtItsEndHoweverMuchIsChangedMeanwhile) {
  constexpr int32_t kFiles = 6;
  for (uint32_t seed = 0; seed < 10; ++seed) {
    SCOPED_TRACE(seed);
    std::mt19937 random(seed);
    MemoryFileSystem system;
    system.tracksSyncs = false;
    const auto file = newContainer(system);
    ASSERT_EQ(errorOf(file->createPath(kPath)), 0);
    Container& container = file->container();
    for (int step = 0; step < 100; ++step) changeAtRandom(container, kFiles, random);
    int32_t steps = 500;
    const auto changeMore = [&](int32_t) {
      for (int count = 0; count < 10 && steps > 0; ++count, --steps) changeAtRandom(container, kFiles, random);
      return true;
    };
    ASSERT_TRUE(container.backup(kCopy, changeMore));
    const Files expected = contentOf(container, kFiles);

    const auto copy = newContainer(system);
    bool damaged = false;
    ASSERT_EQ(errorOf(copy->openPath(kCopy, &damaged)), 0);
    EXPECT_FALSE(damaged);
    EXPECT_TRUE(contentOf(copy->container(), kFiles) == expected);
  }
}

}  // namespace
}  // namespace storage::testing

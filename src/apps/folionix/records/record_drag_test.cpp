#include "apps/folionix/records/record_drag.h"

#include <gtest/gtest.h>

#include "platform/system/atomic_file.h"
#include "platform/system/file.h"
#include "tests/support/second_process.h"
#include "tests/support/temp_folder.h"

namespace {

constexpr uint32_t kCollection = 5;
const std::vector<tRecordRec> kRecords{{1, 7}, {2, 9}};

const ProcessStep kDragFromAnotherProgram("dragFromAnotherProgram", [](const StepArguments& arguments) {
  const gui::DataBytes bytes = packRecords(kRecords, kCollection);
  EXPECT_TRUE(platform::replaceFile(arguments[0], {reinterpret_cast<const char*>(bytes.data()), bytes.size()}));
});

TEST(RecordDrag, IsOfNoCollectionHereWhenItComesFromAnotherRunningProgram) {
  const TempFolder folder;
  ASSERT_TRUE(kDragFromAnotherProgram.run({folder / "drag"}));
  const std::string bytes = platform::readFile(folder / "drag", 1000).value();
  uint32_t collection = kCollection;
  EXPECT_EQ(unpackRecords({reinterpret_cast<const uint8_t*>(bytes.data()), bytes.size()}, &collection), kRecords);
  EXPECT_NE(collection, kCollection);
}

}  // namespace

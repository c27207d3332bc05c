#include <thread>

#include "base/bytes/byte_writer.h"
#include "cataloging/progress/cataloging_progress.h"
#include "tests/support/cataloging_rig.h"

namespace {

/// A metafile of shapes with so many corners that each takes long.
std::string slowDrawing() {
  constexpr int kSide = 10'000;
  constexpr uint16_t kCorners = 30'000;
  ByteWriter bytes(ByteOrder::kLittle);
  bytes.u32(0x9AC6CDD7).u16(0).u16(0).u16(0).u16(kSide).u16(kSide).u16(1000).u32(0).u16(0);
  bytes.u16(1).u16(9).u16(0x300).u32(0).u16(0).u32(0).u16(0);
  bytes.u32(5).u16(0x020B).u16(0).u16(0).u32(5).u16(0x020C).u16(kSide).u16(kSide);
  for (int shape = 0; shape < 20; ++shape) {
    bytes.u32(4 + 2 * kCorners).u16(0x0324).u16(kCorners);
    for (int i = 0; i < kCorners; ++i) bytes.u16(i % kSide).u16(i % 2 == 0 ? 0 : kSide);
  }
  const auto all = bytes.take();
  return {all.begin(), all.end()};
}

TEST_F(CatalogingTest, ACancelEndsADrawingAndKeepsNoHalfOfIt) {
  files_.write("slow.wmf", slowDrawing());
  CCatalogingProgress progress(env_, catalog(), categories(), false, nullptr);
  {
    const std::jthread user([&] {
      CXString name;
      while (name.isEmpty()) progress.getMembers(&name, nullptr, nullptr);
      std::this_thread::sleep_for(std::chrono::milliseconds(300));
      progress.setCanceled();
    });
    const ErrorKeeper unseen;
    CInterfacePtr<IAssetAccessCollection> assets;
    ASSERT_TRUE(duGetIAssetAccessCollection(access("slow.wmf"), assets.out()));
    CCataloger(env_, catalog(), categories())
        .CatalogAssets(nullptr, assets, {}, 0, nullptr, nullptr, CCataloger::kNoCategory, false, &progress);
  }
  EXPECT_EQ(progress.count(kAssetAdded), 0u);
  const auto later = run("slow.wmf");
  ASSERT_EQ(later.size(), 1u);
  EXPECT_EQ(later[0].method, kAssetAdded);
}

}  // namespace

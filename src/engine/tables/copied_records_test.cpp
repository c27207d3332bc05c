/*
 * Copies six records while the room for files vanishes and returns, by lowering this process's
 * file size limit from within the progress callback. The copy may fail, but if it reports success,
 * it must hold every ID of the original.
 */
#include <sys/resource.h>

#include <csignal>
#include <filesystem>

#include "base/util/scope_guard.h"
#include "engine/tables/table_test_support.h"
#include "tests/support/silent_progress.h"

namespace table_testing {
namespace {

// Another program may fill the disk, and make room again.
TEST(CopiedRecords, MissNoneForWhichThereWasNoRoomForAMoment) {
  BareCatalog original;
  BareCatalog copy;
  original.addAssetFields();
  copy.addAssetFields();
  for (int32_t size = 0; size < 6; ++size) add(original.assets(), record(kSize, size));

  rlimit usual{};
  ASSERT_EQ(getrlimit(RLIMIT_FSIZE, &usual), 0);
  const ScopeGuard restore([&] { setrlimit(RLIMIT_FSIZE, &usual); });
  // Without this, a write beyond the limit would end the process instead of failing.
  std::signal(SIGXFSZ, SIG_IGN);
  const auto leaveRoom = [&](rlim_t megabytes) {
    // Only the soft limit changes, so it can be raised again.
    const rlimit limited{megabytes << 20, usual.rlim_max};
    setrlimit(RLIMIT_FSIZE, &limited);
  };
  leaveRoom(200);
  int copied = 0;
  const auto otherProgram = makeObject<SilentProgress>([&] {
    // Only the third call takes the room away; the fourth gives it back.
    leaveRoom(++copied == 3 ? 0 : 200);
    return false;
  });
  bool cancelled = false;
  const HRESULT result = copy.assets().copyRecordsFrom(original.assets().unknown(), otherProgram, &cancelled);
  EXPECT_TRUE(FAILED(result) || allIDs(copy.assets()) == allIDs(original.assets()));
}

}  // namespace
}  // namespace table_testing

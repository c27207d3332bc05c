/*
 * Checks resizing, locking and editing of handles, then bit runs and byte blocks. Handle tests
 * compare both the bytes and the size after refused calls, so a failure that changes something is
 * noticed. Bit runs are compared with a plain vector of flags that goes through the same steps.
 */
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <random>

#include "base/error/error.h"
#include "base/memory/bits.h"
#include "base/memory/blocks.h"
#include "base/memory/handle.h"

namespace {

using namespace std::string_view_literals;
using testing::Each;
using testing::ElementsAre;

std::string_view textOf(const OwnedHandle& handle) {
  return {reinterpret_cast<const char*>(handle.data()), handle.bytes().size()};
}

TEST(Handle, GrowingZeroesWhatAShrinkLeftBehind) {
  const OwnedHandle handle = OwnedHandle::copyOf(bytesOf("secret"sv));
  ASSERT_TRUE(ommResizeHdl(handle, 1));
  // Growing must not bring back the old "ecret": all bytes from 1 to 4999 have to be zero.
  ASSERT_TRUE(ommResizeHdl(handle, 5000));
  EXPECT_EQ(handle.data()[0], 's');
  EXPECT_THAT(std::vector(handle.data() + 1, handle.data() + 5000), Each(0));
}

TEST(Handle, LockedDataNeverMove) {
  const OwnedHandle handle = OwnedHandle::create(200);
  const HandleLock lock(handle);
  const uint8_t* data = handle.data();
  // A block made for 200 bytes takes 256 where it lies, but 257 would need a move, which the lock
  // forbids.
  EXPECT_TRUE(ommResizeHdl(handle, 256));
  EXPECT_FALSE(ommResizeHdl(handle, 257));
  EXPECT_TRUE(isPendingError(Error::kOutOfMemory));
  EXPECT_EQ(handle.size(), 256);
  EXPECT_EQ(handle.data(), data);
  uerIgnoreError();
}

TEST(Handle, PurgeProcedureGetsAnotherTry) {
  const OwnedHandle handle = OwnedHandle::create(1);
  ommSetHdlLock(handle, true);
  // The callback unlocks the very handle that could not grow, so the repeated attempt may move it.
  ommInstallPurgeProc([](int32_t, Handle full, void*) { return ommSetHdlLock(full, false); }, nullptr);
  EXPECT_TRUE(ommResizeHdl(handle, 1000));
  ommRemovePurgeProc();
}

TEST(Handle, RefusesImpossibleSizes) {
  const ErrorSilencer silence;
  const OwnedHandle handle = OwnedHandle::create(3);
  EXPECT_FALSE(OwnedHandle::create(-1));
  // The low 32 bits of this size are zero, so cutting it to 32 bits would turn it into a valid
  // resize to nothing.
  EXPECT_FALSE(ommResizeHdl(handle, int64_t{1} << 32));
  // Offset 3 would append to the three bytes; 4 lies beyond the end.
  EXPECT_FALSE(ummInsertBytesIntoHandle(handle, 4, 1, "x"));
  EXPECT_FALSE(ummAppendPtrToHdl("x", -1, handle));
  EXPECT_EQ(handle.size(), 3);
}

TEST(Handle, EditsWithItsOwnBytesWhileItMoves) {
  const OwnedHandle handle = OwnedHandle::copyOf(bytesOf("abc"sv));
  ASSERT_TRUE(ummInsertBytesIntoHandle(handle, 1, 2, handle.data() + 1));
  EXPECT_EQ(textOf(handle), "abcbc");
  // Twelve doublings turn 5 bytes into 20480, with source and destination being the same handle
  // each time.
  for (int i = 0; i < 12; ++i) ASSERT_TRUE(ummAppendHdlToHdl(handle, handle));
  EXPECT_EQ(textOf(handle).substr(handle.size() - 10), "abcbcabcbc");
  ASSERT_TRUE(ummDeleteBytesFromHandle(handle, 2, INT32_MAX));
  EXPECT_EQ(textOf(handle), "ab");
}

TEST(Bits, RunsMatchABitByBitModel) {
  constexpr size_t kBits = 320;
  // The fixed seed repeats the same steps on every run.
  std::mt19937 random(1);
  std::array<uint8_t, kBits / 8> bits{};
  std::vector<bool> model(kBits);
  for (int step = 0; step < 3000; ++step) {
    const size_t count = random() % 100;
    const size_t from = random() % (kBits - count + 1);
    const size_t to = random() % (kBits - count + 1);
    // The run is copied before the change, so the model stays right when source and destination
    // overlap.
    const std::vector<bool> run(model.begin() + from, model.begin() + from + count);
    ASSERT_EQ(ummCountBits(bits.data(), from, count), static_cast<size_t>(std::count(run.begin(), run.end(), true)));
    // With no match, `std::find` stops at the end, so the expected answer is `from + count`.
    ASSERT_EQ(ummFind1inBits(bits.data(), from, count), from + (std::find(run.begin(), run.end(), true) - run.begin()));
    ASSERT_EQ(ummFind0inBits(bits.data(), from, count),
              from + (std::find(run.begin(), run.end(), false) - run.begin()));
    if (step % 3 == 0) {
      ummCopyBits(bits.data(), from, bits.data(), to, count);
      std::copy(run.begin(), run.end(), model.begin() + to);
    } else {
      (step % 3 == 1 ? ummSetBits : ummClearBits)(bits.data(), to, count);
      std::fill_n(model.begin() + to, count, step % 3 == 1);
    }
    for (size_t i = 0; i < kBits; ++i) ASSERT_EQ(ummTestBit(bits.data(), i), model[i]) << step;
  }
}

TEST(Blocks, OverlapComparisonAndHex) {
  std::array<uint8_t, 4> bytes = {0x01, 0x02, 0x04, 0xA8};
  // Each result must use the original neighbour: 02|04 gives 06, whereas the already changed 03
  // would give 07.
  ummOrBytes(bytes.data(), bytes.data() + 1, 3);
  EXPECT_THAT(bytes, ElementsAre(0x01, 0x03, 0x06, 0xAC));
  // Bytes compare as unsigned; as signed characters, 0x80 would be the smaller.
  EXPECT_EQ(ummCompareBytes("\x80", "\x7F", 1), 1);

  std::string hex(8, ' ');
  ummBin2Hex(bytes.data(), hex.data(), 4);
  EXPECT_EQ(hex, "010306AC");
  // The pair "fF" is stored before "1G" fails, so the first byte changes and the second keeps
  // 0x03.
  EXPECT_FALSE(ummHex2Bin("fF1G", bytes.data(), 2));
  EXPECT_THAT(bytes, ElementsAre(0xFF, 0x03, 0x06, 0xAC));
}

}  // namespace

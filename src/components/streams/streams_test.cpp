/*
 * Checks memory, sub and file streams through the interface they share, with most expectations at
 * the edges: ends of data, sums that wrap, missing parents and read-only files. Contents are
 * compared as whole strings, and positions separately, because a refused or partial call must
 * leave the position where the stream's rules say.
 */
#include <filesystem>

#include "base/bytes/byte_order.h"
#include "base/text/cxstring.h"
#include "base/values/stream_access.h"
#include "base/values/value_objects.h"
#include "components/component_error.h"
#include "interfaces/values/open_file.h"
#include "tests/support/results.h"
#include "tests/support/temp_folder.h"

namespace {

CInterfacePtr<IDataStream> streamOf(std::string_view text) { return newMemoryStream(bytesOf(text)); }

// The tests count on readAll starting at the first byte, whatever the position, and leaving the
// position at the end.
std::string contentOf(IDataStream* stream) {
  const auto bytes = streams::readAll(stream).value();
  return {bytes.begin(), bytes.end()};
}

TEST(MemoryStream, GrowsWithZerosAndPullsThePositionBack) {
  const auto stream = streamOf("abcdef");
  ASSERT_OK(stream->move(4));
  // Replaces "ef" and grows the stream by one byte.
  ASSERT_OK(stream->write("XYZ", 3));
  EXPECT_EQ(contentOf(stream), "abcdXYZ");
  ASSERT_OK(stream->setSize(2));
  EXPECT_EQ(streams::position(stream), 2u);
  // Growing again must bring zeros, not the old "cd".
  ASSERT_OK(stream->setSize(4));
  EXPECT_EQ(contentOf(stream), std::string("ab\0\0", 4));
}

TEST(MemoryStream, RefusesWhatLiesOutsideAlsoWhenSumsWrap) {
  const auto stream = streamOf("abc");
  char byte = 0;
  ASSERT_OK(stream->setPosition(2));
  EXPECT_FAILS(stream->read(&byte, 2), ComponentError::kOutOfRange);
  // Position 2 plus UINT64_MAX wraps to 1, which would seem to lie inside the three bytes.
  EXPECT_FAILS(stream->read(&byte, UINT64_MAX), ComponentError::kOutOfRange);
  EXPECT_FAILS(stream->write(&byte, UINT64_MAX), ComponentError::kOutOfRange);
  EXPECT_FAILS(stream->setPosition(4), ComponentError::kOutOfRange);
  EXPECT_FAILS(stream->move(-3), ComponentError::kOutOfRange);
  // One more than INT32_MAX, the largest size allowed.
  EXPECT_FAILS(stream->setSize(uint64_t{1} << 31), ComponentError::kOutOfRange);
  // None of the refused calls has moved the position.
  EXPECT_EQ(streams::position(stream), 2u);
  EXPECT_FALSE(streams::readRange(stream, 1, UINT64_MAX));
}

TEST(SubStream, GrowsItsParentButNeverShrinksIt) {
  const auto parent = streamOf("0123");
  const auto window = newSubStream(parent, 2, 1);
  EXPECT_EQ(contentOf(window), "2");
  // Reading left the window's position at 1, so the text lands at 3 in the parent, which grows
  // from four bytes to six.
  ASSERT_OK(window->write("xyz", 3));
  ASSERT_OK(window->setSize(1));
  EXPECT_EQ(contentOf(parent), "012xyz");

  char byte = 0;
  // Shortening the window does not pull its position back, so the read has to notice that it lies
  // beyond the end.
  EXPECT_EQ(streams::position(window), 4u);
  EXPECT_FAILS(window->read(&byte, 1), ComponentError::kOutOfRange);
}

TEST(SubStream, FailsWithoutParentAndWhenItsOffsetsWrap) {
  char byte = 0;
  // The size of 5 lets the read pass the range check, so that it fails for want of a parent.
  EXPECT_FAILS(newSubStream(nullptr, 0, 5)->read(&byte, 1), ComponentError::kNoData);
  EXPECT_FAILS(newSubStream(nullptr, 0, 5)->flush(), ComponentError::kNoData);

  // Start plus position 1 wraps to 0, which would read the parent's first byte; start plus size 6
  // wraps to 5, which the parent could hold.
  const auto wrapping = newSubStream(streamOf("secret"), UINT64_MAX, 5);
  ASSERT_OK(wrapping->setPosition(1));
  EXPECT_FAILS(wrapping->read(&byte, 1), ComponentError::kOutOfRange);
  EXPECT_FAILS(wrapping->setSize(6), ComponentError::kOutOfRange);
}

TEST(FileStream, NeedsAnExistingFileAndHonoursItsMode) {
  const TempFolder folder;
  // Opening for writing does not create a file.
  EXPECT_FALSE(openFileStream(folder / "missing", StreamMode::kWrite));
  EXPECT_TRUE(isPendingError(ComponentError::kCannotOpenFile));

  const auto path = folder.write("file", "hello");
  const auto reader = openFileStream(path);
  EXPECT_FAILS(reader->write("x", 1), ComponentError::kFileWrite);
  EXPECT_FAILS(reader->setSize(0), ComponentError::kFileWrite);
  EXPECT_FAILS(reader->move(-1), ComponentError::kFilePosition);

  // This second stream is released at the end of the statement, and the reader still sees its
  // change.
  ASSERT_OK(openFileStream(path, StreamMode::kWrite)->write("J", 1));
  char text[10] = {};
  EXPECT_FAILS(reader->read(text, 9), ComponentError::kFileRead);
  EXPECT_STREQ(text, "Jello");
  EXPECT_EQ(streams::position(reader), 5u);
}

TEST(FileStream, KnowsWhichFileItHasOpenedAlsoWhenALinkHasChangedSince) {
  const TempFolder folder;
  const std::string first = folder.write("first", "1");
  const std::string link = folder / "link";
  ASSERT_EQ(symlink(first.c_str(), link.c_str()), 0);
  const auto file = openFileStream(link).as<IOpenFile>();
  // The link is pointed at another file while the stream is open; the path reported must still be
  // that of the first.
  ASSERT_EQ(unlink(link.c_str()), 0);
  ASSERT_EQ(symlink(folder.write("second", "2").c_str(), link.c_str()), 0);
  CXString path;
  ASSERT_OK(file->getOpenPath(&path));
  // Made canonical because the temporary folder may itself be reached through links.
  EXPECT_EQ(path, std::filesystem::canonical(first).c_str());
}

TEST(FileStream, WorksBeyondFourGibibytes) {
  // Cut to 32 bits, this offset would become 2^30 + 1, so a truncation anywhere would show.
  constexpr uint64_t kFar = (uint64_t{5} << 30) + 1;
  const TempFolder folder;
  const auto file = openFileStream(folder.write("sparse", ""), StreamMode::kReadWrite);
  ASSERT_OK(file->move(kFar));
  ASSERT_TRUE(streams::copyAll(streamOf("far away"), file));
  ASSERT_OK(file->flush());
  EXPECT_EQ(streams::size(file), kFar + 8);
  EXPECT_EQ(contentOf(newSubStream(file, kFar + 4, 4)), "away");

  ASSERT_OK(file->setSize(kFar + 3));
  EXPECT_EQ(streams::position(file), kFar + 3);
  // Starts one byte before the text, in the gap left by the move, which reads as zero.
  EXPECT_EQ(contentOf(newSubStream(file, kFar - 1, 4)), std::string("\0far", 4));
}

}  // namespace

/*
 * Runs file references against real files and checks both the reported errors and what is left on
 * disk. The tests of the temporary mark open a stream and release it at once, because the release
 * is the moment at which a file is deleted or kept.
 */
#include "base/values/pack_access.h"
#include "interfaces/values/data_stream.h"
#include "platform/system/file_system.h"
#include "tests/support/results.h"
#include "tests/support/temp_folder.h"

namespace {

std::string pathOf(IFileRef* file) {
  CXString path;
  EXPECT_OK(file->getPath(&path));
  return path.toUtf8();
}

// The stream is released on return, so a temporary file is gone when the caller goes on.
HRESULT openAndRelease(IFileRef* file, StreamMode mode) {
  CInterfacePtr<IDataStream> stream;
  return file->openStream(mode, stream.out());
}

TEST(FileRef, NeedsAReference) {
  const auto file = newFileRef();
  bool flag = false;
  EXPECT_FAILS(file->create(), Error::kBadArgument);
  EXPECT_FAILS(file->exists(&flag), Error::kBadArgument);
  EXPECT_FAILS(file->canOpen(&flag), Error::kBadArgument);
  EXPECT_FAILS(openAndRelease(file, StreamMode::kRead), Error::kBadArgument);
  // Saving needs no reference and yields a pack with just the mark.
  EXPECT_EQ(packs::bytes(packs::save(file)), packs::bytes(packs::record("Temp"_fcc, false)));
}

TEST(FileRef, CreatesWalksAndDeletes) {
  const TempFolder folder;
  const auto file = newFileRef(folder / "sub");
  ASSERT_OK(file->createFolder());
  // A backslash, a colon and a byte that is not valid UTF-8 must reach the disk unchanged.
  ASSERT_OK(file->moveToChild("a\\b:\xFF.txt"));
  ASSERT_OK(file->create());
  EXPECT_TRUE(platform::exists(folder / "sub/a\\b:\xFF.txt"));

  CInterfacePtr<IFileRef> parent;
  ASSERT_OK(file->getParent(parent.out()));
  EXPECT_EQ(pathOf(parent), folder / "sub");
  // The parent is an object of its own: moving it leaves file as it was, and the deletion below
  // hits the original.
  ASSERT_OK(parent->moveToChild("sibling"));
  EXPECT_EQ(pathOf(parent), folder / "sub/sibling");

  bool exists = true;
  ASSERT_OK(file->deleteFile());
  ASSERT_OK(file->exists(&exists));
  EXPECT_FALSE(exists);
}

TEST(FileRef, ReadOnlyFilesCanBeOpenedAndMissingOnesRaiseNoError) {
  const TempFolder folder;
  const auto path = folder.write("file", "x");
  // The owner may read but not write, which is enough because canOpen tries reading.
  ASSERT_TRUE(platform::setPermissions(path, 0400));
  bool possible = false;
  ASSERT_OK(newFileRef(path)->canOpen(&possible));
  EXPECT_TRUE(possible);
  ASSERT_OK(newFileRef(folder / "missing")->canOpen(&possible));
  EXPECT_FALSE(possible);
  EXPECT_EQ(pendingErrorCode(), 0);
}

TEST(FileRef, ATemporaryFileGoesWithItsStreamButNotWithThatOfALoadedReference) {
  auto file = newFileRef();
  ASSERT_OK(file->makeTemporary(nullptr));
  const auto path = pathOf(file);
  bool flag = false;
  EXPECT_FAILS(file->exists(&flag), Error::kBadArgument);

  const auto copy = newFileRef();
  ASSERT_TRUE(packs::load(copy, packs::save(file)));
  // The order matters. The loaded copy has no mark, so its stream leaves the file; the stream of
  // the original then deletes it.
  ASSERT_OK(openAndRelease(copy, StreamMode::kWrite));
  EXPECT_TRUE(platform::exists(path));
  ASSERT_OK(openAndRelease(file, StreamMode::kWrite));
  EXPECT_FALSE(platform::exists(path));
}

TEST(FileRef, NeverTakesARealFileForATemporaryOne) {
  const TempFolder folder;
  const auto path = folder.write("precious", "data");
  const auto file = newFileRef(path);
  // The file exists, so creating it fails and no mark is set. The stream below must leave it
  // alone.
  EXPECT_EQ(file->makeTemporary(nullptr), E_FAIL);
  ASSERT_OK(openAndRelease(file, StreamMode::kRead));

  ASSERT_OK(file->setFromFullPath(folder / "scratch"));
  ASSERT_OK(file->makeTemporary(nullptr));
  // Changing the path has to drop the mark gained for scratch, or the next release would delete
  // the real file.
  ASSERT_OK(file->setFromFullPath(path));
  ASSERT_OK(openAndRelease(file, StreamMode::kRead));
  EXPECT_EQ(folder.read("precious"), "data");
}

}  // namespace

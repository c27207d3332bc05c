/*
 * Runs media references and portable file references through their public functions. Within a test
 * the steps build on each other: slots and folders are added one by one, and later checks rely on
 * the order that results. Where a failure should be reported, the saved error is taken and its
 * code compared.
 */
#include <gtest/gtest.h>

#include "base/error/error_state.h"
#include "base/pack/pack.h"
#include "base/references/media_ref.h"
#include "base/references/portable_file_ref.h"
#include "base/text/cxstring.h"
#include "base/text/iso_string.h"
#include "tests/support/temp_folder.h"

namespace {

using namespace std::string_view_literals;

TEST(MediaRef, AReplacedSlotMovesToTheEnd) {
  Pack reference;
  ASSERT_TRUE(umrCreateDefaultMediaRef(reference.out()));
  EXPECT_FALSE(umrIsValidMediaRef(reference.get()));
  ASSERT_TRUE(umrNewMediaRef({9}, reference.out()));
  // Key 1 is stored twice with key 2 between. The second storing removes the slot named "old" and
  // appends the new one, so the list ends as 2, 1 and index 1 holds key 1.
  for (const auto& [key, name] :
       {std::pair(ResolverKey{1}, u"old"), {ResolverKey{2}, u"b"}, {ResolverKey{1}, u"new"}}) {
    const Pack slot = Pack::record();
    ASSERT_TRUE(umrSlotSetFileName(CXString(name).getIsoStrPtr(), slot.get()));
    ASSERT_TRUE(umrSetKeyMediaRefSlot(slot.get(), key, reference.get()));
  }
  EXPECT_TRUE(umrIsValidMediaRef(reference.get()));
  ResolverKey key{};
  EXPECT_TRUE(umrGetNthMediaRefSlotKey(reference.get(), 1, &key));
  EXPECT_EQ(key, ResolverKey{1});

  Pack slot;
  EXPECT_FALSE(umrGetKeyMediaRefSlot(reference.get(), {3}, slot.out()));
  ASSERT_TRUE(umrGetKeyMediaRefSlot(reference.get(), {1}, slot.out()));
  uisString255 name;
  EXPECT_TRUE(umrSlotGetFileName(slot.get(), sizeof name, &name));
  EXPECT_EQ(uisView(&name), u"new");
  // Room for two characters is too little for "new", so the call must fail and report it.
  EXPECT_FALSE(umrSlotGetFileName(slot.get(), uisByteSize(2), &name));
  EXPECT_EQ(SavedError::take().code(), 1003);
}

TEST(MediaRef, SlotHoldsFoldersAndBigEndianData) {
  const Pack slot = Pack::record();
  uisString255 name;
  // The two NULs in a row enclose an empty name, which is dropped. That leaves A and B, and with C
  // appended there are three folders, B at index 1.
  ASSERT_TRUE(umrSlotSetFolderList(uisAssign(u"A\0\0B"sv, &name), slot.get()));
  ASSERT_TRUE(umrSlotAppendFolderName(uisAssign(u"C", &name), slot.get()));
  int32_t count = 0;
  EXPECT_TRUE(umrSlotCountFolders(slot.get(), &count));
  EXPECT_EQ(count, 3);
  EXPECT_TRUE(umrSlotGetNthFolderName(slot.get(), 1, sizeof name, &name));
  EXPECT_EQ(uisView(&name), u"B");

  // A pack of a four-letter type and the number 7 with its high byte first. It must read as 7 in
  // this machine's own order.
  ASSERT_TRUE(umrSlotSetResolverData("Long\0\0\0\7", 8, slot.get()));
  Pack data;
  ASSERT_TRUE(umrSlotGetResolverDataHdl(slot.get(), data.out()));
  EXPECT_EQ(data.view().as<int32_t>(), 7);
}

TEST(PortableFileRef, KeepsThePathAsGivenBesideItsParts) {
  const TempFolder folder;
  folder.write("in/é.txt", "old");
  // The detour through ".." makes the given path differ from the resolved one, so the test can
  // tell which of them a getter returns.
  const CXString given = folder / "in/../in/é.txt";
  Pack reference;
  ASSERT_TRUE(ufiMakeFileRefFromFullPath(given, reference.out()));
  EXPECT_TRUE(ufiIsValidFileRef(reference.get()));
  CXString text;
  bool present = false;
  EXPECT_TRUE(ufiGetRelativePath(reference.get(), &text, &present) && present && text.equals(given));
  EXPECT_TRUE(ufiGetFullPath(reference.get(), &text));
  EXPECT_EQ(text.toUtf8(), folder / "in/é.txt");
  int32_t count = 0;
  // The last folder is the one that holds the file, whatever the depth of the temporary folder.
  EXPECT_TRUE(ufiGetFolderCount(reference.get(), &count) && ufiGetFolderName(reference.get(), count - 1, &text));
  EXPECT_EQ(text.toUtf8(), "in");

  EXPECT_TRUE(ufiCreateNewFile(given));
  // The file held "old", so empty contents show that it was replaced.
  EXPECT_EQ(folder.read("in/é.txt"), "");
  // The parent folder does not exist, so the file cannot be created there.
  EXPECT_FALSE(ufiCreateNewFile(folder / "missing/a"));
  EXPECT_EQ(SavedError::take().code(), 2008);
}

TEST(PortableFileRef, ConvertsNamesAndWindowsPaths) {
  CXString text = "a:b/c?.txt";
  ufiSubstituteSecureName(&text);
  EXPECT_FALSE(ufiGetURIfromWindowsPath("C:\\a.tif", &text));
  // Checks two things: that the forbidden characters were replaced, and that the refused drive
  // path left `text` alone.
  EXPECT_EQ(text.toUtf8(), "a_b_c_.txt");
  EXPECT_TRUE(ufiGetURIfromWindowsPath("\\\\server\\share\\a.tif", &text));
  EXPECT_EQ(text.toUtf8(), "//server/share/a.tif");
  EXPECT_TRUE(ufiGetURIfromWindowsPath("folder\\a.tif", &text));
  EXPECT_EQ(text.toUtf8(), "///folder/a.tif");
}

}  // namespace

/*
 * Checks the names that `NewNames` gives, by comparing whole families in their order. The first
 * test runs a table with a new object for each row; the others call `add` repeatedly on one
 * object, because what it gave out before is what they are about.
 */
#include "base/file/companions.h"

#include <gmock/gmock.h>

namespace {

using testing::ElementsAreArray;
using Names = std::vector<CXString>;

// In the row with "a.jpg" and "a1.xmp", number 0 is taken and "a1.jpg" would be described by the
// foreign "a1.xmp", so 2 is the first that fits.
TEST(NewNames, KeepFilesTogetherAndApartFromStrangers) {
  const struct {
    std::vector<std::string> there;
    Names family, expected;
  } cases[] = {
      {{"b.jpg"}, {u"a.jpg", u"a.xmp"}, {u"a.jpg", u"a.xmp"}},
      {{"a.jpg"}, {u"a.jpg", u"a.xmp", u"a.jpg.xmp"}, {u"a1.jpg", u"a1.xmp", u"a1.jpg.xmp"}},
      {{"a.jpg", "a1.xmp"}, {u"a.jpg"}, {u"a2.jpg"}},
      {{"2.tif"}, {u"2.tif", u"2.xmp"}, {u"2 (1).tif", u"2 (1).xmp"}},
      {{"a.xmp"}, {u"a.jpg"}, {u"a1.jpg"}},
      {{"a.jpg.XMP"}, {u"a.jpg"}, {u"a1.jpg"}},
      {{"a.png"}, {u"a.jpg", u"a.xmp"}, {u"a1.jpg", u"a1.xmp"}},
      {{"a.png"}, {u"a.jpg"}, {u"a.jpg"}},
      {{"A.JPG"}, {u"a.jpg", u"a.xmp"}, {u"a1.jpg", u"a1.xmp"}},
      {{"A.xmp"}, {u"a.JPG"}, {u"a1.JPG"}},
      {{"a.jpg"}, {u"a.xmp"}, {u"a.xmp"}},
      {{"a.jpg"}, {u"a.cr2", u"a.xmp", u"a.jpg"}, {u"a1.cr2", u"a1.xmp", u"a1.jpg"}},
      {{"a.tif"}, {u"a.tif", u"a.jpg", u"a_01.jpg.xmp"}, {u"a1.tif", u"a1.jpg", u"a1_01.jpg.xmp"}},
      {{"a.jpg"}, {u"a.cr2.xmp", u"a.jpg", u"a.xmp"}, {u"a1.cr2.xmp", u"a1.jpg", u"a1.xmp"}},
      {{"a"}, {u"a.json", u"a"}, {u"a1.json", u"a1"}},
      {{"a.eps", "cyan"}, {u"a.eps", u"cyan", u"a.K"}, {u"a1.eps", u"cyan1", u"a1.K"}},
      {{"a.eps"}, {u"a.eps", u"a_C.eps", u"a_k"}, {u"a1.eps", u"a1_C.eps", u"a1_k"}},
      {{}, {u"a.jpg", u"a.jpg", u"a.xmp"}, {u"a.jpg", u"a1.jpg", u"a.xmp"}},
  };
  for (const auto& [there, family, expected] : cases) {
    EXPECT_THAT(NewNames(there).add(family), ElementsAreArray(expected)) << family.back().toUtf8();
  }
}

TEST(NewNames, FollowNoOtherFamily) {
  // "a2.xmp" would describe "a2.tif", so the first family moves on to "a2 (1)". The second finds 0
  // and 1 taken but may use "a2.jpg" beside "a2.tif", as it brings no XMP file that describes
  // both.
  NewNames names({"a.jpg", "a1.jpg", "a2.tif"});
  EXPECT_THAT(names.add(Names{u"a2.jpg", u"a2.xmp"}), ElementsAreArray(Names{u"a2 (1).jpg", u"a2 (1).xmp"}));
  EXPECT_THAT(names.add(Names{u"a.jpg", u"a_01.jpg.xmp"}), ElementsAreArray(Names{u"a2.jpg", u"a2_01.jpg.xmp"}));
}

TEST(NewNames, GiveAnXmpFileThatComesAloneToNoPictureThatCameFromElsewhere) {
  NewNames names({"b.jpg"});
  names.add(Names{u"a.jpg"});
  EXPECT_THAT(names.add(Names{u"a.xmp"}), ElementsAreArray(Names{u"a1.xmp"}));
  EXPECT_THAT(names.add(Names{u"b.xmp"}), ElementsAreArray(Names{u"b.xmp"})) << "meant for what is there";
}

TEST(NewNames, StayShortEnoughForAFile) {
  // The second round has to add a number: 245 letters and "1.jpg" make 250, which just fits with
  // the five bytes that are kept free.
  const CXString stem = std::string(245, 'x');
  const Names family{stem + u".jpg", stem + u".xmp"};
  NewNames names;
  names.add(family);
  for (const CXString& name : names.add(family)) EXPECT_LE(name.length(), 255u);
}

}  // namespace

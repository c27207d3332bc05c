// EPS files of Photoshop have their texts twice, in IPTC and in XMP, and only IPTC is written back.
#include <gmock/gmock.h>

#include "model/fields/field_def.h"
#include "operations/saving/record_saving.h"
#include "tests/plugins/writing_catalog.h"
#include "tests/support/cataloging_rig.h"
#include "tests/support/results.h"
#include "tests/support/test_pictures.h"

namespace {

using namespace record_field_uid;

class EpsTexts : public WritingCatalogTest {
 protected:
  /// As long as IPTC allows.
  const std::string cutNotice_ = std::string(120, 'x') + " Helgola";
  // The cut notice has 120 + 8 = 128 characters, the whole one 135. It is built from `cutNotice_`
  // and so has to be declared after it.
  const std::string notice_ = cutNotice_ + "nd 2024";

  EpsTexts() {
    files_.write("a.eps",
                 "%!PS-Adobe-3.0 EPSF-3.0\r%%BoundingBox: 0 0 72 72\r%BeginPhotoshop: 22\r"
                 "% 3842494D04040000000000091C0219000467756C6C00\r%EndPhotoshop\r%%EndComments\r"
                 "1 0 0 setrgbcolor 0 0 72 72 rectfill showpage\r%%EOF\r");
    // XMP gets the whole notice and IPTC the cut one. The digest is made anew so that the file
    // counts as one whose two blocks agree.
    change({"-XMP:Subject=gull", "-XMP:Rights=" + notice_, "-IPTC:CopyrightNotice=" + cutNotice_,
            "-Photoshop:IPTCDigest=new"});
  }

  /// As another program does.
  void change(std::vector<std::string> arguments) {
    arguments.insert(arguments.begin(), {"exiftool", "-q", "-overwrite_original"});
    arguments.push_back(files_ / "a.eps");
    runTool(arguments);
  }

  void enter(int32_t id, const GUID& field, const CXString& value) {
    const auto tag = record(id);
    ASSERT_OK(tag.as<IAssetInformation>()->setString(field, value));
    ASSERT_TRUE(duSaveAssetTag(env_, tag, tWriteMetaMode::kNeverAsk, true));
  }

  /// Keywords and copyright, once another program has changed something else in the file.
  CXString updatedTexts(int32_t id) {
    // The label has nothing to do with the texts, but it changes the file, so the next run reads
    // both blocks again and has to choose between them.
    change({"-XMP:Label=Red"});
    EXPECT_EQ(run("a.eps").at(0).method, kAssetUpdated);
    return text(record(id), kKeywords) + u'/' + text(record(id), kCopyrightNotice);
  }
};

TEST_F(EpsTexts, StayWholeWhenOthersAreWritten) {
  writeBack(kKeywords);
  const int32_t id = run("a.eps").at(0).recordID;
  EXPECT_EQ(text(record(id), kCopyrightNotice), CXString(notice_));
  enter(id, kKeywords, u"tern");
  EXPECT_EQ(updatedTexts(id).toUtf8(), "tern/" + notice_);
  change({"-XMP:Rights=Free", "-IPTC:CopyrightNotice=Free"});
  EXPECT_EQ(updatedTexts(id).toUtf8(), "tern/Free");
}

TEST_F(EpsTexts, StayAwayOnceSomebodyHasEmptiedThem) {
  writeBack(kCopyrightNotice);
  const int32_t id = run("a.eps").at(0).recordID;
  enter(id, kCopyrightNotice, u"");
  // XMP still holds the notice, but it must not come back: nothing follows the slash. The keyword
  // was not touched and stays gull.
  EXPECT_EQ(updatedTexts(id).toUtf8(), "gull/");
}

}  // namespace

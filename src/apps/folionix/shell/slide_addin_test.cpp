// What the add-in of the presentation program gets.
#include "apps/folionix/shell/slide_addin.h"

#include "apps/folionix/preview/preview_test_support.h"
#include "apps/folionix/records/record_list_view.h"

namespace {

class SlideAddIn : public testing::Test, public PreviewRig {};

TEST_F(SlideAddIn, GetsWhatWasSelectedWhenItAskedHowMany) {
  for (const char* name : {"a.png", "b.png", "c.png"}) addFile(name, makePicture(quadrantArguments(8, 8), "png"));
  catalogFiles();
  CRecordListView& list = *owner->GetFirstRecordView()->GetRecordList();
  list.SelectRecords(data().GetRecordsAt(0, 2));
  EXPECT_EQ(shell::answerSlideAddIn(owner, "ctSR"), "2");
  const CXString first = shell::answerSlideAddIn(owner, "gAsF 0");
  const CXString second = shell::answerSlideAddIn(owner, "gAsF 1");
  EXPECT_TRUE(first.endsWith("a.png") && second.endsWith("b.png"));

  list.SelectRecords(data().GetRecordsAt(2, 1));
  EXPECT_EQ(shell::answerSlideAddIn(owner, "gAsF 0"), first);
  EXPECT_EQ(shell::answerSlideAddIn(nullptr, "gAsF 1"), second) << "while another window is in front";
  EXPECT_EQ(shell::answerSlideAddIn(owner, "ctSR"), "1");
  EXPECT_TRUE(shell::answerSlideAddIn(owner, "gAsF 0").endsWith("c.png"));
}

}  // namespace

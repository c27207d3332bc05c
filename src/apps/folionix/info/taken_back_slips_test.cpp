// What becomes of the different values of several records when somebody changes a field by mistake and takes it back,
// which leaves the field empty, and then saves another one.
#include <list>

#include "apps/folionix/info/info_commands.h"
#include "apps/folionix/info/info_test_support.h"
#include "tests/support/test_resources.h"

namespace {

using namespace info_testing;
using namespace record_field_uid;
using records_testing::OpenCatalog;

// Numbers of the dialog items that `save` clicks to answer a question.
constexpr int32_t kYes = 1;
constexpr int32_t kNo = 2;
constexpr int32_t kReplace = 3;

// Two photos that differ in each field filled here: the first has "1" as its texts, rating 1 and
// the box off, the second "2", rating 2 and the box on. Both are shown together, so a row stands
// for two different values.
class TakenBackSlips : public testing::Test {
 protected:
  TakenBackSlips() {
    // The last argument keeps a platform that the environment already names.
    setenv("QT_QPA_PLATFORM", "offscreen", 0);
    OpenCatalog catalog(path);
    for (const int32_t stars : {1, 2}) {
      catalog.add("photo", [&](IAssetTag* tag) {
        const auto values = queryInterface<IAssetInformation>(tag);
        values->setString(kCaption, CXString(stars));
        values->setString(kCopyrightNotice, CXString(stars));
        values->setStringListValue(kRating, stars);
        values->setBool(kDontDelete, stars == 2);
      });
    }
    // Closed before the desk opens the same file.
    catalog.collection->close();
    desk.emplace(std::vector{path});
    desk->show({0, 1});
  }

  void type(const GUID& field, std::u16string_view text) const {
    // There is no window manager to give the keyboard back after a dialog.
    desk->window->GetPlatformWindow()->activateWindow();
    settleEvents();
    desk->contents().FocusRow(*desk->contents().FindRow(field));
    typeText(text);
    settleEvents();
  }
  // Leaves the row empty but touched, which is the slip that these tests are about.
  void typeAndErase(const GUID& field) const {
    type(field, u"(");
    pressKey("Backspace");
    settleEvents();
  }
  void clickOn(const GUID& field, int32_t left) const {
    click(*desk->contents().FindRow(field)->GetEditor()->GetPlatformWindow(), {left, 10});
    settleEvents();
  }

  // Saves and answers the dialogs in turn. A dialog too many is answered with yes and counted, so
  // the test fails on the count instead of waiting for a user.
  void save(std::vector<int32_t> answers) const {
    size_t asked = 0;
    std::list<WhenDialogShows> user;
    const std::function<void(CUI_Dialog&)> answer = [&](CUI_Dialog& dialog) {
      const int32_t item = asked < answers.size() ? answers[asked] : kYes;
      ++asked;
      // The next watcher must be in place before the click, which may bring up the next dialog at
      // once. A list is used because adding to it does not move the watcher whose callback is
      // running.
      user.emplace_back(answer);
      clickItem(dialog, item);
    };
    user.emplace_back(answer);
    desk->window->DoMenuCommand(kCmd_SaveChanges);
    EXPECT_EQ(asked, answers.size());
    EXPECT_FALSE(desk->contents().IsModified());
  }

  /// Of both records.
  std::vector<std::optional<FieldValue>> stored(const GUID& field, BaseType type) const {
    std::vector<std::optional<FieldValue>> values;
    const CCollectionData& data = desk->contents().GetCollectionData();
    for (const int32_t position : {0, 1}) {
      // Each record is looked at alone through a new object, as `only` answers nothing for two and
      // would otherwise keep an earlier answer.
      ShownItems items(data, LayoutKind::kRecords);
      items.assign({data.GetRecordAt(position).value()});
      values.push_back(items.only()->read(field, type));
    }
    return values;
  }

  // The order matters: `path` is built from `folder`, and the desk, declared last, is destroyed
  // before the folder and the model.
  const records_testing::StartedModel model;
  const TempFolder folder;
  const std::string path = folder / "Test.kcf";
  std::optional<InfoDesk> desk;
};

TEST_F(TakenBackSlips, LeaveTheTextsWhenThoseOfAnotherFieldAreReplaced) {
  const auto captions = stored(kCaption, BaseType::kString);
  typeAndErase(kCaption);
  type(kCopyrightNotice, u"(c) us");
  // No spares the two captions, while replace puts the typed notice into both records.
  save({kNo, kReplace});
  EXPECT_EQ(stored(kCaption, BaseType::kString), captions);
  EXPECT_EQ(stored(kCopyrightNotice, BaseType::kString), std::vector(2, std::optional<FieldValue>(CXString("(c) us"))));

  typeAndErase(kCaption);
  // The same slip answered with yes does delete both captions, so an emptied row can still be
  // saved on purpose.
  save({kYes});
  EXPECT_EQ(stored(kCaption, BaseType::kString), std::vector(2, std::optional<FieldValue>()));
}

TEST_F(TakenBackSlips, LeaveRatingsAndCheckBoxes) {
  const auto ratings = stored(kRating, BaseType::kStringList);
  const auto boxes = stored(kDontDelete, BaseType::kBool);
  for (const int32_t left : {50, 2}) clickOn(kRating, left);
  for (const int32_t left : {8, 8}) clickOn(kDontDelete, left);
  type(kDescription, u"Holiday");
  // Two questions are expected, for the ratings and the boxes. The description asks none, since
  // neither record had one that could be lost.
  save({kNo, kNo});
  EXPECT_EQ(stored(kRating, BaseType::kStringList), ratings);
  EXPECT_EQ(stored(kDontDelete, BaseType::kBool), boxes);
  EXPECT_EQ(stored(kDescription, BaseType::kString), std::vector(2, std::optional<FieldValue>(CXString("Holiday"))));
}

}  // namespace

// What becomes of edits where others have been quicker.
#include <thread>

#include "apps/folionix/info/info_contents.h"
#include "apps/folionix/info/info_test_support.h"
#include "apps/folionix/info/info_window.h"
#include "apps/folionix/shell/commands.h"
#include "framework/commander/commands.h"
#include "interfaces/assets/relations.h"
#include "interfaces/pixmap/pixmap_operations.h"
#include "interfaces/values/components_factory.h"
#include "operations/saving/record_saving.h"
#include "platform/gui/kept_input.h"
#include "platform/gui/text_widget.h"
#include "platform/gui/typing_guard.h"
#include "services/values/asset_xref_field.h"
#include "tests/support/late_input.h"
#include "tests/support/second_process.h"
#include "tests/support/test_resources.h"
#include "tests/support/x_display.h"
#include "ui/dialogs/dialog.h"
#include "ui/dialogs/generic_dialogs.h"

namespace {

using namespace info_testing;
using namespace record_field_uid;
using records_testing::OpenCatalog;

// The tests type into the information rows of an InfoDesk while the same record is changed behind
// their back, then check what ends up stored and whether anybody was asked. OthersEdits makes a
// catalog with one record whose caption is "old". type() goes through window and keyboard, whereas
// othersEnter() writes to a new ShownItem and stores it, past the rows. Questions come up in the
// middle of SaveChanges() or while events are run, so whatever answers them has to be set up
// before that call.
constexpr int32_t kReplace = 1;
constexpr int32_t kCancel = 2;
constexpr int32_t kDiscard = 3;
// Item numbers count within one dialog. This is the answer to ConfirmSaveChanges(), not to the
// question about replacing, where 1 is kReplace.
constexpr int32_t kSave = 1;

class OthersEdits : public testing::Test {
 protected:
  // The last argument of setenv() leaves a platform alone that is already set. The catalog is
  // closed here again, before a desk opens the same file.
  OthersEdits() {
    setenv("QT_QPA_PLATFORM", "offscreen", 0);
    OpenCatalog catalog(path_);
    catalog.add("a", [](IAssetTag* tag) { queryInterface<IAssetInformation>(tag)->setString(kCaption, u"old"); });
    catalog.collection->close();
  }

  void open() {
    desk_.emplace(std::vector{path_});
    desk_->show({0});
  }

  // Keys go to whatever has the focus, so the window is activated and its events are handled
  // before the row gets it. The second settling lets the text reach the field before a test goes
  // on.
  void type(const GUID& field, std::u16string_view text) {
    desk_->window->GetPlatformWindow()->activateWindow();
    settleEvents();
    desk_->contents().FocusRow(*desk_->contents().FindRow(field));
    typeText(text);
    settleEvents();
  }

  // Makes a new ShownItem for the record at position 0 on each call, so a test sees what is stored
  // and not what the rows show. Without such a record value() throws.
  ShownItem stored() const {
    ShownItems items(desk_->contents().GetCollectionData(), LayoutKind::kRecords);
    items.assign({desk_->contents().GetCollectionData().GetRecordAt(0).value()});
    return items.only().value();
  }
  // A failed write skips the store. Either failure is noted with EXPECT, so the test itself goes
  // on.
  void othersEnter(const GUID& field, const CXString& text) const {
    const ShownItem item = stored();
    EXPECT_TRUE(item.write(field, text) && item.store());
  }
  // A value that can't be read gives "-", which tells it from an empty text.
  std::string storedText(const GUID& field) const {
    return std::get<CXString>(stored().read(field, BaseType::kString).value_or(CXString("-"))).toUtf8();
  }

  // The order matters: path_ is built from folder_, and desk_ comes last so that it is destroyed
  // first, while the folder and the model are still there.
  const records_testing::StartedModel model_;
  const TempFolder folder_;
  const std::string path_ = folder_ / "Test.kcf";
  std::optional<InfoDesk> desk_;
};

TEST_F(OthersEdits, ATextIsReplacedOnlyByWhoeverHasBeenToldOfIt) {
  open();
  type(kCaption, u"mine");
  othersEnter(kCaption, u"theirs");
  {
    // Whoever was typing answers after a pause, and once more if that was too early.
    gui::Timer later([] { pressKey("Return"); });
    // The timer starts only once the question is visible. Both objects end with the block, so no
    // Return is pressed during the second half of the test.
    const WhenDialogShows user([&](CUI_Dialog&) { later.start(std::chrono::seconds(1)); });
    // Return must not count as consent: saving fails, "theirs" stays stored and the row stays
    // modified.
    EXPECT_FALSE(desk_->contents().SaveChanges());
  }
  EXPECT_EQ(storedText(kCaption), "theirs");
  EXPECT_TRUE(desk_->contents().IsModified());

  othersEnter(kCaption, u"newer");
  int questions = 0;
  std::weak_ptr<ZT_Window> answered;  // May take a while to close.
  gui::Timer user([&] {
    CUI_Dialog* const dialog = frontDialog();
    // An answered dialog may still be in front at the next tick, 20 milliseconds later. Without
    // this comparison it would be counted and clicked again.
    if (!dialog || !dialog->GetWindow()->IsVisible() || dialog->GetWindow() == answered.lock().get()) return;
    answered = dialog->GetWindow()->GetWeakPointer();
    // While the first question is open, the same happens again.
    if (++questions == 1) othersEnter(kCaption, u"newest");
    clickItem(*dialog, kReplace);
  });
  user.start(std::chrono::milliseconds(20));
  // The first Replace agrees only to losing "newer", but by then "newest" is stored. So a second
  // question has to come, and only its Replace stores "mine".
  EXPECT_TRUE(desk_->contents().SaveChanges());
  EXPECT_EQ(questions, 2);
  EXPECT_EQ(storedText(kCaption), "mine");
}

TEST_F(OthersEdits, WhoeverGoesOnEditingHasNotAgreedToReplaceATextYet) {
  open();
  type(kCaption, u"mine");
  othersEnter(kCaption, u"theirs");
  int questions = 0;
  const auto keepTheirs = [&](CUI_Dialog& dialog) {
    ++questions;
    clickItem(dialog, kCancel);
  };
  {
    // Nothing is saved in this block. The question has to come while events are merely run, and
    // the wait ends when it has been answered and has closed.
    const WhenDialogShows user(keepTheirs);
    EXPECT_TRUE(desk_->runUntil([&] { return questions == 1 && !frontDialog(); })) << "The program tells him by itself";
  }
  // The count goes on from the question above. Cancel is no consent, so each further attempt to
  // save has to ask exactly once more.
  for (const int asked : {2, 3}) {
    const WhenDialogShows user(keepTheirs);
    EXPECT_FALSE(desk_->contents().SaveChanges());
    EXPECT_EQ(questions, asked);
  }
  EXPECT_EQ(storedText(kCaption), "theirs");
}

// The condition never becomes true, so this process stays until it is ended from outside.
const ProcessStep kOtherProgram("otherProgram", [](const StepArguments&) {
  TestProgram program;
  program.runUntil([] { return false; });
});

// A class with its own TestBody() instead of a TEST_F, so that a step in another process can
// construct it and call the body directly. The framework doesn't run it there, so SetUp() and
// TearDown() would not be called.
class EditsLeftOpen final : public OthersEdits {
 public:
  void TestBody() override {
    open();
    type(kCaption, u"mine");
    bool isAsked = false;
    const WhenDialogShows user([&](CUI_Dialog& dialog) {
      isAsked = true;
      clickItem(dialog, kCancel);
    });
    {
      const StepProcess other = kOtherProgram.start();
      // Nothing can be concluded before the other program has really taken the keyboard, hence
      // ASSERT.
      ASSERT_TRUE(desk_->runUntil([] { return !gui::hasKeyboard(); }));
      othersEnter(kCaption, u"theirs");
      // Waits until the last key is more than 2.5 seconds old, so that recent typing can't be the
      // reason why nobody has been asked.
      desk_->runUntil([] { return gui::timeSinceKey() > std::chrono::milliseconds(2500); });
      EXPECT_FALSE(isAsked) << "what is typed there would go to the question";
    }
    // The other process has gone out of scope with the block. Now the question that was held back
    // has to appear.
    EXPECT_TRUE(desk_->runUntil([&] { return isAsked && !frontDialog(); }));
  }
};

const ProcessStep kTypingElsewhere("typingElsewhere", [](const StepArguments&) {
  // Constructing the fixture already starts the model, so the display has to be there before.
  ASSERT_TRUE(startXDisplay());
  EditsLeftOpen().TestBody();
});

TEST(OthersEditsElsewhere, AskNobodyWhoIsBusyInAnotherProgram) { EXPECT_TRUE(kTypingElsewhere.run()); }

// The clicks and keys come while the question is open and have to be sorted afterwards. "and "
// follows a click into the caption, so it belongs to the record asked about. "next" follows a
// click on the list, so it must not reach this caption, although the caption is clicked once more.
// After Discard the field holds "theirs", which makes "and theirs".
TEST_F(OthersEdits, WhatIsTypedForTheNextPictureDoesNotGoToTheOneAskedAbout) {
  open();
  type(kCaption, u"mine");
  othersEnter(kCaption, u"theirs");
  const CRecordListView& list = *desk_->window->GetCurrentRecordView()->GetRecordList();
  gui::Widget& caption = *desk_->contents().FindRow(kCaption)->GetEditor()->GetPlatformWindow();
  bool isAnswered = false;
  const WhenDialogShows user([&](CUI_Dialog& dialog) {
    const auto now = momentOfClick();
    clickLate(caption, {5, 5}, now);
    typeText(u"and ");
    clickLate(*list.GetPlatformWindow(), {5, 5}, now);
    clickLate(caption, {5, 5}, now);
    typeText(u"next");
    // The answer goes through thenRun() instead of being clicked at once, so that the input above
    // arrives while the question is still open.
    thenRun([&] {
      clickItem(dialog, kDiscard);
      isAnswered = true;
    });
  });
  // Saving has to wait for the kept input too, or "and " might not be in the field yet.
  ASSERT_TRUE(desk_->runUntil([&] { return isAnswered && !frontDialog() && !gui::isInputKept(); }));
  EXPECT_TRUE(desk_->contents().SaveChanges());
  EXPECT_EQ(storedText(kCaption), "and theirs");
}

TEST_F(OthersEdits, WhatIsTypedBehindAQuestionOfTheInformationWindowGoesToNoOtherField) {
  open();
  // This window has contents of its own. That is why type(), which uses those of the desk, can't
  // be used below.
  CInfoWindow* const window =
      CInfoWindow::OpenInfoWindow(*desk_->window, LayoutKind::kRecords, desk_->contents().GetShownItems().ids());
  CInfoContents& contents = window->GetInfoView()->GetContents();
  window->GetPlatformWindow()->activateWindow();
  settleEvents();
  contents.FocusRow(*contents.FindRow(kCaption));
  typeText(u"mine");
  settleEvents();
  gui::Widget& name = *contents.FindRow(kRecordName)->GetEditor()->GetPlatformWindow();
  bool isAnswered = false;
  const WhenDialogShows user([&](CUI_Dialog& dialog) {
    clickLate(name, {5, 5}, std::chrono::steady_clock::now());
    typeText(u"Heron");
    thenRun([&] {
      clickItem(dialog, kSave);
      isAnswered = true;
    });
  });
  EXPECT_TRUE(contents.ConfirmSaveChanges());
  ASSERT_TRUE(desk_->runUntil([&] { return isAnswered && !frontDialog() && !gui::isInputKept(); }));
  // Saves once more after the kept input has been handed out. Had "Heron" gone to the caption, it
  // would be stored now and the next line would fail.
  EXPECT_TRUE(contents.SaveChanges());
  EXPECT_EQ(storedText(kCaption), "mine");
}

TEST_F(OthersEdits, APictureIsTurnedAsOthersHaveLeftItAndReplacedOnlyWhenTold) {
  const auto othersPut = [this](uint32_t width, uint32_t height) {
    CInterfacePtr<IPixmap> picture;
    componentsFactory()->newPixmap(picture.out());
    // No pixels are set, as the test looks only at the dimensions.
    picture.as<IPixmapOperations>()->setFormat(24, width, height);
    const ShownItem item = stored();
    EXPECT_TRUE(item.writePicture(kThumbnail, picture) && item.store());
  };
  const auto storedWidth = [this] {
    uint32_t depth = 0;
    uint32_t width = 0;
    uint32_t height = 0;
    if (const auto picture = stored().readPicture(kThumbnail)) picture->getDimensions(&depth, &width, &height);
    return width;
  };
  const auto edit = [this](int32_t command) {
    CInfoItem& row = *desk_->contents().FindRow(kThumbnail);
    // ASSERT leaves only this lambda, not the test.
    ASSERT_TRUE(row.CanDo(command));
    row.Do(command);
  };
  open();
  othersPut(30, 20);
  // The row can be turned only once it shows a picture, so this waits until the one put there by
  // others has arrived.
  ASSERT_TRUE(desk_->runUntil([&] { return desk_->contents().FindRow(kThumbnail)->CanDo(kCmd_RotateRight); }));
  edit(kCmd_RotateRight);
  othersPut(50, 40);
  EXPECT_TRUE(desk_->contents().SaveChanges());
  // The picture shown was 30 by 20, and storing it turned would give a width of 20. Turning what
  // is stored now, 50 by 40, gives 40.
  EXPECT_EQ(storedWidth(), 40u);

  desk_->show({0});
  // Cut and not Clear, since Clear asks a question of its own. The picture counts as replaced
  // after it, so the edit can't be repeated on the picture of the others, and saving has to ask.
  edit(kCmd_Cut);
  othersPut(70, 60);
  bool isAsked = false;
  const WhenDialogShows user([&](CUI_Dialog& dialog) {
    isAsked = true;
    clickItem(dialog, kCancel);
  });
  EXPECT_FALSE(desk_->contents().SaveChanges());
  EXPECT_TRUE(isAsked);
  EXPECT_EQ(storedWidth(), 70u);
}

TEST_F(OthersEdits, WhereNobodyCanBeAskedATextGoesBehindTheirs) {
  open();
  type(kCaption, u"mine");
  othersEnter(kCaption, u"theirs");
  const ShownItem item = stored();
  CInfoItem& caption = *desk_->contents().FindRow(kCaption);
  // Nothing answers a dialog here. The text is put behind the one stored in the item: "theirs", a
  // "\r", then "mine".
  EXPECT_TRUE(caption.SaveValue(item, {.mode = SaveMode::kAfter, .besideOthers = true}) && item.store());
  EXPECT_EQ(storedText(kCaption), "theirs\rmine");
}

TEST_F(OthersEdits, ATextDoesNotGoToAnotherRecordThatHasTheNumberAfterAReconnection) {
  constexpr int32_t kCopy = 2;
  open();
  // Another creation time under the same number makes the record pass for a different one.
  const auto setCreation = [&](uint32_t time) {
    const ShownItem item = stored();
    ASSERT_TRUE(item.write(kRecordCreated, DateValue{time}) && item.store());
  };
  setCreation(500'000);
  // The contents have to take up the first creation time before anything is typed, or there would
  // be nothing to tell the second one from.
  desk_->contents().GoOn({stored().id()});
  type(kCaption, u"mine");
  const ShownItem another = stored();
  setCreation(1'000'000);
  // Emptied first, so that "mine" can get there only through the answer to the question.
  gui::setClipboardText(u"");
  const WhenDialogShows user([](CUI_Dialog& dialog) { clickItem(dialog, kCopy); });
  desk_->contents().GoOn({another.id()});
  EXPECT_TRUE(desk_->runUntil([] { return gui::clipboardText() == u"mine"; }));
  EXPECT_EQ(storedText(kCaption), "old");
}

TEST_F(OthersEdits, WhatWasTypedBeforeAReconnectionReplacesNothingNewUnasked) {
  open();
  desk_->window->GetPlatformWindow()->activateWindow();
  settleEvents();
  desk_->contents().FocusRow(*desk_->contents().FindRow(kCaption));
  othersEnter(kCaption, u"theirs");
  {
    // Behind a question, keys wait as they do while there is no connection.
    const WhenDialogShows user([&](CUI_Dialog& dialog) {
      // The keys come before GoOn(), so they were typed without sight of what it brings.
      typeText(u"mine");
      settleEvents();
      desk_->contents().GoOn({stored().id()});
      clickItem(dialog, kDialogOK);
    });
    dlgShowDialog(kDlgIconWarning, u"", kDlgOK);
  }
  ASSERT_TRUE(desk_->runUntil([] { return !gui::isInputKept(); }));
  bool isAsked = false;
  const WhenDialogShows user([&](CUI_Dialog& dialog) {
    isAsked = true;
    clickItem(dialog, kCancel);
  });
  // The record has been taken up again with "theirs" in it, but the kept keys are older than that.
  // Saving must therefore ask and not treat "theirs" as known.
  EXPECT_FALSE(desk_->contents().SaveChanges());
  EXPECT_TRUE(isAsked);
  EXPECT_EQ(storedText(kCaption), "theirs");
}

TEST_F(OthersEdits, ARecordKnowsAllThatSeveralPeopleRelateToItAtOnce) {
  constexpr int32_t kPeople = 4;
  constexpr int32_t kVariants = 25;
  open();
  const ShownItem master = stored();
  CAppEnv* const env = master.catalog().environment();
  CAssetXRefField relation;
  relation.appendAssetXRefThisCatalog(u"a", master.id().recordID, kVariantRelation);
  const auto bytes = relation.getData();
  // The threads share these bytes and only read them. Each variant names the same master.
  const auto relateSome = [&] {
    for (int32_t index = 0; index < kVariants; ++index) {
      CInterfacePtr<IAssetTag> tag;
      master.catalog().catalog->newAssetTag(tag.out());
      tag.as<IAssetInformation>()->setBinary(kRelatedMasterAssets, bytes.data(), bytes.size());
      EXPECT_TRUE(duSaveAssetTag(env, tag, tWriteMetaMode::kNeverAsk, false));
    }
  };
  std::vector<std::jthread> people;
  for (int32_t person = 0; person < kPeople; ++person) people.emplace_back(relateSome);
  // Destroying a jthread joins it, so all records are saved before the master is read.
  people.clear();

  CAssetXRefField related;
  related.setData(std::get<BytesValue>(stored().read(kRelatedSubAssets, BaseType::kData).value_or(BytesValue())));
  int32_t count = 0;
  // Returns true for each reference, so that the enumeration goes on to the end.
  related.enumerateXRefAssets([&](const CXString&, const CAssetXRefField::Reference&) { return ++count > 0; });
  // Each save also has to add its variant to the list of the master. If two threads read that list
  // and both wrote it back, one entry would be lost and the count would fall below 4 * 25 = 100.
  EXPECT_EQ(count, kPeople * kVariants);
}

TEST_F(OthersEdits, TheKeyboardStaysInItsFieldWhenAnotherFieldGoes) {
  open();
  desk_->window->GetPlatformWindow()->activateWindow();
  settleEvents();
  desk_->contents().FocusRow(*desk_->contents().FindRow(kCaption));
  ASSERT_EQ(stored().catalog().layout->deleteField(kDescription), S_OK);
  ASSERT_TRUE(desk_->runUntil([&] { return !desk_->contents().FindRow(kDescription); }));
  // There is no FocusRow() after the field has been deleted: the keys have to find the caption by
  // themselves.
  typeText(u"new ");
  settleEvents();
  EXPECT_TRUE(desk_->contents().SaveChanges());
  EXPECT_EQ(storedText(kCaption), "new old");
  // This time the cursor stands within the text, behind "new ". It has to stay there when the next
  // row goes, so that "and " makes "new and old".
  ASSERT_EQ(stored().catalog().layout->deleteField(kKeywords), S_OK);
  ASSERT_TRUE(desk_->runUntil([&] { return !desk_->contents().FindRow(kKeywords); }));
  typeText(u"and ");
  settleEvents();
  EXPECT_TRUE(desk_->contents().SaveChanges());
  EXPECT_EQ(storedText(kCaption), "new and old");
}

TEST_F(OthersEdits, ATextWhoseFieldHasGoneCanBeCopied) {
  constexpr int32_t kCopy = 2;
  open();
  type(kCaption, u"mine");
  type(kDescription, u"notes");
  ASSERT_EQ(stored().catalog().layout->deleteField(kCaption), S_OK);
  gui::setClipboardText(u"");
  const WhenDialogShows user([](CUI_Dialog& dialog) { clickItem(dialog, kCopy); });
  // Saving succeeds although the caption can't be stored any more: its text is copied, and the
  // description is stored as usual.
  EXPECT_TRUE(desk_->contents().SaveChanges());
  EXPECT_EQ(gui::clipboardText(), u"mine");
  EXPECT_EQ(storedText(kDescription), "notes");
}

}  // namespace

// What becomes of edits where others have been quicker.
#include "apps/folionix/info/info_contents.h"
#include "apps/folionix/info/info_test_support.h"
#include "apps/folionix/shell/commands.h"
#include "platform/gui/text_widget.h"
#include "tests/support/test_resources.h"

namespace {

using namespace info_testing;
using namespace record_field_uid;
using records_testing::OpenCatalog;

constexpr int32_t kReplace = 1;

class OthersEdits : public testing::Test {
 protected:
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

  void type(const GUID& field, std::u16string_view text) {
    desk_->window->GetPlatformWindow()->activateWindow();
    settleEvents();
    desk_->contents().FocusRow(*desk_->contents().FindRow(field));
    typeText(text);
    settleEvents();
  }

  ShownItem stored() const {
    ShownItems items(desk_->contents().GetCollectionData(), LayoutKind::kRecords);
    items.assign({desk_->contents().GetCollectionData().GetRecordAt(0).value()});
    return items.only().value();
  }
  void othersEnter(const GUID& field, const CXString& text) const {
    const ShownItem item = stored();
    EXPECT_TRUE(item.write(field, text) && item.store());
  }
  std::string storedText(const GUID& field) const {
    return std::get<CXString>(stored().read(field, BaseType::kString).value_or(CXString("-"))).toUtf8();
  }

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
    // Whoever was typing answers after a pause.
    gui::Timer later([] { pressKey("Return"); });
    const WhenDialogShows user([&](CUI_Dialog&) { later.startOnce(std::chrono::milliseconds(600)); });
    EXPECT_FALSE(desk_->contents().SaveChanges());
  }
  EXPECT_EQ(storedText(kCaption), "theirs");
  EXPECT_TRUE(desk_->contents().IsModified());

  othersEnter(kCaption, u"newer");
  int questions = 0;
  std::optional<WhenDialogShows> second;
  const WhenDialogShows first([&](CUI_Dialog& dialog) {
    ++questions;
    // While the question is open, the same happens again.
    othersEnter(kCaption, u"newest");
    second.emplace([&](CUI_Dialog& again) {
      ++questions;
      clickItem(again, kReplace);
    });
    clickItem(dialog, kReplace);
  });
  EXPECT_TRUE(desk_->contents().SaveChanges());
  EXPECT_EQ(questions, 2);
  EXPECT_EQ(storedText(kCaption), "mine");
}

TEST_F(OthersEdits, WhereNobodyCanBeAskedATextGoesBehindTheirs) {
  open();
  type(kCaption, u"mine");
  othersEnter(kCaption, u"theirs");
  const ShownItem item = stored();
  CInfoItem& caption = *desk_->contents().FindRow(kCaption);
  EXPECT_TRUE(caption.SaveValue(item, {.mode = SaveMode::kAfter, .besideOthers = true}) && item.store());
  EXPECT_EQ(storedText(kCaption), "theirs\rmine");
}

TEST_F(OthersEdits, ATextWhoseFieldHasGoneCanBeCopied) {
  constexpr int32_t kCopy = 2;
  open();
  type(kCaption, u"mine");
  type(kDescription, u"notes");
  ASSERT_EQ(stored().catalog().layout->deleteField(kCaption), S_OK);
  gui::setClipboardText(u"");
  const WhenDialogShows user([](CUI_Dialog& dialog) { clickItem(dialog, kCopy); });
  EXPECT_TRUE(desk_->contents().SaveChanges());
  EXPECT_EQ(gui::clipboardText(), u"mine");
  EXPECT_EQ(storedText(kDescription), "notes");
}

}  // namespace

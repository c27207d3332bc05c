// Where a text goes that is typed while its record can't be read, and what a preview says then.
#include "apps/folionix/info/info_contents.h"
#include "apps/folionix/info/info_test_support.h"
#include "apps/folionix/preview/preview_source.h"
#include "framework/text/text_field.h"
#include "interfaces/catalog/asset_information.h"
#include "tests/support/failing_disk.h"

namespace {

using namespace info_testing;
using namespace record_field_uid;

// These tests make the catalog file unreadable for a while and check that typed text still reaches
// the caption once values can be read again. The constructor fills a catalog with 200 large
// records, opens it and puts the keyboard into the caption. A FailingDisk disturbs reading for as
// long as it is in scope, so the tests go to a record inside that block and call waitForValues()
// after it. calls() proves that the disk was really asked and the record did not come from memory.
class OutOfReach : public testing::Test {
 protected:
  OutOfReach() {
    setenv("QT_QPA_PLATFORM", "offscreen", 0);
    {
      // So much that records far apart are not read together.
      const std::u16string notes(5000, u'x');
      records_testing::OpenCatalog catalog(path_);
      for (int32_t number = 0; number <= kLast; ++number) {
        catalog.add("name", [&](IAssetTag* tag) {
          queryInterface<IAssetInformation>(tag)->setString(kDescription, CXString(notes));
        });
      }
      catalog.collection->close();
    }
    desk_.emplace(std::vector{path_});
    desk_->show({0});
    desk_->window->GetPlatformWindow()->activateWindow();
    settleEvents();
    contents().FocusRow(*contents().FindRow(kCaption));
  }

  CInfoContents& contents() const { return desk_->contents(); }
  void type(std::u16string_view text) const {
    typeText(text);
    settleEvents();
  }
  void waitForValues() {
    // While a record can't be read there is one row or none, so more than one means that the real
    // rows are back.
    EXPECT_TRUE(desk_->runUntil([&] { return contents().GetRows().size() > 1 && !contents().IsLoading(); }));
  }
  // Looks at the field itself, not at what is stored. An editor of another kind makes the cast
  // throw.
  std::string shown(const GUID& field) const {
    return dynamic_cast<ZT_TextField_SingleLine&>(*contents().FindRow(field)->GetEditor()).GetTextAsString();
  }

  static constexpr int32_t kLast = 199;
  const records_testing::StartedModel model_;
  const TempFolder folder_;
  const std::string path_ = folder_ / "Test.kcf";
  std::optional<InfoDesk> desk_;
};

TEST_F(OutOfReach, APreviewTakesNoneForDeleted) {
  const CCollectionData& data = contents().GetCollectionData();
  const auto reasonFor = [&](const tRecordRec& record) {
    SelectedRecord source;
    CInterfacePtr<IAsset> asset;
    EXPECT_FALSE(findPreviewSource(data, record, &source, &asset));
    return takePreviewErrorText({}).toUtf8();
  };
  const tRecordRec last = data.GetRecordAt(kLast).value();
  // No record follows the last one, so its number plus one stands for a deleted record.
  const std::string deleted = reasonFor({last.catalogID, last.recordID + 1});
  const FailingDisk disk(path_);
  const std::string unread = reasonFor(last);
  EXPECT_GT(disk.calls(), 0);
  EXPECT_NE(unread, deleted);
}

TEST_F(OutOfReach, ItGoesOnInItsField) {
  int32_t position = kLast;
  for (const bool hasBegun : {false, true}) {
    const tRecordRec unread = contents().GetCollectionData().GetRecordAt(position).value();
    // The second round takes position 199 / 2 = 99, far from the records read so far, so that it
    // has to be read from the disk too.
    position /= 2;
    if (hasBegun) type(u"Old ");
    {
      const FailingDisk disk(path_);
      contents().GoOn({unread});
      EXPECT_GT(disk.calls(), 0);
      // GoOn() keeps the one row that is being typed in, unlike ShowItems() in the next test,
      // which leaves none.
      EXPECT_EQ(contents().GetRows().size(), 1u);
      type(u"Har");
    }
    waitForValues();
    type(u"bour");
    EXPECT_EQ(shown(kCaption), hasBegun ? "Old Harbour" : "Harbour");
    // Drops the edit, so that the next round starts without an unsaved text.
    contents().ResetModified();
  }
}

TEST_F(OutOfReach, TheNextRecordGetsItInTheSameField) {
  {
    const FailingDisk disk(path_);
    contents().ShowItems({contents().GetCollectionData().GetRecordAt(kLast).value()});
    EXPECT_GT(disk.calls(), 0);
    EXPECT_TRUE(contents().GetRows().empty());
  }
  waitForValues();
  type(u"Harbour");
  EXPECT_EQ(shown(kCaption), "Harbour");
}

}  // namespace

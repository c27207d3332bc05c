// Somebody who types texts for many records of a distant server, without waiting for it.
#include "apps/folionix/info/info_commands.h"
#include "apps/folionix/info/info_test_support.h"
#include "apps/folionix/shell/commands.h"
#include "base/product/product_info.h"
#include "framework/commander/commands.h"
#include "framework/text/text_field.h"
#include "tests/served/served_collection.h"
#include "tests/served/slow_line.h"
#include "tests/support/test_resources.h"

namespace {

using namespace std::chrono_literals;
using info_testing::InfoDesk;
using record_field_uid::kCaption;
using records_testing::OpenCatalog;
using records_testing::require;

/// In three groups, each of which takes the time of two answers.
constexpr size_t kRecords = 300;
constexpr auto kDelay = 150ms;

class DistantTyping : public ServedCollection {
 protected:
  DistantTyping() {
    {
      OpenCatalog catalog(file("Trip"));
      for (size_t index = 0; index < kRecords; ++index) catalog.add("r");
      catalog.collection->close();
    }
    Program adding({CATALOG_SERVER, "--folder", serverFolder_, "--add", "Trip.kcf"});
    EXPECT_EQ(adding.waitForEnd(), 0);
    start();
    const CXString address = configureFreePort();
    configurePortOf(address_);
    line_.emplace(portOf(address), port(), kDelay);
    // Or there would be no progress dialog.
    ProductInfo product = former_;
    product.hasUI = true;
    updSetInfo(product);
    desk_.emplace();
    desk_->open(connect(address, &server_));
  }
  ~DistantTyping() override {
    desk_.reset();
    server_->reset();
    updSetInfo(former_);
  }

  std::set<std::string> captions() const {
    std::set<std::string> found;
    const ShownItems& items = desk_->contents().GetShownItems();
    items.visitValues(items.ids(), std::array{kCaption}, [&](const ShownItem& item) {
      found.insert(std::get<CXString>(item.read(kCaption, BaseType::kString).value_or(CXString())).toUtf8());
      return true;
    });
    return found;
  }

  const ProductInfo former_ = productInfo();
  const records_testing::StartedModel model_;
  std::optional<SlowLine> line_;
  std::optional<InfoDesk> desk_;
  CRefPtr<CServer> server_;
};

TEST_F(DistantTyping, NothingIsLostOrAskedWhileManyRecordsAreReadAndSaved) {
  CInfoContents& contents = desk_->contents();
  desk_->window->DoMenuCommand(kCmd_SelectAll);
  require(desk_->runUntil([&] { return contents.GetShownItems().ids().size() == kRecords; }));
  EXPECT_TRUE(contents.IsLoading());
  contents.FocusRow(*contents.FindRow(kCaption));
  typeText(u"Anna");
  settleEvents();

  std::set<CUI_Dialog*> dialogs;
  gui::Timer user([&] {
    CUI_Dialog* const dialog = frontDialog();
    if (!dialog || !dialog->GetWindow()->IsVisible() || !dialogs.insert(dialog).second) return;
    EXPECT_EQ(dialog->GetWindow()->GetTitle_Unicode(), "Saving Changes");
    typeText(u" Meyer");
  });
  user.start(20ms);
  const auto start = SlowLine::Clock::now();
  desk_->window->DoMenuCommand(kCmd_SaveChanges);
  EXPECT_LT(SlowLine::Clock::now() - start, kRecords * 2 * kDelay) << "one by one";
  user.stop();
  EXPECT_EQ(dialogs.size(), 1u);
  EXPECT_EQ(captions(), std::set<std::string>{"Anna"});

  // There is no window manager to give the keyboard back.
  auto& field = dynamic_cast<ZT_TextField_SingleLine&>(*contents.FindRow(kCaption)->GetEditor());
  desk_->window->GetPlatformWindow()->activateWindow();
  settleEvents();
  ZT_M_Commander::SwitchTarget(&field);
  EXPECT_TRUE(desk_->runUntil([&] { return field.GetTextAsString() == "Anna Meyer"; })) << field.GetTextAsString();
  desk_->window->DoMenuCommand(kCmd_SaveChanges);
  EXPECT_EQ(captions(), std::set<std::string>{"Anna Meyer"});
}

}  // namespace

#include "access/database/database_dialogs.h"

#include "base/settings/prefs.h"
#include "tests/support/gui.h"
#include "tests/support/test_resources.h"

namespace {

using DatabaseDialogs = GuiTest;

TEST_F(DatabaseDialogs, OffersTheEngineThatWasChosenLast) {
  const InstalledEngine engines[] = {{GUID::generate(), u"First"}, {GUID::generate(), u"Second"}};
  CPrefs().setPrefString("LastSelectedEngine", u"Second");
  const WhenDialogShows user([](CUI_Dialog&) { pressKey("Return"); });
  EXPECT_EQ(askForEngine(engines), engines[1].id);
}

TEST_F(DatabaseDialogs, TakesTheWholeMinutesOfADelay) {
  int32_t minutes = 0;
  CXString message;
  const WhenDialogShows user([](CUI_Dialog&) {
    typeText(u"2.9");
    pressKey("Return");
  });
  EXPECT_TRUE(askDisconnectParams(&minutes, &message));
  EXPECT_EQ(minutes, 2);
}

}  // namespace

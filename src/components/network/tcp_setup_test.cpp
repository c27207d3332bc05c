#include "base/config/common_preferences.h"
#include "base/config/config_file.h"
#include "base/config/config_keys.h"
#include "components/network/tcp_protocol.h"
#include "tests/support/gui.h"
#include "tests/support/test_resources.h"

namespace {

using TCPSetup = GuiTest;

TEST_F(TCPSetup, StoresOnlyAConfirmedPortThatIsValid) {
  const auto setup = makeObject<CNetworkProtoTCP>().as<ISetup>();
  const auto enter = [&](std::u16string_view port, std::vector<std::string> keys) {
    const WhenDialogShows user([&](CUI_Dialog&) {
      typeText(port);
      for (const std::string& key : keys) pressKey(key);
    });
    return setup->showSetup();
  };
  writeTestFile(
      configFilePath(ConfigFolder::kUser, u"client.xml").toUtf8(),
      "<Config xmlns='" + CXString(config::kClient.namespaceURI).toUtf8() + "'><Threads>2</Threads></Config>");
  EXPECT_EQ(enter(u"4000", {"Escape"}), E_FAIL);
  EXPECT_EQ(enter(u"70000", {"Return", "Escape"}), E_FAIL);
  EXPECT_EQ(CCommonPreferences::getClientPort(), CCommonPreferences::getDefaultPort());
  EXPECT_EQ(enter(u"4000", {"Return"}), S_OK);
  ASSERT_TRUE(CCommonPreferences::load());
  EXPECT_EQ(CCommonPreferences::getClientPort(), 4000);
}

}  // namespace

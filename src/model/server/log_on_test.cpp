#include "base/settings/prefs.h"
#include "framework/controls/combo_popup_menu.h"
#include "framework/text/text_field.h"
#include "model/server/auto_collection_server_list.h"
#include "model/server/connect_to_server_dialog.h"
#include "model/server/set_password_dialog.h"
#include "platform/com/com_object.h"
#include "services/network/remote_address_popup.h"
#include "tests/support/gui.h"
#include "tests/support/gui_input.h"
#include "tests/support/test_resources.h"

namespace {

using Entry = tAutoCollectionServerListEntry;

std::vector<Entry> entriesOf(CPersistentAutoCollectionServerList list) {
  std::vector<Entry> entries;
  for (Entry entry; list.getIndEntry(static_cast<int32_t>(entries.size()), &entry);) entries.push_back(entry);
  return entries;
}

TEST(AutoCollectionServerList, StoresEachLogOnOnceAndNoPasswordThatIsAskedFor) {
  const Entry a{"a", "S", "U", "one", false};
  const Entry c{"c", "S", "V", "three", false};
  CPersistentAutoCollectionServerList list;
  for (const Entry& entry : {a, a, Entry{"b", "S", "U", "two", true}, c}) ASSERT_TRUE(list.addUnique(entry));
  EXPECT_TRUE(list.removeUnique("A") && list.removeDuplicateServerEntries_Temp());
  EXPECT_EQ(entriesOf(list), (std::vector<Entry>{{"a", "S", "U", "one", true}, c}));
  EXPECT_EQ(entriesOf({}), (std::vector<Entry>{a, {"b", "S", "U", "", true}, c}));

  ASSERT_TRUE(CPrefs().setPrefBinary("AutoCollectionServerList_v2", "damaged", 7));
  int32_t count = 0;
  EXPECT_FALSE(CPersistentAutoCollectionServerList().getCount(&count));
}

using LogOnDialogs = GuiTest;

TEST_F(LogOnDialogs, RememberThePasswordOnlyWhileAskedTo) {
  enum Item { kAddress = 6, kUser = 9, kPassword = 10, kRemember = 11 };
  const auto ask = [](std::function<void(CUI_Dialog&)> fillIn) {
    const WhenDialogShows user([&](CUI_Dialog& dialog) {
      fillIn(dialog);
      thenRun([&dialog] { dialog.EndDialog(kDialogOK); });
    });
    CXString address, name, password;
    EXPECT_TRUE(CConnectToServerDialog::GetLoginParams(&address, &name, &password));
    return (address + u'/' + name + u'/' + password).toUtf8();
  };
  ask([](CUI_Dialog& dialog) {
    dialog.SetItemText(kAddress, "host");
    dialog.SetItemText(kUser, "ann");
    dialog.SetItemText(kPassword, "sécret");
    dialog.SetCheckValue(kRemember, kCheckOn);
  });
  EXPECT_EQ(ask([](CUI_Dialog&) { typeText(u"sécret"); }), "host/ann/sécret") << "typed although it is there";
  const auto typeBehind = [](CUI_Dialog& dialog) {
    dialog.GetItemPane<ZT_TextField_SingleLine>(kPassword)->SetSelection(6, 6);
    typeText(u"sécret");
  };
  EXPECT_EQ(ask(typeBehind), "host/ann/sécret") << "typed after a click into it";
  EXPECT_EQ(ask([](CUI_Dialog& dialog) { dialog.SetCheckValue(kRemember, kCheckOff); }), "host/ann/sécret");
  EXPECT_EQ(CPrefs().getPrefBinarySize("LastUsedPassword"), 0u);

  // The server of that name may be somebody else's.
  const auto change = [&](std::initializer_list<std::pair<Item, const char*>> changes) {
    ask([](CUI_Dialog& dialog) {
      dialog.SetItemText(kAddress, "host");
      dialog.SetItemText(kUser, "ann");
      dialog.SetItemText(kPassword, "sécret");
      dialog.SetCheckValue(kRemember, kCheckOn);
    });
    return ask([&](CUI_Dialog& dialog) {
      for (const auto& [item, text] : changes) dialog.SetItemText(item, text);
    });
  };
  EXPECT_EQ(change({{kAddress, "other"}}), "other/ann/");
  EXPECT_EQ(change({{kUser, "bob"}}), "host/bob/");
  EXPECT_EQ(change({{kPassword, "typed"}, {kAddress, "other"}}), "other/ann/typed");

  ask([](CUI_Dialog& dialog) {
    dialog.SetItemText(kAddress, "host");
    dialog.SetItemText(kUser, "ann");
    dialog.SetItemText(kPassword, "sécret");
  });
  const auto confirm = [](CUI_Dialog& dialog) { dialog.EndDialog(kDialogOK); };
  const auto openFileOf = [&](CXString address, CXString name) {
    const WhenDialogShows user(confirm);
    CXString password;
    EXPECT_TRUE(CConnectToServerDialog::CompleteLoginOfFile(&address, &name, &password));
    return (address + u'/' + name + u'/' + password).toUtf8();
  };
  EXPECT_EQ(openFileOf("host", "ann"), "host/ann/sécret");
  EXPECT_EQ(openFileOf("host", "colleague"), "host/ann/sécret");
  EXPECT_EQ(openFileOf("other", "colleague"), "other/colleague/");

  // Each server's own, and that of a user who has none.
  ask([](CUI_Dialog& dialog) {
    dialog.SetItemText(kAddress, "second");
    dialog.SetItemText(kUser, "eve");
    dialog.SetItemText(kPassword, "");
    dialog.EnableButtons();
    dialog.SetCheckValue(kRemember, kCheckOn);
  });
  EXPECT_EQ(CConnectToServerDialog::GetRememberedPassword("host", "ann"), CXString("sécret"));
  EXPECT_EQ(CConnectToServerDialog::GetRememberedPassword("second", "eve"), CXString());
  EXPECT_EQ(CConnectToServerDialog::GetRememberedPassword("host", "eve"), std::nullopt);
  CConnectToServerDialog::ReplaceRememberedPassword("second", "eve", "", nullptr);
  EXPECT_EQ(CConnectToServerDialog::GetRememberedPassword("second", "eve"), std::nullopt);
  ask([](CUI_Dialog& dialog) { dialog.SetCheckValue(kRemember, kCheckOff); });
  CPrefs().setPrefBool(CConnectToServerDialog::kRememberPasswordPreference, true);
  EXPECT_EQ(CConnectToServerDialog::GetRememberedPassword("host", "ann"), std::nullopt);

  // An administrator helps at somebody's computer, twice. The box has been ticked by its owner.
  const auto logOnAs = [&](const char* host, const char* name, bool ticks) {
    ask([&](CUI_Dialog& dialog) {
      dialog.SetItemText(kAddress, host);
      dialog.SetItemText(kUser, name);
      dialog.SetItemText(kPassword, "secret");
      dialog.EnableButtons();
      if (ticks) dialog.SetCheckValue(kRemember, kCheckOn);
    });
    return CConnectToServerDialog::GetRememberedPassword(host, name).has_value();
  };
  EXPECT_TRUE(logOnAs("second", "ann", true) && logOnAs("host", "ann", false));
  EXPECT_FALSE(logOnAs("host", "admin", false) || logOnAs("host", "admin", false));
  EXPECT_EQ(CConnectToServerDialog::GetRememberedPassword("host", "ann"), std::nullopt) << "he would get in as her";
  EXPECT_EQ(CConnectToServerDialog::GetRememberedPassword("second", "ann"), CXString("secret"));
  EXPECT_TRUE(logOnAs("second", "ann", false)) << "her tick has not passed with his log-on";
  EXPECT_TRUE(logOnAs("third", "ann.smith", true) && logOnAs("second", "ann", false)) << "nor with another own name";

  const WhenDialogShows user(confirm);
  CXString address = "other", name = "bob", password = "own";
  EXPECT_TRUE(CConnectToServerDialog::GetLoginParams(&address, &name, &password));
  EXPECT_TRUE(address == u"other" && name == u"bob" && password == u"own") << "not those of the last log-on";
}

/// A network with one server, which calls that machine `name`, and says that `name` has the address `leadsTo`.
struct OneServer final
    : ComObject<IConnectionManager, IConnectionManager7, IConnectionMgrServices, IConnectionMgrServices2> {
  static constexpr char16_t kAddress[] = u"192.0.2.1";

  OneServer(const char* name, const char* leadsTo) : name_(name), leadsTo_(leadsTo) {}

  HRESULT start(const CLSID&, bool, bool, bool) override { return E_FAIL; }
  HRESULT shutdown(uint32_t) override { return S_OK; }
  HRESULT registerServerObject(const CLSID&, IMessageSink*) override { return E_FAIL; }
  HRESULT connect(const CLSID&, const CLSID&, const CXString&, IUserInfo*, IUnknown**) override { return E_FAIL; }
  HRESULT searchServers(const CLSID&, int32_t* search) override {
    *search = 1;
    return S_OK;
  }
  HRESULT getServer(int32_t, CXString*, int32_t*, CXString*) override { return S_FALSE; }
  HRESULT service(uint32_t) override { return S_OK; }
  HRESULT showProtocolSetup() override { return S_OK; }
  HRESULT getNextServer(int32_t, CXString* name, uint32_t*, uint32_t*) override {
    *name = kAddress;
    return S_OK;
  }
  HRESULT getActivity(double*) override { return E_FAIL; }
  HRESULT addressToName(const CXString&, CXString* named) override {
    *named = name_;
    return S_OK;
  }
  HRESULT resolveAddress(const CXString& address, CXString* numeric) override {
    *numeric = address == name_ ? leadsTo_ : address;
    return numeric->isEmpty() ? E_FAIL : S_OK;
  }

 private:
  const CXString name_;
  const CXString leadsTo_;
};

TEST_F(LogOnDialogs, OfferNamesThatLeadToTheirServersAndKeepTheGivenAddress) {
  const auto offeredFor = [](const char* name, const char* leadsTo) {
    CXString offered;
    const WhenDialogShows user([&](CUI_Dialog& dialog) {
      constexpr int32_t kAddressField = 6;
      auto* const menu = dialog.GetItemPane<ZT_ComboPopupMenu>(kAddressField);
      CRemoteAddressPopup servers(makeObject<OneServer>(name, leadsTo), false);
      servers.initialize(menu);
      servers.setAddressText(OneServer::kAddress);
      servers.CheckServers();
      offered = menu->GetMenuItemText_Unicode(1);
      EXPECT_EQ(servers.getAddressText(), OneServer::kAddress);
      dialog.EndDialog(kDialogCancel);
    });
    CXString address, userName, password;
    CConnectToServerDialog::GetLoginParams(&address, &userName, &password);
    return offered.toUtf8();
  };
  EXPECT_EQ(offeredFor("files", "192.0.2.1"), "files");
  EXPECT_EQ(offeredFor("nowhere", ""), "192.0.2.1");
  EXPECT_EQ(offeredFor("somebody-elses", "192.0.2.9"), "192.0.2.1");
}

TEST_F(LogOnDialogs, TakeANewPasswordThatIsRepeated) {
  tPasswordRec passwords{.server = "host"};
  const WhenDialogShows user([](CUI_Dialog&) {
    for (const auto* text : {u"old", u"new"}) {
      typeText(text);
      pressKey("Tab");
    }
    typeText(u"new");
    pressKey("Return");
  });
  EXPECT_EQ(CDlgSetPassword::DoDlgSetPassword(&passwords), kDialogOK);
  EXPECT_TRUE(passwords.oldPassword == u"old" && passwords.newPassword == u"new");
}

}  // namespace

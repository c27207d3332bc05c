#include "base/values/pack_access.h"
#include "engine/commands/commands_error.h"
#include "engine/commands/db_selector.h"
#include "engine/commands/remote_properties.h"
#include "interfaces/database/remote_file_manager.h"
#include "platform/system/file_system.h"
#include "tests/support/file_dialog_input.h"
#include "tests/support/gui.h"
#include "tests/support/loopback.h"
#include "tests/support/results.h"
#include "tests/support/test_catalog.h"
#include "tests/support/test_resources.h"

namespace {

using CatalogDialogs = GuiTest;

TEST(CatalogCommands, RefusesBackupsThatAreNotFullAndFilesThatAreNoCatalog) {
  const TestCatalog catalog;
  const auto commands = makeObject<CDBSelector>();
  const std::string target = catalog.folder().write("Old.bak", "precious");
  EXPECT_FAILS(commands->backupCatalogSilent(catalog.get(), target, u""), CatalogError::kNotSupported);
  EXPECT_FAILS(commands->backupCatalogSilent(catalog.get(), target, u"quick"), CommandError::kUnknownBackupKind);
  CInterfacePtr<IDatabase> opened;
  EXPECT_FAILS(commands->openCatalogFile(newFileRef(target), opened.out()), CommandError::kNotACatalog);
  EXPECT_EQ(readTestFile(target), "precious");
}

TEST(CatalogCommands, WritesSizesWithAboutFourDigits) {
  const std::pair<int32_t, const char*> cases[] = {{0, "0 B"},           {9, "9216 B"},        {10, "10 kB"},
                                                   {10'001, "9.767 MB"}, {20'000, "19.53 MB"}, {200'000, "195.3 MB"}};
  for (const auto& [kilobytes, text] : cases) EXPECT_EQ(kilobytesToText(kilobytes).toUtf8(), text);
}

TEST(CatalogCommands, TheServerEndReportsAndChangesTheSaveMode) {
  const TestCatalog catalog;
  const auto stub = makeObject<CQorDBPropDlgServer>();
  CInterfacePtr<IPack> reply;
  CInterfacePtr<IMessageSink> sink;
  const auto send = [&](int32_t code) {
    return stub->handleMessage(nullptr, code, nullptr, nullptr, reply.out(), sink.out());
  };
  EXPECT_FAILS(send("Get "_fcc), CommandError::kNoPeer);
  ASSERT_OK(stub->setBaseObject(catalog.get()));
  for (const bool atOnce : {false, true}) {
    ASSERT_OK(send(atOnce ? "Flus"_fcc : "!Fls"_fcc));
    ASSERT_OK(send("Get "_fcc));
    EXPECT_EQ(packs::find<bool>(reply, "Flus"_fcc), atOnce);
  }
}

TEST_F(CatalogDialogs, APathIsTrimmedAndOfferedAgain) {
  const auto commands = makeObject<CDBSelector>();
  CXString path;
  const auto confirm = [&](std::u16string_view typed) {
    const WhenDialogShows user([&](CUI_Dialog&) {
      typeText(typed);
      pressKey("Return");
    });
    return commands->askNewPath(&path);
  };
  for (const char16_t* typed : {u" /srv/Summer 26 ", u" /srv/Summer 26.kcf "}) {
    ASSERT_OK(confirm(typed));
    ASSERT_OK(confirm(u""));
    EXPECT_EQ(path, u"/srv/Summer 26.kcf");
  }
  EXPECT_FAILS(confirm(u" "), CommandError::kNoPathTyped);
}

/// A server that knows what lies at one path, and does not tell about another.
struct FilesOfServer final : ComObject<IRemoteFileManager> {
  HRESULT getFileInfo(const CXString& path, IPack** information) override {
    if (path == u"/srv/There.kcf") return newRecordPack().handOut(information);
    return path == u"/hidden/a.kcf" ? fail(Error::kFileAccessDenied) : fail(Error::kFileNotFound);
  }
  HRESULT getPlatform(int32_t*) override { return E_FAIL; }
  HRESULT listFolder(const CXString&, int32_t, int32_t, const CXString&, IPack**) override { return E_FAIL; }
  HRESULT listVolumes(IPack**) override { return E_FAIL; }
  HRESULT getCurrentFolder(CXString*) override { return E_FAIL; }
  HRESULT createFolder(const CXString&, int32_t, int32_t, CXString*) override { return E_FAIL; }
  HRESULT deleteFolder(const CXString&) override { return E_FAIL; }
  HRESULT renameFolder(const CXString&, const CXString&) override { return E_FAIL; }
};

TEST_F(CatalogDialogs, AFileOnTheServerIsOnlyReplacedAfterAQuestion) {
  const auto commands = makeObject<CDBSelector>();
  const auto files = makeObject<FilesOfServer>();
  int32_t questions = 0;
  const auto choose = [&](const char16_t* typed, bool agrees, auto ask) {
    std::optional<WhenDialogShows> next;
    const WhenDialogShows user([&](CUI_Dialog&) {
      typeText(typed);
      pressKey("Return");
      thenRun([&] {
        next.emplace([&](CUI_Dialog& question) {
          ++questions;
          if (agrees) return clickItem(question, kDialogOK);
          pressKey("Return");
        });
      });
    });
    CXString path;
    return ask(&path);
  };
  const auto clone = [&](CXString* path) { return commands->askClonePath(files, path); };
  const auto copy = [&](CXString* path) { return commands->askCopyPath(files, path); };
  const auto backUp = [&](CXString* path) { return commands->askBackupPath(files, path, nullptr, nullptr); };
  EXPECT_OK(choose(u"/srv/New", false, clone));
  EXPECT_EQ(questions, 0);
  EXPECT_FAILS(choose(u"/srv/There", false, clone), Error::kUserCancel);
  EXPECT_FAILS(choose(u"/srv/There", false, copy), Error::kUserCancel);
  EXPECT_FAILS(choose(u"/srv/There.kcf", false, backUp), Error::kUserCancel);
  EXPECT_FAILS(choose(u"/hidden/a", false, copy), Error::kUserCancel);
  EXPECT_EQ(questions, 4);
  EXPECT_OK(choose(u"/srv/There.kcf", true, backUp));
}

TEST_F(CatalogDialogs, TheBackupOfOneCatalogIsNotProposedForThatOfAnother) {
  const auto commands = makeObject<CDBSelector>();
  const auto files = makeObject<FilesOfServer>();
  const auto backUp = [&](const CXString& catalog, const char16_t* typed) {
    const WhenDialogShows user([&](CUI_Dialog&) {
      typeText(typed);
      pressKey("Return");
    });
    CXString path = catalog;
    commands->askBackupPath(files, &path, nullptr, nullptr);
    uerIgnoreError();
    return path;
  };
  EXPECT_EQ(backUp(u"/srv/Birds.kcf", u"/srv/Birds.bak"), u"/srv/Birds.bak");
  EXPECT_EQ(backUp(u"/srv/Trips.kcf", u""), u"");
  EXPECT_EQ(backUp(u"/srv/Birds.kcf", u""), u"/srv/Birds.bak");
}

TEST_F(CatalogDialogs, CommandsWorkOnTheFileThatTheUserNames) {
  const TempFolder folder;
  const auto commands = makeObject<CDBSelector>();
  const auto choose = [&](const char* name) { answerFileDialog(folder / name); };
  CInterfacePtr<IDatabase> catalog;
  auto window = WindowChoice::kNewWindow;
  choose("New");
  ASSERT_OK(commands->newCatalog(catalog.out(), &window));
  EXPECT_EQ(window, WindowChoice::kCurrentWindow);
  choose("Copy 2026.08");
  ASSERT_OK(commands->copyCatalog(catalog));
  choose("Saved.bak");
  ASSERT_OK(commands->backupCatalog(catalog));
  answerFileDialog("");
  EXPECT_EQ(commands->backupCatalog(catalog), E_FAIL);
  ASSERT_OK(catalog->setCatalogName(u"Season 2024/25"));
  confirmFileDialog();
  EXPECT_OK(commands->copyCatalog(catalog));
  EXPECT_TRUE(platform::exists(folder / "Copy of Season 2024_25.kcf"));

  for (const auto& [file, expected] : {std::pair{"Copy 2026.08.kcf", u"Copy of New"}, {"Saved.bak", u"New"}}) {
    choose(file);
    ASSERT_OK(commands->openCatalog(catalog.out()));
    CXString name;
    ASSERT_OK(catalog->getCatalogName(&name));
    EXPECT_EQ(name, expected);
  }
}

TEST_F(CatalogDialogs, OnlyTheFormerBackupOfACatalogIsProposedForReplacement) {
  const TempFolder folder;
  const auto commands = makeObject<CDBSelector>();
  CInterfacePtr<IDatabase> catalogs[2];
  for (const auto& [index, name] : {std::pair{0, "Untitled Catalog"}, {1, "Copy of Trips"}}) {
    answerFileDialog(folder / name);
    ASSERT_OK(commands->newCatalog(catalogs[index].out()));
    ASSERT_OK(catalogs[index]->setCatalogName(u"Trips"));
  }
  answerFileDialog(folder / "Copy of Trips.bak");
  ASSERT_OK(commands->backupCatalog(catalogs[0]));

  const auto proposed = [&](auto command) {
    std::string name;
    declineFileDialog(&name);
    EXPECT_EQ(command(), E_FAIL);
    return name;
  };
  CInterfacePtr<IDatabase> made;
  EXPECT_EQ(proposed([&] { return commands->backupCatalog(catalogs[0]); }), "Copy of Trips.bak");
  EXPECT_EQ(proposed([&] { return commands->backupCatalog(catalogs[1]); }), "Copy of Trips 2.bak");
  EXPECT_EQ(proposed([&] { return commands->copyCatalog(catalogs[1]); }), "Copy of Trips 2");
  EXPECT_EQ(proposed([&] { return commands->newCatalog(made.out()); }), "Untitled Catalog 2");
}

TEST_F(CatalogDialogs, AdvancedSettingsStoreTheSaveMode) {
  const TestCatalog catalog;
  const auto settings = catalog.as<IQorDBSettings>();
  ASSERT_OK(settings->setSaveMode(true));
  const WhenDialogShows user([](CUI_Dialog&) {
    pressKey("Alt+L");
    pressKey("Return");
  });
  ASSERT_OK(catalog->showPropertiesDialog(0));
  EXPECT_FALSE(CatalogFigures::of(settings).value().savesAtOnce);
}

TEST_F(CatalogDialogs, AdvancedSettingsReachACatalogOnAServer) {
  const TestCatalog catalog;
  const auto settings = catalog.as<IQorDBSettings>();
  const auto stub = makeObject<CQorDBPropDlgServer>();
  ASSERT_OK(settings->setSaveMode(true));
  ASSERT_OK(stub->setBaseObject(settings));
  const CXString address = configureFreePort();
  const auto server = startConnectionManager(true);
  const auto client = startConnectionManager(false);
  ASSERT_TRUE(server && client);
  ASSERT_OK(server->registerServerObject(CLSID_QorDBPropDlgServer,
                                         makeObject<FunctionSink>([&](int32_t code, IPack* request, IPack** reply) {
                                           return stub->handleMessage(nullptr, code, request, nullptr, reply, nullptr);
                                         })));

  const WhenDialogShows user([](CUI_Dialog&) {
    pressKey("Alt+L");
    pressKey("Return");
  });
  CInterfacePtr<IUnknown> proxy;
  EXPECT_OK(
      client->connect(CLSID_QorDBPropDlgClient, CLSID_QorDBPropDlgServer, address, newUser(u"ann", u""), proxy.out()));
  const CatalogFigures served = CatalogFigures::of(settings).value();
  EXPECT_FALSE(served.savesAtOnce);
  const auto fetched = proxy.as<IQorDBSettings>();
  EXPECT_TRUE(fetched && CatalogFigures::of(fetched).value().required == served.required && served.required > 0);
  client->shutdown(0);
  server->shutdown(0);
}

TEST_F(CatalogDialogs, TheNameOfABackupFollowsItsType) {
  const TestCatalog catalog;
  for (const auto& [typed, type, made] : {std::tuple{"a.kcf", 0, "a.bak"}, {"b.bak", 1, "b.kcf"}}) {
    answerFileDialog(catalog.folder() / typed, type);
    ASSERT_OK(makeObject<CDBSelector>()->backupCatalog(catalog.get()));
    EXPECT_TRUE(platform::exists(catalog.folder() / made)) << made;
    EXPECT_FALSE(platform::exists(catalog.folder() / typed)) << typed;
  }
}

}  // namespace

// Backups, copies and recovery bring back what they promise, and nothing else.
#include <gmock/gmock.h>
#include <sched.h>

#include <cstdlib>
#include <filesystem>

#include "apps/folionix/records/record_transfer.h"
#include "apps/folionix/records/record_view.h"
#include "apps/folionix/shell/application.h"
#include "apps/folionix/shell/catalog_files.h"
#include "apps/folionix/shell/collection_window.h"
#include "apps/folionix/shell/commands.h"
#include "apps/folionix/shell/properties_dialog.h"
#include "base/error/error.h"
#include "interfaces/assets/relations.h"
#include "model/catalog/catalog.h"
#include "model/catalog/same_catalog.h"
#include "model/collection/multi_catalog_collection.h"
#include "model/files/collection_file.h"
#include "model/record/records_test_support.h"
#include "operations/catalogs/catalog_helpers.h"
#include "operations/saving/record_saving.h"
#include "platform/system/file_system.h"
#include "services/databases/unsaved_changes.h"
#include "tests/support/failing_disk.h"
#include "tests/support/gui.h"
#include "tests/support/second_process.h"
#include "tests/support/test_resources.h"

using records_testing::OpenCatalog;
using records_testing::require;
using testing::ElementsAre;

namespace {

using IDs = std::vector<int32_t>;

class WaysBack : public GuiTest {
 protected:
  ~WaysBack() override {
    for (const auto& each : opened) {
      if (const auto window = each.lock()) window->DoClose();
      runUntil([&] { return each.expired(); });
    }
  }

  CCollectionWindow* open(CMultiCatalogCollection* collection, const CCollectionSpec* spec, const CXString& file = {}) {
    auto* window = new CCollectionWindow(&application);
    window->SetCollectionFile(file);
    require(window->OpenCollection(collection, spec));
    opened.push_back(window->GetWeakPointer());
    settleEvents();
    return window;
  }

  CCollectionWindow* openCatalog(const std::string& path) {
    CRefPtr<CMultiCatalogCollection> collection;
    require(CMultiCatalogCollection::createLocalMultiCatalogCollection(collection.out()) &&
            collection->addCatalogCollection(shell::openCatalogFile(path)));
    return open(collection, nullptr);
  }

  CCollectionWindow* openSaved(const std::string& path) {
    CCollectionSpec spec;
    CRefPtr<CMultiCatalogCollection> collection;
    require(CCollectionFileMCC::LoadUnicode(path, &spec, collection.out(), nullptr));
    return open(collection, &spec, path);
  }

  void close(CCollectionWindow* window) {
    const auto alive = window->GetWeakPointer();
    window->DoClose();
    require(runUntil([&] { return alive.expired(); }));
  }

  static std::vector<tRecordRec> recordsOf(CCollectionWindow* window, const IDs& ids) {
    int32_t catalog = 0;
    window->GetCatalogAt(0, &catalog);
    std::vector<tRecordRec> records;
    for (const int32_t id : ids) records.push_back({catalog, id});
    return records;
  }

  static IDs shownIn(CCollectionWindow* window) {
    std::vector<tRecordRec> records;
    require(window->GetCollection()->getFoundRecords(&records));
    IDs ids;
    for (const tRecordRec& record : records) ids.push_back(record.recordID);
    return ids;
  }

  /// Adds a record for each date.
  void add(std::initializer_list<uint32_t> dates) const {
    OpenCatalog catalog(path, !platform::exists(path));
    for (const uint32_t date : dates) {
      catalog.add("of " + std::to_string(date), [&](IAssetTag* tag) {
        require(SUCCEEDED(queryInterface<IAssetInformation>(tag)->setDate(record_field_uid::kRecordCreated, date)));
      });
    }
    catalog.collection->reset();
  }

  static void copy(const std::string& from, const std::string& to) {
    std::filesystem::copy_file(from, to, std::filesystem::copy_options::overwrite_existing);
  }

  records_testing::StartedModel model;
  TempFolder folder;
  const std::string path = folder / "Photos.kcf";
  std::vector<std::weak_ptr<ZT_Window>> opened;
};

TEST_F(WaysBack, ACollectionShowsNoOtherPhotosAfterABackupWasPutBack) {
  const std::string backup = folder / "Backup.kcf";
  const std::string newer = folder / "Newer.kcf";
  const std::string best = folder / "Best.kfe";
  add({1001, 1002});
  copy(path, backup);
  add({1003});
  CCollectionWindow* window = openCatalog(path);
  require(window->GetCollection()->showRecords(recordsOf(window, {3, 1})) && window->SaveCollectionAs(best));
  close(window);
  copy(path, newer);

  copy(backup, path);
  add({2003, 2004});
  window = openSaved(best);
  EXPECT_THAT(shownIn(window), ElementsAre(1));
  // Added by hand, it is meant.
  require(window->GetCollection()->addRecords(recordsOf(window, {4}), nullptr, false));
  close(window);
  window = openSaved(best);
  EXPECT_THAT(shownIn(window), ElementsAre(1, 4));
  close(window);

  copy(newer, path);
  EXPECT_THAT(shownIn(openSaved(best)), ElementsAre(3, 1));
}

TEST_F(WaysBack, ABackupOpensThatWasPutInThePlaceOfAnOpenCatalog) {
  const std::string backup = folder / "Backup.kcf";
  const std::string putAway = folder / "Put away.kcf";
  add({1001});
  copy(path, backup);
  add({1002});
  CCollectionWindow* const window = openCatalog(path);
  std::filesystem::rename(path, putAway);
  copy(backup, path);
  EXPECT_TRUE(window->HasCatalog(putAway));
  EXPECT_FALSE(window->HasCatalog(path));
  CCollectionWindow* const restored = openCatalog(path);
  EXPECT_THAT(shownIn(restored), ElementsAre(1));
  const auto expectApart = [&] {
    // Else the IDs of the one's records would mean other records of the other.
    window->DoMenuCommand(kCmd_SelectAll);
    window->DoMenuCommand(kCmd_Copy);
    const gui::DataBytes ids = gui::clipboardData(record_transfer::idFormat()).value();
    const auto listed = record_transfer::unpackIDs(*restored->GetFirstRecordView()->GetCollectionData(), ids);
    EXPECT_TRUE(listed.own.empty() && listed.foreignCount == 2);
    const auto catalogIn = [](CCollectionWindow* shown) { return shown->GetCatalogAt(0)->peekICatalog(); };
    EXPECT_FALSE(isSameCatalog(catalogIn(window), catalogIn(restored)));
    EXPECT_FALSE(isSameCatalog(catalogIn(restored), catalogIn(window)));
  };
  expectApart();
  const std::string best = folder / "Best.kfe";
  require(window->GetCollection()->showRecords(recordsOf(window, {2})) && window->SaveCollectionAs(best));
  EXPECT_THAT(shownIn(openSaved(best)), ElementsAre(2));

  std::filesystem::rename(backup, putAway);
  EXPECT_FALSE(window->HasCatalog(putAway));
  EXPECT_THAT(shownIn(openCatalog(putAway)), ElementsAre(1));
  window->GetFirstRecordView()->FindRecords();
  expectApart();
}

const ProcessStep kBackupDisk("backupDisk", [](const StepArguments& arguments) {
  const auto runsShell = [](const std::string& commands) { return std::system(commands.c_str()) == 0; };
  // The disks have the same name, and so the same place.
  const auto plugIn = [&](const std::string& disk) {
    const std::string device = "/dev/" + disk;
    return runsShell("umount -l /media/disk 2>/dev/null; touch " + device + " && ln -sf " + device +
                     " /dev/disk/by-uuid/ && mount -t tmpfs " + device + " /media/disk");
  };
  if (::unshare(CLONE_NEWNS) != 0 ||
      !runsShell("mount --make-rprivate / && cp -a /dev/null " + arguments[0] + " && mount -t tmpfs none /dev && mv " +
                 arguments[0] +
                 "/null /dev/ && mkdir -p /dev/disk/by-uuid && mount -t tmpfs none /media && "
                 "mkdir /media/disk") ||
      !plugIn("main")) {
    GTEST_SKIP() << "may not mount";
  }
  const records_testing::StartedModel model;
  const ZT_Startup startup(nullptr, u"", gui::WindowState::kNormal, true);
  CApplication application({}, nullptr);
  ZT_M_Commander::SwitchTarget(&application);
  application.SetMainFrameWindow(new ZT_MDIMainWindow(&application, {20, 20}, {1400, 1000}, "Test"));
  const std::string path = "/media/disk/Photos.kcf";
  const std::string copy = arguments[0] + "/Photos.kcf";
  OpenCatalog(path).collection->reset();
  int questions = 0;
  const auto opens = [&](int32_t answer) {
    const WhenDialogShows user([&](CUI_Dialog& question) {
      ++questions;
      question.EndDialog(answer);
    });
    const auto records = shell::openCatalogFile(path);
    if (records) records->reset();
    return records != nullptr;
  };
  EXPECT_TRUE(opens(kDialogCancel));
  std::filesystem::copy_file(path, copy);
  require(plugIn("backup"));
  std::filesystem::copy_file(copy, path);
  EXPECT_EQ(questions, 0);
  EXPECT_FALSE(opens(kDialogCancel));
  EXPECT_TRUE(shell::isOnOtherDisk(path));
  EXPECT_TRUE(opens(kDialogOK));
  EXPECT_TRUE(opens(kDialogCancel));
  EXPECT_EQ(questions, 2);

  // A window waits for its disk, until the user opens the catalog on the one that he has got instead.
  const CCollectionWindow* const window = application.OpenLocalCatalog(path);
  const auto isBrokenOff = [&] { return duIsBrokenOff(shell::databaseOf(window->GetCatalogAt(0))); };
  for (int attempt = 0; attempt < 100 && !isBrokenOff(); ++attempt) {
    const ErrorSilencer mayFail;
    const FailingDisk disk(path, FailingDisk::Fails::kReading, 2);
    CInterfacePtr<IAssetTag> tag;
    if (FAILED(window->GetCatalogAt(0)->peekICatalog()->newAssetTag(tag.out()))) continue;
    tag.as<IAssetInformation>()->setString(record_field_uid::kRecordName, u"lost");
    tag->saveRecord();
  }
  ASSERT_TRUE(isBrokenOff());
  require(plugIn("larger"));
  std::filesystem::copy_file(copy, path);
  for (const int32_t answer : {kDialogCancel, kDialogOK}) {
    const auto end = [answer](CUI_Dialog& question) { question.EndDialog(answer); };
    {
      const WhenDialogShows user(end);
      EXPECT_EQ(application.OpenLocalCatalog(path), window);
    }
    const WhenDialogShows notice(end);
    EXPECT_EQ(application.ReopenBrokenOffCatalogs(), answer == kDialogOK);
  }
  EXPECT_FALSE(isBrokenOff());
});

TEST_F(WaysBack, ACatalogOnABackupDiskDoesNotTakeThePlaceOfTheUsualOneWithoutAQuestion) {
  EXPECT_TRUE(kBackupDisk.run({folder.path()}));
}

TEST_F(WaysBack, ABackupStaysAsItIsAndItsCopyGoesOnWithTheNumbers) {
  const std::string backup = folder / "Photos.bak";
  const std::string copied = folder / "Copy.kcf";
  add({1001, 1002, 1003});
  {
    const OpenCatalog catalog(path, false);
    CInterfacePtr<ITable> records;
    require(SUCCEEDED(catalog.database->getTable(table_name::kAssetRecords, records.out())) &&
            SUCCEEDED(records->deleteRecord(3)) && SUCCEEDED(catalog.database->backupTo(backup, nullptr, nullptr)));
    catalog.collection->reset();
  }
  const std::string before = readTestFile(backup);
  CCollectionWindow* window = openCatalog(backup);
  EXPECT_THAT(window->GetTitle(), testing::HasSubstr("read-only"));
  const auto database = shell::databaseOf(window->GetCatalogAt(0));
  const auto commands = CPictara::g_pILocalDBMgrCommands.as<IDBCommandsSilent>();
  EXPECT_OK(commands->copyCatalogSilent({}, database, copied));
  const std::string best = folder / "Best.kfe";
  require(window->SaveCollectionAs(best));
  close(window);
  window = openSaved(best);
  EXPECT_THAT(window->GetTitle(), testing::HasSubstr("read-only"));
  close(window);
  EXPECT_TRUE(readTestFile(backup) == before);

  OpenCatalog copy(copied, false);
  EXPECT_EQ(copy.add("new"), 4);
  copy.collection->reset();
}

TEST_F(WaysBack, ACopyLacksNoRecordThatTheDiskDoesNotGiveAtOnce) {
  constexpr int32_t kRecords = 50;
  const CXString caption(std::u16string(5000, u'x'));
  {
    OpenCatalog catalog(path);
    for (int32_t number = 0; number < kRecords; ++number) {
      catalog.add("a", [&](IAssetTag* tag) {
        queryInterface<IAssetInformation>(tag)->setString(record_field_uid::kCaption, caption);
      });
    }
    catalog.collection->reset();
  }
  const auto commands = CPictara::g_pILocalDBMgrCommands.as<IDBCommandsSilent>();
  int calls = 1;
  for (int call = 1; call <= calls; call += 9) {
    const std::string copied = folder / ("Copy " + std::to_string(call) + ".kcf");
    const OpenCatalog catalog(path, false);
    {
      const FailingDisk disk(path, FailingDisk::Fails::kReading, call, true);
      EXPECT_OK(commands->copyCatalogSilent({}, catalog.database, copied));
      calls = disk.calls();
    }
    catalog.collection->reset();
    const OpenCatalog copy(copied, false);
    int32_t count = 0;
    EXPECT_TRUE(SUCCEEDED(copy.collection->peekIAssetTagCollection()->countRecords(&count)) && count == kRecords);
    copy.collection->reset();
  }
  EXPECT_GT(calls, kRecords);
}

TEST_F(WaysBack, RecoveredRecordsAreShownAloneWithTheirRelations) {
  add({1001, 1002, 1003, 1004});
  const auto tagOf = [](OpenCatalog& catalog, int32_t id) {
    CInterfacePtr<IAssetTag> tag;
    require(duGetNewAssetTag(catalog.catalog, catalog.collection->peekIAssetTagCollection(), tag.out(), id));
    return tag;
  };
  const auto hasVariant = [&](OpenCatalog& catalog) {
    const auto bytes = readBinaryValue(tagOf(catalog, 1).as<IAssetInformation>(), record_field_uid::kRelatedSubAssets);
    CAssetXRefField field;
    return bytes && !bytes->empty() && field.setData(*bytes) && field.findAssetXRef({}, 2);
  };
  {
    OpenCatalog catalog(path, false);
    CRefPtr<CCatalog> settings;
    require(catalog.collection->getCatalog(settings.out()) && settings->setKeepDeleted(true));
    CAppEnv* env = nullptr;
    require(CPictara::peekLocalPictaraSession()->getDefaultAppEnvByICatalog(catalog.catalog, &env));
    CAssetXRefField variant;
    variant.appendAssetXRefThisCatalog("two", 2, kVariantRelation);
    const auto bytes = variant.getData();
    const auto first = tagOf(catalog, 1);
    require(SUCCEEDED(first.as<IAssetInformation>()->setBinary(record_field_uid::kRelatedSubAssets, bytes.data(),
                                                               bytes.size())) &&
            duSaveAssetTag(env, first, tWriteMetaMode::kNeverAsk, true));
    for (const int32_t id : {2, 4}) require(duDeleteAssetTag(env, tagOf(catalog, id), nullptr, false, false));
    EXPECT_FALSE(hasVariant(catalog));
    catalog.collection->reset();
  }

  CCollectionWindow* window = openCatalog(path);
  EXPECT_THAT(shownIn(window), ElementsAre(1, 3));
  for (const int32_t answer : {kDialogCancel, kDialogOK}) {
    const WhenDialogShows user([&](CUI_Dialog& question) { question.EndDialog(answer); });
    window->DoMenuCommand(kCmd_RecoverRecords);
    const auto expected = answer == kDialogOK ? IDs{2, 4} : IDs{1, 3};
    EXPECT_EQ(shownIn(window), expected);
  }
  EXPECT_EQ(window->GetFirstRecordView()->GetCollectionData()->CountSelected(), 2);
  close(window);
  OpenCatalog catalog(path, false);
  EXPECT_TRUE(hasVariant(catalog));
  catalog.collection->reset();
}

TEST_F(WaysBack, ANewPasswordIsTypedTwice) {
  constexpr int32_t kHasPassword = 22, kNewPassword = 23, kRepeatedPassword = 27;
  add({1001});
  const auto records = shell::openCatalogFile(path);
  CRefPtr<CCatalog> catalog;
  require(records->getCatalog(catalog.out()));
  CUI_Dialog* form = nullptr;
  int warnings = 0;
  std::vector<std::unique_ptr<WhenDialogShows>> steps;
  const std::function<void(CUI_Dialog&)> answer = [&](CUI_Dialog& dialog) {
    const bool isFirst = !form;
    if (isFirst || (&dialog == form && warnings == 1)) {
      form = &dialog;
      dialog.SetCheckValue(kHasPassword, true);
      dialog.SetItemText(kNewPassword, "sesame");
      dialog.SetItemText(kRepeatedPassword, isFirst ? "sesane" : "sesame");
      dialog.EnableButtons();
      clickItem(dialog, kDialogOK);
      if (!isFirst) return;
    } else if (&dialog != form && warnings == 0) {
      ++warnings;
      dialog.EndDialog(kDialogOK);
    }
    steps.push_back(std::make_unique<WhenDialogShows>(answer));
  };
  steps.push_back(std::make_unique<WhenDialogShows>(answer));
  shell::editCatalogProperties(*catalog.get());
  EXPECT_EQ(warnings, 1);
  CXString stored;
  EXPECT_TRUE(catalog->getWriteAccessPassword(&stored) && !stored.isEmpty());
  records->reset();
}

}  // namespace

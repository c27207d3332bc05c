// Who may see the records that synchronized folders and lists bring.
#include "apps/folionix/categories/auto_sync.h"
#include "apps/folionix/find/search_scope.h"
#include "apps/folionix/find/window_test_support.h"
#include "base/values/pack_access.h"
#include "framework/controls/combo_popup_menu.h"
#include "interfaces/catalog/asset_information.h"
#include "interfaces/fields/built_in_fields.h"
#include "platform/system/file_system.h"
#include "services/permissions/permissions.h"
#include "services/sets/named_sets.h"
#include "tests/support/results.h"
#include "tests/support/temp_folder.h"
#include "tests/support/test_resources.h"
#include "ui/dialogs/dialog.h"

namespace {

constexpr uint32_t kSyncStart = 1'000'000;
constexpr int32_t kTemplateMenu = 25;

class SyncPermissions : public WindowOnCatalog {
 protected:
  void SetUp() override {
    open();
    ASSERT_TRUE(
        CNamedSets::createNamedSets(window->GetSession(), false, set_kind::kPermissionTemplate, templates.out()));
    for (const char16_t* name : {u"Everybody", u"Staff"}) {
      const auto grants = packs::record(permission_key::kNames, packs::record(1, u"P:$Edit", 2, CXString(name)),
                                        permission_key::kGrants, packs::record(1, std::vector{2}));
      ASSERT_TRUE(templates->createSet(name, false, grants));
    }
  }

  /// The second template, in the dialog that asks for one.
  static void chooseStaff(CUI_Dialog& dialog) {
    dialog.GetItemPane<ZT_ComboPopupMenu>(kTemplateMenu)->SetControlVal(2);
    clickItem(dialog, kDialogOK);
  }

  void finishCataloging() {
    ASSERT_TRUE(program.runUntil([&] { return !window->IsCataloging(); }));
  }

  /// The records' names, each with whom its permissions name.
  std::map<std::string, std::string> editors() const {
    const CCollectionData& data = *window->GetFirstRecordView()->GetCollectionData();
    std::map<std::string, std::string> found;
    for (int32_t position = 0; position < data.CountRecords(); ++position) {
      const auto tag = data.GetAssetTag(data.GetRecordAt(position).value());
      CXString name;
      CPermissions permissions;
      EXPECT_OK(tag.as<IAssetInformation>()->getString(record_field_uid::kRecordName, &name));
      EXPECT_OK(tag.as<IAssetInformation5>()->getPermissions(&permissions));
      for (const char* editor : {"Everybody", "Staff"}) {
        if (permissions.hasPermission(CXString(editor), u"$Edit")) found[name.toUtf8()] += editor;
      }
    }
    return found;
  }

  const TempFolder folder;
  CRefPtr<CNamedSets> templates;
};

TEST_F(SyncPermissions, AreThoseOfNoOtherTemplateThanTheCategorysOwn) {
  using namespace category_field_uid;
  folder.write("first.txt", "x");
  {
    const WhenDialogShows user(chooseStaff);
    window->CatalogPaths({folder.path()});
  }
  finishCataloging();
  EXPECT_EQ(editors()["first.txt"], "Staff") << "No template is the default";

  const auto categories = finding::membersOf(window->GetCollection()).front().categories;
  int32_t category = 0;
  int32_t count = 1;
  ASSERT_OK(
      categories->findCategoriesByName(category_match::kEquals, platform::fileName(folder.path()), &category, &count));
  ASSERT_OK(categories->setBoolValue(category, kAutoSyncOn, true));
  ASSERT_OK(categories->setDateValue(category, kAutoSyncNextStart, kSyncStart));
  ASSERT_OK(categories->setStringValue(category, kAutoSyncPermissionsTemplate, u"Staff"));
  folder.write("second.txt", "x");
  const auto check = [&] {
    window->GetAutoSync()->AutoSyncCheckAll(kSyncStart + 1);
    return window->IsCataloging();
  };
  ASSERT_TRUE(program.runUntil(check));
  finishCataloging();
  EXPECT_EQ(editors()["second.txt"], "Staff");

  ASSERT_TRUE(templates->copySet(u"Staff", u"Employees", false) && templates->deleteSet(u"Staff"));
  folder.write("third.txt", "x");
  for (int attempt = 0; attempt < 20; ++attempt) {
    EXPECT_FALSE(check());
    program.handleEvents();
  }
  EXPECT_EQ(editors().count("third.txt"), 0u);
}

TEST_F(SyncPermissions, OfImportedRecordsAreChosenAsForFiles) {
  const CXString list =
      folder.write("list.kre", "v5.0 Orvid(r) Pictara(r) Record Export\r%Fieldnames\rRecord Name\r%Data\rcontract\r");
  {
    const WhenDialogShows user(chooseStaff);
    window->Import(shell::DocumentKind::kRecordExport, list);
  }
  EXPECT_EQ(editors()["contract"], "Staff");
  {
    const WhenDialogShows user([](CUI_Dialog& dialog) { clickItem(dialog, kDialogCancel); });
    window->Import(shell::DocumentKind::kRecordExport, list);
  }
  EXPECT_EQ(found(), 1);
}

}  // namespace

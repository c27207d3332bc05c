#include "apps/folionix/shell/write_access.h"

#include <algorithm>
#include <set>

#include "apps/folionix/shell/texts.h"
#include "base/error/error.h"
#include "base/error/error_codes.h"
#include "base/resources/module_resources.h"
#include "interfaces/catalog/asset_tag_super_collection.h"
#include "interfaces/catalog/catalog.h"
#include "interfaces/database/database.h"
#include "services/permissions/permission_helper.h"
#include "ui/dialogs/dialog.h"
#include "ui/dialogs/generic_dialogs.h"

namespace shell {
namespace {

class PasswordDialog final : public CUI_Dialog {
 public:
  explicit PasswordDialog(const CXString& catalogName)
      : CUI_Dialog(nullptr, "Dlg Catalog Password", &GetModuleRsrcFile()->module), catalogName_(catalogName) {}

  bool InitDialog() override {
    SetItemText(kExplanation, CXString::formatted(moduleString(Text::kCatalogIsLocked), catalogName_));
    return true;
  }
  void EnableButtons() override { EnableItem(kDialogOK, !GetItemText(kPassword).isEmpty()); }
  void ExitDialog(bool ok) override {
    if (ok) password = GetItemText(kPassword);
  }

  CXString password;

 private:
  enum Item : int32_t { kExplanation = 10, kPassword = 11 };

  const CXString catalogName_;
};

bool isLocked(ICatalog* catalog) {
  bool locked = false;
  return catalog && SUCCEEDED(catalog->getIsLocked(&locked)) && locked;
}

CInterfacePtr<IDatabase> databaseBehind(ICatalog* catalog) {
  CInterfacePtr<IDatabase> database;
  catalog->getDatabase(database.out());
  return database;
}

}  // namespace

bool isWritable(ICatalog* catalog) {
  const ErrorSilencer silence;
  int32_t rights = 0;
  return catalog && SUCCEEDED(catalog->getAccessRights(&rights)) && !isLocked(catalog) &&
         (rights & catalog_rights::kWrite) && !(rights & catalog_rights::kReadOnly);
}

bool isEditable(ICatalog* catalog) {
  const ErrorSilencer silence;
  if (!isLocked(catalog)) return isWritable(catalog);
  const auto database = databaseBehind(catalog);
  bool readOnly = true;
  return database && SUCCEEDED(database->isReadOnly(&readOnly)) && !readOnly;
}

bool allows(CPictaraSession* session, ICatalog* catalog, const CXString& permission) {
  const ErrorSilencer silence;
  return isEditable(catalog) && CPermissionHelper::hasPermission(session, catalog, permission);
}

bool unlockForEditing(ICatalog* catalog) {
  if (!isLocked(catalog) || !isEditable(catalog)) return true;  // The change itself tells what is wrong.
  CXString name;
  databaseBehind(catalog)->getCatalogName(&name);
  while (true) {
    PasswordDialog dialog(name);
    if (dialog.DoModalDialog() != kDialogOK) return fail(Error::kUserCancel);
    const ErrorSilencer silence;
    if (SUCCEEDED(catalog->unlock(dialog.password))) return true;
    dlgShowDialog(kDlgIconWarning, moduleString(Text::kWrongPassword), kDlgOK);
  }
}

bool unlockForEditing(IAssetTagSuperCollection& collection, std::span<const tRecordRec> records) {
  std::set<int32_t> ids;
  for (const tRecordRec& record : records) ids.insert(record.catalogID);
  return std::ranges::all_of(ids, [&](int32_t id) {
    CInterfacePtr<ICatalog> catalog;
    return FAILED(collection.getCatalogByID(id, catalog.out(), nullptr, nullptr)) || unlockForEditing(catalog);
  });
}

}  // namespace shell

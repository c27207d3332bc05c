// Lets the user pick, for an operation on a collection of several catalogs, the catalog, the asset handling set and the
// permission template. What need not be chosen is not shown. Main thread only.
#pragma once

#include <functional>
#include <optional>
#include <vector>

#include "base/containers/list_of.h"
#include "ui/dialogs/dialog.h"

class CMultiCatalogCollection;
class CUI_Listview;
class ZT_ComboPopupMenu;
struct ICatalog;
template <class T>
class CInterfacePtr;

/// What the catalog is chosen for. The numbers from 3 to 12 only choose a title.
enum class tModificationUsage : int32_t {
  kCatalogOnly = 0,
  kCatalogAssets = 1,
  kImport = 2,
  kChange = 3,
  kUse = 4,
  kSetForCataloging = 16,
  kSetForTransfer = 17,
};

struct t_CatalogDialogParamMCC {
  CMultiCatalogCollection* collection = nullptr;
  tModificationUsage usage = tModificationUsage::kCatalogOnly;
  /// Whether to list a catalog; without it all are listed.
  std::function<bool(ICatalog* catalog, tModificationUsage usage)> filter{};
  /// Whose sets are offered when no catalogs are listed; else those of the first.
  ICatalog* fixedCatalog = nullptr;
  /// When not empty, only what all of these catalogs allow is offered.
  std::vector<int32_t> catalogIDs{};
  bool showPermissionTemplates = false;
  bool hideHandlingSets = false;
  bool offerCustomizingSets = false;
  bool offerCustomizingTemplates = false;
  /// What is selected at first, in place of the last choice.
  std::optional<int32_t> catalogIndex{};
  std::optional<CXString> handlingSet{};
  std::optional<CXString> permissionTemplate{};
};

class CChooseCatalogDialogFromMCC final : public CUI_Dialog {
 public:
  static int32_t DoChooseCatalogDialogFromMCC(const t_CatalogDialogParamMCC& parameters);
  static bool UseSet(tModificationUsage usage);
  static bool UseSetOnly(tModificationUsage usage);

  explicit CChooseCatalogDialogFromMCC(const t_CatalogDialogParamMCC& parameters);

  static constexpr int32_t kNoCatalog = -1;
  /// The catalog's index in the collection, or `kNoCatalog` if it has closed at the last moment.
  int32_t GetSelected_SC_Idx() const { return catalogIndex_; }
  const CXString& GetSelectedHandlingSet() const { return sets_.chosen; }
  const CXString& GetSelectedPermissionTemplate() const { return templates_.chosen; }

  bool InitDialog() override;
  void ExitDialog(bool ok) override;
  void EnableButtons() override;
  void ListenForMessage(ZT_Message& message) override;

 private:
  /// One of the two pop-up menus.
  struct Choice {
    bool ofTemplates;
    bool shown;
    bool customizable;
    CXString chosen;
    ZT_ComboPopupMenu* menu = nullptr;
    std::optional<uint64_t> optionsAtCustomizing{};
  };

  void AdjustItems();
  void limitCustomizing();
  bool fillCatalogList();
  CInterfacePtr<ICatalog> GetSelectedCatalog();
  int32_t selectedCatalogIndex();
  std::vector<CXString> allowedNames(const Choice& choice, ICatalog* catalog);
  std::vector<CXString> offeredNames(const Choice& choice);
  /// Fills the menu, and selects the chosen name or else the first.
  void InitMenu(Choice& choice);
  void preselectDefaults();
  void followCatalog();
  void followMenu(Choice& choice);
  void DoCustomize(Choice& choice);

  const t_CatalogDialogParamMCC parameters_;
  Choice sets_;
  Choice templates_;
  CUI_Listview* list_ = nullptr;
  CListOf<int32_t> listed_;  ///< The catalogs' IDs, in the order of their indexes.
  bool showsList_ = false;
  bool followsDefaults_ = true;
  int32_t catalogIndex_ = 0;
};

/*
 * Asks a question with two radio buttons and a menu of actions, and keeps the answer for the next
 * time. `InitDialog` fills the menu with the actions allowed for the selection and proposes what
 * the preferences remember, `EnableButtons` follows the radio buttons, and `ExitDialog` writes the
 * results through the caller's pointers and then to the preferences. Those pointers and the
 * selection are only borrowed, so they must outlive the dialog.
 */
#include "operations/dialogs/use_asset_action_dialog.h"

#include "framework/controls/combo_popup_menu.h"
#include "framework/windows/window.h"
#include "model/session/pictara_session.h"
#include "operations/selection/selection_helper.h"
#include "services/permissions/permission_helper.h"
#include "services/preferences/preferences.h"
#include "services/preferences/setting_list.h"
#include "services/sets/asset_actions.h"
#include "ui/dialogs/modal_dialog.h"

namespace {

enum Item : int32_t { kOriginals = 4, kAction = 5, kActionMenu = 6 };

constexpr char16_t kSettingsName[] = u"com.orvid.application.pictara";
constexpr char16_t kUseOriginalSetting[] = u"com.orvid.pictara.use.original.asset";
constexpr char16_t kActionSetting[] = u"com.orvid.pictara.use.asset.action";

// Null when the preferences or the settings cannot be had; callers then go on without a memory.
CRefPtr<CLRUSettings> lastUsedSettings(CPictaraSession* session) {
  CRefPtr<CPreferences> preferences;
  CRefPtr<CLRUSettings> settings;
  if (session->getPreferences(preferences.out())) preferences->getModuleLRUSettings(kSettingsName, settings.out());
  return settings;
}

CListOf<CXString> allowedActions(CPictaraSession* session, IAssetTagSuperCollection* selection) {
  CListOf<CXString> names;
  bool oneCatalog = false;
  CInterfacePtr<ICatalog> catalog;
  if (selection && CSelectionHelper::selectionContainsOneCatalogOnly(session, selection, &oneCatalog, catalog.out())) {
    // The catalog is passed on only when the whole selection lies in it.
    CPermissionHelper::getAllowedSets(set_kind::kAssetAction, session, selection, oneCatalog ? catalog.get() : nullptr,
                                      &names);
  }
  return names;
}

}  // namespace

int32_t CUseAssetActionDialog::DoUseAssetActionDialog(const CXString& title, CPictaraSession* session,
                                                      IAssetTagSuperCollection* selection, bool* useOriginal,
                                                      CXString* actionName) {
  return runModally<CUseAssetActionDialog>(title, session, selection, useOriginal, actionName);
}

CUseAssetActionDialog::CUseAssetActionDialog(const CXString& title, CPictaraSession* session,
                                             IAssetTagSuperCollection* selection, bool* useOriginal,
                                             CXString* actionName)
    : OperationDialog("Dlg ChooseAssetAction", "d_choAct"),
      session_(session),
      selection_(selection),
      useOriginal_(useOriginal),
      actionName_(actionName) {
  if (IsBuilt()) GetWindow()->SetTitle_Unicode(title);
}

bool CUseAssetActionDialog::InitDialog() {
  auto* const menu = GetItemPane<ZT_ComboPopupMenu>(kActionMenu);
  if (!menu) return false;
  const auto settings = lastUsedSettings(session_);
  const CXString last = settings ? settings->getOptionStringValue(kActionSetting).value_or(CXString()) : CXString();
  CXString proposed;
  for (const CXString& name : allowedActions(session_, selection_)) {
    menu->AppendMenuItem_Unicode(name);
    // The first name is a fallback that the remembered one replaces: with A, B and C allowed and B
    // remembered, the proposal goes from A to B and stays there. A remembered action that is no
    // longer allowed is passed over.
    if (proposed.isEmpty() || name == last) proposed = name;
  }
  hasActions_ = menu->CountItemsInMenu() > 0;
  if (hasActions_) menu->SetText_Unicode(proposed);

  // The originals are proposed unless there are actions and the stored value says otherwise; a
  // value that was never stored counts as 1.
  const bool original =
      !hasActions_ || !settings || settings->getOptionIntegerValue(kUseOriginalSetting).value_or(1) == 1;
  SetRadioValue(original ? kOriginals : kAction, 1);
  return true;
}

void CUseAssetActionDialog::EnableButtons() {
  EnableItem(kAction, hasActions_);
  EnableItem(kActionMenu, hasActions_ && GetRadioValue(kOriginals) == 0);
}

void CUseAssetActionDialog::ExitDialog(bool ok) {
  if (!ok) return;
  *useOriginal_ = GetRadioValue(kOriginals) != 0;
  *actionName_ = GetItemText(kActionMenu);
  const auto settings = lastUsedSettings(session_);
  if (!settings) return;
  settings->setOptionIntegerValue(kUseOriginalSetting, *useOriginal_);
  // An answer for the originals leaves the remembered action alone, so it can be proposed again
  // later.
  if (!*useOriginal_) settings->setOptionStringValue(kActionSetting, *actionName_);
}

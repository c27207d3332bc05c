#include "apps/folionix/preview/window_commands.h"

#include "apps/folionix/preview/preview_commands.h"
#include "apps/folionix/preview/preview_sub_view.h"
#include "apps/folionix/preview/preview_texts.h"
#include "apps/folionix/preview/preview_window.h"
#include "apps/folionix/records/record_view.h"
#include "apps/folionix/shell/collection_window.h"
#include "apps/folionix/shell/java_host.h"
#include "base/resources/module_resources.h"
#include "framework/menus/menu_enabler.h"

namespace {

const GUID* subViewKindOf(int32_t command) {
  if (command == kCmd_TogglePreviewPane) return &CPreviewSubView::kPreviewKind;
  return command == kCmd_ToggleThumbnailPane ? &CPreviewSubView::kThumbnailKind : nullptr;
}

bool opensWindow(int32_t command) { return command == kCmd_OpenPreviewWindow || command == kCmd_FullScreen; }

bool isOwners(int32_t command) { return command == kCmd_ExtensionAction || command == kCmd_CollectionAction; }

}  // namespace

bool doPreviewCommand(CCollectionWindow& window, int32_t command) {
  if (const GUID* kind = subViewKindOf(command)) {
    window.ToggleMiniView(
        *kind, [kind](ZT_View* superview, const ZT_Size& size) { return new CPreviewSubView(superview, size, *kind); });
    return true;
  }
  if (opensWindow(command)) CPreviewWindow::OpenForSelection(window, command == kCmd_FullScreen);
  return opensWindow(command);
}

bool updatePreviewCommand(const CCollectionWindow& window, int32_t command, ZT_M_MenuEnabler* enabler) {
  const GUID* kind = subViewKindOf(command);
  if (!kind && !opensWindow(command)) return false;
  if (kind) enabler->SetItemMark(command, 0, window.FindMiniView(*kind) != nullptr);
  if (kind || window.GetCurrentRecordView()->GetCollectionData()->CountRecords() > 0) {
    enabler->EnableMenuCommand(command);
  }
  return true;
}

bool doOwnersCommand(CCollectionWindow& owner, int32_t command) {
  if (isOwners(command)) owner.DoMenuCommand(command);
  return isOwners(command);
}

bool updateOwnersCommand(int32_t command, ZT_M_MenuEnabler* enabler) {
  if (!isOwners(command)) return false;
  if (command == kCmd_CollectionAction || JavaHost::current().IsCustomCommand(command)) {
    enabler->EnableMenuCommand(command);
  }
  return true;
}

void SetMenuCommandText(ZT_M_MenuEnabler* enabler, int32_t command, int32_t step, bool ofRecords) {
  const PreviewText first = ofRecords ? PreviewText::kFirstRecord : PreviewText::kFirstCategory;
  enabler->SetItemText_Unicode(command, moduleString(static_cast<int32_t>(first) + step));
}

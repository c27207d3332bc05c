#include "apps/folionix/info/info_commands.h"

#include <algorithm>

#include "apps/folionix/info/info_sub_view.h"
#include "apps/folionix/info/info_view.h"
#include "apps/folionix/info/info_window.h"
#include "apps/folionix/info/texts.h"
#include "apps/folionix/print/print_commands.h"
#include "apps/folionix/records/record_view.h"
#include "apps/folionix/shell/collection_window.h"
#include "apps/folionix/shell/commands.h"
#include "apps/folionix/slideshow/texts.h"
#include "base/resources/module_resources.h"
#include "framework/menus/menu_enabler.h"
#include "model/collection/multi_catalog_collection.h"
#include "platform/gui/text_widget.h"
#include "ui/dialogs/generic_dialogs.h"

namespace info {
namespace {

LayoutKind kindOf(int32_t command) {
  const bool records = command == kCmd_ToggleRecordInfoPane || command == kCmd_OpenRecordInfo;
  return records ? LayoutKind::kRecords : LayoutKind::kCategories;
}

bool togglesPane(int32_t command) {
  return command == kCmd_ToggleRecordInfoPane || command == kCmd_ToggleCategoryInfoPane;
}

std::optional<bool> canDo(const CCollectionWindow& window, int32_t command) {
  const auto canSave = [](const CInfoView* view) {
    return view->GetContents().IsModified() && !view->GetContents().IsBusy();
  };
  if (command == kCmd_SaveChanges) return std::ranges::any_of(CInfoView::ViewsOf(window), canSave);
  if (command == kCmd_OpenRecordInfo) return window.GetCurrentRecordView()->GetCollectionData()->CountRecords() > 0;
  if (command == kCmd_OpenCategoryInfo) return window.GetCategoryView() != nullptr;
  return togglesPane(command) ? std::optional(true) : std::nullopt;
}

/// Texts of the records also go into converted pictures, onto paper and under slides. Files have them once they are
/// saved.
bool takesStoredValues(int32_t command) {
  constexpr int32_t kCommands[] = {kCmd_Copy,
                                   kCmd_Cut,
                                   kCmd_ExportSelectedRecords,
                                   kCmd_ExportFoundRecords,
                                   kCmd_ExportSelectedCategories,
                                   kCmd_ExportAllCategories,
                                   kCmd_BackupCatalog,
                                   kCmd_CopyCatalog,
                                   kCmd_CopyAssets,
                                   kCmd_CopyCategoryAssets,
                                   kCmd_MailAssets,
                                   kCmd_ConvertAssets,
                                   kCmd_SlideShow};
  const bool isAction = command >= kCmd_AssetActionFirst && command <= kCmd_AssetActionLast;
  return isAction || isPrintCommand(command) || std::ranges::count(kCommands, command) > 0;
}

bool isOverText(const CInfoContents& contents, const ZT_Point& screenPosition) {
  const auto isOver = [&](const ZT_Pane& pane) {
    ZT_Point place = screenPosition;
    pane.GlobalToPort(place);
    return pane.IsVisible() && pane.GetVisibleBounds().Contains(place);
  };
  return isOver(contents) && std::ranges::any_of(contents.GetRows(), [&](const CInfoItem* row) {
           const bool isText = row->GetField().type == BaseType::kString && !row->IsReadOnly();
           return isText && row->GetEditor() && isOver(*row->GetEditor());
         });
}

}  // namespace

bool handleCommand(CCollectionWindow& window, int32_t command) {
  const auto possible = canDo(window, command);
  if (!possible || !*possible) return possible.has_value();
  if (command == kCmd_SaveChanges) {
    std::ranges::all_of(CInfoView::ViewsOf(window), [](const CInfoView* view) {
      return !view->GetContents().IsModified() || view->GetContents().SaveChanges();
    });
  } else if (togglesPane(command)) {
    const LayoutKind kind = kindOf(command);
    window.ToggleMiniView(CInfoSubView::ViewID(kind), [kind](ZT_View* superview, const ZT_Size& size) {
      return new CInfoSubView(kind, superview, size);
    });
  } else {
    CInfoWindow::OpenForSelection(window, kindOf(command));
  }
  return true;
}

bool updateCommandStatus(CCollectionWindow& window, int32_t command, ZT_M_MenuEnabler* enabler) {
  const auto possible = canDo(window, command);
  if (!possible) return false;
  if (*possible) enabler->EnableMenuCommand(command);
  if (togglesPane(command)) {
    enabler->SetItemMark(command, 0, window.FindMiniView(CInfoSubView::ViewID(kindOf(command))) != nullptr);
  }
  return true;
}

bool hasEdits(const CCollectionWindow& window) {
  return std::ranges::any_of(CInfoView::ViewsOf(window),
                             [](const CInfoView* view) { return view->GetContents().IsModified(); });
}

bool confirmSaveChanges(const CCollectionWindow& window) {
  return std::ranges::all_of(CInfoView::ViewsOf(window),
                             [](const CInfoView* view) { return view->GetContents().ConfirmSaveChanges(); });
}

bool settleEditsBefore(int32_t command, const CCollectionWindow* window) {
  return !window || !takesStoredValues(command) || confirmSaveChanges(*window);
}

bool isInTextThatStays(const CCollectionWindow& window, const gui::Message& input) {
  const bool isClick = input.code == gui::MessageCode::kLeftButtonDown;
  return std::ranges::any_of(CInfoView::ViewsOf(window), [&](CInfoView* view) {
    const ShownItems& shown = view->GetShownItems();
    const CInfoContents& contents = view->GetContents();
    const bool isMeant =
        isClick ? isOverText(contents, ZT_Point(input.screenPosition)) : contents.FindFocusedRow() != nullptr;
    // A window that has gone on to other records stays with them.
    const auto* own = dynamic_cast<const CInfoWindow*>(view->GetContainingWindow());
    return isMeant && shown.areRecords() && (own ? !own->IsToFollow() : window.HadSelected(shown.ids()));
  });
}

void followSelection(const CCollectionWindow& window) {
  for (const CInfoView* view : CInfoView::ViewsOf(window)) view->GetContents().PrepareForInput();
}

void closeTexts(const CCollectionWindow& window) {
  for (const CInfoView* view : CInfoView::ViewsOf(window)) view->GetContents().CloseTexts();
}

void bringWindowsBack(const CCollectionWindow& window) {
  for (CInfoView* view : CInfoView::ViewsOf(window)) {
    auto* own = dynamic_cast<CInfoWindow*>(view->GetContainingWindow());
    if (own && view->GetShownItems().areRecords()) own->FollowAgain();
  }
}

void takeOrphanedEdits(const CCollectionWindow& window, std::optional<CXString>* texts) {
  std::vector<int32_t> left;
  if (!window.IsCutOff()) window.GetCollection()->getCatalogIDs(&left);
  const auto isLeft = [&](const tRecordRec& item) { return std::ranges::count(left, item.catalogID) > 0; };
  for (const CInfoView* view : CInfoView::ViewsOf(window)) {
    if (std::ranges::any_of(view->GetShownItems().ids(), isLeft)) continue;
    if (const auto edits = view->GetContents().TakeEdits()) *texts = *texts ? **texts + u'\n' + *edits : *edits;
  }
}

void tellOfLostEdits(const CXString& message, const CXString& texts, const CXString* title) {
  if (texts.isEmpty()) {
    dlgShowDialog(kDlgIconWarning, message, kDlgOK, {}, {}, {}, title);
    return;
  }
  const CXString question = message + u"\n\n" + moduleString(Text::kAskCopyEdits);
  const CXString discard = moduleString(Text::kDiscard);
  const CXString copy = moduleString(Text::kCopy);
  // Whoever dismisses the question loses nothing.
  if (dlgShowDialog2(kDlgIconWarning, question, &discard, &copy, {}, {}, &copy, title) == &copy) {
    gui::setClipboardText(texts);
  }
}

void followRights(const CCollectionWindow& window) {
  for (const CInfoView* view : CInfoView::ViewsOf(window)) {
    if (!view->GetContents().IsModified()) view->GetContents().ShowItems(view->GetShownItems().ids());
  }
}

void closeInfoWindows(const CCollectionWindow& window) {
  for (CInfoView* view : CInfoView::ViewsOf(window)) {
    if (auto* own = dynamic_cast<CInfoWindow*>(view->GetContainingWindow())) own->CloseForOwner();
  }
}

}  // namespace info

// A collection window's category pane, and what that asks of the window.
#include "apps/folionix/categories/category_view.h"
#include "apps/folionix/info/info_commands.h"
#include "apps/folionix/info/texts.h"
#include "apps/folionix/records/record_view.h"
#include "apps/folionix/shell/closing_watch.h"
#include "apps/folionix/shell/collection_window.h"
#include "apps/folionix/shell/cut_off_watch.h"
#include "apps/folionix/shell/java_host.h"
#include "apps/folionix/shell/panel_row.h"
#include "base/error/error.h"
#include "base/resources/module_resources.h"
#include "base/values/pack_access.h"
#include "model/collection/multi_catalog_collection.h"
#include "ui/views/layout_keys.h"
#include "ui/views/view_factory.h"

namespace {

class CCategoryViewFactory final : public CUI_ViewFactory {
  bool createFromLayout(ZT_View* superview, IPack* record, CUI_BaseView** panel) override {
    if (packs::find<FourCC>(record, layout::kClass) != layout::kCategoryViewClass) return false;
    auto* window = dynamic_cast<CCollectionWindow*>(superview->GetContainingWindow());
    *panel = window ? window->MakeCategoryView(superview, record) : nullptr;
    return *panel != nullptr;
  }
} factory;

}  // namespace

CCategoryView* CCollectionWindow::MakeCategoryView(ZT_View* superview, IPack* layout) {
  if (categoryView_) return nullptr;
  CategoryHost host;
  host.collection = collection_;
  host.findRecords = [this](const CListOf<tQueryRec>& queries) { recordView_->FindRecordsOfCategories(queries); };
  host.catalogPaths = [this](std::vector<CXString> paths, CategoryKey target) {
    // Later, so that the program from which they were dragged does not wait for a dialog.
    gui::post([self = GetWeakPointer(), paths = std::move(paths), target] {
      if (const auto window = self.lock()) {
        static_cast<CCollectionWindow&>(*window).CatalogPathsInto(target.catalogID, paths,
                                                                  target.isRoot() ? kNoCategory : target.categoryID);
      }
    });
  };
  host.isBusy = [this] { return IsCataloging(); };
  host.closeCatalog = [this](int32_t catalogID) { CloseCatalog(catalogID); };
  host.markChanged = [this] { MarkChanged(); };
  host.selectionChanged = [this] {
    BroadcastMessage({this, kMessageType_CategorySelection, 0});
    if (categoryView_) JavaHost::current().FireCategorySelectionChanged(windowID_, categoryView_->GetCurrentTabID());
  };
  host.namesChanged = [this] { recordView_->Reload(); };
  host.settleEdits = [this](int32_t command) { return info::settleEditsBefore(command, this); };
  host.startWork = [this] { return std::make_shared<CutOffWatch>(this); };
  // No record nor category is meant by a name that is typed then.
  host.editDidNotStart = [this] { NoteLostResult(); };
  host.nameWasRefused = [this](const CXString& name, bool isGone) {
    // Else an error says why.
    if (!isGone && !IsCutOff()) return;
    // Later, as the tree may be in the middle of a change.
    gui::post([name] { info::tellOfLostEdits(moduleString(info::Text::kEditsHaveNoPlace), name); });
  };
  host.categoriesChanged = [this](int32_t tabID, int32_t catalogID, const CategoryChanges& changes) {
    const auto report = [&](CategoryEvent event, const std::vector<int32_t>& ids) {
      for (const int32_t id : ids) JavaHost::current().FireCategoryEvent(event, windowID_, tabID, id, catalogID);
    };
    report(CategoryEvent::kAdded, changes.added);
    for (const auto& changed : {changes.renamed, changes.moved, changes.retyped}) {
      report(CategoryEvent::kModified, changed);
    }
    report(CategoryEvent::kDeleted, changes.deleted);
  };
  host.extendContextMenu = [this](CUI_Menu& menu, int32_t tabID, bool ofSelection) {
    return std::make_shared<ExtendedContextMenu>(
        menu, ContextMenuPlace{.windowID = windowID_, .tabID = tabID, .isSelectionMenu = ofSelection});
  };
  categoryView_ = new CCategoryView(superview, this, std::move(host), layout);
  return categoryView_;
}

void CCollectionWindow::AddNewCategoryView() {
  splitView_->InsertSubView(MakeCategoryView(splitView_, nullptr), 0, false);
  // The panels share the room by their present sizes.
  const int32_t rest = splitView_->Width() - categoryView_->Width() - CUI_SplitView::kBarThickness;
  recordView_->SetSize({std::max<int32_t>(rest, categoryView_->Width()), splitView_->Height()});
}

void CCollectionWindow::ShowCategoryPane(bool show) {
  if (show == (categoryView_ != nullptr)) return;
  if (show) {
    AddNewCategoryView();
    splitView_->FitRecordView();
    categoryView_->initialize();
  } else {
    RemovePanel(std::exchange(categoryView_, nullptr));
  }
  OnPanelsChanged();
}

void CCollectionWindow::CloseCatalog(int32_t catalogID) {
  if (!JavaHost::current().FireCatalogClosed(windowID_, catalogID)) RemoveCatalog(catalogID);
}

void CCollectionWindow::RemoveCatalog(int32_t catalogID) {
  if (CountCatalogs() == 1) {
    DoClose();
    return;
  }
  if (!info::confirmSaveChanges(*this)) return;
  SaveLayout();
  collection_->removeCatalogCollectionByCatalogID(catalogID);
  RenewRelatedRecords();
  OnCatalogsChanged();
}

bool CCollectionWindow::HearsOfClosing() const { return closings_->take(); }

bool CCollectionWindow::LeaveClosedCatalogs(std::optional<CXString>* lostEdits) {
  if (collection_->removeClosedCatalogs() == 0) return false;
  const ErrorSilencer theUserIsTold;
  const bool isLocal = !collection_->isRemote();
  info::takeOrphanedEdits(*this, lostEdits);
  if (CountCatalogs() == 0) {
    lost_ = true;
    DoClose();
  } else {
    RenewRelatedRecords();
    OnCatalogsChanged();
  }
  return isLocal;
}

void CCollectionWindow::OnCatalogsChanged() {
  if (categoryView_) categoryView_->UpdateTreeTabs();
  recordView_->CatchUp();
  UpdateTitle();
}

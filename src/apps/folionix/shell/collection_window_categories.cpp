// A collection window's category pane, and what that asks of the window.
#include "apps/folionix/categories/category_view.h"
#include "apps/folionix/records/record_view.h"
#include "apps/folionix/shell/collection_window.h"
#include "model/collection/multi_catalog_collection.h"
#include "ui/views/split_view.h"

void CCollectionWindow::AddCategoryView(IPack* layout, int32_t position) {
  CategoryHost host;
  host.collection = collection_;
  host.findRecords = [this](const CListOf<tQueryRec>& queries) { recordView_->FindRecords(queries); };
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
  host.closeCatalog = [this](int32_t catalogID) { RemoveCatalog(catalogID); };
  host.markChanged = [this] { MarkChanged(); };
  host.selectionChanged = [this] { BroadcastMessage({this, kMessageType_CategorySelection, 0}); };
  host.namesChanged = [this] { recordView_->Reload(); };
  categoryView_ = new CCategoryView(splitView_, this, std::move(host), layout);
  splitView_->InsertSubView(categoryView_, position, false);
}

void CCollectionWindow::AddNewCategoryView() {
  AddCategoryView(nullptr, 0);
  // The panels share the room by their present sizes.
  const int32_t rest = splitView_->Width() - categoryView_->Width() - CUI_SplitView::kBarThickness;
  recordView_->SetSize({std::max<int32_t>(rest, categoryView_->Width()), splitView_->Height()});
}

void CCollectionWindow::ShowCategoryPane(bool show) {
  if (show == (categoryView_ != nullptr)) return;
  if (show) {
    AddNewCategoryView();
    splitView_->RearrangeSubViews();
    categoryView_->initialize();
  } else {
    recordView_->FocusRecords();
    splitView_->RemoveSubView(std::exchange(categoryView_, nullptr), true);
  }
  MarkChanged();
}

void CCollectionWindow::RemoveCatalog(int32_t catalogID) {
  SaveLayout();
  collection_->removeCatalogCollectionByCatalogID(catalogID);
  OnCatalogsChanged();
}

void CCollectionWindow::OnCatalogsChanged() {
  if (categoryView_) categoryView_->UpdateTreeTabs();
  recordView_->CatchUp();
  UpdateTitle();
}

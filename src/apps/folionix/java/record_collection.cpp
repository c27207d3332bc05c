#include "apps/folionix/java/record_collection.h"

#include "apps/folionix/categories/category_tabs.h"
#include "apps/folionix/categories/category_view.h"
#include "apps/folionix/categories/tree_view.h"
#include "apps/folionix/java/category_collection.h"
#include "apps/folionix/java/event_manager.h"
#include "apps/folionix/java/in_turn.h"
#include "apps/folionix/java/java_texts.h"
#include "apps/folionix/records/record_list_view.h"
#include "apps/folionix/records/record_menu.h"
#include "apps/folionix/records/record_view.h"
#include "apps/folionix/records/related_records_view.h"
#include "apps/folionix/shell/application.h"
#include "apps/folionix/shell/collection_window.h"
#include "base/error/error.h"
#include "base/java/native_call.h"
#include "base/values/value_objects.h"
#include "framework/commander/commands.h"
#include "model/catalog/catalog_collection.h"
#include "model/files/collection_file.h"
#include "model/record/new_object.h"
#include "model/record/record.h"
#include "model/record/records.h"
#include "model/session/pictara_session.h"
#include "operations/exchange/import.h"

struct CRecordCollection::Place {
  CRecordView* view;
  CCollectionWindow* window;
  CRefPtr<CMultiCatalogCollection> collection;
};

namespace {

std::optional<int32_t> wantedView(int32_t viewID) {
  return viewID == JavaHost::kFirstRecordView ? std::nullopt : std::optional(viewID);
}

bool handOutView(const CCollectionWindow& window, const CRecordView& view, CRecordCollection** collection) {
  return SUCCEEDED(makeObject<CRecordCollection>(window.GetWindowID(), view.GetViewID()).handOut(collection));
}

}  // namespace

CRecordCollection::CRecordCollection(int32_t windowID, int32_t viewID)
    : CCollectionPeer("RecordCollection"),
      windowID_(windowID),
      viewID_(open_record_views::find(windowID, wantedView(viewID)).value_or(OpenRecordView{.viewID = -1}).viewID) {}

void CRecordCollection::reset() {
  if (selectionID_ != 0) selection_ = std::make_shared<const Records>();
}

std::optional<OpenRecordView> CRecordCollection::findView() const {
  auto view = open_record_views::find(windowID_, viewID_);
  if (!view) reportError(Error::kCatalogNotOpen);
  return view;
}

auto CRecordCollection::findPlace() const -> std::optional<Place> {
  const auto found = findView();
  CCollectionWindow* window = found ? CCollectionWindow::Containing(found->view) : nullptr;
  return window ? std::optional(Place{found->view, window, found->collection}) : std::nullopt;
}

// ---- Identity

bool CRecordCollection::getCollection(CMultiCatalogCollection** collection) {
  const auto view = findView();
  return view && SUCCEEDED(view->collection.handOut(collection));
}

uint32_t CRecordCollection::hashCode() {
  const auto view = open_record_views::find(windowID_, viewID_);
  if (!view) return 0;
  return identityHash(selectionID_ != 0 ? selectionID_ : view->collection->getID());
}

bool CRecordCollection::equals(CCollectionPeer* other) {
  const auto records = dynamic_cast<CRecordCollection*>(other);
  return records && hashCode() == records->hashCode();
}

// ---- Records

bool CRecordCollection::countRecords(int32_t* count) {
  const auto selection = selection_.load();
  if (!selection) return CCollectionPeer::countRecords(count);
  *count = static_cast<int32_t>(selection->size());
  return findView().has_value();
}

bool CRecordCollection::getRecordAt(int32_t index, tRecordRec* record) {
  const auto selection = selection_.load();
  if (!selection) return CCollectionPeer::getRecordAt(index, record);
  if (!findView()) return false;
  if (index < 0 || index >= std::ssize(*selection)) return fail(JavaHostError::kNoSuchIndex);
  *record = (*selection)[index];
  return true;
}

bool CRecordCollection::indexOf(CRecord* record, int32_t* index) {
  const auto selection = selection_.load();
  if (!selection) return CCollectionPeer::indexOf(record, index);
  const auto view = findView();
  int32_t listed = -1;
  *index = -1;
  // The view knows the record's catalog by its own number.
  if (!view || !view->collection->indexOf(record, &listed)) return false;
  tRecordRec wanted;
  if (listed < 0 || !view->collection->getCatalogAndRecordID(listed, &wanted.catalogID, &wanted.recordID)) return true;
  const auto found = std::ranges::find(*selection, wanted);
  if (found != selection->end()) *index = static_cast<int32_t>(found - selection->begin());
  return true;
}

bool CRecordCollection::getRecordFieldValues(std::span<const GUID> fields, IPack** values) {
  const auto selection = selection_.load();
  const auto view = selection ? findView() : std::nullopt;
  return selection ? view && view->collection->getRecordFieldValues(*selection, fields, values)
                   : CCollectionPeer::getRecordFieldValues(fields, values);
}

bool CRecordCollection::getRecordsOfCatalogAt(int32_t index, CRecords** records) {
  if (!selection_.load()) return CCollectionPeer::getRecordsOfCatalogAt(index, records);
  const auto view = findView();
  std::vector<int32_t> catalogIDs;
  if (!view || !view->collection->getCatalogIDs(&catalogIDs)) return false;
  if (index < 0 || index >= std::ssize(catalogIDs)) return fail(JavaHostError::kNoSuchIndex);
  return getRecordsByCatalogID(catalogIDs[index], records);
}

bool CRecordCollection::getRecordsByCatalogID(int32_t catalogID, CRecords** records) {
  const auto selection = selection_.load();
  if (!selection) return CCollectionPeer::getRecordsByCatalogID(catalogID, records);
  *records = nullptr;
  const auto view = findView();
  CRefPtr<CCatalogCollection> catalog;
  CRefPtr<CPictaraSession> session;
  std::vector<int32_t> recordIDs;
  for (const tRecordRec& record : *selection) {
    if (record.catalogID == catalogID) recordIDs.push_back(record.recordID);
  }
  return view && view->collection->getCatalogCollectionByCatalogID(catalogID, catalog.out()) &&
         catalog->getPictaraSession(session.out()) && newInitialized(records, catalog, session, catalog, recordIDs);
}

bool CRecordCollection::getOwnRecords(CMultiCatalogCollection** collection) {
  const auto selection = selection_.load();
  const auto view = findView();
  return view && (selection ? view->collection->clone(collection, /*keepFound=*/false, *selection)
                            : SUCCEEDED(view->collection.handOut(collection)));
}

bool CRecordCollection::exportRecords(const CXString& path, bool utf8) {
  CRefPtr<CMultiCatalogCollection> records;
  return getOwnRecords(records.out()) && records->exportRecords(path, utf8);
}

bool CRecordCollection::doAction(const CXString& action, CAsset* target, IAssetAccessCollection2* results) {
  CRefPtr<CMultiCatalogCollection> records;
  return getOwnRecords(records.out()) && records->doAction(action, target, results);
}

bool CRecordCollection::importRecords(int32_t catalogID, const CXString& permissions, const CXString& path) {
  return callNativeInMainThread([&] {
    const auto place = findPlace();
    const auto file = place ? openFileStream(path) : nullptr;
    CRefPtr<CCatalogCollection> target;
    CAppEnv* environment = nullptr;
    CImport importer;
    std::vector<int32_t> added;
    const bool imported =
        file && place->collection->getCatalogCollectionByCatalogID(catalogID, target.out()) &&
        place->window->GetSession()->getDefaultAppEnvByICatalog(target->peekICatalog(), &environment) &&
        importer.initialize(environment, target->peekICatalog(), target->peekICategories(),
                            target->peekIAssetTagCollection(), file, LayoutKind::kRecords, /*silent=*/false) &&
        importer.usePermissions(permissions) && place->view->ClearLiveFilter() && importer.ImportAssetTags(&added);
    if (const auto window = findPlace()) window->window->TakeIn(catalogID, added);
    return imported;
  });
}

// ---- The selection

bool CRecordCollection::getSelectedRecords(CRecordCollection** selected) {
  const auto place = findPlace();
  if (!place) return false;
  const auto made = makeObject<CRecordCollection>(windowID_, viewID_);
  made->selection_ = std::make_shared<const Records>(place->view->GetCollectionData()->GetSelectedRecords());
  made->selectionID_ = newSerialNumber();
  return SUCCEEDED(made.handOut(selected));
}

bool CRecordCollection::countSelectedRecords(int32_t* count) {
  const auto place = findPlace();
  if (place) *count = place->view->GetCollectionData()->CountSelected();
  return place.has_value();
}

bool CRecordCollection::getSelectedRecordsCatalogIDs(std::vector<int32_t>* catalogIDs) {
  const auto place = findPlace();
  if (!place) return false;
  for (const tRecordRec& record : place->view->GetCollectionData()->GetSelectedRecords()) {
    if (std::ranges::count(*catalogIDs, record.catalogID) == 0) catalogIDs->push_back(record.catalogID);
  }
  return true;
}

bool CRecordCollection::isRecordSelected(int32_t index, bool* selected) {
  const auto place = findPlace();
  // The list may not show yet what has moved.
  return place && SUCCEEDED(place->view->GetCollectionData()->GetSelection()->isSelected(index, selected));
}

bool CRecordCollection::select(int32_t index, bool on) {
  const auto place = findPlace();
  if (!place) return false;
  place->view->CatchUp();
  CRecordListView& list = *place->view->GetRecordList();
  if (index < 0 || index >= list.GetItemCount()) return fail(JavaHostError::kNoSuchIndex);
  list.SetSelectItem(index, on);
  return true;
}

bool CRecordCollection::selectEach(bool on) {
  const auto place = findPlace();
  if (!place) return false;
  place->view->GetRecordList()->ExternalFastSelectAll(on);
  place->view->GetRecordList()->BroadcastSelectionChanged();
  return true;
}

// ---- Catalogs

bool CRecordCollection::addCatalogCollection(CCatalogCollection* added) {
  const auto place = findPlace();
  return place && place->window->AddCatalogCollection(added, /*asks=*/false);
}

bool CRecordCollection::addCatalogByPath(const CXString& path) {
  const auto place = findPlace();
  return place && CApplication::Instance()->OpenLocalCatalog(path, place->window, /*asks=*/false);
}

bool CRecordCollection::removeCatalog(const Place& place, int32_t catalogID) {
  if (place.window->CountCatalogs() < 2) return close();
  doInTurn([self = place.window->GetWeakPointer(), catalogID] {
    const auto window = std::static_pointer_cast<CCollectionWindow>(self.lock());
    if (!window || window->IsCloseInProgress()) return;
    window->CloseCatalog(catalogID);
    window->MarkChanged();
  });
  return true;
}

bool CRecordCollection::removeCatalogCollection(CCatalogCollection* removed) {
  const auto place = findPlace();
  std::vector<int32_t> catalogIDs;
  if (!place || !place->window->GetCollection()->getCatalogIDs(&catalogIDs)) return false;
  for (const int32_t catalogID : catalogIDs) {
    CRefPtr<CCatalogCollection> member;
    if (!place->window->GetCollection()->getCatalogCollectionByCatalogID(catalogID, member.out())) return false;
    if (member->equals(removed)) return removeCatalog(*place, catalogID);
  }
  return true;
}

bool CRecordCollection::removeCatalogCollectionByCatalogID(int32_t catalogID) {
  const auto place = findPlace();
  CRefPtr<CCatalogCollection> member;
  return place && place->window->GetCollection()->getCatalogCollectionByCatalogID(catalogID, member.out()) &&
         removeCatalog(*place, catalogID);
}

// ---- Finding and sorting

bool CRecordCollection::find(const CXString& text, uint32_t mode, int32_t* count) {
  const auto place = findPlace();
  return place && place->view->FindRecords([&] { return place->collection->find(text, mode, count); });
}

bool CRecordCollection::findAll() {
  const auto place = findPlace();
  return place && place->view->FindRecords();
}

bool CRecordCollection::findMatchingRecords(const CMultiCatalogCollection::CategoriesByCatalog& categories,
                                            uint32_t mode, const int32_t* flags, int32_t* count) {
  const auto place = findPlace();
  return place && place->view->FindRecords(
                      [&] { return place->collection->findMatchingRecords(categories, mode, flags, count); });
}

bool CRecordCollection::changeLiveFilter(const CXString& filter, std::optional<CXString>* previous) {
  const auto view = findView();
  CXString text;
  if (!view || !view->collection->getRecordLiveFilter(&text) || !view->collection->setNextRecordLiveFilter(filter)) {
    return false;
  }
  if (!text.isEmpty()) *previous = text;
  return true;
}

bool CRecordCollection::setSorting(const GUID& field) {
  const auto place = findPlace();
  return place && place->view->SortByField(field);
}

bool CRecordCollection::setFreesorted() { return setSorting(IAssetTagSuperCollection::kNoSortField); }

bool CRecordCollection::setSortDirection(SortDirection direction) {
  const auto place = findPlace();
  const bool descends = static_cast<uint8_t>(direction) != 0;
  const auto wanted = descends ? SortDirection::kDescending : SortDirection::kAscending;
  SortDirection current{};
  return place && place->collection->getSortDirection(&current) &&
         (current == wanted || place->view->SetSortDirection(wanted));
}

// ---- Categories

bool CRecordCollection::findCategories(const CXString& text, uint32_t mode, int32_t* count) {
  const auto place = findPlace();
  if (!place) return false;
  if (!place->window->GetCategoryView()) return CCollectionPeer::findCategories(text, mode, count);
  return makeObject<CCategoryCollection>(windowID_, CCategoryTab::kAllTabID)->findCategories(text, mode, count);
}

bool CRecordCollection::findAllCategories() {
  const auto place = findPlace();
  if (!place) return false;
  if (!place->window->GetCategoryView()) return CCollectionPeer::findAllCategories();
  return makeObject<CCategoryCollection>(windowID_, CCategoryTab::kAllTabID)->findAllCategories();
}

namespace {

/// Reports that the window does not show its categories.
const std::vector<tCategoryTabRec>* tabsOf(const CCollectionWindow& window) {
  const CCategoryView* view = window.GetCategoryView();
  if (!view) reportError(JavaHostError::kNotThere);
  return view ? &view->GetTabs()->GetTabs() : nullptr;
}

}  // namespace

bool CRecordCollection::countCategoryCollections(int32_t* count) {
  const auto place = findPlace();
  const auto* tabs = place ? tabsOf(*place->window) : nullptr;
  if (tabs) *count = static_cast<int32_t>(tabs->size());
  return tabs != nullptr;
}

bool CRecordCollection::getCategoryCollectionNames(std::vector<CXString>* names) {
  const auto place = findPlace();
  const auto* tabs = place ? tabsOf(*place->window) : nullptr;
  if (tabs) std::ranges::transform(*tabs, std::back_inserter(*names), &tCategoryTabRec::name);
  return tabs != nullptr;
}

bool CRecordCollection::getCategoryCollection(int32_t index, CCategoryCollection** categories) {
  const auto place = findPlace();
  const auto* tabs = place ? tabsOf(*place->window) : nullptr;
  if (!tabs) return false;
  if (index < 0 || index >= std::ssize(*tabs)) return fail(JavaHostError::kNoSuchIndex);
  return SUCCEEDED(makeObject<CCategoryCollection>(windowID_, (*tabs)[index].id).handOut(categories));
}

bool CRecordCollection::getCategoryCollectionByName(const CXString& name, CCategoryCollection** categories) {
  const auto place = findPlace();
  const auto* tabs = place ? tabsOf(*place->window) : nullptr;
  if (!tabs) return false;
  const auto tab = std::ranges::find(*tabs, name, &tCategoryTabRec::name);
  if (tab == tabs->end()) return fail(JavaHostError::kNoSuchTab);
  return SUCCEEDED(makeObject<CCategoryCollection>(windowID_, tab->id).handOut(categories));
}

bool CRecordCollection::getCurrentCategoryCollection(CCategoryCollection** categories) {
  const auto place = findPlace();
  return place && tabsOf(*place->window) &&
         SUCCEEDED(makeObject<CCategoryCollection>(windowID_, place->window->GetCategoryView()->GetCurrentTabID())
                       .handOut(categories));
}

bool CRecordCollection::showCategories(bool show) {
  const auto place = findPlace();
  if (place) place->window->ShowCategoryPane(show);
  return place.has_value();
}

// ---- The window

bool CRecordCollection::getContextMenu(CUI_Menu** menu) {
  const auto place = findPlace();
  CJavaEventManager* events = CJavaEventManager::Instance();
  return place && events &&
         SUCCEEDED(events->GetContextMenus()
                       .get({.windowID = windowID_, .isRecordList = true},
                            [&] { return makeRecordMenu(*place->view->GetCollectionData()); })
                       .handOut(menu));
}

bool CRecordCollection::getCurrentRecordViewSet(CXString* name) {
  const auto place = findPlace();
  if (place) *name = place->view->GetCurrentViewSetName();
  return place.has_value();
}

bool CRecordCollection::getParentRecordCollection(CRecordCollection** parent) {
  const auto place = findPlace();
  const auto* related = place ? dynamic_cast<const CRelatedRecordsView*>(place->view) : nullptr;
  return place && (!related || handOutView(*place->window, related->GetMasterView(), parent));
}

bool CRecordCollection::getSubRecordCollection(CRecordCollection** related) {
  const auto place = findPlace();
  const CRelatedRecordsView* view = place ? place->window->FindRelatedRecordsView() : nullptr;
  return place && (!view || &view->GetMasterView() != place->view || handOutView(*place->window, *view, related));
}

bool CRecordCollection::clone(CRecordCollection** copy) {
  const auto place = findPlace();
  const CCollectionWindow* window = place ? place->window->DuplicateWindow() : nullptr;
  if (!place) return false;
  if (!window) return fail(JavaHostError::kNotThere);
  return handOutView(*window, *window->GetFirstRecordView(), copy);
}

bool CRecordCollection::save(const CXString& path) {
  const auto place = findPlace();
  // Into its own file, which may also hold what the window cannot show.
  if (place && place->view == place->window->GetFirstRecordView()) {
    return place->window->SaveCollectionAs(path, /*isCopy=*/true);
  }
  CCollectionSpec spec;
  return place && place->window->GetCollectionSpec(&spec) &&
         CCollectionFileMCC::SaveUnicode(&spec, place->collection, path);
}

bool CRecordCollection::close() {
  reset();
  const auto place = findPlace();
  if (!place) return false;
  doInTurn([self = place->window->GetWeakPointer()] {
    const auto window = self.lock();
    if (window && !window->IsCloseInProgress()) window->DoMenuCommand(kCmd_Close);
  });
  return true;
}

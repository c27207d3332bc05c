// Binding, the member catalogs, and what the wrapped collection answers.
#include "access/catalog/asset_tag_super_collection.h"

#include "access/access_error.h"
#include "access/catalog/catalog_object_error.h"
#include "access/notify/listening.h"
#include "base/com/registry.h"
#include "interfaces/values/progress.h"
#include "platform/com/answer.h"

// Keeps a selection and a row count in step with a wrapped collection that spans several catalogs,
// and passes most other calls on to it. After a call that may change the list, catchUp lets
// followRecords fetch the row steps since the last known state and apply them to the selection,
// then calls resync if the number of rows has changed. Row numbers hold only for the state they
// were read in, so they travel together with it. initialize has to succeed first; until a
// collection is set, calls that need one fail.
bool CAssetTagSuperCollection::isBound() const { return allGiven(collection_); }

// Gives null both when nothing is bound and when the collection lacks the interface, but only the
// second case is reported as an error. Callers therefore need no isBound test beside the null
// check.
template <class Interface>
CInterfacePtr<Interface> CAssetTagSuperCollection::wrapped() const {
  const auto found = collection_.as<Interface>();
  if (isBound() && !found) reportError(CatalogObjectError::kMissingInterface);
  return found;
}

HRESULT CAssetTagSuperCollection::initialize(CPictaraSession* session, ISuperCollection* collection) {
  if (!allGiven(collection)) return E_FAIL;
  // Has to run while collection_ still names the old collection, because that is where this object
  // is registered.
  stopListening();
  session_ = session;
  collection_ = collection;
  resetRows(0);
  // Rows and total are read before listening starts. A failure here leaves collection_ set, so the
  // caller has to clean up with reset, as clone does.
  if (!followRecords() || !readTotalCount()) return E_FAIL;
  return toResult(listening::start<INotifySuperCollectionRecords, INotifyClosingSC, INotifyTableRecordsSC,
                                   INotifyTableLayoutSC, INotifyDBPropertiesSC>(collection, this));
}

// The interfaces have to match those given to listening::start in initialize. One left out here
// would keep this object registered after it is meant to have let go.
void CAssetTagSuperCollection::stopListening() {
  listening::stop<INotifySuperCollectionRecords, INotifyClosingSC, INotifyTableRecordsSC, INotifyTableLayoutSC,
                  INotifyDBPropertiesSC>(collection_, this);
}

HRESULT CAssetTagSuperCollection::reset() {
  if (!isBound()) return E_FAIL;
  // Comes before the catalogs are removed, so their removal isn't announced to this object. The
  // collection stays bound, but nothing is heard from it until initialize runs again.
  stopListening();
  resetRows(0);
  totalCount_ = 0;
  return collection_->removeAllCatalogs();
}

HRESULT CAssetTagSuperCollection::clone(IAssetTagSuperCollection** copy) {
  if (!allGiven(collection_, copy)) return E_FAIL;
  *copy = nullptr;
  CInterfacePtr<ISuperCollection> collection;
  // The copy gets its own wrapped collection and shares only the session. Its selection starts
  // empty, since initialize resets the rows.
  if (FAILED(collection_->clone(collection.out()))) return E_FAIL;
  const auto made = makeObject<CAssetTagSuperCollection>();
  if (SUCCEEDED(made->initialize(session_, collection))) return made.handOut(copy);
  // Ends any listening that had begun and empties the cloned collection, so the half-made object
  // isn't left registered.
  made->reset();
  return E_FAIL;
}

// Hands out the wrapped collection itself. Changes made through it bypass catchUp, so the rows
// here follow only at the next event or call that catches up.
HRESULT CAssetTagSuperCollection::getSuperCollection(IUnknown** collection) {
  return allGiven(collection_, collection) ? collection_.handOut(collection) : E_FAIL;
}

HRESULT CAssetTagSuperCollection::notImplemented(int32_t, int32_t, int32_t, int32_t) { return E_NOTIMPL; }

// ---- Counts

std::optional<int32_t> CAssetTagSuperCollection::readCount() const {
  int32_t count = 0;
  // An empty result marks a failed call, which keeps 0 usable as a real count.
  return SUCCEEDED(collection_->getCount(&count)) ? std::optional(count) : std::nullopt;
}

bool CAssetTagSuperCollection::readTotalCount() {
  // Read into a local first, so totalCount_ keeps its old value if the call fails.
  int32_t total = 0;
  if (FAILED(collection_->getTotalCount(&total))) return false;
  totalCount_ = total;
  return true;
}

// The change itself is made while the argument is evaluated, so it is over when this body starts.
// With 10 rows known and 3 records added, before is 10, followRecords brings the count to 13, and
// resync is called with 13.
HRESULT CAssetTagSuperCollection::catchUp(HRESULT result) {
  const int32_t before = rowCount();
  // Any failure becomes E_FAIL, and the rows aren't followed then.
  if (FAILED(result) || !followRecords()) return E_FAIL;
  // Compares only the counts. If the rows were already followed during the call, both are equal
  // and nothing is sent twice.
  if (rowCount() != before) resync(kAllCatalogs, rowCount());
  return S_OK;
}

// Answers from the rows followed so far and doesn't ask the wrapped collection.
HRESULT CAssetTagSuperCollection::getCount(int32_t* count) { return isBound() ? answer(count, rowCount()) : E_FAIL; }

HRESULT CAssetTagSuperCollection::getTotalCount(int32_t* count) {
  return isBound() ? answer(count, totalCount_.load()) : E_FAIL;
}

// ---- The selection

bool CAssetTagSuperCollection::followRecords() {
  const auto rows = wrapped<IItemRows>();
  RowChanges changes;
  // Asks for the steps from the state last followed up to the present one.
  if (!rows || FAILED(rows->getRowChanges(rowState(), &changes))) return false;
  // Others may have replaced the list, which still knows the records.
  const ErrorSilencer orASearchHas;
  std::vector<tRecordRec> selected;
  // If the steps reach back to the known state, the selection can be shifted and nothing has to be
  // saved. Otherwise the row numbers lose their meaning, and all selected rows are taken,
  // INT32_MAX being no real limit.
  const SelectedRows before = changes.reachBackTo(rowState()) ? SelectedRows() : selectedRows(INT32_MAX);
  // Has to happen before followRows, while the old rows and their state still belong together. The
  // records are remembered by ID, which outlasts the new order.
  if (!before.rows.empty()) rows->getItemsOfRows(before.state, before.rows, &selected);
  followRows(changes);
  // Comes back into followRecords by way of getSelectionChanges. The rows are up to date by then,
  // so the inner call has nothing to restore unless the list is replaced once more.
  if (!selected.empty()) selectRecords(selected);
  return true;
}

HRESULT CAssetTagSuperCollection::getSelectedRecords(int32_t limit, std::vector<tRecordRec>* records) {
  const auto rows = wrapped<IItemRows>();
  // The state goes along with the rows, so that the collection can resolve them as they were
  // numbered at that moment, even if the list has changed since.
  const SelectedRows selected = selectedRows(limit);
  return rows ? rows->getItemsOfRows(selected.state, selected.rows, records) : E_FAIL;
}

// Delivers the steps since a given state, ending exactly where the rows of this object stand, so
// that the caller can apply them to the selection.
HRESULT CAssetTagSuperCollection::getSelectionChanges(uint64_t sinceState, RowChanges* changes) {
  const auto collection = wrapped<IItemRows>();
  constexpr int32_t kMostTries = 100;  // Others may change the list at any moment.
  for (int32_t round = 0; round < kMostTries; ++round) {
    if (!collection || !followRecords() || FAILED(collection->getRowChanges(sinceState, changes))) return E_FAIL;
    // If the states differ, the list changed between following it and asking for the steps. With
    // the rows at state 7 and the steps ending at 8, the next round follows to 8 and asks again.
    if (changes->state == rowState()) return S_OK;
  }
  // Reached only when the list kept changing through all 100 rounds.
  return fail(AccessError::kRowsReplaced);
}

HRESULT CAssetTagSuperCollection::selectRecords(const std::vector<tRecordRec>& records) {
  const auto collection = wrapped<IItemRows>();
  uint64_t state = 0;
  std::vector<RowRange> rows;
  RowChanges changes;
  // The rows are numbered as of the state returned with them, which may already be out of date
  // when they are to be selected.
  if (!collection || FAILED(collection->getRowsOfItems(records, &state, &rows))) return E_FAIL;
  // Repeats until selectRows accepts the state. Each round carries the original ranges forward
  // from the original state, so no step is applied twice. The leading :: picks the free function
  // that shifts ranges, not the member that moves this object's own rows.
  do {
    if (FAILED(getSelectionChanges(state, &changes))) return E_FAIL;
    // Without a full chain of steps the ranges can't be carried over, and selecting them would hit
    // other records.
    if (!changes.reachBackTo(state)) return fail(AccessError::kRowsReplaced);
  } while (!selectRows(changes.state, ::followRows(rows, changes.steps, changes.count)));
  return S_OK;
}

HRESULT CAssetTagSuperCollection::selectRowsOf(uint64_t state, bool selected, RowRange rows) {
  // The class name in front is needed: without it the method would call itself.
  RecordSelection::selectRowsOf(state, selected, rows);
  return S_OK;
}

HRESULT CAssetTagSuperCollection::isRowSelected(uint64_t state, int32_t row, bool* selected) {
  return answer(selected, RecordSelection::isRowSelected(state, row));
}

HRESULT CAssetTagSuperCollection::getNextSelectedRow(uint64_t state, int32_t* row, bool* found) {
  // row is both input and output. The search starts behind it, so -1 begins at row 0, and passing
  // the result back in walks through the selection. If nothing is found, row keeps its value.
  const auto next = nextSelectedRow(state, *row + 1);
  if (next) *row = *next;
  return answer(found, next.has_value());
}

// ---- Catalogs

HRESULT CAssetTagSuperCollection::addLocalCatalog(ICatalog* catalog, int32_t* catalogID) {
  const auto local = wrapped<ISuperCollectionLocal>();
  // The total is read only after the catalog was added. If that reading fails, the call fails as
  // well, although the catalog is already in the collection.
  return catchUp(toResult(local && SUCCEEDED(local->addCatalog(catalog, catalogID)) && readTotalCount()));
}

HRESULT CAssetTagSuperCollection::addRemoteCatalog(ICatalog* catalog, IAssetTagCollection* collection,
                                                   ICategories* categories, int32_t serverCatalogID,
                                                   int32_t* catalogID) {
  // Works as addLocalCatalog does, but through a separate interface, so a wrapped collection
  // without it gives a failure here.
  const auto remote = wrapped<ISuperCollectionRemote>();
  return catchUp(toResult(remote &&
                          SUCCEEDED(remote->addCatalog(catalog, collection, categories, serverCatalogID, catalogID)) &&
                          readTotalCount()));
}

HRESULT CAssetTagSuperCollection::removeCatalogByID(int32_t catalogID) {
  if (!isBound() || FAILED(collection_->removeCatalog(catalogID))) return E_FAIL;
  // Takes the same path as the event of a catalog that closes, so both cases are handled in one
  // place.
  return hasClosed(catalogID);
}

HRESULT CAssetTagSuperCollection::countCatalogs(int32_t* count) {
  return isBound() ? collection_->countCatalogs(count) : E_FAIL;
}

HRESULT CAssetTagSuperCollection::getIndCatalog(int32_t index, ICatalog** catalog, int32_t* catalogID,
                                                IAssetTagCollection** collection, ICategories** categories) {
  return isBound() ? collection_->getIndCatalog(index, catalog, catalogID, collection, categories) : E_FAIL;
}

HRESULT CAssetTagSuperCollection::getCatalogByID(int32_t catalogID, ICatalog** catalog,
                                                 IAssetTagCollection** collection, ICategories** categories) {
  return isBound() ? collection_->getCatalogByID(catalogID, catalog, collection, categories) : E_FAIL;
}

HRESULT CAssetTagSuperCollection::setCatalogCategories(int32_t catalogID, ICategories* categories) {
  return isBound() ? collection_->setCatalogCategories(catalogID, categories) : E_FAIL;
}

// Differs from setCatalogCategories in that it needs ISuperCollection2 and fails where the wrapped
// collection doesn't offer it.
HRESULT CAssetTagSuperCollection::setICategories(int32_t catalogID, ICategories* categories) {
  const auto collection = wrapped<ISuperCollection2>();
  return collection ? collection->setCatalogCategories2(catalogID, categories) : E_FAIL;
}

// ---- Records

HRESULT CAssetTagSuperCollection::getIndAssetTag(int32_t position, IIDList* fields, IAssetTag** tag,
                                                 int32_t* catalogID) {
  return isBound() ? collection_->getIndAssetTag(position, fields, tag, catalogID) : E_FAIL;
}

HRESULT CAssetTagSuperCollection::getAssetTag(int32_t catalogID, int32_t recordID, IIDList* fields, IAssetTag** tag) {
  return isBound() ? collection_->getAssetTag(catalogID, recordID, fields, tag) : E_FAIL;
}

HRESULT CAssetTagSuperCollection::getAssetTagPosition(int32_t catalogID, int32_t recordID, int32_t* position) {
  return isBound() ? collection_->getAssetTagPosition(catalogID, recordID, position) : E_FAIL;
}

HRESULT CAssetTagSuperCollection::getCatalogRecordIDs(int32_t first, int32_t count, IUnsortedIDList** ids) {
  return isBound() ? collection_->getCatalogRecordIDs(first, count, ids) : E_FAIL;
}

HRESULT CAssetTagSuperCollection::moveAssetTag(int32_t from, int32_t to) {
  // Asks the collection itself and not rowCount(), so the bounds are those of the list as it is
  // now.
  const auto count = isBound() ? readCount() : std::nullopt;
  if (!count) return E_FAIL;
  // Both are positions of existing records: with 5 records, 0 to 4 are accepted, and moving to 5
  // to append is refused.
  if (from < 0 || from >= *count || to < 0 || to >= *count) return fail(CatalogObjectError::kBadPosition);
  if (FAILED(collection_->moveAssetTag(from, to))) return E_FAIL;
  // Done only after the move has succeeded. An order made by hand follows no sort field, so the
  // sorting is marked as frozen.
  changeSorting([](Sorting& sorting) { sorting.mode = SortMode::kFrozen; });
  // Calls the event handler directly, as if the move had been announced. The positions describe
  // the move, so no record is named.
  return recordUpdated(kNoRecord.catalogID, kNoRecord.recordID, from, to, true);
}

HRESULT CAssetTagSuperCollection::moveRecords(const std::vector<tRecordRec>& records, const tRecordRec& staying) {
  const auto rows = wrapped<IItemRows>();
  if (!rows || FAILED(rows->moveItems(records, staying))) return E_FAIL;
  changeSorting([](Sorting& sorting) { sorting.mode = SortMode::kFrozen; });
  RowChanges changes;
  // Collects the steps since the state last followed, which takes in those of the move just made.
  if (FAILED(rows->getRowChanges(rowState(), &changes))) return E_FAIL;
  // One event stands for all of them.
  const RowStep last = changes.steps.empty() ? RowStep() : changes.steps.back();
  // If no steps come back, the event still goes out, with the positions of a default RowStep.
  return recordUpdated(kNoRecord.catalogID, kNoRecord.recordID, last.from, last.to, true);
}

HRESULT CAssetTagSuperCollection::addAssetTagByID(int32_t catalogID, int32_t recordID, int32_t* position) {
  return isBound() ? catchUp(collection_->addAssetTagByID(catalogID, recordID, position)) : E_FAIL;
}

HRESULT CAssetTagSuperCollection::addRecords(const tRecordRec* records, int32_t count, int32_t* addedCount) {
  return isBound() ? catchUp(collection_->addAssetTagsByID(records, count, addedCount)) : E_FAIL;
}

HRESULT CAssetTagSuperCollection::addRecordsWithProgress(const tRecordRec* records, int32_t count,
                                                         int32_t* addedCount) {
  if (!isBound()) return E_FAIL;
  const auto progress = createInstance<IProgress>(CLSID_ProgressDialog);
  // The dialog is created before any record is added, so a failure here leaves the list unchanged.
  if (!progress) return fail(CatalogObjectError::kCannotCreate, "CProgressDialog");
  return catchUp(collection_->addAssetTagsByIDWithProgress(records, count, addedCount, progress));
}

HRESULT CAssetTagSuperCollection::removeRecord(int32_t catalogID, int32_t recordID) {
  // The wrapped call wants a place for the position, but nobody here needs it.
  int32_t position = 0;
  return isBound() ? catchUp(collection_->removeAssetTagByID(catalogID, recordID, &position)) : E_FAIL;
}

HRESULT CAssetTagSuperCollection::removeRecords(const tRecordRec* records, int32_t count) {
  const auto collection = wrapped<ISuperCollection4>();
  return collection ? catchUp(collection->removeAssetTagsByID(records, count)) : E_FAIL;
}

HRESULT CAssetTagSuperCollection::getRecordFieldValues(const GUID* fields, int32_t fieldCount, IPack** values) {
  const auto collection = wrapped<ISuperCollection4>();
  return collection ? collection->getRecordFieldValues(fields, fieldCount, values) : E_FAIL;
}

HRESULT CAssetTagSuperCollection::getRecordFieldValuesOf(const tRecordRec* records, int32_t recordCount,
                                                         const GUID* fields, int32_t fieldCount, IPack** values) {
  // Without a record list the call falls back to the variant that takes none. recordCount is
  // ignored then, and ISuperCollection4 is enough where the other path needs ISuperCollection5.
  if (!records) return getRecordFieldValues(fields, fieldCount, values);
  const auto collection = wrapped<ISuperCollection5>();
  return collection ? collection->getRecordFieldValuesOfFields(records, recordCount, fields, fieldCount, values)
                    : E_FAIL;
}

HRESULT CAssetTagSuperCollection::getRecordFieldValuesByID(int32_t catalogID, int32_t recordID, IIDList* fields,
                                                           IPack** values) {
  const auto collection = wrapped<ISuperCollection6>();
  return collection ? collection->getRecordValues(catalogID, recordID, fields, values) : E_FAIL;
}

HRESULT CAssetTagSuperCollection::getDailyStatistics(const GUID& field, uint32_t firstDay, int32_t* counts,
                                                     int32_t days) {
  const auto collection = wrapped<ISuperCollection7>();
  return collection ? collection->getDailyStatistics(field, firstDay, counts, days) : E_FAIL;
}

// ---- Categories

HRESULT CAssetTagSuperCollection::findCategories(const CListOf<tQueryRec>& queries, tQueryCombine mode) {
  // Returns the collection's result without catchUp, so the rows of this object aren't touched by
  // the call itself. The other methods that find categories do the same.
  return isBound() ? collection_->findCategories(queries, mode) : E_FAIL;
}

HRESULT CAssetTagSuperCollection::findAllCategories() { return isBound() ? collection_->findAllCategories() : E_FAIL; }

HRESULT CAssetTagSuperCollection::findCategoriesWithString(const CListOf<tQueryRec>& queries, tQueryCombine mode,
                                                           const CXString* masterCategory) {
  const auto collection = wrapped<ISuperCollection2>();
  // masterCategory is passed on unchecked, null included.
  return collection ? collection->findCategoriesInMasterSet(queries, mode, masterCategory) : E_FAIL;
}

HRESULT CAssetTagSuperCollection::findAllCategoriesWithString(const CXString* masterCategory) {
  const auto collection = wrapped<ISuperCollection2>();
  return collection ? collection->findAllCategoriesInMasterSet(masterCategory) : E_FAIL;
}

// ---- Fields

HRESULT CAssetTagSuperCollection::hasMasterField(const GUID& field, const CXString* name, bool* present) {
  return isBound() ? collection_->hasMasterField(field, name, present) : E_FAIL;
}

HRESULT CAssetTagSuperCollection::getBasicFieldType(const GUID& field, int32_t* type) {
  return isBound() ? collection_->getBasicFieldType(field, type) : E_FAIL;
}

HRESULT CAssetTagSuperCollection::getSortIndexed(const GUID& field, bool* indexed) {
  return isBound() ? collection_->getSortIndexed(field, indexed) : E_FAIL;
}

// Asks through ISuperCollection4 and so may fail for a collection that answers getSortIndexed.
HRESULT CAssetTagSuperCollection::getSortIndexed2(const GUID& field, bool* indexed) {
  const auto collection = wrapped<ISuperCollection4>();
  return collection ? collection->getSortIndexed2(field, indexed) : E_FAIL;
}

HRESULT CAssetTagSuperCollection::getStringEnum(int32_t catalogID, const GUID& field, CXString* name,
                                                IStringListTable** list) {
  return isBound() ? collection_->getStringEnum(catalogID, field, name, list) : E_FAIL;
}

HRESULT CAssetTagSuperCollection::moveMasterField(const GUID& field, const GUID& target) {
  return isBound() ? collection_->moveMasterField(field, target) : E_FAIL;
}

HRESULT CAssetTagSuperCollection::countMasterFields(int32_t* count) {
  return isBound() ? collection_->countMasterFields(count) : E_FAIL;
}

HRESULT CAssetTagSuperCollection::getIndMasterField(int32_t index, GUID* field) {
  return isBound() ? collection_->getIndMasterField(index, field) : E_FAIL;
}

// found is passed separately from the result, so a field without a name can be told from a failed
// call.
HRESULT CAssetTagSuperCollection::getFieldName(const GUID& field, CXString* name, bool* found) {
  return isBound() ? collection_->getFieldName(field, name, found) : E_FAIL;
}

HRESULT CAssetTagSuperCollection::getSuperLayoutFieldData(std::vector<CSuperLayoutFieldData>* fields) {
  return isBound() ? collection_->getFieldDefinitions(fields) : E_FAIL;
}

// ---- Saved collections

HRESULT CAssetTagSuperCollection::fillFromCollectionSet(const CXString& setName, CCollectionSpec* spec,
                                                        tFillFromSetMode mode) {
  const auto collection = wrapped<ISuperCollection6>();
  // Uses the session given to initialize, whereas saving and deleting a set take theirs from the
  // caller. A failure ends the method before rows and total are read.
  if (!collection || FAILED(collection->fillFromCollectionSet(setName, session_, spec, mode))) return E_FAIL;
  if (!followRecords() || !readTotalCount()) return E_FAIL;
  // Sent in any case, unlike in catchUp. A set may replace 20 records with 20 others, and
  // comparing the counts would then miss the change.
  resync(kAllCatalogs, rowCount());
  return S_OK;
}

HRESULT CAssetTagSuperCollection::newSetFromSuperCollection(const CXString& name, int32_t namePattern,
                                                            const CXString& fileName, int32_t folder, int32_t reserved,
                                                            CPictaraSession* session, CXString* writtenName) {
  // Only writes the set and leaves the list as it is, so neither the rows nor the total have to be
  // read again.
  const auto collection = wrapped<ISuperCollection6>();
  return collection
             ? collection->saveToCollectionsFolder(name, namePattern, fileName, folder, reserved, session, writtenName)
             : E_FAIL;
}

HRESULT CAssetTagSuperCollection::deleteCollectionFile(const CXString& fileName, int32_t folder,
                                                       CPictaraSession* session) {
  const auto collection = wrapped<ISuperCollection6>();
  // Concerns the file alone: the records shown and the selection stay, even if they were filled
  // from that set.
  return collection ? collection->deleteCollectionFile(fileName, folder, session) : E_FAIL;
}

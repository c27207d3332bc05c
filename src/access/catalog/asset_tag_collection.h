// The found records of one catalog, handed out as asset tags, with a cursor and a selection. It passes on what happens
// to the records and the catalog, plainly and with its catalog ID in front. Safe to call from any thread once it has
// been initialized; no lock is held during a call to another object.
//
// Its sources hold it as a listener, so it lives until it is closed.
#pragma once

#include <atomic>

#include "access/catalog/bound_database.h"
#include "access/catalog/record_selection.h"
#include "access/notify/update_sources.h"
#include "interfaces/catalog/asset_tag_collection.h"
#include "interfaces/catalog/asset_tags_together.h"
#include "interfaces/catalog/catalog.h"
#include "interfaces/database/cached_collection.h"
#include "interfaces/database/field_properties.h"
#include "interfaces/notify/cataloging_progress.h"

// Sits between one database collection, held in records_, and the listeners that watch it, adding
// a row selection from RecordSelection and a cursor. Changes come in through the notification
// interfaces the class implements itself. Record events then adjust the selection and countValid_,
// and the events leave through the listener lists at the end of the class. Lists whose names end
// in SC get the event with catalogID_ as first argument, so setCatalogID has to run before such
// listeners can tell which catalog is meant.
class CAssetTagCollection final
    : public ComDerived<RecordSelection, IAssetTagCollection, IAssetTagCollection2, IAssetTagCollection3,
                        IAssetTagsTogether, IUpdateSource, INotifyCollectionSorting, INotifyCollectionRecords,
                        INotifyTableRecords, INotifyTableLayout, INotifyClosing, INotifyDBProperties,
                        ISetSuperCollection, ICatalogingProgress, IGetBaseObject> {
 public:
  /// A collection over `records`, a collection of the database, which is closed on failure.
  static HRESULT create(ICollection* records, ICatalog* catalog, const BoundDatabase& binding,
                        IAssetTagCollection** collection);

  // Answers with a bool and belongs to none of the interfaces, so a client that holds only an
  // interface pointer can't call it.
  bool initialize(ICollection* records, ICatalog* catalog, const BoundDatabase& binding);

  // IAssetTagCollection
  HRESULT findAll() override;
  HRESULT findByQuery(IQuery* query) override;
  HRESULT narrowByQuery(IQuery* query) override;
  HRESULT extendByQuery(IQuery* query) override;
  HRESULT reserved(void* argument) override;
  HRESULT countRecords(int32_t* count) override;
  HRESULT addSorting(const int32_t* fieldIDs, int32_t count, bool exclusive) override;
  HRESULT replaceSortings(const int32_t* fieldIDs, int32_t count) override;
  HRESULT getSortings(int32_t* enabled, int32_t* enabledCount, int32_t* sorted, int32_t* sortedCount) override;
  HRESULT setSorting(const GUID& field) override;
  HRESULT setFreeOrder() override;
  HRESULT clearOrder() override;
  HRESULT getSorting(SortMode* mode, GUID* field, SortDirection* direction) override;
  HRESULT setSortDirection(SortDirection direction) override;
  HRESULT getSortDirection(SortDirection* direction) override;
  HRESULT getCurrentAssetTag(IIDList* fields, IAssetTag** tag) override;
  HRESULT getNextAssetTag(IIDList* fields, IAssetTag** tag) override;
  HRESULT getPreviousAssetTag(IIDList* fields, IAssetTag** tag) override;
  HRESULT getCurrentIndex(int32_t* position) override;
  HRESULT setCurrentIndex(int32_t position) override;
  HRESULT getRecordIDs(int32_t first, int32_t count, IUnsortedIDList** ids) override;
  HRESULT containsRecordByID(int32_t recordID, bool* found) override;
  HRESULT addRecordByID(int32_t recordID, int32_t* position) override;
  HRESULT addRecords(const int32_t* ids, int32_t count, int32_t* addedCount) override;
  HRESULT addAssetTag(IAssetTag* tag) override;
  HRESULT removeRecordByID(int32_t recordID) override;
  HRESULT removeRecordAt(int32_t position) override;
  HRESULT moveRecord(int32_t fromPosition, int32_t toPosition) override;
  HRESULT moveRecordByID(int32_t recordID, int32_t toPosition, int32_t* fromPosition) override;
  // The separate found flag lets a record that isn't in the collection be told apart from a call
  // that failed.
  HRESULT getRecordIndex(int32_t recordID, int32_t* position, bool* found) override;
  HRESULT close() override;
  HRESULT getAssetTagByID(int32_t recordID, IIDList* fields, IAssetTag** tag) override;
  HRESULT clone(IAssetTagCollection** copy) override;
  HRESULT countTableRecords(int32_t* count) override;
  HRESULT addRecordsWithoutProgress(const int32_t* ids, int32_t count, int32_t* addedCount) override;

  // IAssetTagCollection2
  HRESULT removeRecordsByID(const int32_t* ids, int32_t count, int32_t* removedCount) override;

  // IAssetTagCollection3
  HRESULT getRecordData(int32_t recordID, IIDList* fields, IPack** values) override;

  // IAssetTagsTogether
  HRESULT getAssetTagsByID(std::span<const int32_t> ids, IIDList* fields,
                           std::vector<CInterfacePtr<IAssetTag>>* tags) override;

  // ISetSuperCollection
  HRESULT setCatalogID(int32_t catalogID) override;

  HRESULT getBaseObject(IUnknown** object) override;

  // IUpdateSource
  HRESULT addListener(const IID& iid, IUnknown* listener) override;
  // Takes no interface ID, in contrast to addListener: the listener is taken out of all the lists
  // at once.
  HRESULT removeListener(IUnknown* listener) override;

  // INotifyClosing
  HRESULT hasClosed() override;

  // INotifyCollectionSorting
  HRESULT fieldsSorted(const int32_t* fieldIDs, int32_t count) override;
  HRESULT fieldsUnsorted(const int32_t* fieldIDs, int32_t count) override;

  // INotifyCollectionRecords
  HRESULT recordAdded(int32_t recordID, int32_t position) override;
  // Carries the position before and after the update. The selection is moved with both, whatever
  // moved says.
  HRESULT recordUpdated(int32_t recordID, int32_t oldPosition, int32_t newPosition, bool moved) override;
  HRESULT recordDeleted(int32_t recordID, int32_t position) override;
  // Stands for a change of the whole list. It is the one record event that brings the full count,
  // so it sets countValid_, where adding and deleting a record clear it.
  HRESULT collectionChanged(int32_t count) override;

  // INotifyTableRecords
  HRESULT recordAdded(int32_t id) override;
  // The overloads with a single ID speak of the record table, not of this collection. They carry
  // no position and leave the selection and countValid_ alone.
  HRESULT recordUpdated(int32_t id) override;
  HRESULT recordDeleted(int32_t id) override;

  // INotifyTableLayout
  HRESULT fieldAdded(int32_t field) override;
  HRESULT fieldUpdated(int32_t field) override;
  HRESULT fieldDeleted(int32_t field) override;

  // INotifyDBProperties
  HRESULT nameChanged(const CXString& name) override;
  HRESULT writeAccessPasswordChanged() override;
  HRESULT catalogPropertiesChanged() override;
  HRESULT isDamaged() override;
  HRESULT userPermsChanged() override;
  HRESULT accessibleHasChanged(bool accessible) override;

  // ICatalogingProgress
  HRESULT assetAdded(const CXString& assetName, int32_t recordID) override;
  HRESULT assetUpdated(const CXString& assetName, int32_t recordID) override;
  HRESULT assetIgnored(const CXString& assetName) override;
  HRESULT assetFailed(const CXString& assetName, const CXString& message) override;

 private:
  bool isBound() const;
  // Kept apart from isBound, so a method can ask for the field definitions only where it needs
  // them.
  bool knowsFields() const;
  /// Passes on the result of a call that may have changed the number of records.
  HRESULT withStaleCount(HRESULT result);
  HRESULT getAssetTagAt(int32_t position, IIDList* fields, IAssetTag** tag);
  HRESULT stepCursor(int32_t step, IIDList* fields, IAssetTag** tag);
  // The sources hold this object as a listener, so their references keep it alive until they are
  // told to stop.
  void stopListening();

  CInterfacePtr<ICatalog> catalog_;
  BoundDatabase binding_;
  CInterfacePtr<ICollection> records_;
  CInterfacePtr<IFieldProperties> fields_;

  // Stays -1 until setCatalogID is called, and events sent before that carry -1. It is atomic
  // because it may be set on one thread while an event on another reads it.
  std::atomic<int32_t> catalogID_ = -1;
  // A position, not a record. The record events shift the selection but not the cursor: with the
  // cursor at 3, a record added at position 1 leaves it at 3, where the record that used to be at
  // 2 now stands.
  std::atomic<int32_t> cursor_ = 0;
  // Starts false, is cleared when a record is added or deleted, and becomes true when
  // collectionChanged delivers a count. Whoever changes the number of records in another way has
  // to clear it too, which is what withStaleCount is there for.
  std::atomic<bool> countValid_ = false;

  CUpdateSrcClosing closingListeners_;
  CUpdateSrcCollectionRecords recordListeners_;
  CUpdateSrcCollectionSorting sortingListeners_;
  CUpdateSrcTableRecords tableListeners_;
  CUpdateSrcTableLayout layoutListeners_;  ///< Accepted, but fields are announced only with the catalog ID.
  // Has no SC counterpart, so cataloging progress goes out without a catalog ID. The same holds
  // for sortingListeners_.
  CUpdateSrcCataloging catalogingListeners_;
  // From here on, the lists take the INotify interfaces whose calls begin with the catalog ID. One
  // listener can thus serve several collections and still tell them apart.
  CUpdateSrcSuperCollectionRecords recordListenersSC_;
  CUpdateSrcTableRecordsSC tableListenersSC_;
  CUpdateSrcTableLayoutSC layoutListenersSC_;
  CUpdateSrcClosingSC closingListenersSC_;
  // The only list for name, permission, damage and access changes. There is no plain list beside
  // it, so a listener has to register for the SC interface to hear of them.
  CUpdateSrcDBPropertiesSC propertyListenersSC_;
};

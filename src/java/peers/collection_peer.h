// What a `MultiCatalogCollection` of Java stands for: a collection of its own, or the records that a window shows.
//
// Whoever only reads takes the collection itself. Changes go through here, on the main thread, since a window does more
// than its collection: it gains a tab, or closes.
#pragma once

#include "base/text/cxstring.h"
#include "model/collection/multi_catalog_collection.h"

class CCollectionPeer : public CObjectHeap {
 public:
  /// With a reference. Fails when it is gone.
  virtual bool getCollection(CMultiCatalogCollection** collection) = 0;
  virtual uint32_t hashCode() = 0;
  virtual bool equals(CCollectionPeer* other) = 0;

  // ---- The records that it stands for, which may be only some of the collection's
  virtual bool countRecords(int32_t* count);
  virtual bool getRecordAt(int32_t index, tRecordRec* record);
  virtual bool indexOf(CRecord* record, int32_t* index);
  virtual bool getRecordFieldValues(std::span<const GUID> fields, IPack** values);
  /// Those that one catalog has of them. The index is the catalog's.
  virtual bool getRecordsOfCatalogAt(int32_t index, CRecords** records);
  virtual bool getRecordsByCatalogID(int32_t catalogID, CRecords** records);

  virtual bool addCatalogCollection(CCatalogCollection* added);
  virtual bool removeCatalogCollection(CCatalogCollection* removed);
  virtual bool removeCatalogCollectionByCatalogID(int32_t catalogID);

  virtual bool find(const CXString& text, uint32_t mode, int32_t* count);
  virtual bool findAll();
  virtual bool findCategories(const CXString& text, uint32_t mode, int32_t* count);
  virtual bool findAllCategories();
  /// Null `flags` stand for the user's.
  virtual bool findMatchingRecords(const CMultiCatalogCollection::CategoriesByCatalog& categories, uint32_t mode,
                                   const int32_t* flags, int32_t* count);

  virtual bool setSorting(const GUID& field);
  virtual bool setFreesorted();
  virtual bool setSortDirection(SortDirection direction);
  virtual bool setPreferredSorting(const GUID& field);
  virtual bool setPreferredSortDirection(SortDirection direction);
  virtual bool moveRecord(int32_t from, int32_t to);

  virtual bool exportRecords(const CXString& path, bool utf8);
  virtual bool exportCategories(const CXString& path, bool utf8);
  virtual bool importRecords(int32_t catalogID, const CXString& permissions, const CXString& path);
  virtual bool importCategories(int32_t catalogID, const CXString& path);
  virtual bool doAction(const CXString& action, CAsset* target, IAssetAccessCollection2* results);

  /// Null ends the registration.
  virtual bool setRecordListener(INotifySuperCollectionRecords* listener);
  virtual bool setCatalogListener(INotifyClosingSC* listener);

  virtual bool save(const CXString& path);
  virtual bool close();

 protected:
  using CObjectHeap::CObjectHeap;

 private:
  template <auto operation, class... Arguments>
  bool call(Arguments&&... arguments);
};

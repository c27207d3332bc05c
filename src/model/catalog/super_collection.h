// The records of several catalogs as one set, with a catalog collection for each member that it has opened itself. For
// one thread at a time. Operations fail without an error unless it is open.
#pragma once

#include <memory>
#include <span>
#include <vector>

#include "base/containers/sparse_array.h"
#include "base/text/cxstring.h"
#include "interfaces/catalog/asset_tag_super_collection.h"
#include "services/heap/object_heap.h"

class AllowedSets;
class CCatalogCollection;
class CServer;
struct IDatabase;
struct IDBSuperCollection;

class CSuperCollection final : public CObjectHeap {
 public:
  /// For local catalogs.
  static bool createEmptySuperCollection(CSuperCollection** collection);
  /// The catalog object with which any super collection has the database open. `serverName` is for a served one.
  static bool PeekICatalogFromExistingSC(IDatabase* database, const CXString* serverName, ICatalog** catalog,
                                         int32_t* catalogID);

  CSuperCollection();
  ~CSuperCollection() override;

  /// A null session stands for the local one.
  bool initialize(CPictaraSession* session, IDBSuperCollection* source);
  bool initialize(CPictaraSession* session, IAssetTagSuperCollection* records);
  void reset() override;
  CPictaraSession* peekPictaraSession() const { return session_; }
  bool getPictaraSession(CPictaraSession** session) const;
  IAssetTagSuperCollection* peekIAssetTagSuperCollection() const { return records_; }

  // ---- Member catalogs

  bool addCatalog(ICatalog* catalog, int32_t* catalogID);
  /// For a member. `server` may be null.
  bool newCatalogCollection(ICatalog* catalog, CServer* server, CCatalogCollection** collection);
  /// Without a database, the user is asked where to create one.
  bool newCatalog(IDatabase* database, int32_t* catalogID);
  /// Repairs the database first, if need be.
  bool addDirectCatalog(IDatabase* database, int32_t* catalogID);
  bool addRemoteCatalogByID(CServer* server, int32_t databaseID, int32_t* catalogID);
  /// Tries every ID but -1; succeeds when at least one was added.
  bool addRemoteCatalog(CServer* server, std::span<const int32_t> databaseIDs);
  bool removeCatalogByID(int32_t catalogID);
  bool countCatalogs(int32_t* count) { return call(&Records::countCatalogs, count); }
  bool getIndCatalog(int32_t index, ICatalog** catalog, int32_t* catalogID, IAssetTagCollection** records) {
    return call(&Records::getIndCatalog, index, catalog, catalogID, records, nullptr);
  }
  bool getCatalogByID(int32_t catalogID, ICatalog** catalog, IAssetTagCollection** records) {
    return call(&Records::getCatalogByID, catalogID, catalog, records, nullptr);
  }
  bool setICategories(int32_t catalogID, ICategories* categories) {
    return call(&IAssetTagSuperCollection2::setICategories, catalogID, categories);
  }

  // ---- Copies

  /// With the same found records. `server` may be null.
  bool clone(CServer* server, CSuperCollection** copy);
  /// With the given records, of which those of unknown catalogs are left out. Servers are logged on to anew.
  bool cloneSuperCollection(CSuperCollection** copy, std::span<const tRecordRec> records);

  // ---- Finding. A master category may be null or empty, for no limit.

  bool findAllRecords() { return call(&Records::findAllRecords); }
  bool findNoRecords();
  bool findRecords(const CListOf<tQueryRec>& queries, tQueryCombine mode) {
    return call(&Records::findRecords, queries, mode);
  }
  bool findAllCategories(const CXString* masterCategory);
  bool findNoCategories();
  bool findCategories(const CListOf<tQueryRec>& queries, tQueryCombine mode, const CXString* masterCategory);

  // ---- As in IAssetTagSuperCollection

  bool getCount(int32_t* count) { return call(&Records::getCount, count); }
  bool getTotalCount(int32_t* count) { return call(&Records::getTotalCount, count); }
  bool getIndAssetTag(int32_t position, IIDList* fields, IAssetTag** tag, int32_t* catalogID) {
    return call(&Records::getIndAssetTag, position, fields, tag, catalogID);
  }
  bool getAssetTag(int32_t catalogID, int32_t recordID, IIDList* fields, IAssetTag** tag) {
    return call(&Records::getAssetTag, catalogID, recordID, fields, tag);
  }
  bool moveAssetTag(int32_t from, int32_t to) { return call(&Records::moveAssetTag, from, to); }
  bool getAssetTagPosition(int32_t catalogID, int32_t recordID, int32_t* position) {
    return call(&Records::getAssetTagPosition, catalogID, recordID, position);
  }
  bool addAssetTagByID(int32_t catalogID, int32_t recordID, int32_t* position) {
    return call(&Records::addAssetTagByID, catalogID, recordID, position);
  }
  bool addAssetTagByID_DontSendCollectionChanged(int32_t catalogID, int32_t recordID, int32_t* position);
  bool getSortDirection(SortDirection* direction) { return call(&Records::getSortDirection, direction); }
  bool setSortDirection(SortDirection direction) { return call(&Records::setSortDirection, direction); }
  bool getSortingByID(GUID* field) { return call(&Records::getSortingByID, field); }
  /// Shows its progress.
  bool setSortingByID(const GUID& field, bool* cancelled);
  bool setFreesorted() { return call(&Records::setFreesorted); }
  bool getSorting(SortMode* mode, GUID* field, SortDirection* direction) {
    return call(&Records::getSorting, mode, field, direction);
  }
  bool getSortIndexed(const GUID& field, bool* indexed) { return call(&Records::getSortIndexed, field, indexed); }
  bool hasMasterField(const GUID& field, const CXString* name, bool* present) {
    return call(&Records::hasMasterField, field, name, present);
  }
  bool getBasicFieldType(const GUID& field, int32_t* type) { return call(&Records::getBasicFieldType, field, type); }
  bool getStringEnum(int32_t catalogID, const GUID& field, CXString* name, IStringListTable** list) {
    return call(&Records::getStringEnum, catalogID, field, name, list);
  }
  bool moveMasterField(const GUID& field, const GUID& before) { return call(&Records::moveMasterField, field, before); }

  // ---- What the user may do. The sets are as in CMultiCatalogCollection.

  bool hasPermission(const CXString& permission, ICatalog* catalog) const;
  /// False for an index without a catalog collection.
  bool hasPermission(const CXString& permission, int32_t index) const;
  bool AH_GetState(bool* advanced);
  bool AH_GetAskState(const CXString& catalogName, bool* ask);
  bool AH_GetCount(ICatalog* catalog, uint32_t* count);
  bool AH_GetIndSet(uint32_t index, ICatalog* catalog, CXString* name);
  bool AH_SetExists(const CXString& name, ICatalog* catalog, bool* exists);
  bool AH_GetDefaultSet(int32_t kind, const CXString& catalogName, CXString* name);
  bool AH_GetDefaultSet(int32_t kind, ICatalog* catalog, CXString* name);
  bool PT_GetCount(ICatalog* catalog, uint32_t* count);
  bool PT_GetIndSet(uint32_t index, ICatalog* catalog, CXString* name);
  bool PT_SetExists(const CXString& name, ICatalog* catalog, bool* exists);

 private:
  using Records = IAssetTagSuperCollection;

  struct Member {
    int32_t catalogID;
    CRefPtr<CCatalogCollection> collection;
  };

  template <class Interface, class... Parameters, class... Arguments>
  bool call(HRESULT (Interface::*method)(Parameters...), Arguments&&... arguments) {
    const auto callee = records_.as<Interface>();
    return callee && SUCCEEDED((callee.get()->*method)(std::forward<Arguments>(arguments)...));
  }

  /// Shows each member catalog and its ID, until `matches` says yes.
  template <class Predicate>
  bool anyCatalog(Predicate matches);
  bool wrapMember(ICatalog* catalog, int32_t catalogID, CServer* server, CCatalogCollection** collection);
  bool addLocalMember(ICatalog* catalog, int32_t* catalogID);
  bool minimalSetsAvailable(ICatalog* catalog);
  bool copyMembers(CRefPtr<CSuperCollection>& copy, CSparseArray<int32_t>* newIDs);

  CRefPtr<CPictaraSession> session_;
  CInterfacePtr<IAssetTagSuperCollection> records_;
  std::unique_ptr<AllowedSets> sets_;
  std::vector<Member> members_;
};

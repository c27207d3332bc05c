// The found records of one catalog collection, or some that stand on their own, as a container of CRecord objects. Its
// operations fail with error 3003 once the catalog has closed. Objects are handed out with a reference, and an empty
// `handlingSet` is the default set.
//
// One thread uses an object at a time; the catalog may close on any.
#pragma once

#include <memory>
#include <span>
#include <vector>

#include "base/text/cxstring.h"
#include "services/heap/object_heap.h"

class CAsset;
class CCatalogCollection;
class ChangeWatch;
class CPictaraSession;
class CRecord;
struct IAssetTag;
struct IAssetTagCollection;
struct ICatalog;
struct ICategories;

class CRecords final : public CObjectHeap {
 public:
  CRecords();
  bool initialize(IRef* parent, CPictaraSession* session, CCatalogCollection* collection);
  /// For these records of its catalog, whatever the collection finds.
  bool initialize(IRef* parent, CPictaraSession* session, CCatalogCollection* collection,
                  std::span<const int32_t> recordIDs);
  void reset() override;

  bool getPictaraSession(CPictaraSession** session);
  bool getParent(IRef** parent);
  uint32_t hashCode() const;
  bool equals(const CRecords* other) const { return other && recordSetID_ == other->recordSetID_; }

  bool countRecord(int32_t* count);
  bool getRecord(int32_t position, const CXString& handlingSet, CRecord** record);
  bool getRecordByID(int32_t recordID, const CXString& handlingSet, CRecord** record);
  bool getRecordByName(const CXString& name, const CXString& handlingSet, CRecord** record);
  bool newRecord(const CXString& handlingSet, CRecord** record);
  /// Copies a record of any catalog into this one, with its categories.
  bool addRecord(CRecord* source, const CXString& handlingSet, CRecord** record);

  /// These delete the record from the catalog. One that may not be deleted only leaves the collection.
  bool removeRecord(int32_t position, const CXString& handlingSet, bool withAsset);
  bool removeRecordByName(const CXString& name, const CXString& handlingSet, bool withAsset);
  bool removeRecordByID(int32_t recordID, const CXString& handlingSet, bool withAsset);

  bool copyAssetsTo(CAsset* folder);
  /// Without `recordIDs`, the assets of all found records.
  bool moveAssetsTo(CAsset* folder, const std::vector<int32_t>* recordIDs, const CXString& handlingSet);
  bool exportRecords(const CXString& path, bool utf8);

 private:
  ~CRecords() override;

  bool checkConsistency();
  bool getIDAt(int32_t position, int32_t* recordID);
  bool wrap(int32_t recordID, const CXString& handlingSet, int32_t position, CRecord** record);
  bool wrap(IAssetTag* tag, const CXString& handlingSet, CRecord** record);

  CRefPtr<IRef> parent_;
  CRefPtr<CPictaraSession> session_;
  CRefPtr<CCatalogCollection> collection_;
  CInterfacePtr<ICatalog> catalog_;
  CInterfacePtr<ICategories> categories_;
  CInterfacePtr<IAssetTagCollection> recordSet_;
  bool ownsRecordSet_ = false;
  std::shared_ptr<ChangeWatch> watch_;
  uint32_t recordSetID_ = 0;
};

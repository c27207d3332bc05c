// One record of a catalog collection. It follows the record's changes, and fails with error 8008 once the record is
// gone and with 3003 once the catalog has closed. Changed values stay pending until `save`.
//
// Safe to call from any thread; operations on one object wait for each other. Objects are handed out with a reference.
#pragma once

#include <functional>
#include <initializer_list>

#include "base/text/cxstring.h"
#include "base/thread/locks.h"
#include "model/record/change_watch.h"
#include "services/heap/object_heap.h"

struct CAppEnv;
class CAsset;
class CAssetReference;
class CCatalogCollection;
class CCategories;
class CFields;
class CMultiCatalogCollection;
class CPictaraSession;
class CSelectionHelper;
class CUserContext;
struct IAssetAccess;
struct IAssetAccessCollection2;
struct IAssetTag;
struct IAssetTagCollection;
struct ICatalog;
struct ICategories;
struct SelectedRecord;

class CRecord final : public CObjectHeap {
 public:
  static constexpr int32_t kUnknownIndex = -1;

  /// What an operation is going to do with the asset tag.
  enum class TagUse { kReadWithoutThumbnail, kAny };

  CRecord();
  /// An empty `handlingSet` is the catalog's default set.
  bool initialize(IRef* parent, CPictaraSession* session, CCatalogCollection* collection, IAssetTag* tag,
                  const CXString& handlingSet, int32_t collectionIndex);
  /// Reads the record from the collection, and leaves its thumbnail until somebody needs it.
  bool initializeByID(IRef* parent, CPictaraSession* session, CCatalogCollection* collection, int32_t recordID,
                      const CXString& handlingSet, int32_t collectionIndex);
  void reset() override;

  // ---- These work in every state.
  bool getID(int32_t* recordID) const;
  bool getCatalogAndRecordID(int32_t* catalogID, int32_t* recordID) const;
  uint32_t hashCode() const;
  bool equals(const CRecord* other) const;
  bool getParent(IRef** parent);
  bool getCatalogCollection(CCatalogCollection** collection);
  CUserContext* peekUserContext();
  ICatalog* peekICatalog();

  bool getPictaraSession(CPictaraSession** session);
  bool getIAssetTag(IAssetTag** tag);
  /// Runs `work` while no other operation of this object uses the asset tag.
  bool withAssetTag(TagUse use, const std::function<bool(IAssetTag*)>& work);
  bool getName(CXString* name);
  bool getCollectionIndex(int32_t* index);
  bool getFields(CFields** fields);
  bool getCategories(CCategories** categories);
  bool getAssetReference(CAssetReference** reference);
  bool setAssetReference(CAssetReference* reference);
  bool getIsReadOnly(bool* readOnly);
  bool save();
  bool deleteRecord(bool withAsset);

  // ---- The asset
  bool checkOut(CAsset* folder, CAsset** checkedOut);
  bool undoCheckOut();
  /// Only for a catalog on a server.
  bool checkIn(const CXString& user, const CXString& comment, const CXString& handlingSet, bool keepCheckedOut);
  bool rollback(uint32_t version);
  bool update(bool always, const CXString& handlingSet);
  bool updateAssetReference();
  bool showLocation();
  bool copyAssetTo(CAsset* folder, CAsset** copy);
  bool moveAssetTo(CAsset* folder, CAsset** moved);
  bool convertAsset(CAsset* folder, const CXString& options, const CLSID& converter, CAsset** converted);
  bool renameAsset(const CXString& name, bool makeUnique);
  bool optimizeThumbnail();
  /// By a multiple of 90 degrees.
  bool rotateThumbnail(int32_t degrees);
  bool exportRecord(const CXString& path, bool utf8);
  /// `target`, `collection` and `results` may be null.
  bool doAction(const CXString& action, CAsset* target, CMultiCatalogCollection* collection,
                IAssetAccessCollection2* results);

 private:
  ~CRecord() override;

  bool bind(IRef* parent, CPictaraSession* session, CCatalogCollection* collection, int32_t recordID,
            const CXString& handlingSet, int32_t collectionIndex);

  // ---- For callers that hold the lock
  bool checkConsistency(TagUse use = TagUse::kAny);
  /// The same for callers that need no tag.
  bool checkPresence();
  /// Ends a read.
  void putTagAway();
  void takeTagBack();
  bool fetchTag(TagUse use);
  bool fetchTagWithoutThumbnail();
  CAppEnv* getAppEnv();
  /// The consistency check and the permissions, then the environment.
  CAppEnv* beginOperation(std::initializer_list<const char16_t*> permissions = {});
  bool hasPermission(const CXString& permission);
  bool checkPermission(const CXString& permission);
  bool saveTag(CAppEnv* environment);
  bool pointAt(CAppEnv* environment, CAsset* asset);
  /// Comes before the record is deleted. With its asset, that goes at once.
  bool prepareToGo(CAppEnv* environment, bool withAsset);
  bool runOnSelection(CAppEnv* environment, CAsset* folder, const std::function<bool(CSelectionHelper&)>& run);
  bool newResultAsset(IAssetAccess* access, bool mayDelete, CAsset** asset);
  bool convertOnServer(CAppEnv* environment, const CXString& handlingSet, CAsset* folder, const CXString& options,
                       const CLSID& converter, CAsset** converted);
  bool updateRecordFieldsAfterRename(CAsset* asset);
  bool changeThumbnail(const std::function<bool(const SelectedRecord&)>& change);

  CZthRecursiveLock lock_;
  CRefPtr<IRef> parent_;
  CRefPtr<CPictaraSession> session_;
  CRefPtr<CCatalogCollection> collection_;
  CInterfacePtr<ICatalog> catalog_;
  CInterfacePtr<ICategories> categories_;
  CInterfacePtr<IAssetTagCollection> recordSet_;
  CXString handlingSet_;
  WatchedItem watched_;

  /// One that serves only reading lies among the table's recent ones meanwhile.
  CInterfacePtr<IAssetTag> tag_;
  TagUse tagServes_ = TagUse::kAny;
  uint32_t tagPlace_ = 0;
  bool isPresent_ = false;  ///< As of that revision.
  uint64_t tagRevision_ = 0;
  int32_t index_ = kUnknownIndex;
  uint64_t indexRevision_ = 0;

  // Fixed by `initialize`.
  int32_t catalogID_ = -1;
  int32_t recordID_ = -1;
  uint32_t recordSetID_ = 0;
};

// One open catalog: its settings, its maintenance, and the objects that hang off it. Safe to call from any thread.
// Changes need the user's permission. Once the catalog has closed, operations fail with error 3003. Objects that are
// handed out carry a reference.
#pragma once

#include <atomic>

#include "base/text/cxstring.h"
#include "interfaces/catalog/catalog.h"
#include "platform/com/shared_ref.h"
#include "services/heap/identity.h"
#include "services/heap/object_heap.h"
#include "services/heap/weak_ref.h"

class CAssetReference;
class CCatalogCollection;
class CGroups;
class CLayout;
class CNotifyClosing;
class COrvidPackage;
class CPictaraSession;
class CUserContext;
class CUserPermissions;
enum class LayoutKind : int32_t;

class CCatalog final : public CObjectHeap {
 public:
  static constexpr uint32_t kSmallestThumbnailSize = 16;
  static constexpr uint32_t kLargestThumbnailSize = 1024;

  /// An `owner` gives back one open reference of the catalog object when it is reset. `parent` may be null.
  static bool createCatalog(IRef* parent, CPictaraSession* session, ICatalog* catalog, bool owner, CCatalog** result);
  /// Repairs a freshly opened database if it needs that, asking first where there is a user interface. The caller
  /// closes the database when this fails.
  static bool checkAndRepairDatabase(IDatabase* database);

  CCatalog();
  ~CCatalog() override;

  /// Once, before the object is shared.
  bool initialize(IRef* parent, CPictaraSession* session, ICatalog* catalog, bool owner);
  void reset() override;
  /// With false, an owner also resets its session.
  void setUsedInSuperCollection(bool used) { usedInSuperCollection_ = used; }

  /// Null once the catalog has closed. A pointer that was had before stays valid as long as this object lives.
  ICatalog* peekICatalog() const { return open_ ? catalog_.get() : nullptr; }
  CUserContext* peekUserContext() const;
  bool getPictaraSession(CPictaraSession** session) const;
  bool getParent(IRef** parent) const;
  /// These three also answer for a closed catalog.
  bool getID(int32_t* id) const;
  uint32_t hashCode() const;
  bool equals(const CCatalog* other) const;

  // ---- Settings

  bool getName(CXString* name);
  bool setName(const CXString& name);
  bool getFullName(CXString* name);
  bool getCatalogServer(CXString* server);
  bool getUserName(CXString* name);
  bool getIsRemoteCatalog(bool* remote);
  bool getIsReadOnly(bool* readOnly);
  bool getRecordsDeleted(int32_t* count);
  /// These four fail for a local catalog.
  bool getAllowSharing(bool* allowed);
  bool setAllowSharing(bool allow);
  bool getPublishToWWW(bool* published);
  bool setPublishToWWW(bool publish);
  bool getCentralAssetLocation(CAssetReference** location);
  /// Null removes it.
  bool setCentralAssetLocation(CAssetReference* location);
  /// From 0, not used, to 3, for every asset.
  bool getCentralAssetLocationUsage(uint32_t* usage);
  bool setCentralAssetLocationUsage(uint32_t usage);
  bool getNativeThumbnailSize(uint32_t* size);
  bool setNativeThumbnailSize(uint32_t size);
  bool getKeepCategoryNamesUnique(bool* unique);
  bool setKeepCategoryNamesUnique(bool unique);
  bool getKeepDeleted(bool* keep);
  bool setKeepDeleted(bool keep);
  bool getRestrictedPermissions(bool* restricted);
  bool setRestrictedPermissions(bool restricted);
  /// From 0, never, to 2.
  bool getWriteMetadataToAssets(uint32_t* mode);
  bool setWriteMetadataToAssets(uint32_t mode);
  bool getIsLocked(bool* locked);
  bool unlock(const CXString& password);
  /// The stored form, for `passwordMatches`; empty without a password.
  bool getWriteAccessPassword(CXString* password);
  bool setWriteAccessPassword(const CXString& password);
  bool getProperties(IPack** properties);
  /// A change of the central asset location takes effect at once, and may copy every asset there.
  bool setProperties(IPack* properties);

  // ---- What hangs off the catalog

  bool getRecordLayout(CLayout** layout);
  bool getCategoryLayout(CLayout** layout);
  bool getGroups(CGroups** groups);
  bool getUserPermissions(CUserPermissions** permissions);
  /// A package from which the catalog can be opened again.
  bool getCatalogReference(COrvidPackage** reference);

  // ---- Maintenance

  bool recoverDeletedRecords();
  /// The same, and tells which records have come back.
  bool recoverRecords(std::vector<int32_t>* recovered);
  bool rebuild();
  bool compress();
  /// New catalogs start with this one's layout.
  bool setAsDefault();

  // ---- For a catalog on a server

  bool backup(const CXString& path);
  bool newEmptyCopy(const CXString& name, const GUID& engine, CCatalogCollection** copy);
  bool newEmptyCopy(const CXString& name, CCatalogCollection** copy);
  bool convertTo(const CXString& name, const GUID& engine);
  bool sendMessage(const CXString& className, const CXString& message, const CXString& parameters, CXString* result);
  /// The reply is a block from `ommNewPtr`, which belongs to the caller.
  bool sendMessage(const CXString& className, const void* data, uint32_t length, void** reply);

 private:
  /// What an operation needs of the user. Each includes that the catalog is open.
  enum class Access { kOpen, kView, kModify, kModifyCentralLocation };

  bool checkConsistency(Access access = Access::kOpen) const;
  bool checkPermission(const CXString& permission) const;
  bool getCanModifyPrefs() const;
  bool checkUnlocked() const;
  /// Both are empty when the check or the call fails.
  CInterfacePtr<IDatabase> database(Access access) const;
  CInterfacePtr<ICatalogProperties> properties(Access access) const;
  bool getLayout(LayoutKind kind, CLayout** layout);

  CInterfacePtr<ICatalog> catalog_;
  SharedSerial serial_;
  int32_t id_ = -1;
  std::atomic<bool> open_ = false;
  std::atomic<bool> owner_ = false;
  std::atomic<bool> usedInSuperCollection_ = true;
  SharedRef<CPictaraSession> session_;
  SharedRef<IRef> parent_;
  SharedRef<CNotifyClosing> closingListener_;
  WeakSelf<CCatalog> self_{this};
};

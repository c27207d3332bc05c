// One open catalog as the programs see it. It stores nothing itself: it makes the collections, records, layouts,
// categories and properties that work on its database, and keeps the user's rights.
//
// Safe to call from any thread. No lock is ever held during a call to another object, so the database may notify it
// while it holds the catalog. The database holds it as a listener until it closes.
#pragma once

#include <atomic>
#include <memory>

#include "access/catalog/bound_database.h"
#include "access/notify/update_sources.h"
#include "interfaces/catalog/catalog.h"
#include "interfaces/catalog/catalog_properties.h"
#include "interfaces/catalog/categories.h"
#include "interfaces/catalog/table_layout.h"
#include "interfaces/database/db_manager_server.h"
#include "platform/com/com_object.h"
#include "platform/com/shared_ref.h"

class CCatalogObj final : public ComObject<ICatalog, ICatalog2, ICatalog3, ICatalog4, ICatalog5, IEnterpriseCatalog,
                                           IUpdateSource, INotifyClosing, INotifyDBProperties> {
 public:
  // ICatalog
  HRESULT initialize(IDatabase* database, IUserInfo* user, const CXString* password, IRecordCache* cache) override;
  HRESULT newAssetTagCollection(IQuery* query, IAssetTagCollection** collection) override;
  HRESULT newNamedAssetTagCollection(const CXString& name, IAssetTagCollection** collection) override;
  HRESULT getRecordLayout(ITableLayout** layout) override;
  HRESULT canRecoverDeletedRecords(bool* possible) override;
  HRESULT getRecordsDeleted(int32_t* count) override;
  HRESULT recoverDeletedRecords(IProgress* progress) override;
  HRESULT newAssetTag(IAssetTag** tag) override;
  HRESULT getAllowSharing(bool* shared) override;
  HRESULT allowSharing() override;
  HRESULT disallowSharing() override;
  HRESULT getPublishToWWW(bool* published) override;
  HRESULT setPublishToWWW(bool published) override;
  HRESULT getUserName(CXString* name) override;
  HRESULT setRestrictedPermissions(bool restricted) override;
  HRESULT getRestrictedPermissions(bool* restricted) override;
  HRESULT getUserPermissions(IPack** permissions) override;
  HRESULT setUserPermissions(IPack* permissions) override;
  HRESULT newCategories(ICategories** categories) override;
  HRESULT getCategoryLayout(ITableLayout** layout) override;
  HRESULT getCatalogName(CXString* name) override;
  HRESULT getPropertiesObject(ICatalogProperties** properties) override;
  HRESULT newRecordBrowser(IQuery* query, IIDList* fields, IRecordBrowser** browser) override;
  HRESULT getStringListTable(const CXString& name, IStringListTable** table) override;
  HRESULT canCompact(bool* possible) override;
  HRESULT compactCatalog(IProgress* progress) override;
  HRESULT canRepair(bool* possible) override;
  HRESULT repairCatalog(IProgress* progress) override;
  HRESULT repairCatalogLocally(IProgress* progress) override;
  HRESULT canBackup(bool* possible) override;
  HRESULT close() override;
  HRESULT getIsRemote(bool* remote) override;
  HRESULT getUserInfo(IUserInfo** user) override;
  HRESULT getDatabase(IDatabase** database) override;
  HRESULT getAccessRights(int32_t* rights) override;
  HRESULT getIsLocked(bool* locked) override;
  HRESULT unlock(const CXString& password) override;
  HRESULT getHasFullAccess(bool* full) override;

  // ICatalog2
  HRESULT copyAssetTag(IUnknown* source, IAssetTag** copy) override;
  HRESULT addOpenReference() override;

  // ICatalog3
  HRESULT getProperties(IPack** properties) override;
  HRESULT setProperties(IPack* properties) override;

  // ICatalog4
  HRESULT copyAssetTagWithCategories(IUnknown* source, ICategories* sourceCategories, ICategories* targetCategories,
                                     IAssetTag** copy) override;

  // ICatalog5
  HRESULT initializeFromManager(int32_t catalogID, IUserInfo* user, const CXString* password, IRecordCache* cache,
                                IDBManagerServer3* manager) override;

  // IEnterpriseCatalog
  HRESULT newAssetTagCollectionEx(IQuery* query, bool unfiltered, IAssetTagCollection** collection) override;
  HRESULT getCategories(ICategories** categories) override;

  // IUpdateSource
  HRESULT addListener(const IID& iid, IUnknown* listener) override;
  HRESULT removeListener(IUnknown* listener) override;

  // INotifyClosing
  HRESULT hasClosed() override;

  // INotifyDBProperties
  HRESULT nameChanged(const CXString& name) override;
  HRESULT writeAccessPasswordChanged() override;
  HRESULT catalogPropertiesChanged() override;
  HRESULT isDamaged() override;
  HRESULT userPermsChanged() override;
  HRESULT accessibleHasChanged(bool accessible) override;

 private:
  struct Rights {
    bool readFrom(const BoundDatabase& catalog, const CXString* password);
    int32_t effective() const;

    int32_t granted = 0;
    bool fullAccess = false;
    bool readOnly = false;
    bool locked = false;
  };

  /// A call's own hold on the database. Null, with the reason reported, while the catalog is not open.
  std::shared_ptr<const BoundDatabase> open() const;
  /// A server may have changed what it grants since the catalog was opened.
  Rights presentRights() const;
  HRESULT getLayout(LayoutKind kind, SharedRef<ITableLayout>& member, ITableLayout** layout);
  HRESULT reloadLayouts();
  CInterfacePtr<ICatalogProperties> properties();
  /// Leaves `*filter` null when the user may see everything.
  bool getUserFilter(LayoutKind kind, IUserInfo* user, IQuery** filter) const;
  void closeSharedCategories();
  /// Calls `use(IServerDatabases*, id)`. Fails without an error for a local catalog.
  template <class Use>
  HRESULT onServer(Use use);

  CUpdateSrcClosing closingListeners_;
  CUpdateSrcDBProperties propertyListeners_;
  std::atomic<int32_t> openCount_ = 0;
  std::atomic<bool> wasCutOff_ = false;  ///< The reason why it is no longer open.
  std::atomic<int32_t> catalogID_ = -1;  ///< At the manager.

  Shared<std::shared_ptr<const BoundDatabase>> binding_;
  Shared<Rights> rights_;
  SharedRef<IDBManagerServer3> manager_;
  SharedRef<ITableLayout> recordLayout_;
  SharedRef<ITableLayout> categoryLayout_;
  SharedRef<ICatalogProperties> properties_;
  SharedRef<ICategories> categories_;
};

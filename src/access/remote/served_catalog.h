// How the stub of a catalog and those of its tables, lists and collections work together on a server.
//
// The catalog's stub makes a part's stub by its class id, for one client. Before `setBaseObject` it calls `initialize`
// on those that offer IPartStub; the part then keeps the catalog's stub alive. Safe to call from any thread.
#pragma once

#include <functional>
#include <memory>

#include "access/notify/update_sources.h"
#include "base/text/cxstring.h"
#include "interfaces/network/target.h"
#include "interfaces/notify/update_source.h"
#include "platform/com/interface_ptr.h"

class CServerPlugIns;
struct IDatabase;
struct IQuery;
struct IRecord;
struct IQuery;
struct ITable;
struct IUnsortedIDList;
struct IUserInfo;
struct UserRights;

/// The catalog's stub, as its parts see it. `user` is that of a message, and may be null.
struct IServedCatalog : IUnknown {
  static constexpr IID kIID = "8D0F5B62-41C7-4E0A-9B7E-6A1D2F93C854"_guid;

  /// Fails when the catalog has been closed.
  virtual HRESULT getDatabase(IDatabase** database) = 0;
  /// Fails, with the reason, when the user may no longer open the catalog.
  virtual HRESULT admit(IUserInfo* user) = 0;
  /// What the user may see of the table; null when that is everything.
  virtual HRESULT getUserFilter(IUserInfo* user, const CXString& tableName, IQuery** filter) = 0;
  /// Null without modules that follow the changes of tables. Lives as long as this object.
  virtual const CServerPlugIns* tablePlugIns() = 0;

  /// A list of the table's fields in the form of the table protocol; the caller may change it. `language` may be
  /// `IMasterTable2::kLanguageInForce`.
  virtual HRESULT getFieldDescriptions(ITable* table, const CXString& tableName, int32_t language, IPack** list) = 0;
  /// To be called when a field of the table has changed.
  virtual void clearFieldDescriptions(const CXString& tableName) = 0;

  /// Takes the categories that the user may not see out of a record that is sent to the user.
  virtual HRESULT filterVisibleCategories(IUserInfo* user, IRecord* record) = 0;
  /// Gives the new values of a record back those of its categories that the user cannot see.
  virtual HRESULT keepHiddenCategories(IUserInfo* user, ITable* table, int32_t recordID, IRecord* changed) = 0;

  /// Does what may give the category another name, place or kind, or delete it, and lets the filters of roles follow.
  /// `newName` is empty where the name stays.
  virtual HRESULT changeCategory(int32_t id, const CXString& newName, const std::function<HRESULT()>& change) = 0;

  /// To be called before a field, or an entry of a list, is renamed or removed: the filters of roles go on to mean it.
  /// And after one was added, whose name they may have had before.
  virtual HRESULT keepFilterNames() = 0;

  /// Fails for a category with others below it, or records in it, that the user does not see, and for one by which a
  /// role hides records.
  virtual HRESULT checkCategoryDeletion(IUserInfo* user, int32_t id) = 0;

  /// From now on the query's conditions go by nothing that the user may not see.
  virtual HRESULT limitQuery(IUserInfo* user, IQuery* query) = 0;
  /// Which records of the catalog a query finds among those that the user may see. Null for a user who sees all.
  virtual HRESULT findVisibleRecords(IUserInfo* user, IQuery* query, IUnsortedIDList** ids) = 0;

  /// Refuses a record of the table, or a category, that the user's roles hide, unless the user has added it.
  virtual HRESULT checkChangeable(IUserInfo* user, const CXString& tableName, int32_t id) = 0;
  /// To be called before the client hears of a record that it has added.
  virtual void noteAdded(IUserInfo* user, const CXString& tableName, int32_t id) = 0;

  /// Told a few times a second, with no lock held. They leave when they close.
  virtual UpdateSrc<INotifyIdle>& idleParts() = 0;

  /// Serves one of the messages that change categories. With `approved`, the server's modules have been asked.
  virtual HRESULT changeCategories(int32_t code, IUserInfo* user, IPack* request, bool approved, IPack** reply) = 0;
};

struct PartContext {
  CXString tableName;
  CInterfacePtr<IServedCatalog> catalog;
  CInterfacePtr<IUserInfo> user;
  /// Those by which a collection or the records of a browser were filtered.
  std::shared_ptr<const UserRights> rights;
  /// Only for a collection: where its category notices go, in place of its registered clients. Null for none.
  CInterfacePtr<ITarget> ownerTarget;
};

struct IPartStub : IUnknown {
  static constexpr IID kIID = "5E2B90D7-7C36-4F18-A5D4-0B8E6C71F329"_guid;

  /// A failure refuses the client's request.
  virtual HRESULT initialize(const PartContext& context) = 0;
};

/// Offered by the proxy of a collection, to be told before `attachTarget` that it holds categories.
struct ICategoryCollectionProxy : IUnknown {
  static constexpr IID kIID = "C39A7F14-5D82-4B6E-8E03-F1A46D2B7095"_guid;

  virtual HRESULT setHoldsCategories() = 0;
};

// Who may log on to a server, and what each user may do there. The users are the records of the users catalog, and the
// roles its categories; directories of users add to both. See README.md.
//
// Safe to call from any thread. No lock is held while a password is checked or a directory is asked, so one slow log-on
// delays nobody else. A method that answers false or nothing has left the reason in the thread's error state.
#pragma once

#include <atomic>
#include <functional>

#include "access/notify/update_sources.h"
#include "access/server_modules/server_plug_ins.h"
#include "access/users/login_cache.h"
#include "access/users/role_book.h"
#include "access/users/snapshot.h"
#include "access/users/user_fields.h"
#include "base/thread/locks.h"
#include "interfaces/notify/server_events.h"
#include "interfaces/options/options_mgr.h"
#include "platform/com/shared_ref.h"

struct IDBCategories;
struct IUserInfo;

using CUpdateSrcAuthenticator = UpdateSrc<INotifyAuthenticator>;

/// What a connection may do with a catalog. The numbers are sent to clients.
namespace catalog_access {

inline constexpr uint32_t kOpen = 1;
inline constexpr uint32_t kChangeRecords = 2;
inline constexpr uint32_t kChangeCategories = 4;
inline constexpr uint32_t kNoTransfer = 8;
inline constexpr uint32_t kNoDeleting = 16;

}  // namespace catalog_access

namespace users {
struct UserBuild;
}

class CCatalogLiveQuery;
struct CategoryRename;

class CAuthenticator final : public std::enable_shared_from_this<CAuthenticator> {
 public:
  /// `plugIns` must outlive the object. Without options (null), those of users and roles are not kept in step.
  CAuthenticator(const CServerPlugIns& plugIns, IOptionsMgr* options);
  ~CAuthenticator();
  CAuthenticator(const CAuthenticator&) = delete;
  CAuthenticator& operator=(const CAuthenticator&) = delete;

  /// Replaces the catalog used so far. It must have been migrated.
  bool openUsersCatalog(IDatabase* users);
  /// Also happens when the catalog closes. From then on only the administrator can log on.
  void close();
  bool isBound() const { return users_.get() != nullptr; }
  /// To be called before the users catalog closes only to be opened anew. Until then nobody logs on but the
  /// administrator, and whoever is connected keeps the rights that he has.
  void awaitUsersCatalog() { isAwaited_ = true; }
  bool isAwaited() const { return isAwaited_; }
  /// Whether there are roles, although they may be out of reach just now.
  bool hasRoles() const { return isBound() || isAwaited(); }

  // ---- Logging on: logging_on.cpp. An empty name is the guest's.
  bool checkLogin(const CXString& name, const CXString& password, bool* administrator);
  bool changePassword(const CXString& name, const CXString& oldPassword, const CXString& newPassword);
  /// What the connection may do follows every later change.
  bool setUserContext(const CXString& name, IUserInfo* connection);

  // ---- What users may do: rights.cpp
  CInterfacePtr<IPack> getUserContextPack(const CXString& name);
  /// Without a catalog it concerns a server permission.
  bool hasPermission(const CXString& name, const CXString* catalog, const CXString& permission, bool* granted);
  bool mayModifyCatalogSettings(const CXString& name, const CXString& catalog, bool* granted);
  /// `catalog_access` bits. Not for the administrator, who may do everything.
  bool getCatalogAccess(IUserInfo* connection, const CXString& catalog, uint32_t* access, bool* userAdministrator);
  /// What the user may see of a catalog; null for everything.
  bool getCatalogFilterQuery(IUserInfo* connection, IDatabase* catalog, LayoutKind kind, IQuery** filter);

  /// To be called when something else than the users catalog has changed it, also for whoever is connected.
  void rightsHaveChanged() { known_.clear(); }

  // ---- Keeping roles in step with what they name: role_names.cpp
  /// Whether a role names a catalog so, whatever the case. Nothing on failure.
  std::optional<bool> isCatalogNamed(const CXString& name);
  bool renameCatalog(const CXString& oldName, const CXString& newName);
  /// For a copy that gets a name of its own: a role that opens every catalog must go on to hide the same in it.
  bool copyFilters(const CXString& original, const CXString& copy);
  /// Once a category of that catalog has another name or place: what a role hides must stay hidden, and what it shows,
  /// shown.
  bool followCategory(IDatabase* catalog, const CategoryRename& rename);
  /// The same for fields and the entries of lists, before any of that catalog is renamed or removed.
  bool keepFilterNames(IDatabase* catalog);
  /// Refuses to delete a category by which a role hides records, since they would be shown from then on.
  bool checkCategoryDeletion(IDatabase* catalog, int32_t category);
  bool renameSettingsSetName(FourCC kind, const CXString& oldName, const CXString& newName);
  bool removeSettingsSetName(FourCC kind, const CXString& name);

  // ---- Finding users and roles: browsing.cpp. Entries are records with a key and a name to show.
  CInterfacePtr<IPack> getUserPackByKey(const CXString& key);
  bool getDisplayNameForKey(const CXString& key, CXString* name);
  /// Null, without an error, for an unknown user.
  CInterfacePtr<IPack> getUserEntry(const CXString& loginName);
  CInterfacePtr<IPack> listRoleEntries();
  /// For the thread's user, who needs the permission for it. `*more` tells that the list was cut.
  bool browseUsers(const CXString& text, IPack** entries, bool* more);
  /// A field that the user lacks is no failure. For texts, numbers and the IDs of list values.
  bool getUserFieldString(const CXString& name, const GUID& field, bool* exists, CXString* value);
  bool getUserFieldLong(const CXString& name, const GUID& field, bool* exists, int32_t* value);

  // ---- What the administration of users, roles and fields shares. Call these `AsServer`, once the sender's right has
  // been checked.

  /// Held by whoever changes the users catalog. Log-ons and questions never take it.
  CZthRecursiveLock& changeLock() { return changeLock_; }
  /// These three are null, with an error, while no catalog is bound.
  CInterfacePtr<IDatabase> users() const;
  std::shared_ptr<const UserFields> fields();
  std::shared_ptr<const PermissionTree> tree();

  /// The exposed fields, and the categories. An empty result is a failure; a null record means that nobody has the
  /// name. Names are compared without case, but with their accents.
  std::optional<CInterfacePtr<IRecord>> findUserRecord(const CXString& loginName);
  /// By the user ID field, which a new login name leaves alone.
  std::optional<CInterfacePtr<IRecord>> findUserRecordByID(const CXString& userID);
  /// The login name or user ID of another user than that of the record, if `value` differs from it in case and accents
  /// at most: the permissions of records do not tell such users apart. Else empty; nothing on failure.
  std::optional<CXString> findAlike(const GUID& field, const CXString& value, std::optional<int32_t> ownRecord);
  /// The categories of a user's record. Only some of them may be roles.
  static std::optional<std::vector<int32_t>> getRecordCategories(IRecord* user);
  static bool writeRecordCategories(IRecord* user, std::vector<int32_t> categories);
  /// Of a record as `findUserRecord` gives it. Empty when the record has no user ID.
  std::optional<CXString> userKeyOf(IRecord* user);

  /// May be null.
  IOptionsMgr* options() const { return options_; }

  CUpdateSrcAuthenticator& listeners() { return listeners_; }
  /// They drop what has become untrue, tell the listeners, and bring the options in step.
  void announceFieldAdded(const GUID& field);
  void announceFieldUpdated(const GUID& field);
  void announceFieldDeleted(const GUID& field);
  void announceUserAdded(const CXString& loginName);
  void announceUserUpdated(const CXString& loginName);
  /// `userKey` names the user's options.
  void announceUserDeleted(const CXString& loginName, const CXString& userKey);
  void announceRoleAdded(const CXString& role);
  void announceRoleUpdated(const CXString& role);
  /// `roleKey` names the options that new users of the role got.
  void announceRoleDeleted(const CXString& role, const CXString& roleKey);
  void announceRoleRenamed(const CXString& role, const CXString& newName);

 private:
  class CatalogWatch;
  class TableWatch;
  class PasswordWatch;
  class ConnectedUser;

  using KnownUserPtr = LoginCache::Pointer;
  using UserRecord = std::optional<CInterfacePtr<IRecord>>;

  // ---- The catalog
  bool listen(IDatabase* users);
  bool createRoleFolders();
  std::shared_ptr<const RoleBook> roles();
  void invalidateFieldCache();
  /// Told by the catalog.
  void rolesChanged();
  void dropRoles();
  /// Visits the record IDs and values that the engine takes for equal, whatever their case and accents.
  bool forEachAlike(const UserFields& known, int32_t fieldID, const CXString& value,
                    const std::function<void(int32_t id, const CXString& found)>& visit);
  UserRecord findRecord(const GUID& field, const CXString& value);

  // ---- Log-on
  /// Whoever is connected as the user has to log on again, unless he has changed it himself.
  void passwordChanged(int32_t userRecord);
  bool verifyPassword(const CXString& name, const CXString& password, IRecord* user);
  bool checkAccountActive(const CXString& name, IRecord* user);

  // ---- Rights
  KnownUserPtr findUser(const CXString& name);
  /// Somebody else may have got the login name meanwhile. Null on failure.
  std::shared_ptr<const UserRights> rightsOf(IUserInfo* connection);
  KnownUserPtr findUserByKey(const CXString& key);
  KnownUserPtr buildUser(const CXString& name);
  bool readRecord(const UserFields& known, IRecord* record, users::UserBuild* user);
  bool readUserField(const CXString& name, const GUID& field, bool* exists, const std::function<bool(PackView)>& read);

  /// `change` answers whether it has changed the filter of a role, which is then stored.
  bool changeFilters(IDatabase* catalog, const std::function<bool(CCatalogLiveQuery* filter)>& change);
  /// Finds the categories to change in a role.
  using NodeFinder = std::function<std::vector<int32_t>(const PermissionTree& tree, int32_t role)>;
  bool changeRoles(const NodeFinder& find, const std::function<bool(IDBCategories* categories, int32_t node)>& change);

  const CServerPlugIns& plugIns_;
  const CInterfacePtr<IOptionsMgr> options_;

  SharedRef<IDatabase> users_;
  std::atomic<bool> isAwaited_ = false;
  std::mutex bindingLock_;
  CInterfacePtr<CatalogWatch> catalogWatch_;
  CInterfacePtr<TableWatch> userWatch_;
  CInterfacePtr<TableWatch> roleWatch_;
  CInterfacePtr<PasswordWatch> passwordWatch_;

  CZthRecursiveLock changeLock_;
  std::atomic<int32_t> changesOwnPassword_ = 0;  ///< The user's record.
  Snapshot<UserFields> fields_;
  Snapshot<RoleBook> roles_;
  /// While it is not 0, the former rights hold.
  std::atomic<int32_t> changesTogether_ = 0;
  LoginCache known_;
  CUpdateSrcAuthenticator listeners_;
};

// The administration of a server's users and roles, and of the fields of the users' records. Whoever holds the object
// may use all of it: the stub checks the rights of clients first. Safe to call from any thread. Changes run one at a
// time, and log-ons never wait for them.
//
//   users.cpp              users, and simple mode
//   roles.cpp              roles; role_change.h brings one in line with a pack
//   field_definitions.cpp  the fields of users' records
//   server_settings.cpp    all that an administrator can choose from
//
// Each client has an object of its own, which knows what the client has read: saving a user, a role or the values
// of a field changes only what the client has changed.
//
// A request that fails has reported why, and has changed nothing unless the catalog itself refused the change.
#pragma once

#include <functional>
#include <memory>

#include "access/users/administration/known_packs.h"
#include "access/users/authentication_manager_base.h"
#include "access/users/authenticator.h"
#include "interfaces/notify/update_source.h"
#include "platform/com/com_object.h"

class UserAdministration final : public ComObject<AuthenticationManagerBase, IUpdateSource> {
 public:
  /// Answers the names of the catalogs that the server has, as a list of texts.
  using CatalogNames = std::function<CInterfacePtr<IPack>()>;

  /// Answers one of them by its name, or null.
  using FindCatalog = std::function<CInterfacePtr<IDatabase>(const CXString& name)>;

  UserAdministration(std::shared_ptr<CAuthenticator> authenticator, CatalogNames catalogNames,
                     FindCatalog findCatalog = nullptr)
      : authenticator_(std::move(authenticator)),
        catalogNames_(std::move(catalogNames)),
        findCatalog_(std::move(findCatalog)) {}

  // ---- Users
  HRESULT getUserNamesPack(IPack** names) override;
  HRESULT getUsersPack(IPack** users) override;
  HRESULT getUsersFieldValuesPack(IPack* request, IPack** values) override;
  /// Never with the password.
  HRESULT getUserPack(const CXString& loginName, IPack** user) override;
  /// No password lets the user log on until one has been set.
  HRESULT createUser(const CXString& loginName, IPack** user) override;
  HRESULT saveUser(const CXString& loginName, IPack* user) override;
  HRESULT deleteUser(const CXString& loginName) override;
  /// With the password, the roles and the options of the source.
  HRESULT duplicateUser(const CXString& sourceName, const CXString& newName, IPack** user) override;
  HRESULT isSimpleMode(bool* simple) override;
  HRESULT setAdvancedMode() override;
  HRESULT isUserAdmin(const CXString& loginName, bool* administrator) override;
  HRESULT hasPermission(const CXString& loginName, const CXString* catalog, const CXString& permission,
                        bool* granted) override;

  // ---- Roles
  HRESULT getRoleNamesPack(IPack** names) override;
  HRESULT getRolesPack(IPack** roles) override;
  HRESULT getRolePack(const CXString& roleName, IPack** role) override;
  HRESULT createRole(const CXString& roleName, IPack** role) override;
  HRESULT saveRole(const CXString& roleName, IPack* role) override;
  HRESULT deleteRole(const CXString& roleName) override;
  HRESULT renameRole(const CXString& roleName, const CXString& newName) override;
  /// With the users of the source.
  HRESULT duplicateRole(const CXString& sourceName, const CXString& newName, IPack** role) override;

  // ---- Fields
  HRESULT getFieldDefinitionsPack(IPack** definitions) override;
  HRESULT getFieldDefinitionGUIDsPack(IPack** fields) override;
  HRESULT getFieldDefinitionPack(const GUID& field, IPack** definition) override;
  HRESULT createFieldDefinition(const GUID& field, const CXString& name, uint32_t type, IPack** definition) override;
  HRESULT saveFieldDefinition(const GUID& field, IPack* definition) override;
  /// Refused for the fields that a log-on reads.
  HRESULT deleteFieldDefinition(const GUID& field) override;

  HRESULT getServerSettingsPack(IPack** settings) override;

  /// For `INotifyAuthenticator`.
  HRESULT addListener(const IID& iid, IUnknown* listener) override;
  HRESULT removeListener(IUnknown* listener) override;

 private:
  const std::shared_ptr<CAuthenticator> authenticator_;
  const CatalogNames catalogNames_;
  const FindCatalog findCatalog_;
  KnownPacks knownUsers_;
  KnownPacks knownRoles_;
  KnownPacks knownFields_;  ///< By their GUIDs.
};

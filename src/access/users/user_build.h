// A user while the server gathers what it knows: first from the users catalog, then from the directories of users.
#pragma once

#include <memory>
#include <optional>
#include <vector>

#include "access/server_modules/server_plug_ins.h"
#include "access/users/permission_tree.h"
#include "access/users/principals.h"
#include "base/pack/pack.h"

namespace users {

struct UserBuild {
  CXString loginName;
  std::shared_ptr<const PermissionTree> tree;
  /// Of a user with a record.
  std::optional<CLSID> provider;
  int32_t recordID = 0;
  AccountState account;
  CXString userKey;
  Pack definitions;
  Pack values = Pack::record();
  std::vector<int32_t> roles;
  bool fromDirectory = false;
};

/// Asks the user's provider, or for a user without a record each directory. What is known already stays.
bool loadDirectoryUser(const CServerPlugIns& plugIns, UserBuild* user);

/// Whether one of the directories, or that one, accepts the password. Reports nothing.
bool checkDirectoryPassword(const CServerPlugIns& plugIns, const CXString& name, const CXString& password,
                            const CLSID* provider);

/// Nothing when the directory does not know the user.
std::optional<CXString> directoryLoginName(const CServerPlugIns& plugIns, const CLSID& directory, const CXString& id);

/// The parts of the name, else the user's ID.
std::optional<CXString> getDirectoryDisplayName(IUserFields* user);
CXString joinDisplayName(std::span<const CXString> parts);

/// Null when there is no such directory, or it cannot be searched.
CInterfacePtr<IUserFields> findDirectoryUser(const CServerPlugIns& plugIns, const CLSID& directory, const CXString& id);
std::optional<CXString> directoryValue(IUserFields* user, const GUID& field);

}  // namespace users

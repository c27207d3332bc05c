// How a client administers the users and roles of a server, and the fields of the users' records. Safe to call from any
// thread. Its IUpdateSource offers INotifyAuthenticator.
#pragma once

#include "platform/com/unknown.h"

// Declares the calls through which users, roles, field definitions and open catalog client groups
// are listed, read, created, changed and removed. Data travels in packs: a `get` or `create` call
// hands one out, and the `save` call for the same kind of object takes one under the same name or
// field id. Names are keys, so renaming a role or a group is a call of its own and not part of a
// save.
class CXString;
struct IPack;

// `user_field_uid::kPassword` in users_catalog.h is defined as this constant, so a change here
// also changes which field of the users catalog holds the password digest.
inline constexpr GUID kUserPasswordField = "24B7790B-6646-4CFE-9FEB-5879FD1B8DA4"_guid;

/// A user's pack holds a list of field values, each a record.
namespace user_pack_key {
// To reach one value, take this list, find the record whose `kField` names the wanted field, and
// read that record's `kValue`. The password, for example, is in the record whose `kField` is
// `kUserPasswordField`.
inline constexpr FourCC kFieldValues = "FVal"_fcc;
inline constexpr FourCC kField = "GUID"_fcc;
inline constexpr FourCC kValue = "Valu"_fcc;
}  // namespace user_pack_key

struct IAuthenticationManager : IUnknown {
  // Calls go by a method's position in the table, so inserting or reordering methods under an
  // unchanged id breaks callers that were built against the old order.
  static constexpr IID kIID = "B9A151EB-BCF2-406B-90B9-43939210A3FE"_guid;

  virtual HRESULT getUsersFieldValuesPack(IPack* request, IPack** values) = 0;
  virtual HRESULT getFieldDefinitionGUIDsPack(IPack** fields) = 0;
  virtual HRESULT getFieldDefinitionPack(const GUID& field, IPack** definition) = 0;
  virtual HRESULT getFieldDefinitionsPack(IPack** definitions) = 0;
  virtual HRESULT getUserNamesPack(IPack** names) = 0;
  virtual HRESULT getRoleNamesPack(IPack** names) = 0;
  virtual HRESULT getServerSettingsPack(IPack** settings) = 0;
  virtual HRESULT getUsersPack(IPack** users) = 0;
  virtual HRESULT getUserPack(const CXString& loginName, IPack** user) = 0;
  virtual HRESULT getRolesPack(IPack** roles) = 0;
  virtual HRESULT getRolePack(const CXString& roleName, IPack** role) = 0;
  virtual HRESULT createFieldDefinition(const GUID& field, const CXString& name, uint32_t type, IPack** definition) = 0;
  virtual HRESULT saveFieldDefinition(const GUID& field, IPack* definition) = 0;
  virtual HRESULT deleteFieldDefinition(const GUID& field) = 0;
  virtual HRESULT createUser(const CXString& loginName, IPack** user) = 0;
  /// The value of the password field comes scrambled.
  virtual HRESULT saveUser(const CXString& loginName, IPack* user) = 0;
  virtual HRESULT createRole(const CXString& roleName, IPack** role) = 0;
  // The other role calls find a role by its name, so they need `newName` once this has succeeded.
  virtual HRESULT renameRole(const CXString& roleName, const CXString& newName) = 0;
  virtual HRESULT saveRole(const CXString& roleName, IPack* role) = 0;
  virtual HRESULT deleteUser(const CXString& loginName) = 0;
  virtual HRESULT deleteRole(const CXString& roleName) = 0;
  virtual HRESULT isSimpleMode(bool* simple) = 0;
  virtual HRESULT isUserAdmin(const CXString& loginName, bool* administrator) = 0;
  // The interface has no call that leads back to the mode that `isSimpleMode` reports.
  virtual HRESULT setAdvancedMode() = 0;
  virtual HRESULT getAvailableProductList(IPack** products) = 0;
  virtual HRESULT createOpenCatalogClientGroup(const CXString& name, IPack** group) = 0;
  virtual HRESULT renameOpenCatalogClientGroup(const CXString& name, const CXString& newName) = 0;
  virtual HRESULT saveOpenCatalogClientGroup(const CXString& name, IPack* group) = 0;
  virtual HRESULT deleteOpenCatalogClientGroup(const CXString& name) = 0;
  virtual HRESULT getOpenCatalogClientGroupNames(IPack** names) = 0;
  virtual HRESULT getOpenCatalogClientGroupData(const CXString& name, IPack** group) = 0;
  /// Without a catalog it concerns a server permission.
  virtual HRESULT hasPermission(const CXString& loginName, const CXString* catalog, const CXString& permission,
                                bool* granted) = 0;
  virtual HRESULT duplicateUser(const CXString& sourceName, const CXString& newName, IPack** user) = 0;
  virtual HRESULT duplicateRole(const CXString& sourceName, const CXString& newName, IPack** role) = 0;
};

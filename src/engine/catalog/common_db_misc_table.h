// A catalog's settings, which lie in three named records. Safe to call from any thread; reading never writes.
// Packs are handed out as copies, and are empty on failure. A missing setting has its default.
#pragma once

#include "engine/storage/master/misc_table.h"
#include "interfaces/values/pack.h"

class CCommonDBMiscTable : public CDBMiscTable {
 public:
  static constexpr char16_t kPreferencesRecord[] = u"Prefs";
  static constexpr char16_t kUserPermissionsRecord[] = u"UserPermissions";
  static constexpr char16_t kCategoryCacheRecord[] = u"Categories";
  static constexpr FourCC kNameKey = "DBNA"_fcc;
  static constexpr FourCC kPropertiesKey = "CtPp"_fcc;

  using CDBMiscTable::CDBMiscTable;

  bool ensureMiscRecords();

  CXString getCatalogName() const;
  bool setCatalogName(const CXString& name);
  SaveMode getCatalogFlag() const;
  bool setCatalogFlag(SaveMode mode);

  /// In its stored form; an empty one is none.
  CXString getPassword() const;
  bool setPassword(const CXString& stored);
  bool clearPassword();

  CInterfacePtr<IPack> getCatalogProperties() const;
  bool setCatalogProperties(IPack* properties);
  CInterfacePtr<IPack> getUserPermissions() const;
  bool setUserPermissions(IPack* permissions);
  CInterfacePtr<IPack> getGroups() const;
  bool setGroups(IPack* groups);
  CInterfacePtr<IPack> getCategoryCache() const;
  bool setCategoryCache(IPack* cache);

 private:
  Snapshot recordOrDefault(const CXString& name) const;
  /// Empty when the key is absent.
  CInterfacePtr<IPack> findPack(const CXString& record, FourCC key) const;
  template <class Put>
  bool replace(const CXString& record, FourCC key, Put put);
  bool replacePack(const CXString& record, FourCC key, IPack* value);
};

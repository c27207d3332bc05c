// A client's copy of what the server has granted its user. Threads may share it while nobody changes it.
#pragma once

#include "services/users/cached_properties.h"

class CPropertyCache {
 public:
  /// From the pack that the server sends after the log-on, which holds no live filters.
  bool initialize(IPack* properties);

  bool hasGlobalPermission(const CXString& name) const { return permissions_.containsObjectName(name); }
  int32_t countGlobalPermissions() const { return permissions_.countObjects(); }
  bool getIndGlobalPermission(int32_t index, CXString* name) const {
    return nameAt(permissions_, nullptr, index, name);
  }
  /// A client cannot grant itself anything.
  void addGlobalPermission(const CXString& /*name*/) {}
  void deleteGlobalPermission(const CXString& name) { permissions_.removeObjectNames(name); }

  bool hasServerPermission(const CXString& name) const { return serverPermissions_.containsObjectName(name); }
  int32_t countServerPermissions() const { return serverPermissions_.countObjects(); }
  bool getIndServerPermission(int32_t index, CXString* name) const {
    return nameAt(serverPermissions_, nullptr, index, name);
  }

  bool hasCatalogPermission(const CXString& catalog, const CXString& name) const {
    return permissions_.containsObjectName(name, &catalog);
  }
  int32_t countCatalogPermissions(const CXString& catalog) const { return permissions_.countObjects(&catalog); }
  bool getIndCatalogPermission(const CXString& catalog, int32_t index, CXString* name) const {
    return nameAt(permissions_, &catalog, index, name);
  }
  /// Appends those in which permissions are granted.
  void getCatalogs(CListOf<CXString>* names) const;

  /// The catalog and the outputs may be null.
  int32_t countConversions(const CXString* catalog) const;
  bool getIndConversion(int32_t index, CXString* name, CXString* module, CXString* parameter, const CXString* catalog,
                        CXString* whole = nullptr) const;

  bool getRecordLiveFiltering(const CXString& catalog, CXString* query) const {
    return nameAt(recordFilters_, &catalog, 0, query);
  }
  bool getCategoryLiveFiltering(const CXString& catalog, CXString* query) const {
    return nameAt(categoryFilters_, &catalog, 0, query);
  }

 private:
  static bool nameAt(const CCachedProperties& properties, const CXString* catalog, int32_t index, CXString* name);

  CCachedProperties permissions_;
  CCachedProperties conversions_;
  CCachedProperties serverPermissions_;
  CCachedProperties recordFilters_;
  CCachedProperties categoryFilters_;
};

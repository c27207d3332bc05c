// What a role or a user has been granted of one kind, such as permissions or sets of a kind: names with an ID each, and
// the IDs that are granted in each catalog and everywhere. Names and catalogs are compared without case. A plain value;
// its owner guards it.
//
// A null catalog stands for what is granted everywhere.
#pragma once

#include <optional>

#include "platform/com/interface_ptr.h"
#include "services/users/cached_properties.h"

class CNamedStringIDList {
 public:
  using IDs = CCachedProperties::IDs;
  using NameMap = CCachedProperties::NameMap;
  using CatalogMap = CCachedProperties::CatalogMap;

  /// A copy by assignment holds what is granted everywhere as grants in each of the source's catalogs.
  CNamedStringIDList foldedIntoCatalogs() const;
  void clear();

  /// A name that is known already keeps its ID.
  void addName(const CXString& name, int32_t id, const CXString* catalog = nullptr);
  void putName(const CXString& name, int32_t id) { names_[name] = id; }
  void setCatalogList(const CXString* catalog, IDs ids) { (catalog ? catalogs_[*catalog] : global_) = std::move(ids); }
  /// Makes the catalog one of the list's, without a grant if it is new.
  void addCatalog(const CXString& catalog) { catalogs_.try_emplace(catalog); }

  /// What is granted everywhere, also in the catalog's own list.
  void grantGlobalIn(const CXString& catalog) { copyNames(*this, global_, catalogs_[catalog]); }

  /// Adds the source's grants, and those that it has everywhere to each of its catalogs.
  void merge(const CNamedStringIDList& source);
  /// Adds only what the source has everywhere.
  void mergeGlobal(const CNamedStringIDList& source);

  bool hasCatalog(const CXString& catalog) const { return catalogs_.contains(catalog); }
  /// The ID when the name is granted in that very list.
  std::optional<int32_t> findName(const CXString& name, const CXString* catalog = nullptr) const;
  int32_t countNames(const CXString* catalog = nullptr) const { return static_cast<int32_t>(idsOf(catalog).size()); }

  const NameMap& names() const { return names_; }
  const IDs& globalIDs() const { return global_; }
  const CatalogMap& catalogs() const { return catalogs_; }

  /// The form in which a role's permissions travel. Reading adds to what is there.
  bool readFromPack(IPack* pack);
  CInterfacePtr<IPack> toPack() const;
  /// The form that `CCachedProperties` writes.
  bool readFromCachedPack(IPack* pack);

 private:
  const IDs& idsOf(const CXString* catalog) const;
  void addNameToList(const CXString& name, int32_t id, IDs& ids);
  void copyNames(const CNamedStringIDList& source, const IDs& granted, IDs& ids);

  NameMap names_;
  IDs global_;
  CatalogMap catalogs_;
};

// One kind of things that a server grants a user, everywhere or in some catalogs: permissions, conversions, filters or
// sets. Names are compared without case, and their IDs mean nothing outside one pack. Threads may share a filled one.
//
// A null catalog name stands for what is granted everywhere.
#pragma once

#include <map>
#include <vector>

#include "base/containers/list_of.h"
#include "base/text/cxstring.h"
#include "platform/com/four_cc.h"

struct IPack;

class CCachedProperties {
 public:
  struct IgnoringCase {
    bool operator()(const CXString& a, const CXString& b) const { return a.compareTo(b, kCompareIgnoreCase) < 0; }
  };
  using IDs = std::vector<int32_t>;
  using NameMap = std::map<CXString, int32_t, IgnoringCase>;
  using CatalogMap = std::map<CXString, IDs, IgnoringCase>;

  void putName(const CXString& name, int32_t id) { names_[name] = id; }
  void setObjectIDs(IDs ids, const CXString* catalog = nullptr);
  void removeObjectNames(const CXString& name, const CXString* catalog = nullptr);

  /// What is granted everywhere holds in a catalog only if that is known. `anyCatalog` counts without a catalog.
  bool containsObjectName(const CXString& name, const CXString* catalog = nullptr, bool anyCatalog = false) const;
  /// Those of the one list, in the order of their names.
  bool getObjectNames(CListOf<CXString>* names, const CXString* catalog = nullptr) const;
  int32_t countObjects(const CXString* catalog = nullptr) const { return static_cast<int32_t>(idsOf(catalog).size()); }
  const CatalogMap& catalogs() const { return catalogs_; }

  /// A missing item gives no IDs.
  static bool readObjectIDArray(IPack* pack, FourCC key, IDs* ids);
  static bool readProperties(IPack* pack, CCachedProperties* properties);
  /// `global` and `catalogs` may be null.
  static bool buildProperties(const NameMap& names, const IDs* global, const CatalogMap* catalogs, IPack** pack);

  /// Three parts with tabs between them; false when a tab is missing. The outputs may be null.
  static bool parseConversionString(const CXString& conversion, CXString* name, CXString* module, CXString* parameter);

 private:
  const IDs& idsOf(const CXString* catalog) const;

  NameMap names_;
  IDs global_;
  CatalogMap catalogs_;
};

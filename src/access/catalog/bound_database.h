// What a catalog object is bound to, and hands on to the objects that it makes. A copy keeps it all alive.
#pragma once

#include "base/text/cxstring.h"
#include "interfaces/database/collection.h"
#include "interfaces/database/database.h"
#include "interfaces/database/record_cache.h"
#include "interfaces/database/table.h"
#include "interfaces/network/user_info.h"
#include "platform/com/interface_ptr.h"

struct BoundDatabase {
  bool isRemote() const;
  /// Whether the line to its server has broken.
  bool wasCutOff() const;
  /// False while the catalog is closed, or being repaired or compacted.
  bool isAccessible() const;
  /// On behalf of the user, if the database cares.
  CInterfacePtr<ITable> openTable(const CXString& name) const;
  /// A new collection that never shows more than `filter`, which may be null, selects. The caller closes it.
  CInterfacePtr<ICollection> openCollection(IQuery* query, bool unfiltered, IQuery* filter) const;
  /// `collection` with the caches that suit this catalog. On failure it is closed.
  CInterfacePtr<ICollection> withCaches(ICollection* collection, const CXString& table) const;

  CInterfacePtr<IDatabase> database;
  CInterfacePtr<IUserInfo> user;  ///< May be null, like the cache.
  CInterfacePtr<IRecordCache> cache;
  CInterfacePtr<ITable> records;
};

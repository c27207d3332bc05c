// A repair works in place, and overwrites what it can't read. So a copy of the damaged file stays beside the catalog,
// unless it is good for nothing.
#pragma once

#include <functional>
#include <map>
#include <vector>

#include "base/text/cxstring.h"
#include "platform/com/unknown.h"

struct IDatabase;

/// What a catalog holds. Of one that is known to be damaged, or served, that can't be told.
struct CatalogContents {
  explicit CatalogContents(IDatabase* database);
  bool hasAllOf(const CatalogContents& earlier) const;

  bool isKnown = false;
  std::map<CXString, int32_t> counts;
  std::vector<uint8_t> properties;
};

/// Copies "Name.kcf" to "Name (damaged).kcf", or a numbered name beside it. Answers that path; empty on failure.
CXString duKeepDamagedFile(IDatabase* database);

/// For repairs with nobody to ask. Where no copy can be made, they work without. The event log tells of one that stays.
/// A server sees to its own catalogs.
HRESULT duRepairKeepingCopy(IDatabase* database, const std::function<HRESULT()>& repair);

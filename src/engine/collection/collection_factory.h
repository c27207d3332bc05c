// How the catalog makes collections and record browsers.
#pragma once

#include "interfaces/database/collection.h"
#include "interfaces/database/record_browser.h"
#include "platform/com/interface_ptr.h"

class CCommonDatabase;
struct ITableBrowsing;

/// A collection of the records of `table` that match `query`. `liveFilter`, which may be null, limits this and every
/// later find. Empty on failure.
CInterfacePtr<ICollection> newQorCollection(CCommonDatabase* catalog, IUnknown* table, IQuery* query,
                                            IQuery* liveFilter);

/// A browser over a copy of `recordIDs`. Empty on failure.
CInterfacePtr<IRecordBrowser> newRecordBrowser(ITableBrowsing* table, IIDList* recordIDs, IIDList* fields);

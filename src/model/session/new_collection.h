// Empty collections for several catalogs. `source` is the local database manager or a server connection; null fails.
#pragma once

#include "platform/com/interface_ptr.h"

class CMultiCatalogCollection;
class CPictaraSession;
class CServer;
struct IAssetTagSuperCollection;
struct IDBSuperCollection;

/// Empty on failure. The caller resets it.
CInterfacePtr<IAssetTagSuperCollection> newRecordSet(CPictaraSession* session, IDBSuperCollection* source);
/// `server` is null for local catalogs.
bool newEmptyCollection(CPictaraSession* session, CServer* server, IDBSuperCollection* source,
                        CMultiCatalogCollection** collection);

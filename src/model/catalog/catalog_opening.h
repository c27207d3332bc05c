// The steps from an open database to a catalog collection, which all who open catalogs share. No state. A result is
// empty on failure.
#pragma once

#include "services/heap/ref.h"

class CCatalogCollection;
class CPictaraSession;
class CXString;
struct ICatalog;
struct IDatabase;
struct IUserInfo;

namespace catalog_opening {

/// Checks and repairs the database, and closes it when it cannot be used.
bool makeUsableOrClose(IDatabase* database);

/// A catalog object with one open reference. A null `user` stands for an empty identity.
CInterfacePtr<ICatalog> newCatalogObject(CPictaraSession* session, IDatabase* database, IUserInfo* user = nullptr,
                                         const CXString* writePassword = nullptr);

/// The catalog object that all users of a local database share, with one more open reference.
CInterfacePtr<ICatalog> openLocalCatalog(CPictaraSession* session, IDatabase* database);

bool addOpenReference(ICatalog* catalog);

/// All records of the catalog. It takes over one open reference of the catalog object, also when it fails.
CRefPtr<CCatalogCollection> newOwningCollection(IRef* parent, CPictaraSession* session, ICatalog* catalog,
                                                bool closable);

/// Tells the persistence manager of a local database, so that opening its file again gives the same object.
bool announceDatabase(IDatabase* database);

}  // namespace catalog_opening

// Small facts about catalogs and their fields that the database managers share with the application. No state.
#pragma once

#include <mutex>

#include "interfaces/database/database.h"
#include "interfaces/values/query.h"
#include "platform/com/guid.h"
#include "platform/com/interface_ptr.h"

class CXString;
struct ICatalog;

/// The catalog's name, or else one derived from its file, which `store` makes its name. Reports nothing. `name` may be
/// null.
void duGetNonEmptyCatalogName(IDatabase* database, CXString* name, bool store);

bool isBuiltInCategoryField(const GUID& field);
bool duIsFieldDeletable(const GUID& field);

/// Empty for a null catalog.
CInterfacePtr<IDatabase> databaseOf(ICatalog* catalog);
/// The number by which its server, or this process, knows the catalog.
bool duGetDatabaseID(IDatabase* database, int32_t* id);
/// To be held from the search for a category until it has been created, or two threads create it twice. It is the
/// catalog's, whichever of its objects the threads use.
std::unique_lock<std::recursive_mutex> lockNewCategories(IDatabase* database);
/// Over the record table. Empty on failure.
CInterfacePtr<IQuery> newRecordQuery(QueryType type);

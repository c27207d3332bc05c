// Small facts about catalogs and their fields that the database managers share with the application. No state.
#pragma once

#include "interfaces/values/query.h"
#include "platform/com/guid.h"
#include "platform/com/interface_ptr.h"

class CXString;
struct ICatalog;
struct IDatabase;

/// The catalog's name, or else one derived from its file, which `store` makes its name. Reports nothing. `name` may be
/// null.
void duGetNonEmptyCatalogName(IDatabase* database, CXString* name, bool store);

bool isBuiltInCategoryField(const GUID& field);
bool duIsFieldDeletable(const GUID& field);

/// Empty for a null catalog.
CInterfacePtr<IDatabase> databaseOf(ICatalog* catalog);
/// Over the record table. Empty on failure.
CInterfacePtr<IQuery> newRecordQuery(QueryType type);

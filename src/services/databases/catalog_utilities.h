// Small facts about catalogs and their fields that the database managers share with the application. No state.
#pragma once

#include "platform/com/guid.h"

class CXString;
struct IDatabase;

/// The catalog's name, or else one derived from its file, which `store` makes its name. Reports nothing. `name` may be
/// null.
void duGetNonEmptyCatalogName(IDatabase* database, CXString* name, bool store);

bool isBuiltInCategoryField(const GUID& field);
bool duIsFieldDeletable(const GUID& field);

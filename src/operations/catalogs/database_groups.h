// The named groups of a catalog, as a list pack that the caller owns and stores back. Index 0 is the built-in group
// with ID 0, which is not stored. Outputs may be null.
#pragma once

#include "base/text/cxstring.h"

struct IDatabase;
struct IPack;

bool duGetDatabaseGroups(IDatabase* database, IPack** groups);
bool duSetDatabaseGroups(IDatabase* database, IPack* groups);

bool duCountDatabaseGroups(IPack* groups, int32_t* count);
bool duGetIndDatabaseGroup(IPack* groups, int32_t index, CXString* name, int32_t* id);

/// These two report nothing when there is no such group. Names are found without regard to case.
bool duGetDatabaseGroupNameByID(IPack* groups, int32_t id, CXString* name, int32_t* index = nullptr);
bool duGetDatabaseGroupIDByName(IPack* groups, const CXString& name, int32_t* id, int32_t* index = nullptr);

bool duAddDatabaseGroup(IPack* groups, const CXString& name, int32_t* id);
bool duDeleteDatabaseGroup(IPack* groups, int32_t index);
bool duRenameDatabaseGroup(IPack* groups, int32_t index, const CXString& name);

// Gives a table of the new catalog the fields, names, indexes and list values that it had in a version-6 catalog.
#pragma once

#include <unordered_map>

#include "interfaces/engine/master_table.h"
#include "operations/old_catalogs/version6_file.h"

struct IDatabase;
struct ITable;

struct ConvertedField {
  int32_t id = 0;
  BaseType type = BaseType::kString;
};
/// By their old IDs.
using FieldMap = std::unordered_map<int32_t, ConvertedField>;

bool db6ConvertFieldLayout(tDb6File* old, PackView definition, IDatabase* database, ITable* table, FieldMap* fields);

// The structure that a new catalog starts with, as plain data.
#pragma once

#include <map>
#include <optional>
#include <vector>

#include "interfaces/engine/master_table.h"

struct IDatabasePrivate;

namespace layout {

enum class LayoutError : int32_t {
  kLacksTable = 8080,  ///< The parameter is the table's name.
};

/// By language; language 0 has the text for all that have none of their own.
using Texts = std::map<uint8_t, CXString>;
/// The binary form of a pack; empty for none.
using PackBytes = std::vector<uint8_t>;

struct Field {
  int32_t id = 0;
  CXString name;
  tTypedString type;
  int32_t indexKind = 0;
  std::optional<GUID> uid;
  Texts displayNames;
  PackBytes properties;
};

struct ListEntry {
  int32_t id = 0;
  Texts texts;
};

struct Table {
  bool hasRecords() const { return kind == TableKind::kRecords || kind == TableKind::kRecordsWithFieldProperties; }

  CXString name;
  TableKind kind = TableKind::kRecords;
  bool keepDeletedRecords = false;
  PackBytes properties = {};
  std::vector<Field> fields = {};
  std::vector<ListEntry> entries = {};
};

struct Relation {
  CXString name;
  CXString leftTable;
  CXString rightTable;
};

struct Layout {
  bool userDefined = false;
  std::vector<Table> tables;
  std::vector<Relation> relations;
  PackBytes properties;
};

Layout builtInLayout();
/// So that a layout which was stored before such a field existed still makes a catalog with a category tree.
void addMissingBuiltInCategoryFields(Table& categories);

/// Without the properties that belong to that one catalog. Nothing on failure.
std::optional<Layout> layoutOf(IDatabasePrivate* source);

/// The layout in the user's settings. The built-in one is put there first when there is none, or an outdated one.
std::optional<Layout> loadDefaultLayout();
/// Replaces it in one step. Refuses one without the tables that each catalog needs.
bool storeDefaultLayout(const Layout& layout);

std::vector<uint8_t> installedLanguages();

}  // namespace layout

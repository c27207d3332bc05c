// Brings a catalog to the current structure version when it is opened. No state; failures are left in the thread's
// error state. The version is stamped last and every step looks before it adds, so a failed migration is simply run
// again.
#pragma once

#include <functional>
#include <span>

#include "access/database/database_error.h"
#include "access/layout/field_table.h"
#include "interfaces/fields/built_in_fields.h"

inline constexpr int32_t kCurrentStructureVersion = 11;

struct MigrationStep {
  static constexpr int32_t kEveryOpen = INT32_MAX;

  int32_t belowVersion;
  std::function<bool(IDatabase* database)> run;
};

/// What one kind of catalog needs.
struct MigrationPlan {
  std::span<const MigrationStep> steps;
  bool repairsFirst = false;
};

/// A damaged or read-only catalog is left as it is, with success.
bool migrateCatalog(IDatabase* database, const MigrationPlan& plan);
/// With the plan for catalogs of assets.
bool migrateCatalog(IDatabase* database);
/// For a catalog that has just been created.
bool initializeNewCatalog(IDatabase* database);

// ---- What steps are made of

struct MigratedField {
  int32_t id = 0;
  bool created = false;
  CXString valueTable;  ///< Of a string-list field.
};

std::optional<MigratedField> addFieldIfMissing(const FieldTable& fields, const GUID& guid, BaseType type,
                                               DatabaseText name);
/// These two pass over a field that does not exist.
bool localizeFieldNames(const FieldTable& fields, const GUID& guid, DatabaseText name);
bool ensureFieldIndexFlags(const FieldTable& fields, const GUID& guid, int32_t kindBits, bool created);
bool ensureStringListValue(IStringListTable* values, int32_t id, const CXString& text);
/// Finds or creates a top-level category, and makes it a master category.
bool ensureRootCategory(IDatabase* database, const CXString& name);

ValueInterpretation fieldValueKind(const GUID& field);
/// Whether a text only stands in for a translation that is missing.
bool isUntranslated(const CXString& text);
/// The text in every language that has a translation, keyed by language.
CInterfacePtr<IPack> translatedNames(DatabaseText text);

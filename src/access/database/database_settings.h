// The settings of a catalog that a user edits as a whole, as one pack (interfaces/database/database_properties.h).
// No state. A failure is left in the thread's error state, and what was changed before it stays changed.
#pragma once

#include "access/database/database_error.h"
#include "access/layout/field_table.h"
#include "interfaces/database/database_properties.h"
#include "interfaces/values/pack.h"

class CTableTransactions;

/// How a server offers the catalog.
struct CatalogSharing {
  int32_t catalogID = 0;
  bool shared = false;
  bool webShared = false;
};

/// What a server adds to a change of the settings.
struct SettingsServer {
  /// Without it the central asset location and the mirroring cannot be changed.
  std::function<bool(const CXString& user, const CXString& catalog, const CXString& permission)> hasPermission;
  /// Asked before each change to a table's fields.
  CTableTransactions* recordFields = nullptr;
  CTableTransactions* categoryFields = nullptr;
};

/// Another number once a field has been added or deleted. Nothing on failure.
std::optional<int32_t> versionOfFields(IDatabase* database);

/// Tells settings that somebody has changed since they were read. They would undo that change, and delete the fields
/// that have been added.
class SettingsVersion {
 public:
  /// To be asked before the settings are read. Nothing on failure.
  std::optional<int32_t> of(IDatabase* database) const;
  /// After a change of the settings as a whole. What else changes the fields, the name or a switch counts by itself.
  void countChange() { ++changes_; }

 private:
  uint32_t changes_ = 0;
};

CInterfacePtr<IPack> readCatalogProperties(IDatabase* database, const CatalogSharing& sharing = {});
/// Settings for which the permission is missing are passed over.
bool applyCatalogProperties(IPack* properties, IDatabase* database, const SettingsServer& server = {});

/// A list of the descriptions of the fields that have a GUID.
CInterfacePtr<IPack> describeTableFields(const FieldTable& fields);
/// Deletes the fields that the list leaves out, and changes or creates those marked as modified. `guard` may be null.
bool applyFieldDescriptions(const FieldTable& fields, IPack* descriptions, CTableTransactions* guard);

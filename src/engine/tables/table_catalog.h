// What a table needs of the catalog that owns it. The catalog closes its tables before it goes, and a closed table no
// longer calls it. Tables call from any thread, mostly while they hold access to the container.
#pragma once

#include <optional>

#include "base/text/cxstring.h"
#include "platform/com/guid.h"

struct IDatabase;
struct IUpdateSource;

class TableCatalog {
 public:
  /// Borrowed; for the triggers.
  virtual IDatabase* asDatabase() = 0;
  /// Borrowed; record tables listen there with INotifyIdle from their opening to their closing.
  virtual IUpdateSource* asUpdateSource() = 0;
  /// The name under which users hold permissions for the catalog.
  virtual CXString nameForPermissions() = 0;
  /// Whether the catalog is usable and not read-only.
  virtual bool acceptsChanges() = 0;
  /// Nothing while the catalog takes no part in mirroring.
  virtual std::optional<GUID> activeMirroringID() = 0;
  /// The same, for a change that is about to be stored. False when it must not be.
  virtual bool prepareMirroring(std::optional<GUID>* id) = 0;
  /// Marks the catalog as needing repair and tells its listeners.
  virtual bool markCatalogDamaged() = 0;
  /// The category that a related one stands for; any other one itself.
  virtual int32_t assignedCategory(int32_t id) = 0;
  /// False while the catalog is being filled, when records may come before their categories.
  virtual bool hasAllCategories() = 0;

 protected:
  ~TableCatalog() = default;
};

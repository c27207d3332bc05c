// Which catalog fields each module's fields feed. A map is worked out once and then serves a whole run, on one thread.
#pragma once

#include <map>
#include <span>
#include <tuple>
#include <unordered_map>
#include <vector>

#include "base/text/cxstring.h"
#include "interfaces/catalog/table_layout.h"
#include "interfaces/fields/built_in_fields.h"
#include "platform/com/interface_ptr.h"

struct CAppEnv;
struct ICatalog;
struct IFieldSupport;

enum class CatalogingStep : int32_t { kBaseInformation = 0, kAdding = 1, kUpdating = 2, kWritingBack = 3 };

/// One catalog field that a module's field feeds.
struct tFieldMapEntry {
  GUID field;
  BaseType type;
  /// A text joins those that other module fields have brought.
  bool combine;
  /// Of a list: each line of a text is an entry.
  bool takesSeveralEntries = false;
};

namespace cataloging {

/// That of lists of which a record may have several entries.
inline constexpr ValueInterpretation kSeveralEntries{7};

/// By the module's field.
using FieldMap = std::unordered_map<GUID, std::vector<tFieldMapEntry>>;

class FieldMaps {
 public:
  FieldMaps(CAppEnv* env, ICatalog* catalog);
  ~FieldMaps();

  /// Both results live as long as this object.
  const FieldMap& map(LayoutKind table, CatalogingStep step, const CLSID& module, IFieldSupport* moduleFields);
  /// The master category below which the module's field makes its categories; empty for the top level.
  const CXString& categoryRoot(const CLSID& module, const GUID& moduleField, IFieldSupport* moduleFields);

 private:
  FieldMap build(LayoutKind table, CatalogingStep step, const CLSID& module, IFieldSupport* moduleFields) const;
  CXString findCategoryRoot(const CLSID& module, const GUID& moduleField, IFieldSupport* moduleFields) const;

  CAppEnv* const env_;
  const CInterfacePtr<ICatalog> catalog_;
  std::map<std::tuple<CLSID, LayoutKind, CatalogingStep>, FieldMap> maps_;
  std::map<std::pair<CLSID, GUID>, CXString> roots_;
};

}  // namespace cataloging

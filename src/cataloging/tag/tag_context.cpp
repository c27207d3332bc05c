#include "cataloging/tag/tag_context.h"

#include "interfaces/fields/built_in_fields.h"

namespace cataloging {

CInterfacePtr<ICategories> categoriesInUse(ICatalog* catalog, ICategories* shown) {
  const auto enterprise = queryInterface<IEnterpriseCatalog>(catalog);
  CInterfacePtr<ICategories> all;
  if (enterprise && SUCCEEDED(enterprise->getCategories(all.out())) && all) return all;
  return shown;
}

std::span<const tFieldMapEntry> TagContext::targets(LayoutKind table, const GUID& moduleField) {
  const bool ofRecord = table == LayoutKind::kRecords;
  IFieldSupport* const described = ofRecord ? moduleFields : moduleCategoryFields;
  if (!described || !(ofRecord ? bool(record) : bool(categories))) return {};
  // Only a new category gets this, and an update may make one for a file that has moved.
  const bool isOfNewCategory = !ofRecord && isWriting() && moduleField == category_field_uid::kFolderReference;
  const FieldMap& map = maps->map(table, isOfNewCategory ? CatalogingStep::kAdding : step, module, described);
  const auto found = map.find(moduleField);
  if (found == map.end()) return {};
  return found->second;
}

}  // namespace cataloging

#include "model/categories/category_value_search.h"

#include "interfaces/fields/table_names.h"
#include "model/fields/layout_table.h"

CInterfacePtr<IQuery> SoughtValue::queryIn(ICatalog* catalog) const {
  const auto layout = layoutOf(catalog, LayoutKind::kCategories);
  const auto query = newQuery(table_name::kCategories);
  int32_t fieldID = 0;
  const bool made = layout && query && SUCCEEDED(layout->getFieldID(field, &fieldID)) &&
                    SUCCEEDED(query->addFieldCondition(Combination::kOr, fieldID, nullptr, QueryOperator::kEqual, type,
                                                       data, static_cast<int32_t>(size)));
  return made ? query : nullptr;
}

/*
 * Gets the layout of one table from a catalog; anything but kRecords means the categories, and a
 * failed call gives an empty pointer.
 */
#include "model/fields/layout_table.h"

#include "interfaces/catalog/catalog.h"

CInterfacePtr<ITableLayout> layoutOf(ICatalog* catalog, tLayoutTable table) {
  if (!catalog) return nullptr;
  CInterfacePtr<ITableLayout> layout;
  const bool records = table == LayoutKind::kRecords;
  const HRESULT result = records ? catalog->getRecordLayout(layout.out()) : catalog->getCategoryLayout(layout.out());
  return SUCCEEDED(result) ? layout : nullptr;
}

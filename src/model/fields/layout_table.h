// Which of a catalog's two tables a field belongs to.
#pragma once

#include "interfaces/catalog/table_layout.h"

struct ICatalog;

using tLayoutTable = LayoutKind;

/// Empty when the catalog is null or cannot give it.
CInterfacePtr<ITableLayout> layoutOf(ICatalog* catalog, tLayoutTable table);

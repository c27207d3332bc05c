#pragma once

#include "interfaces/values/record.h"
#include "platform/com/interface_ptr.h"

struct ITableLayout;

/// A record of the values that a new category gets from the fields of `layout`. Null on failure.
CInterfacePtr<IRecord> initialCategoryValues(ITableLayout* layout);

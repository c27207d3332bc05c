// What the files of CTableLayout share.
#pragma once

#include "access/database/database_error.h"
#include "access/layout/table_layout.h"
#include "access/layout/table_layout_cache.h"

struct CTableLayout::Binding : FieldTable {
  explicit Binding(const FieldTable& fields) : FieldTable(fields), cache(fields) {}

  /// Asks the table, as changes do. Error 13 when it has no such field.
  std::optional<int32_t> lookUp(const GUID& field) const;

  CTableLayoutCache cache;
};

// The selection of a list that others change meanwhile, for those who still show an earlier state of it.
#pragma once

#include "interfaces/catalog/list_rows.h"

struct ISelectedRows : IUnknown {
  static constexpr IID kIID = "4E0A7F6B-93C5-4B1D-8F27-2D9A61C3E80B"_guid;

  /// These three speak of the rows as they were in that state. A row that has gone, or of which nobody knows any more
  /// where it is, is not selected, and stays so.
  virtual HRESULT selectRowsOf(uint64_t state, bool selected, RowRange rows) = 0;
  virtual HRESULT isRowSelected(uint64_t state, int32_t row, bool* selected) = 0;
  /// Moves `row`, which starts as -1, on to the next selected one.
  virtual HRESULT getNextSelectedRow(uint64_t state, int32_t* row, bool* found) = 0;
};

// Fills the sort index of a collection from a table's own index, or for a few records from the records themselves.
// The caller holds access to the catalog and keeps other threads off the list and the target.
#pragma once

#include "engine/indexers/custom_indexer.h"
#include "engine/storage/record_file_interface.h"
#include "interfaces/database/table_browsing.h"

class CTempFile;

struct SortIndexJob {
  IRecordFile& records;
  CTempFile& tempFile;
  int32_t field;
  IndexKind kind;
  ISortedIndex* source;  ///< The table's index; null when the field has none.
  IIDList& ids;
  bool holdsAllRecords;
  ISortedIndex& target;
};

/// One step; without a time budget the whole fill, which leaves the list as it is.
bool fillSortIndex(const SortIndexJob& job, SortIndexFill& fill);

// Rows of a list that others change meanwhile. A row is a place in one state of the list, and each step makes the next
// state.
#pragma once

#include <vector>

#include "interfaces/catalog/super_collection_types.h"

/// Consecutive rows.
struct RowRange {
  int32_t first = 0;
  int32_t count = 0;

  friend bool operator==(const RowRange&, const RowRange&) = default;
};

/// Where a row was, and where it is now.
struct RowStep {
  static constexpr int32_t kNowhere = -1;

  int32_t from = kNowhere;
  int32_t to = kNowhere;

  friend bool operator==(const RowStep&, const RowStep&) = default;
};

struct RowChanges {
  /// The present state, and the number of rows in it.
  uint64_t state = 0;
  int32_t count = 0;
  /// The last ones before it. They don't reach back to the state that was asked about when the list has been replaced
  /// since, or that is too long ago.
  std::vector<RowStep> steps;

  bool reachBackTo(uint64_t earlier) const { return state <= earlier + steps.size(); }
};

/// Of a collection of several catalogs. Rows ascend, and don't overlap.
struct IItemRows : IUnknown {
  static constexpr IID kIID = "8D0B6E0C-6E0F-4C2B-9C5E-3B1C7C0B52A7"_guid;

  virtual HRESULT getRowChanges(uint64_t sinceState, RowChanges* changes) = 0;
  /// The items that were in these rows in an earlier state, in their present order and without those that have gone.
  /// Fails when nobody knows any more where they are.
  virtual HRESULT getItemsOfRows(uint64_t state, const std::vector<RowRange>& rows, std::vector<tRecordRec>* items) = 0;
  /// Where these items are, and in which state. Those that are not there are left out.
  virtual HRESULT getRowsOfItems(const std::vector<tRecordRec>& items, uint64_t* state,
                                 std::vector<RowRange>* rows) = 0;
  /// Puts items, in this order, beside one that stays: before it when the first has been behind it, or else after it.
  /// From then on nothing sorts the list. Fails when the one that stays has gone.
  virtual HRESULT moveItems(const std::vector<tRecordRec>& items, const tRecordRec& staying) = 0;
};

/// Such a collection with a selection, by its records.
struct ISelectedRecords : IUnknown {
  static constexpr IID kIID = "F7B7C4B2-52B0-4D5B-8A0F-0E5E6C0A9D13"_guid;

  /// Wherever others have moved them, in their present order, and the first `limit` at most. Fails when others have
  /// replaced the list meanwhile.
  virtual HRESULT getSelectedRecords(int32_t limit, std::vector<tRecordRec>* records) = 0;
  /// Those that are there. Others stay selected.
  virtual HRESULT selectRecords(const std::vector<tRecordRec>& records) = 0;
  /// As of the collection, up to the state that the selection is in now.
  virtual HRESULT getSelectionChanges(uint64_t sinceState, RowChanges* changes) = 0;
  virtual HRESULT moveRecords(const std::vector<tRecordRec>& records, const tRecordRec& staying) = 0;
};

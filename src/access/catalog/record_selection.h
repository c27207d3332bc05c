// The base of both kinds of record set: how many records there are, and which of them are selected. Safe to call from
// any thread. Following a change costs about the same for any number of records.
#pragma once

#include <mutex>
#include <optional>
#include <span>

#include "interfaces/selection/selection.h"
#include "platform/com/com_object.h"
#include "services/values/row_bits.h"
#include "services/values/row_history.h"

class RecordSelection : public ComObject<ISelection> {
 public:
  // ISelection
  HRESULT setSelection(bool selected, int32_t first, int32_t count) override;
  HRESULT isSelected(int32_t element, bool* selected) override;
  HRESULT getNextSelect(int32_t* element, bool* found) override;
  HRESULT countSelected(int32_t* count) override;
  HRESULT selectAll(bool selected) override;
  HRESULT getSelectionBits(uint8_t* buffer, int32_t size) override;
  HRESULT addElems(int32_t count, int32_t position) override;
  HRESULT deleteElem(int32_t element) override;
  HRESULT moveElem(int32_t from, int32_t to) override;

 protected:
  int32_t rowCount() const;
  /// Leaves nothing selected. Until the first call there is no selection. `state` is that of the list whose rows they
  /// are, when it counts its states.
  void resetRows(int32_t count, uint64_t state = 0);
  /// These ignore positions that do not exist. A new row is not selected.
  void insertRow(int32_t position);
  void deleteRow(int32_t position);
  void moveRow(int32_t from, int32_t to);
  void reverseRows();
  /// Brings the rows into a later state of their list. Nothing stays selected when it is not known what has become of
  /// them.
  void followRows(const RowChanges& changes);
  /// False, with nothing done, when they are in another state.
  bool selectRows(uint64_t state, std::span<const RowRange> rows);
  uint64_t rowState() const;
  /// These speak of the rows as they were in an earlier state. A row of which nobody knows any more where it is counts
  /// as not selected, and stays so.
  void selectRowsOf(uint64_t state, bool selected, RowRange rows);
  bool isRowSelected(uint64_t state, int32_t row) const;
  /// The first from `row` on.
  std::optional<int32_t> nextSelectedRow(uint64_t state, int32_t row) const;
  struct SelectedRows {
    uint64_t state = 0;
    std::vector<RowRange> rows;
  };
  /// The first `limit` of them at most.
  SelectedRows selectedRows(int32_t limit) const;

 private:
  // These need the lock.
  bool exists() const;
  bool holdsRow(int32_t position) const { return position >= 0 && position < count_; }
  int32_t nextSelected(int32_t position) const;

  mutable std::recursive_mutex lock_;
  bool exists_ = false;
  RowHistory history_;
  int32_t count_ = 0;
  std::optional<RowBits> bits_;  ///< Empty until something is selected.
};

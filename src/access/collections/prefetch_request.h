// Which fields of which records to fetch ahead in one message: a grid whose rows are records and whose columns are
// fields, both by ascending ID, and the records that must be sent whatever the answer's size. It takes no lock.
#pragma once

#include <cstdint>
#include <optional>
#include <vector>

#include "platform/com/hresult.h"

struct IIDList;
struct IPack;
struct IRecord;

class CPrefetchRequest {
 public:
  /// With so many cells set, only the requested record adds more.
  static constexpr size_t kCellLimit = 1000;

  /// Empties the request. The grid grows beyond this size as needed.
  HRESULT reset(int32_t rows, int32_t columns);
  void clear();
  /// Asks for the wanted fields that the record neither holds nor knows to be empty.
  HRESULT addRecord(IRecord* record, IIDList* wantedFields, bool isRequested);

  int32_t getRecordCount() const { return static_cast<int32_t>(recordIDs_.size()); }
  int32_t getFieldCount() const { return static_cast<int32_t>(fieldIDs_.size()); }
  std::optional<int32_t> getRecordIDAt(int32_t row) const;
  std::optional<int32_t> getFieldIDAt(int32_t column) const;
  bool isFieldWanted(int32_t row, int32_t column) const;

  /// The out arguments may be null. A record that is not in the request leaves them alone, which is no failure.
  HRESULT getRecordRequestAt(int32_t row, int32_t* recordID, IIDList** fields, bool* mustSend) const;
  HRESULT getRecordRequest(int32_t recordID, IIDList** fields, bool* mustSend) const;
  HRESULT copyRecordIDs(IIDList** ids) const;
  HRESULT copyFieldIDs(IIDList** ids) const;

  HRESULT writeToPack(IPack** pack) const;
  /// The pack may come from a peer. A failure leaves the request empty.
  HRESULT readFromPack(IPack* pack);

 private:
  bool isSized() const { return width_ > 0; }
  /// Before the request is sized this is an error.
  bool checkSized() const;
  void addCell(int32_t recordID, int32_t fieldID);
  size_t bitNumber(int32_t row, int32_t column) const { return row + static_cast<size_t>(column) * width_; }
  HRESULT copyIDs(const std::vector<int32_t>& source, IIDList** ids) const;

  std::vector<int32_t> recordIDs_;
  std::vector<int32_t> fieldIDs_;
  std::vector<int32_t> mustSendIDs_;
  /// One column for each field ID, with one bit for each record ID.
  std::vector<std::vector<bool>> columns_;
  size_t cellCount_ = 0;
  // The size of the grid in a pack.
  int32_t width_ = 0;
  int32_t height_ = 0;
};

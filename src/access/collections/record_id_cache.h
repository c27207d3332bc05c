// A window of consecutive positions of a collection with their record IDs, so that stepping through the collection
// does not cost a call for each record. Safe to call from any thread.
#pragma once

#include <cstdint>
#include <mutex>
#include <optional>
#include <span>
#include <vector>

#include "platform/com/hresult.h"

struct IIDList;

class CRecordIDCache {
 public:
  static constexpr int32_t kLargestWindow = 100;

  struct Range {
    int32_t first = 0;
    int32_t count = 0;

    friend bool operator==(const Range&, const Range&) = default;
  };

  /// S_FALSE outside the window, which makes the position the requested one; an error outside the collection.
  HRESULT lookupID(int32_t position, int32_t* id);
  bool containsID(int32_t id) const;

  /// What to load for the requested position: the next or previous page when it borders on the window, else the
  /// positions around it. Nothing when no load is needed.
  std::optional<Range> chooseWindow();
  void storeWindow(int32_t first, std::span<const int32_t> ids);
  /// Adds the window's first ten IDs.
  HRESULT copyFirstIDs(IIDList* list) const;
  /// Keeps capacity and total count.
  void clear();

  void setCapacity(int32_t capacity);
  void setTotalCount(int32_t count);
  void setRequestedIndex(int32_t position);
  int32_t getWindowCount() const;

 private:
  int32_t windowEnd() const { return windowFirst_ + static_cast<int32_t>(ids_.size()); }
  bool inWindow(int32_t position) const { return position >= windowFirst_ && position < windowEnd(); }

  mutable std::mutex lock_;
  int32_t capacity_ = kLargestWindow;
  int32_t totalCount_ = 0;
  std::vector<int32_t> ids_;
  int32_t windowFirst_ = 0;
  int32_t requestedIndex_ = 0;
};

// The order of texts that an index cannot tell apart, since its keys hold only their first characters.
// Failures are thrown.
#pragma once

#include <functional>
#include <map>
#include <span>
#include <unordered_map>
#include <vector>

#include "engine/collection/sort_key.h"
#include "engine/query/id_set.h"
#include "engine/storage/index_interfaces.h"

namespace collection {

class LongTexts {
 public:
  using ReadText = std::function<CXString(int32_t id)>;

  /// The index outlives the object. When it has very many such texts they stay in its order, since all of them would
  /// have to be read.
  LongTexts(IStringIndex* index, ReadText readText);

  /// Puts the records that the index has from `first` on into the order of their whole texts.
  void arrange(int32_t first, std::span<int32_t> ids);
  /// How many records come before this one, whose text may be an earlier one. `place` is what the index says.
  int32_t placeOf(std::u16string_view text, int32_t id, Place place);
  /// For a record that has or had this text, and another before or after it.
  void forget(std::u16string_view text, int32_t id);

 private:
  /// The records with one key, as they were when it was last asked for.
  struct Run {
    query::IDSet records;
    std::vector<int32_t> order;
  };

  const std::u16string& startOf(int32_t id);
  std::u16string wholeTextOf(int32_t id) const;
  std::strong_ordering compare(std::u16string_view text, int32_t id);
  bool isBefore(int32_t left, int32_t right);
  /// After each use of the texts.
  void limitMemory();

  std::u16string keyAt(int32_t position) const;
  void bringUpToDate(Run& run, query::IndexRange range);
  void add(Run& run, int32_t id);
  /// Its position among the others.
  int32_t search(const Run& run, std::u16string_view text, int32_t id);

  IStringIndex* const index_;
  const ReadText readText_;
  bool isActive_ = false;
  bool hasRuns_ = false;
  std::map<std::u16string, Run> runs_;  ///< By key.
  /// Folded, and cut where they are very long.
  std::unordered_map<int32_t, std::u16string> starts_;
  size_t memory_ = 0;  ///< About what the starts take.
};

}  // namespace collection

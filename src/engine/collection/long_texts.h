// The order of texts that an index cannot tell apart, since its keys hold only their first characters.
// Failures are thrown.
#pragma once

#include <functional>
#include <span>
#include <unordered_map>
#include <vector>

#include "base/text/cxstring.h"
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
  /// How many records come before this one, whose text may be an earlier one. `position` is what the index says.
  int32_t placeOf(std::u16string_view text, int32_t id, int32_t position);
  /// For a record whose text may have changed.
  void forget(int32_t id);

 private:
  using Run = std::pair<int32_t, int32_t>;

  const std::u16string& textOf(int32_t id);
  std::vector<int32_t> readRun(Run run) const;
  const std::vector<int32_t>& sortedRun(Run run);

  IStringIndex* const index_;
  const ReadText readText_;
  bool isActive_ = false;
  bool hasRuns_ = false;
  std::unordered_map<int32_t, std::u16string> texts_;  ///< Folded.
  /// The run that was sorted last, as it is in the index and in its order.
  std::vector<int32_t> lastRun_;
  std::vector<int32_t> lastOrder_;
};

}  // namespace collection

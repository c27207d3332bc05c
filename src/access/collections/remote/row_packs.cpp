/*
 * Packs row changes and row ranges as flat lists of numbers, two for each step or range, and
 * rebuilds them at the other end. What `putRowChanges` writes, `findRowChanges` reads under the
 * same keys. `readRows` undoes the layout of `flattenedRows` and checks the ranges on the way.
 */
#include "access/collections/remote/row_packs.h"

#include "access/access_error.h"
#include "access/collections/remote/super_collection_protocol.h"
#include "base/values/pack_access.h"

namespace key = super_key;

bool putRowChanges(IPack* pack, const RowChanges& changes) {
  std::vector<int32_t> numbers;
  for (const RowStep step : changes.steps) {
    numbers.push_back(step.from);
    numbers.push_back(step.to);
  }
  return packs::put(pack, key::kCount, changes.count, key::kState, changes.state, key::kSteps, numbers);
}

std::optional<RowChanges> findRowChanges(IPack* pack) {
  RowChanges changes;
  std::vector<int32_t> numbers;
  if (!packs::has(pack, key::kState) ||
      !packs::read(pack, key::kCount, &changes.count, key::kState, &changes.state, key::kSteps, &numbers)) {
    return std::nullopt;
  }
  // A last number without a partner is dropped: 5, 2, 7 gives the single step from 5 to 2.
  for (size_t i = 0; i + 1 < numbers.size(); i += 2) changes.steps.push_back({numbers[i], numbers[i + 1]});
  return changes;
}

std::vector<int32_t> flattenedRows(std::span<const RowRange> rows) {
  std::vector<int32_t> numbers;
  for (const RowRange range : rows) {
    numbers.push_back(range.first);
    numbers.push_back(range.count);
  }
  return numbers;
}

std::optional<std::vector<RowRange>> readRows(IPack* pack) {
  std::vector<int32_t> numbers;
  if (!packs::read(pack, key::kRows, &numbers)) return std::nullopt;
  std::vector<RowRange> rows;
  int64_t end = 0;
  for (size_t i = 0; i + 1 < numbers.size(); i += 2) {
    // Ranges may touch but not overlap: after first 4 and count 3 the end is 7, so a first of 7
    // passes and 6 is refused.
    if (numbers[i] < end || numbers[i + 1] < 0) {
      reportError(AccessError::kBadArgument);
      return std::nullopt;
    }
    rows.push_back({numbers[i], numbers[i + 1]});
    end = int64_t{numbers[i]} + numbers[i + 1];
  }
  return rows;
}

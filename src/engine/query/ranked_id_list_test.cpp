/*
 * Runs the same random additions and removals on the list and on a sorted vector, and compares
 * found flags, positions and a stretch of IDs after each step.
 */
#include "engine/query/ranked_id_list.h"

#include <algorithm>
#include <numeric>
#include <random>

#include "tests/support/results.h"

namespace {

TEST(RankedIDList, AgreesWithAVectorWhileBlocksSplitAndGo) {
  constexpr int32_t kLimit = 4000;
  std::mt19937 random(1);
  std::vector<int32_t> model;
  // These 1334 IDs begin as blocks of 512, 512 and 310.
  for (int32_t id = 0; id < kLimit; id += 3) model.push_back(id);
  const auto list = makeObject<query::RankedIDList>(model);

  std::vector<int32_t> ids(kLimit);
  std::iota(ids.begin(), ids.end(), 0);
  // The first round meets IDs already present, the second empties the list, and the third fills it
  // again from its sole empty block.
  for (const bool adds : {true, false, true}) {
    std::ranges::shuffle(ids, random);
    for (const int32_t id : ids) {
      const auto place = std::ranges::lower_bound(model, id);
      bool found = false;
      int32_t position = 0;
      ASSERT_OK(adds ? list->addID(id, &found, &position) : list->removeID(id, &found, &position));
      ASSERT_EQ(found, place != model.end() && *place == id);
      // The reported position is the one before the change, so the model changes only afterwards.
      ASSERT_EQ(position, place - model.begin());
      if (adds && !found) model.insert(place, id);
      if (!adds && found) model.erase(place);

      const auto start = static_cast<int32_t>(random() % (model.size() + 1));
      int32_t copied = 0;
      std::vector<int32_t> read(600);
      ASSERT_OK(list->getIDs(start, 600, read.data(), &copied));
      ASSERT_EQ(copied, std::min<int64_t>(600, std::ssize(model) - start));
      ASSERT_TRUE(std::equal(read.begin(), read.begin() + copied, model.begin() + start));
    }
  }
}

}  // namespace

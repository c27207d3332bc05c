#include "base/selection/selection.h"

#include <gtest/gtest.h>

#include "base/error/error_state.h"

namespace {

TEST(Selection, NeedsInit) {
  EXPECT_EQ(makeObject<CSelection>()->selectAll(true), E_FAIL);
  EXPECT_EQ(SavedError::take().code(), 8000);
}

TEST(Selection, FollowsItsRowThroughRandomChanges) {
  std::mt19937 random(5);
  const auto selection = makeObject<CSelection>();
  ASSERT_TRUE(selection->init(10));
  std::string model(10, '-');
  for (int step = 0; step < 3000; ++step) {
    const auto size = static_cast<int32_t>(model.size());
    const int32_t at = random() % (size + 1);
    const int32_t other = random() % (size + 1);
    if (step % 97 == 0) {
      selection->selectAll(true);
      model.assign(size, 'x');
    } else if (step % 5 == 0) {
      selection->addElems(other % 4, at);
      model.insert(at, other % 4, '-');
    } else if (step % 5 == 1) {
      selection->deleteElem(at);
      model.erase(at, 1);
    } else if (step % 5 == 2) {
      selection->moveElem(at, other);
      const char moved = model[at];
      if (std::max(at, other) < size) model.erase(at, 1).insert(other, 1, moved);
    } else {
      selection->setSelection(step % 5 == 3, at, other);
      std::fill_n(model.begin() + at, std::min(other, size - at), step % 5 == 3 ? 'x' : '-');
    }

    std::string found(model.size(), '-');
    bool more = false;
    for (int32_t element = -1; SUCCEEDED(selection->getNextSelect(&element, &more)) && more;) found.at(element) = 'x';
    ASSERT_EQ(found, model) << step;
    int32_t count = 0;
    selection->countSelected(&count);
    ASSERT_EQ(count, std::ranges::count(model, 'x'));
  }
}

}  // namespace

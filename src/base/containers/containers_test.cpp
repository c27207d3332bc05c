#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "base/containers/bit_matrix.h"
#include "base/containers/interface_list.h"
#include "base/containers/list_of.h"
#include "base/containers/ring_list.h"
#include "base/containers/sparse_array.h"
#include "base/containers/value_list.h"
#include "base/error/error_state.h"
#include "platform/com/com_object.h"

namespace {

using testing::ElementsAre;

TEST(ListOf, RefusesBadIndexes) {
  CListOf<int> list{1, 3};
  EXPECT_TRUE(list.insert(2, 4) && list.insert(1, 2) && list.remove(0));
  EXPECT_FALSE(list.insert(4, 0) || list.insert(-1, 0) || list.remove(3) || list.setAt(3, 0));
  EXPECT_THAT(list, ElementsAre(2, 3, 4));
}

TEST(SparseArray, KeepsKeysInOrderWithoutRegardToCase) {
  CStringIndexedArray_CI<int> array(-1);
  array.put(u"Zebra", 1);
  array.put(u"äpfel", 2);
  array.put(u"bee", 3);
  array.put(u"ÄPFEL", 4);
  EXPECT_EQ(array.count(), 3);
  EXPECT_EQ(array.getAt(0)->key, u"bee");
  EXPECT_EQ(array.get(u"Äpfel"), 4);
  EXPECT_TRUE(array.remove(u"ZEBRA"));
  EXPECT_EQ(array.get(u"Zebra"), -1);
}

TEST(RingList, InsertingBeforeTheHeadAppends) {
  RingElement head, first, second;
  ullInsertBeforeElem(&head, &first);
  ullInsertBeforeElem(&head, &second);
  EXPECT_EQ(head.next, &first);
  EXPECT_EQ(ullCountElems(&head), 3);
  ullRemoveElem(&first);
  EXPECT_EQ(second.previous, &head);
  EXPECT_EQ(ullCountElems(&first), 1);
}

TEST(InterfaceList, HoldsOneReferenceToEachElement) {
  struct Element : ComObject<IUnknown> {};
  const auto element = makeObject<Element>();
  const auto references = [&] {
    element->AddRef();
    return element->Release();
  };
  CInterfaceList list;
  ASSERT_TRUE(list.append(element));
  CInterfaceList copy = list;
  EXPECT_EQ(references(), 3u);
  EXPECT_FALSE(list.put(element, 1));
  EXPECT_EQ(SavedError::take().code(), 503);
  EXPECT_TRUE(list.put(makeObject<Element>(), 0) && copy.remove(0));
  EXPECT_EQ(references(), 1u);
  int32_t index = 0;
  EXPECT_FALSE(list.getIndex(element, &index));
  EXPECT_EQ(index, 1);
}

TEST(BitMatrix, ResizingKeepsExactlyTheBitsThatStayInside) {
  std::mt19937 random(3);
  CBitMatrix matrix;
  EXPECT_EQ(matrix.setSize(10, 0), E_FAIL);
  EXPECT_EQ(SavedError::take().code(), 505);
  std::set<std::pair<uint32_t, uint32_t>> model;
  for (int step = 0; step < 200; ++step) {
    const uint32_t width = 1 + random() % 45;
    const uint32_t height = 1 + random() % 9;
    ASSERT_EQ(matrix.setSize(width, height), S_OK);
    std::erase_if(model, [&](const auto& bit) { return bit.first >= width || bit.second >= height; });
    for (uint32_t i = 0; i < width * height; ++i) {
      const uint32_t x = i % width;
      const uint32_t y = i / width;
      ASSERT_EQ(matrix.getBit(x, y), model.contains({x, y}));
      if (random() % 4 == 0 && model.insert({x, y}).second) matrix.setBit(x, y);
    }
  }
}

TEST(ValueList, EditsAndSearches) {
  OwnedHandle list;
  ASSERT_TRUE(uplNewList(list.out()));
  for (const int32_t value : {2, 3, 4, 5}) uplAppendToList(list, value);
  EXPECT_TRUE(uplInsertInList(list, 1, 0) && uplDeleteThis(list, 3));
  EXPECT_FALSE(uplInsertInList(list, 0, 5) || uplDeleteThis(list, 3));
  const auto isEven = [](int32_t value, void*) { return value % 2 == 0; };
  EXPECT_EQ(uplFindInList(list, true, isEven, nullptr), 4);
  EXPECT_FALSE(uplDoWhile(list, false, isEven, nullptr) || uplDoUntil(list, false, isEven, nullptr));

  CListOf<int32_t> seen;
  const auto note = [](int32_t value, void* to) { return static_cast<CListOf<int32_t>*>(to)->append(value); };
  uplFor(list, true, 1, 99, note, &seen);
  EXPECT_THAT(seen, ElementsAre(5, 4, 2));
}

}  // namespace

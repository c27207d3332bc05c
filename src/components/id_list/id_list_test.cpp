/*
 * Checks the sorted and the unsorted ID list: positions, edits, set operations, packs and
 * failures. Set operations are compared with the standard algorithms on random sets, with the
 * other operand given once as an ordinary list and once as a foreign one that can be read through
 * its interface alone. The foreign list also notes the size of each read and can fail partway,
 * which shows what an operation has done by then.
 */
#include <numeric>
#include <random>

#include "base/values/id_list_access.h"
#include "base/values/pack_access.h"
#include "components/component_error.h"
#include "platform/com/com_object.h"
#include "tests/support/results.h"

namespace {

using IDs = std::vector<int32_t>;

/// Stands for a list in a file or in another process, which fails from a given position on.
class ForeignList final : public ComObject<IIDList> {
 public:
  // A read fails by where it starts: with a limit of 1024, one of 512 IDs from 512 succeeds and
  // the next fails. The default limit lies beyond any list used here.
  explicit ForeignList(const IDs& ids, int32_t failFrom = INT32_MAX) : list_(newIDList(ids)), failFrom_(failFrom) {}

  HRESULT getCount(int32_t* count) override { return list_->getCount(count); }
  HRESULT getIDs(int32_t start, int32_t maximum, int32_t* ids, int32_t* copied) override {
    // Noted before the check, so a failing read is counted too.
    requests.push_back(maximum);
    return start >= failFrom_ ? E_FAIL : list_->getIDs(start, maximum, ids, copied);
  }
  // These carry no expectations, as the operations under test just read their operand.
  MOCK_METHOD(HRESULT, removeID, (int32_t, bool*, int32_t*), (override));
  MOCK_METHOD(HRESULT, addID, (int32_t, bool*, int32_t*), (override));
  MOCK_METHOD(HRESULT, findID, (int32_t, bool*, int32_t*), (override));
  MOCK_METHOD(HRESULT, intersect, (IIDList*), (override));
  MOCK_METHOD(HRESULT, subtract, (IIDList*), (override));
  MOCK_METHOD(HRESULT, unite, (IIDList*), (override));
  MOCK_METHOD(HRESULT, clear, (), (override));
  MOCK_METHOD(HRESULT, copyFrom, (IIDList*), (override));

  std::vector<int32_t> requests;

 private:
  CInterfacePtr<IIDList> list_;
  int32_t failFrom_;
};

// Draws from -1500 to 1499. Repeated draws collapse, so the result can be smaller than draws, but
// it is sorted and distinct, as the standard set algorithms require.
IDs randomSet(std::mt19937& random, size_t draws) {
  std::set<int32_t> ids;
  while (draws-- > 0) ids.insert(static_cast<int32_t>(random() % 3000) - 1500);
  return {ids.begin(), ids.end()};
}

// Works on a new list each time and returns its contents even after a failure, so tests can see
// what a failed operation left.
IDs applied(HRESULT (IIDList::*operation)(IIDList*), const IDs& ids, IIDList* other, HRESULT expected = S_OK) {
  const auto list = newIDList(ids);
  EXPECT_EQ((list.get()->*operation)(other), expected);
  return id_lists::read(list).value();
}

TEST(IDList, KeepsIDsInSignedOrderAndTellsPositions) {
  // Becomes -3, 5. Adding 0 then reports position 1, and adding 5 again finds it at 2. For an
  // absent ID the position is where it would belong, so removing 4 from 0, 5 reports 1.
  const auto list = newIDList(IDs{5, -3, 5});
  bool found = true;
  int32_t position = -1;
  ASSERT_OK(list->addID(0, &found, &position));
  EXPECT_EQ(std::pair(found, position), std::pair(false, 1));
  ASSERT_OK(list->addID(5, &found, &position));
  EXPECT_EQ(std::pair(found, position), std::pair(true, 2));
  ASSERT_OK(list->removeID(-3, &found, nullptr));
  ASSERT_OK(list->removeID(4, &found, &position));
  EXPECT_EQ(std::pair(found, position), std::pair(false, 1));
  EXPECT_EQ(id_lists::read(list), (IDs{0, 5}));

  int32_t id = 0;
  EXPECT_FALSE(id_lists::at(list, 2));
  EXPECT_FAILS(list->getIDs(-1, 1, &id, &position), ComponentError::kBadIndex);
  EXPECT_FAILS(list->getIDs(0, -1, &id, &position), ComponentError::kBadIndex);
}

TEST(IDList, SetOperationsAgreeWithTheStandardLibrary) {
  // The fixed seed gives the same sets on each run, so a failure can be repeated.
  std::mt19937 random(1);
  for (const size_t ownSize : {0, 1, 2000}) {
    for (const size_t otherSize : {0, 1, 2000}) {
      const IDs a = randomSet(random, ownSize);
      const IDs b = randomSet(random, otherSize);
      IDs both, onlyA, either;
      std::ranges::set_intersection(a, b, std::back_inserter(both));
      std::ranges::set_difference(a, b, std::back_inserter(onlyA));
      std::ranges::set_union(a, b, std::back_inserter(either));
      for (const auto& other : {newIDList(b), CInterfacePtr<IIDList>(makeObject<ForeignList>(b))}) {
        EXPECT_EQ(applied(&IIDList::intersect, a, other), both);
        EXPECT_EQ(applied(&IIDList::subtract, a, other), onlyA);
        EXPECT_EQ(applied(&IIDList::unite, a, other), either);
        EXPECT_EQ(applied(&IIDList::copyFrom, a, other), b);
      }
    }
  }
}

TEST(IDList, CanBeItsOwnOperand) {
  const auto list = newIDList(IDs{1, 2, 3});
  for (const auto operation : {&IIDList::unite, &IIDList::intersect, &IIDList::copyFrom}) {
    ASSERT_OK((list.get()->*operation)(list));
    EXPECT_EQ(id_lists::read(list), (IDs{1, 2, 3}));
  }
  // Kept apart from the loop because it is the one operation that empties the list when applied to
  // itself.
  ASSERT_OK(list->subtract(list));
  EXPECT_EQ(id_lists::count(list), 0);
}

TEST(IDList, ReadsAnotherListInChunksUpToItsFailure) {
  IDs ids(1200);
  std::iota(ids.begin(), ids.end(), 0);
  const auto failing = makeObject<ForeignList>(ids, 1024);
  EXPECT_EQ(applied(&IIDList::intersect, {-1, 5}, failing, E_FAIL), (IDs{-1, 5}));
  // The reads start at 0, 512 and 1024; the last asks for the remaining 1200 - 1024 = 176 and
  // fails. Intersecting leaves the list unchanged then, since an ID not seen so far might still
  // have come.
  EXPECT_EQ(failing->requests, (IDs{512, 512, 176}));
  // Subtracting takes effect chunk by chunk: 5 was in the first and is gone, while 1100 lies in
  // the chunk that failed and stays.
  EXPECT_EQ(applied(&IIDList::subtract, {5, 1100}, failing, E_FAIL), IDs{1100});
}

TEST(IDList, LoadingSortsWhatAPeerSentOutOfOrder) {
  const auto list = newIDList(IDs{77});
  // Loading replaces the 77, sorts the IDs and drops the second 9.
  ASSERT_TRUE(packs::load(list, packs::record("IDLi"_fcc, IDs{9, 2, 9, -4})));
  EXPECT_EQ(id_lists::read(list), (IDs{-4, 2, 9}));

  const auto empty = packs::save(newIDList());
  // An empty list saves no entry at all, and loading such a pack clears the list.
  EXPECT_EQ(packs::bytes(empty), packs::bytes(newRecordPack()));
  ASSERT_TRUE(packs::load(list, empty));
  EXPECT_EQ(id_lists::count(list), 0);
}

TEST(UnsortedIDList, EditsKeepTheCallersOrder) {
  const auto list = newUnsortedIDList(IDs{4, 3, 2});
  // The ID comes first, then the index; an index equal to the count appends, giving 4, 3, 2, 3.
  ASSERT_OK(list->insertAt(3, 3));
  // The target counts after the removal: taking out 4 leaves 3, 2, 3, and index 2 of that gives 3,
  // 2, 4, 3.
  ASSERT_OK(list->moveTo(0, 2));
  EXPECT_EQ(id_lists::read(list), (IDs{3, 2, 4, 3}));
  ASSERT_OK(list->moveTo(3, 1));
  ASSERT_OK(list->removeAt(2));
  EXPECT_EQ(packs::get<IDs>(packs::save(list), "UIDL"_fcc), (IDs{3, 3, 4}));

  bool found = false;
  int32_t index = 9;
  // IDs may repeat, and the first match is reported. An absent ID gives -1, not a place to insert
  // as in the sorted list.
  list->findID(3, &found, &index);
  EXPECT_EQ(std::pair(found, index), std::pair(true, 0));
  list->findID(2, &found, &index);
  EXPECT_EQ(std::pair(found, index), std::pair(false, -1));
}

TEST(UnsortedIDList, FailuresChangeNothing) {
  const auto list = newUnsortedIDList(IDs{2, 1});
  EXPECT_FAILS(list->insertAt(0, 3), ComponentError::kBadIndex);
  EXPECT_FAILS(list->removeAt(2), ComponentError::kBadIndex);
  EXPECT_FAILS(list->moveTo(0, -1), ComponentError::kBadIndex);
  // The count is refused before the null pointer matters.
  EXPECT_FAILS(list->appendIDs(nullptr, -1), ComponentError::kBadIndex);
  // A pack is no ID list and is turned down at run time.
  EXPECT_FAILS(list->copyFrom(newPack()), ComponentError::kBadIndex);
  EXPECT_EQ(list->copyFrom(makeObject<ForeignList>(IDs{7}, 0)), E_FAIL);
  EXPECT_EQ(id_lists::read(list), (IDs{2, 1}));

  // The source has sorted its IDs already, so the copy takes over 7, 8.
  ASSERT_OK(list->copyFrom(newIDList(IDs{8, 7})));
  EXPECT_EQ(id_lists::read(list), (IDs{7, 8}));
}

}  // namespace

/*
 * Checks indexes, ID lists and the sort map by small worked cases and by comparison with plain
 * standard containers. The indexes and the lists under test come from a temporary file, are
 * changed through their interfaces and then read back, so that one comparison covers both content
 * and order. Positions are ranks within an index or list, while IDs name records. The longer tests
 * apply the same steps to a map or vector and expect equal results.
 */
#include <gtest/gtest.h>

#include <numeric>

#include "base/text/case_folding.h"
#include "base/values/value_objects.h"
#include "engine/storage/index/id_lists.h"
#include "engine/storage/index/sort_map.h"
#include "engine/storage/index/spellings.h"
#include "engine/storage/storage_test_support.h"
#include "engine/storage/temp_file.h"

namespace storage::testing {
namespace {

using IDs = std::vector<int32_t>;
using Texts = std::vector<std::u16string>;

// The IDs come in the order of the index, so comparing them with a literal list checks the sorting
// too.
IDs recordsOf(ISortedIndex* index) {
  int32_t count = 0;
  index->count(&count);
  IDs ids(count);
  index->readRecordIds(0, &count, ids.data());
  return ids;
}

Texts textsOf(IStringIndex* index) {
  struct : IndexEntryFilter {
    // Together with accepts(), this keeps the filter from limiting what is browsed.
    int32_t wantedCount() override { return INT32_MAX; }
    bool accepts(int32_t) override { return true; }
  } all;
  Texts texts;
  int32_t position = 0;
  bool done = false;
  const auto collect = [&](std::span<const IStringIndex::Entry> batch) {
    for (const auto& entry : batch) texts.push_back(entry.text);
    return true;
  };
  index->browseEntries(all, -1, collect, &position, &done);
  return texts;
}

// The fixture owns the temporary file, which therefore outlives the indexes that a test body
// holds.
class Scratch : public ::testing::Test {
 protected:
  CInterfacePtr<IStringIndex> newStringIndex() {
    CInterfacePtr<IStringIndex> index;
    EXPECT_TRUE(temp_.newStringIndex(index.out()));
    return index;
  }
  CTempFile temp_;
};

TEST_F(Scratch, StringIndexFoldsCutsAndOrders) {
  const auto index = newStringIndex();
  const std::u16string longText(48, u'z');
  const Texts texts = {u"",
                       u"caf",
                       u"Café",
                       u"CAFE",
                       std::u16string(u"cafe\0", 5),
                       longText + u"b",
                       longText + u"a",
                       u"Ж",
                       u"語",
                       std::u16string(IStringIndex::kHighestKey)};
  // Adding in descending order means that ascending IDs can only result from sorting. Records 2
  // and 3 fold to the same key and are ordered by ID. So are 5 and 6, although "b" follows "a":
  // the difference after 48 equal units does not count.
  for (int32_t id = std::ssize(texts) - 1; id >= 0; --id) ASSERT_EQ(index->addValue(texts[id], id), S_OK);
  EXPECT_EQ(recordsOf(index), (IDs{0, 1, 2, 3, 4, 5, 6, 7, 8, 9}));
  EXPECT_EQ(textsOf(index)[8], u"語");

  int32_t first = 0;
  int32_t last = 0;
  bool exact = false;
  // Record IDs equal positions here. The accent folds away, so records 2 and 3 both match, and
  // findLast gives the last match itself.
  index->findFirst(u"cafè", &first, &exact);
  index->findLast(u"cafè", &last);
  EXPECT_EQ(std::tuple(first, last, exact), std::tuple(2, 3, true));
  // No entry equals "ca", so the position is that of the next greater entry, "caf" at 1.
  index->findFirst(u"ca", &first, &exact);
  EXPECT_EQ(std::tuple(first, exact), std::tuple(1, false));
  // Unlike findLast, this gives an exclusive end: entries 1 to 4 begin with CAF, and 5 is the
  // first z text.
  index->findPrefix(u"CAF", &first, &last);
  EXPECT_EQ(std::tuple(first, last), std::tuple(1, 5));
  // The key exists, but record 7 holds another text, and key and record must match together.
  EXPECT_EQ(index->findEntry(u"cafe", 7, &first), E_FAIL);
}

TEST_F(Scratch, WordsAndSuffixesComeAndGo) {
  const auto index = newStringIndex();
  // The repeated word adds no further texts, and the space between the words is an entry of its
  // own.
  index->addWordSuffixes(u"abc abc", 1);
  EXPECT_EQ(textsOf(index), (Texts{u" ", u"ABC", u"BC", u"C"}));
  index->removeWordSuffixes(u"abc abc", 1);
  index->addWords(u"a-b", 1);
  EXPECT_EQ(textsOf(index), (Texts{u"-", u"A", u"B"}));
  // Removal folds its text as adding does, so the other case still finds the entries.
  index->removeWords(u"A-B", 1);
  EXPECT_EQ(textsOf(index), Texts{});
}

TEST_F(Scratch, WordsAreFoundWhetherOrNotTheyWaitToEnter) {
  constexpr std::u16string_view kWords[] = {u"sing", u"ring", u"ringing", u"in", u"g"};
  // A fixed seed makes a failing step repeatable.
  std::mt19937 random(5);
  for (const bool wholeWords : {false, true}) {
    const auto index = newStringIndex();
    std::map<int32_t, std::u16string> texts;
    const auto add = wholeWords ? &IStringIndex::addWords : &IStringIndex::addWordSuffixes;
    const auto remove = wholeWords ? &IStringIndex::removeWords : &IStringIndex::removeWordSuffixes;
    for (int step = 0; step < 600 && !HasFailure(); ++step) {
      SCOPED_TRACE(step);
      // IDs run from -1 to 4, so records are soon rewritten and a negative ID is covered.
      const auto record = static_cast<int32_t>(random() % 6) - 1;
      std::u16string& text = texts[record];
      // Removal needs the very text that was added before. A record seen for the first time has an
      // empty one.
      ASSERT_EQ((index->*remove)(text, record), S_OK);
      text.clear();
      for (auto words = random() % 4; words > 0; --words) text.append(kWords[random() % 5]).append(u" ");
      ASSERT_EQ((index->*add)(text, record), S_OK);
      // About one step in five does this, so the searches below meet both waiting and entered
      // words.
      if (random() % 5 == 0) index->checkUsable();  // they enter

      for (const std::u16string_view part : kWords) {
        using enum SoughtText::Match;
        const SoughtText sought(part, wholeWords ? kWhole : kPart, *loadSortMap(0));
        IDs found;
        ASSERT_EQ(index->findWords(sought, &found), S_OK);
        std::ranges::sort(found);
        // A record may be found more than once, and unique() drops only neighbours, hence the
        // sorting first.
        found.erase(std::unique(found.begin(), found.end()), found.end());
        IDs expected;
        for (const auto& [id, words] : texts) {
          // Each word in the model ends in a space and gets one in front, so " ring " does not
          // match within " ringing ", while the bare part "in" matches within "sing".
          const std::u16string wanted = wholeWords ? u" " + std::u16string(part) + u" " : std::u16string(part);
          if ((u" " + words).find(wanted) != words.npos) expected.push_back(id);
        }
        ASSERT_EQ(found, expected);
        if (!wholeWords) continue;
        ASSERT_EQ(index->findWordAmong(sought, std::array{record}, &found), S_OK);
        ASSERT_EQ(std::ranges::count(found, record) > 0, std::ranges::count(expected, record) > 0);
      }
    }
  }
}

TEST(SortMaps, ShippedMapFoldsAsCollectionsDoAndBadFilesAreRefused) {
  const SortMap* map = loadSortMap(0);
  ASSERT_NE(map, nullptr);
  // The loop must stop before 0xFFFF, as a char16_t would wrap to 0 and never end it.
  for (char16_t unit = 0; unit < 0xFFFF; ++unit) ASSERT_EQ(map->weightOf(unit), text::stripUpper(unit));
  std::vector<uint8_t> file = {'s', 'm', 'a', 'p', 0, 0, 0, 1, 0, 0, 0, 2, 0, 0, 0, 5, 0, 9, 0, 1};
  // The escapes are octal: unit 1 becomes 6, and unit 10 becomes 2.
  EXPECT_EQ(foldText(u"\1\12", SortMap::parse(file).get()), u"\6\2");
  EXPECT_EQ(SortMap::parse(std::span(file).first(19)), nullptr);
  file[17] = 0;
  EXPECT_EQ(SortMap::parse(file), nullptr);
}

TEST(SoughtTexts, EveryTextIsASpellingOfItself) {
  const SortMap& map = *loadSortMap(0);
  for (char16_t unit = 1; unit < 0xFFFF; ++unit) {
    if (unit >= 0xD800 && unit < 0xE000) continue;  // halves of characters
    // The unit stands at both ends of one text, and between a letter and a combining accent in the
    // other.
    for (const std::u16string& text : {std::u16string{unit, u'a', unit}, std::u16string{u'e', unit, u'\u0301'}}) {
      const std::u16string folded = foldText(text, &map);
      // Plays an index whose only entry is the folded text. For "BAB", the start "B" is followed
      // by "A", the whole text by kEnd, and a follower below `lowest` counts as none.
      const auto follower = [&](std::u16string_view start, int32_t lowest) -> std::optional<int32_t> {
        if (!folded.starts_with(start)) return std::nullopt;
        const int32_t next = start.size() == folded.size() ? SoughtText::kEnd : folded[start.size()];
        return next < lowest ? std::nullopt : std::optional(next);
      };
      const SoughtText sought(text, SoughtText::Match::kWhole, map);
      ASSERT_TRUE(sought.isAllOf(folded) && sought.isIn(folded)) << std::hex << int{unit};
      ASSERT_GT(std::ranges::count(sought.spellingsAmong(follower).texts, folded), 0) << std::hex << int{unit};
    }
  }
}

TEST_F(Scratch, RealsSortByValueAndCopyForListedRecords) {
  CInterfacePtr<IRealIndex> index;
  CInterfacePtr<IRealIndex> target;
  ASSERT_TRUE(temp_.newRealIndex(index.out()) && temp_.newRealIndex(target.out()));
  // Both zeros are equal keys, so 3 precedes 4 by ID; ordering by sign would swap them.
  const IRealIndex::Entry entries[] = {{2.5, 1}, {-1e300, 2}, {0.0, 3}, {-0.0, 4}, {-2.5, 5}};
  index->addEntries(entries);
  EXPECT_EQ(recordsOf(index), (IDs{2, 5, 3, 4, 1}));

  for (const int32_t unlisted : {9, INT32_MAX}) {
    // Copying strikes the IDs it finds off this list, so only the one without an entry remains.
    const auto wanted = newIDList(IDs{1, 5, unlisted});
    int32_t position = 0;
    bool finished = false;
    target->makeEmpty();
    ASSERT_EQ(index->copyListedEntries(wanted, -1, target, &position, &finished), S_OK);
    EXPECT_EQ(std::tuple(recordsOf(target), readList(wanted.get()), finished),
              std::tuple(IDs{5, 1}, IDs{unlisted}, true));
  }
  const auto wanted = newIDList(IDs{9});
  // Key 0 removes both zeros and adds their records, 3 and 4, to the list, which keeps its 9.
  ASSERT_EQ(index->removeKey(0, wanted), S_OK);
  // The target still holds 5 and 1 from the loop; copying replaces them.
  ASSERT_EQ(target->copyFrom(index), S_OK);
  EXPECT_EQ(std::tuple(recordsOf(target), readList(wanted.get())), std::tuple(IDs{2, 5, 1}, IDs{3, 4, 9}));
}

TEST_F(Scratch, SortedListsCombine) {
  IDs many(20000);
  std::iota(many.begin(), many.end(), -10);
  CInterfacePtr<IIDList> list;
  ASSERT_TRUE(temp_.newIDList(list.out()));
  list->copyFrom(newIDList(many));
  // The list runs from -10 to 19989, so -11 and, below, 19990 lie just outside it.
  list->subtract(newIDList(IDs{0, -11}));
  list->intersect(newIDList(IDs{-3, 0, 7, 19989, 19990}));
  list->unite(newIDList(IDs{7, 30000}));
  EXPECT_EQ(readList(list.get()), (IDs{-3, 7, 19989, 30000}));
  list->subtract(newIDList(many));
  EXPECT_EQ(readList(list.get()), IDs{30000});
}

TEST_F(Scratch, UnsortedListShiftsAcrossPages) {
  IDs model(20000);
  std::iota(model.begin(), model.end(), 0);
  CInterfacePtr<IUnsortedIDList> list;
  ASSERT_TRUE(temp_.newUnsortedIDList(list.out()));
  ASSERT_EQ(list->copyFrom(newIDList(model)), S_OK);
  list->insertAt(-1, 1);
  list->moveTo(2, 19000);
  list->moveTo(19999, 0);
  list->removeAt(5);
  model.insert(model.begin() + 1, -1);
  // Rotating by one moves a single element: index 2 goes to 19000, and those between step down.
  std::rotate(model.begin() + 2, model.begin() + 3, model.begin() + 19001);
  std::rotate(model.begin(), model.begin() + 19999, model.begin() + 20000);
  model.erase(model.begin() + 5);
  // One insertion and one removal leave 20000 entries, so position 20001 lies beyond the end. The
  // refused call must change nothing, as the next line checks.
  EXPECT_EQ(errorOf(list->insertAt(0, 20001)), 8010);
  EXPECT_TRUE(readList(list.get()) == model);
  bool found = false;
  int32_t position = 0;
  list->findID(model[15000], &found, &position);
  EXPECT_EQ(position, 15000);
}

TEST_F(Scratch, IdleContainerIsReusedAndObjectsGiveTheirFilesBack) {
  CInterfacePtr<IPhysicalFile> first;
  {
    CTempFile handle;
    CInterfacePtr<IIntegerIndex> index;
    ASSERT_TRUE(handle.newIntegerIndex(index.out()));
    // Holding the container keeps its address from being reused, so an equal pointer below means
    // the same object.
    first = handle.container();
  }
  ASSERT_TRUE(temp_.checkFreeSpace());
  EXPECT_EQ(temp_.container(), first.get());
  int32_t files = 0;
  first.as<ILogicalFileMgr>()->getLogicalFileCount(&files);
  // A file that the released index had kept would raise this count.
  EXPECT_EQ(files, 1);
}

}  // namespace
}  // namespace storage::testing

// Conditions on texts. An index decides alone where its keys can; for several words, and for texts as long as a key,
// it only names the candidates, whose texts are then read: from the records, or from the index of whole values if
// that is quicker.
#include <algorithm>

#include "base/error/error.h"
#include "engine/query/search_limit.h"
#include "engine/query/single_result.h"
#include "engine/query/table_access.h"
#include "engine/storage/index/sort_map.h"
#include "engine/storage/index/word_reader.h"

using namespace storage;
using namespace index_bits;
using enum QueryOperator;

namespace query {
namespace {

/// About how many index entries can be read for the cost of reading one record.
constexpr int64_t kRecordCost = 100;

using Words = std::vector<std::u16string_view>;

/// Separators are words too.
Words wordsOf(std::u16string_view text, int32_t flavour) {
  const auto nextWord = flavour == kWords ? getNextWord : getNextUncutWord;
  Words words;
  std::u16string_view word;
  for (size_t position = 0; nextWord(text, position, word);) words.push_back(word);
  return words;
}

bool isPhrase(std::u16string_view text) { return text.size() > 2 && text.starts_with(u'\'') && text.ends_with(u'\''); }

struct TextSearch {
  IDSet operator()() const {
    const Words words = op == kContains ? wordsOf(wanted, bound.flavour) : Words();
    if (words.size() > 1) return containingAmong(candidatesWithAll(words));
    IDSet found = op == kContains ? recordsWith(wanted) : recordsIn(table, bound.index, {rangeOf(wanted)});
    return wanted.size() < IStringIndex::kKeyLength ? found : confirmed(std::move(found));
  }

  IndexRange rangeOf(std::u16string_view text) const {
    if (op == kEqual || bound.flavour == kWords) return rangeBetween(bound.index.get(), text, text);
    IndexRange range;
    check(bound.index->findPrefix(text, &range.first, &range.end));
    return range;
  }

  /// The records with a word, or with part of one where the index has every part.
  IDSet recordsWith(std::u16string_view word) const {
    const bool wholeWords = bound.flavour == kWords;
    std::vector<int32_t> ids;
    check(wholeWords && table.among ? bound.index->findWordAmong(word, *table.among, &ids)
                                    : bound.index->findWords(word, wholeWords, &ids));
    return toSet(std::move(ids));
  }

  /// Words as common as a blank rule out too few records to be worth looking up.
  IDSet candidatesWithAll(const Words& words) const {
    std::vector<std::pair<int32_t, std::u16string_view>> byCount;
    for (const std::u16string_view word : words) {
      SearchLimit::check();
      byCount.emplace_back(0, word);
      check(bound.index->countWords(word, bound.flavour == kWords, &byCount.back().first));
    }
    std::ranges::sort(byCount);
    IDSet candidates = recordsWith(byCount.front().second);
    for (size_t i = 1; i < byCount.size() && byCount[i].first < kRecordCost * std::ssize(candidates); ++i) {
      SearchLimit::check();
      candidates = intersectionOf(candidates, recordsWith(byCount[i].second));
    }
    return candidates;
  }

  IDSet containingAmong(IDSet candidates) const {
    const auto values = bound.flavour == kSuffixes ? findIndex<IStringIndex>(table, field, kWholeValue) : nullptr;
    if (!values || wholeIndex(values).size() > kRecordCost * std::ssize(candidates))
      return confirmed(std::move(candidates));
    std::vector<int32_t> containing;
    std::vector<int32_t> undecided;
    check(values->findContaining(wanted, &containing, &undecided));
    return unionOf(toSet(std::move(containing)), confirmed(intersectionOf(toSet(std::move(undecided)), candidates)));
  }

  IDSet confirmed(IDSet candidates) const {
    uint8_t language = 0;
    check(bound.index->getLanguage(&language));
    const SortMap* map = loadSortMap(language);
    require(map != nullptr, Fault::kBadSortMap);
    const ErrorSilencer unreadableRecordsDoNotMatch;
    std::erase_if(candidates, [&](int32_t id) {
      SearchLimit::check();
      const std::optional<CXString> stored = storedText(id);
      return !stored || !matches(*stored, *map);
    });
    return candidates;
  }

  std::optional<CXString> storedText(int32_t id) const {
    const CInterfacePtr<IRecord> record = readRecordIfIntact(table, id);
    CXString stored;
    return record && SUCCEEDED(record->getString(field, &stored)) ? std::optional(stored) : std::nullopt;
  }

  /// Characters are compared as in the keys, so it makes no difference whether these or the texts decide.
  bool matches(std::u16string_view text, const SortMap& map) const {
    const auto weight = [&](char16_t unit) { return map.weightOf(unit); };
    const auto same = [&](std::u16string_view one, std::u16string_view other) {
      return std::ranges::equal(one, other, {}, weight, weight);
    };
    if (bound.flavour == kWholeValue) return same(op == kEqual ? text : text.substr(0, wanted.size()), wanted);
    if (bound.flavour == kSuffixes) return !std::ranges::search(text, wanted, {}, weight, weight).empty();
    const Words words = wordsOf(text, kWords);
    return !std::ranges::search(words, wordsOf(wanted, kWords), same).empty();
  }

  const QueriedTable& table;
  QueryOperator op;
  int32_t field;
  BoundIndex<IStringIndex> bound;
  std::u16string wanted;
};

}  // namespace

CSingleResult bindTextCondition(const QueriedTable& table, QueryOperator op, int32_t field, const CXString& text) {
  const auto bind = [&](std::initializer_list<int32_t> flavours) {
    return bindIndex<IStringIndex>(table, field, flavours);
  };
  const auto valuesIn = [](const BoundIndex<IStringIndex>& bound) {
    return [bound] { return indexedRecords(bound.index); };
  };
  if (asksForPresence(op)) return presenceResult(table, op, valuesIn(bind({kWholeValue, kSuffixes, kWords})));

  require(op == kBeginsWith || op == kEqual || op == kContains, Fault::kBadArgument);
  std::u16string_view wanted = text;
  const bool phrase = op == kContains && isPhrase(wanted) && findIndex<IStringIndex>(table, field, kWords);
  if (phrase) wanted = wanted.substr(1, wanted.size() - 2);
  const auto bound = phrase ? bind({kWords}) : op == kContains ? bind({kSuffixes, kWords}) : bind({kWholeValue});
  return {TextSearch{table, op, field, bound, std::u16string(wanted)}, valuesIn(bound)};
}

}  // namespace query

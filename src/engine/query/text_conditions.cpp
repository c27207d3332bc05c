// Conditions on texts. An index decides alone where its keys can; for several words, and for texts as long as a key,
// it only names the candidates, whose texts are then read: from the records, or from the index of whole values if
// that is quicker.
#include <algorithm>
#include <map>

#include "base/error/error.h"
#include "engine/query/search_limit.h"
#include "engine/query/single_result.h"
#include "engine/query/table_access.h"
#include "engine/storage/index/sort_map.h"
#include "engine/storage/index/spellings.h"
#include "engine/storage/index/word_reader.h"
#include "interfaces/fields/built_in_fields.h"

using namespace storage;
using namespace index_bits;
using enum QueryOperator;

namespace query {
namespace {

/// About how many index entries can be read for the cost of reading one record.
constexpr int64_t kRecordCost = 100;

/// Separators are words too.
std::vector<std::u16string_view> wordsOf(std::u16string_view text, int32_t flavour) {
  const auto nextWord = flavour == kWords ? getNextWord : getNextUncutWord;
  std::vector<std::u16string_view> words;
  std::u16string_view word;
  for (size_t position = 0; nextWord(text, position, word);) words.push_back(word);
  return words;
}

bool isPhrase(std::u16string_view text) { return text.size() > 2 && text.starts_with(u'\'') && text.ends_with(u'\''); }

const SortMap& orderOf(IStringIndex* index) {
  uint8_t language = 0;
  check(index->getLanguage(&language));
  const SortMap* map = loadSortMap(language);
  require(map != nullptr, Fault::kBadSortMap);
  return *map;
}

/// Each line of the keywords is one of its own.
bool isForOneKeyword(QueryOperator op, int32_t field, std::u16string_view text) {
  return op == kEqual && field == record_field_id::kKeywords && text.find_first_of(u"\r\n") == text.npos;
}

struct TextSearch {
  TextSearch(const QueriedTable& queried, QueryOperator comparison, int32_t searched, BoundIndex<IStringIndex> index,
             std::u16string_view text)
      : table(queried),
        op(comparison),
        field(searched),
        bound(std::move(index)),
        map(orderOf(bound.index)),
        wanted(text, matchOf(comparison, bound.flavour), map),
        isKeyword(bound.flavour == kSuffixes && isForOneKeyword(op, field, text)) {
    // Whole words must be those of the text, as its usual spelling may have others. Parts may be smaller.
    const auto parts = wordsOf(bound.flavour == kWords ? text : wanted.usual(), bound.flavour);
    if (!isKeyword && (op != kContains || parts.size() < 2)) return;
    const auto match = isKeyword ? SoughtText::Match::kPart : wanted.match();
    for (const std::u16string_view word : parts) words.emplace_back(word, match, map);
  }

  static SoughtText::Match matchOf(QueryOperator op, int32_t flavour) {
    if (op == kEqual || flavour == kWords) return SoughtText::Match::kWhole;
    return op == kContains ? SoughtText::Match::kPart : SoughtText::Match::kBeginning;
  }

  IDSet operator()() const {
    if (table.among && (op != kEqual || isKeyword) && bound.flavour != kWords) return confirmed(*table.among);
    if (isKeyword) return words.empty() ? IDSet() : confirmed(candidatesWithAll());
    if (!words.empty()) return containingAmong(candidatesWithAll());
    bool undecided = false;
    IDSet found = op == kContains ? recordsWith(wanted, &undecided) : recordsWithValue(undecided);
    return undecided ? confirmed(std::move(found)) : found;
  }

  IDSet recordsWithValue(bool& undecided) const {
    std::vector<std::u16string> spellings;
    check(bound.index->findSpellings(wanted, &spellings, &undecided));
    Ranges ranges;
    for (const std::u16string& spelling : spellings) {
      ranges.push_back(rangeOf(spelling, op == kEqual && !undecided));
    }
    return recordsIn(table, bound.index, ranges);
  }

  IndexRange rangeOf(std::u16string_view text, bool isWhole) const {
    if (isWhole) return rangeBetween(bound.index.get(), text, text);
    IndexRange range;
    check(bound.index->findPrefix(text, &range.first, &range.end));
    return range;
  }

  /// The records with a word, or with part of one where the index has every part.
  IDSet recordsWith(const SoughtText& word, bool* undecided = nullptr) const {
    std::vector<int32_t> ids;
    check(word.isWhole() && table.among ? bound.index->findWordAmong(word, *table.among, &ids, undecided)
                                        : bound.index->findWords(word, &ids, undecided));
    return toSet(std::move(ids));
  }

  /// Words as common as a blank rule out too few records to be worth looking up.
  IDSet candidatesWithAll() const {
    std::map<std::u16string_view, const SoughtText*> distinct;
    for (const SoughtText& word : words) distinct.emplace(word.usual(), &word);
    std::vector<std::pair<int64_t, const SoughtText*>> byCount;
    for (const auto& [usual, word] : distinct) {
      SearchLimit::check();
      byCount.emplace_back(0, word);
      check(bound.index->countWords(*word, &byCount.back().first));
    }
    std::ranges::sort(byCount);
    IDSet candidates = recordsWith(*byCount.front().second);
    for (size_t i = 1; i < byCount.size() && byCount[i].first < kRecordCost * std::ssize(candidates); ++i) {
      SearchLimit::check();
      candidates = intersectionOf(candidates, recordsWith(*byCount[i].second));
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
    std::erase_if(candidates, [&](int32_t id) {
      SearchLimit::check();
      const std::optional<CXString> stored = storedText(id);
      return !stored || !matches(*stored);
    });
    return candidates;
  }

  std::optional<CXString> storedText(int32_t id) const {
    const CInterfacePtr<IRecord> record = readRecordIfIntact(table, id);
    const ErrorSilencer othersHaveNoText;
    CXString stored;
    return record && SUCCEEDED(record->getString(field, &stored)) ? std::optional(stored) : std::nullopt;
  }

  /// Texts are compared as the keys are, so it makes no difference which of them decide.
  bool matches(std::u16string_view text) const {
    if (bound.flavour == kWords) {
      const auto same = [&](std::u16string_view word, const SoughtText& sought) {
        return sought.isAllOf(foldText(word, &map));
      };
      const auto textWords = wordsOf(text, kWords);
      const auto soughtWords = words.empty() ? std::span(&wanted, 1) : std::span(words);
      return !std::ranges::search(textWords, soughtWords, same).empty();
    }
    if (isKeyword) return isAmongLines(text);
    const std::u16string folded = foldText(text, &map);
    if (bound.flavour == kSuffixes) return wanted.isIn(folded);
    return op == kEqual ? wanted.isAllOf(folded) : wanted.endIn(folded, 0).has_value();
  }

  bool isAmongLines(std::u16string_view text) const {
    while (!text.empty()) {
      const size_t end = std::min(text.find_first_of(u"\r\n"), text.size());
      if (wanted.isAllOf(foldText(text.substr(0, end), &map))) return true;
      text.remove_prefix(std::min(end + 1, text.size()));
    }
    return false;
  }

  const QueriedTable& table;
  QueryOperator op;
  int32_t field;
  BoundIndex<IStringIndex> bound;
  const SortMap& map;
  SoughtText wanted;
  bool isKeyword;
  std::vector<SoughtText> words;  ///< If there are several, or for a keyword.
};

}  // namespace

CSingleResult bindTextCondition(const QueriedTable& table, QueryOperator op, int32_t field, const CXString& text) {
  const auto bind = [&](std::initializer_list<int32_t> flavours) {
    return bindIndex<IStringIndex>(table, field, flavours);
  };
  const auto valuesIn = [&table](const BoundIndex<IStringIndex>& bound) {
    return [&table, bound] { return indexedRecords(table, bound.index); };
  };
  if (asksForPresence(op)) return presenceResult(table, op, valuesIn(bind({kWholeValue, kSuffixes, kWords})));

  require(op == kBeginsWith || op == kEqual || op == kContains, Fault::kBadArgument);
  std::u16string_view wanted = text;
  const bool phrase = op == kContains && isPhrase(wanted) && findIndex<IStringIndex>(table, field, kWords);
  if (phrase) wanted = wanted.substr(1, wanted.size() - 2);
  const bool byParts = isForOneKeyword(op, field, wanted) && findIndex<IStringIndex>(table, field, kSuffixes);
  const auto bound = phrase            ? bind({kWords})
                     : byParts         ? bind({kSuffixes})
                     : op == kContains ? bind({kSuffixes, kWords})
                                       : bind({kWholeValue});
  return {TextSearch(table, op, field, bound, wanted), valuesIn(bound)};
}

}  // namespace query

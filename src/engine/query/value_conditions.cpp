// Conditions on numbers, dates, record IDs, references and content.
#include <limits>

#include "base/error/error.h"
#include "base/time/time_value.h"
#include "engine/query/single_result.h"
#include "engine/query/table_access.h"
#include "engine/values/record_values.h"
#include "interfaces/database/pseudo_fields.h"

using namespace storage;
using namespace index_bits;
using enum QueryOperator;

namespace query {
namespace {

constexpr uint32_t kDay = 86400;

HRESULT readNumber(IRecord* record, int32_t field, int32_t* value) { return record->getLong(field, value); }
HRESULT readNumber(IRecord* record, int32_t field, double* value) { return record->getDouble(field, value); }
HRESULT readNumber(IRecord* record, int32_t field, int64_t* value) {
  return requireInterface<IRecord2>(record)->getInt64(field, value);
}

/// For a field in which a record has one value.
template <typename Key, typename Index>
PlaceOf placesIn(const QueriedTable& table, int32_t field, CInterfacePtr<Index> index) {
  return [&table, field, index](int32_t id) {
    const CInterfacePtr<IRecord> record = readRecordIfIntact(table, id);
    const ErrorSilencer othersHaveNoValue;
    Key key{};
    int32_t place = -1;
    bool found = false;
    if (!record || !hasValue(record, field) || FAILED(readNumber(record, field, &key))) return -1;
    check(index->findEntry(key, id, &place, &found));
    return found ? place : -1;
  };
}

/// The keys that an operator accepts; a value stands for those up to `upper`.
template <typename Key>
std::pair<Key, Key> acceptedKeys(QueryOperator op, Key value, Key upper) {
  using Limits = std::numeric_limits<Key>;
  constexpr Key kHighest = Limits::has_infinity ? Limits::infinity() : Limits::max();
  constexpr Key kLowest = Limits::has_infinity ? -kHighest : Limits::min();
  return {op == kLessOrEqual ? kLowest : value, op == kGreaterOrEqual ? kHighest : upper};
}

/// A day that begins at a local midnight ends at the next one, and has 23 or 25 hours when the clocks change. Any
/// other, as it comes from a client in another time zone, has 24.
uint32_t lastSecondOfDay(uint32_t start, record_values::Clock clock) {
  if (start > UINT32_MAX - 2 * kDay) return UINT32_MAX;
  const auto midnightBefore = [](uint32_t moment) {
    std::tm day{};
    oiuTimeToTM(moment, &day);
    day.tm_hour = day.tm_min = day.tm_sec = 0;
    return oiuTMToTime(&day);
  };
  const bool isLocalDay = clock == record_values::Clock::kUTC && midnightBefore(start) == start;
  return (isLocalDay ? midnightBefore(start + kDay + kDay / 2) : start + kDay) - 1;
}

/// Dates have no sign, so the index has those from 2038 on before all others.
Ranges dateRanges(IIntegerIndex* index, QueryOperator op, uint32_t date, uint32_t upper) {
  const auto [first, last] = acceptedKeys(op, date, upper);
  const auto low = static_cast<int32_t>(first);
  const auto high = static_cast<int32_t>(last);
  if (low >= 0 && high < 0) return {rangeBetween(index, INT32_MIN, high), rangeBetween(index, low, INT32_MAX)};
  return {rangeBetween(index, low, high)};
}

template <typename Index, typename Key>
CSingleResult bindNumber(const QueriedTable& table, QueryOperator op, const ValueCondition& condition, Key value) {
  const bool isList = condition.type == BaseType::kStringList;
  const auto placesOf = [&](CInterfacePtr<Index> index) {
    return isList ? PlaceOf() : placesIn<Key>(table, condition.field, index);
  };
  const auto valuesIn = [&](CInterfacePtr<Index> index) {
    return [&table, index, places = placesOf(index)] { return indexedRecords(table, index, places); };
  };
  if (asksForPresence(op)) {
    return presenceResult(table, op,
                          valuesIn(bindIndex<Index>(table, condition.field, {kWholeValue, kSuffixes}).index));
  }

  const bool isOrdered = !std::holds_alternative<bool>(condition.value);
  const bool searchesList = op == kContains && std::holds_alternative<int32_t>(condition.value);
  require(op == kEqual || searchesList || (isOrdered && (op == kLessOrEqual || op == kGreaterOrEqual)),
          Fault::kBadArgument);
  const auto index = bindIndex<Index>(table, condition.field, {searchesList ? kSuffixes : kWholeValue}).index;
  const auto findRanges = [=, &table, &condition]() -> Ranges {
    if constexpr (std::is_same_v<Index, IIntegerIndex>) {
      if (condition.type == BaseType::kDate) {
        const auto clock = record_values::clockOfFormat(table.formatVersion);
        return dateRanges(index, op, value, condition.wholeDay ? lastSecondOfDay(value, clock) : value);
      }
    }
    const auto [low, high] = acceptedKeys(op, value, value);
    return {rangeBetween(index.get(), low, high)};
  };

  const PlaceOf places = placesOf(index);
  CSingleResult result{[=, &table] { return recordsIn(table, index, findRanges(), places); }, valuesIn(index)};
  // A record with several values may have entries both inside and outside the ranges.
  if (!isList) result.positions = {index, findRanges, places};
  return result;
}

CSingleResult bindRecordID(const QueriedTable& table, QueryOperator op, int32_t id) {
  const auto all = [&table] { return allRecords(table); };
  if (asksForPresence(op)) return presenceResult(table, op, all);
  const auto matching = [&table, op, id]() -> IDSet {
    if (op == kEqual) {
      bool found = false;
      if (const auto file = recordFileOf(table)) check(file->findRecord(id, &found, nullptr));
      return found ? IDSet{id} : IDSet{};
    }
    if (op != kLessOrEqual && op != kGreaterOrEqual) return {};
    IDSet ids = allRecords(table);
    std::erase_if(ids, [&](int32_t other) { return op == kLessOrEqual ? other > id : other < id; });
    return ids;
  };
  return {matching, all};
}

CSingleResult bindReference(const QueriedTable& table, QueryOperator op, int32_t field, const GUID& relation) {
  require(op == kContains || asksForPresence(op), Fault::kBadArgument);
  const auto index = bindIndex<IStringIndex>(table, field, {kSuffixes}).index;
  const auto withRelations = [&table, index] { return indexedRecords(table, index); };
  if (asksForPresence(op)) return presenceResult(table, op, withRelations);
  const CXString text(relation.toString());
  return {[=] { return recordsIn(index, {rangeBetween(index.get(), text.view(), text.view())}); }, withRelations};
}

CSingleResult bindSimilarity(const QueriedTable& table, const ValueCondition& condition) {
  const auto* value = std::get_if<std::vector<uint8_t>>(&condition.value);
  require(value != nullptr, Fault::kBadArgument);
  std::unique_ptr<CCustomIndexer> made;
  check(table.indexFiles.newCustomIndexer(condition.field, &made));
  require(made != nullptr, Fault::kNotSupported);

  const auto search = [indexer = std::shared_ptr(std::move(made)), value] {
    int32_t count = 0;
    check(indexer->search(*value, &count));
    std::vector<int32_t> hits(count);
    if (count > 0) check(indexer->getHits(0, &count, hits.data()));
    hits.resize(count);
    return toSet(std::move(hits));
  };
  return {search, [&table] { return allRecords(table); }};
}

}  // namespace

CSingleResult bindValueCondition(const QueriedTable& table, QueryOperator op, const ValueCondition& condition) {
  if (op == kSimilar) return bindSimilarity(table, condition);
  const ValueCondition::Value& value = condition.value;
  if (condition.field == pseudo_field::kRecordID) return bindRecordID(table, op, std::get<int32_t>(value));
  if (condition.field == pseudo_field::kPermissions) return bindViewKeyCondition(table, op, std::get<CXString>(value));

  if (const auto* text = std::get_if<CXString>(&value)) return bindTextCondition(table, op, condition.field, *text);
  if (const auto* relation = std::get_if<GUID>(&value)) return bindReference(table, op, condition.field, *relation);
  if (const auto* truth = std::get_if<bool>(&value))
    return bindNumber<IIntegerIndex, int32_t>(table, op, condition, *truth);
  if (const auto* number = std::get_if<int32_t>(&value))
    return bindNumber<IIntegerIndex>(table, op, condition, *number);
  if (const auto* number = std::get_if<int64_t>(&value))
    return bindNumber<ILongIntegerIndex>(table, op, condition, *number);
  if (const auto* number = std::get_if<double>(&value)) return bindNumber<IRealIndex>(table, op, condition, *number);
  throw StorageError(Fault::kBadArgument);
}

}  // namespace query

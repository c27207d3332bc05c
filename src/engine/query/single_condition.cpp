/*
 * Turns one condition of a query into a CSingleCondition. readCondition() fetches it by its kind
 * and insists on the queried table. A field condition then passes through bindFieldType(), which
 * finds the type of the field, decodes the bytes by their type code and compares the result with
 * the kind the field needs. Last, normalised() replaces a negative operator by its opposite and a
 * flag.
 */
#include "engine/query/single_condition.h"

#include <cstring>

#include "base/error/error.h"
#include "base/text/code_page.h"
#include "engine/storage/io/guarded.h"
#include "engine/table_files/index_files.h"
#include "engine/values/record_values.h"
#include "interfaces/database/pseudo_fields.h"

using namespace storage;

namespace query {
namespace {

enum class QueryError : int32_t { kValueDoesNotFitField = 8035 };

constexpr int32_t kExactTimeFlag = 1;
constexpr uint32_t kSecondsPerDay = 86400;
constexpr size_t kMaxNarrowTextLength = 256;

using Value = ValueCondition::Value;

template <typename T>
T plainValue(const std::vector<uint8_t>& bytes) {
  // The size must match exactly; a shorter or longer value is refused, neither padded nor cut.
  require(bytes.size() == sizeof(T), Fault::kBadArgument);
  T value;
  std::memcpy(&value, bytes.data(), sizeof value);
  return value;
}

CXString wideText(const std::vector<uint8_t>& bytes) {
  // An odd last byte is dropped: 5 bytes give 2 characters.
  std::u16string text(bytes.size() / sizeof(char16_t), 0);
  std::copy_n(bytes.begin(), text.size() * sizeof(char16_t), reinterpret_cast<uint8_t*>(text.data()));
  return text;
}

Value decodeValue(FourCC type, const std::vector<uint8_t>& bytes) {
  switch (type) {
    case "Long"_fcc:
      return plainValue<int32_t>(bytes);
    case "Shrt"_fcc:
      return int32_t{plainValue<int16_t>(bytes)};
    case "Bool"_fcc:
      // There is a first byte, because bindFieldType() deals with empty values before it decodes.
      return bytes.front() != 0;
    case "Dble"_fcc:
      return plainValue<double>(bytes);
    case "Lo64"_fcc:
      return plainValue<int64_t>(bytes);
    case "gUid"_fcc:
      return plainValue<GUID>(bytes);
    case "Byte"_fcc:
      return bytes;
    case "UChr"_fcc:
      return wideText(bytes);
    case "text"_fcc:
      // The limit counts characters after the conversion, not the bytes that came in.
      return CXString(text::fromForeign(std::string(bytes.begin(), bytes.end())).substr(0, kMaxNarrowTextLength));
    default:
      throw StorageError(Fault::kBadArgument);
  }
}

BaseType typeOfField(const QueriedTable& table, int32_t field) {
  // The types of the two pseudo fields are fixed here, so the master table is not asked for them.
  if (field == pseudo_field::kPermissions) return BaseType::kString;
  if (field == pseudo_field::kRecordID) return BaseType::kInteger;
  tTypedString type;
  check(table.masterTable->getFieldInfo(table.name, field, nullptr, &type));
  return type.type;
}

/// A value of the kind that the field is compared with; nothing for the types that take any.
std::optional<Value> neededKind(const QueriedTable& table, const ValueCondition& condition) {
  // bindFieldType() compares only which alternative of the variant this is; the value itself is
  // used when the query gives none.
  switch (condition.type) {
    case BaseType::kString:
      return CXString();
    case BaseType::kBool:
      return false;
    case BaseType::kInteger:
    case BaseType::kDate:
    case BaseType::kStringList:
      return int32_t{0};
    case BaseType::kReal:
      return 0.0;
    case BaseType::kInt64:
      return int64_t{0};
    case BaseType::kData: {
      GUID id;
      check(table.masterTable->getFieldGUID(table.name, condition.field, nullptr, &id));
      // Both kinds of data field share one type, so only the GUID of the field tells whether it is
      // compared with a GUID or with raw bytes.
      return isCrossReferenceField(id) ? Value(GUID()) : Value(std::vector<uint8_t>());
    }
    default:
      return std::nullopt;
  }
}

uint32_t toStoredDate(const QueriedTable& table, uint32_t date, bool wholeDay) {
  using namespace record_values;
  const std::optional<Clock> client = clockOfClient();
  if (!client) return date;
  // The day is cut to its midnight before the conversion, because on the catalog's clock midnight
  // may lie elsewhere: 200000 loses 27200 and becomes 172800.
  if (wholeDay && *client == Clock::kLocal) date -= date % kSecondsPerDay;
  const Clock catalog = clockOfFormat(table.formatVersion);
  return catalog == *client ? date : convertDate(date, catalog);
}

ValueCondition bindFieldType(const QueriedTable& table, const FieldCondition& item) {
  ValueCondition condition{item.fieldID, typeOfField(table, item.fieldID), {}};
  const std::optional<Value> needed = neededKind(table, condition);
  // Empty bytes count as no value, whatever their type code. Only the two tests for presence can
  // do without one, and only on a type that has a needed kind.
  if (item.value.empty()) {
    require(needed && (item.op == QueryOperator::kHasValue || item.op == QueryOperator::kHasNoValue),
            Fault::kBadArgument);
    condition.value = *needed;
    return condition;
  }

  condition.value = decodeValue(item.valueType, item.value);
  // The alternatives must be the same, with no conversion between numbers: an int64_t is refused
  // for an integer field, as is a bool.
  check(!needed || needed->index() == condition.value.index() || reportError(QueryError::kValueDoesNotFitField));
  if (condition.type == BaseType::kDate) {
    condition.wholeDay = (item.flags & kExactTimeFlag) == 0;
    // std::get cannot fail here, since a date needs an int32_t and the check above has held the
    // value to that.
    condition.value = static_cast<int32_t>(toStoredDate(table, std::get<int32_t>(condition.value), condition.wholeDay));
  }
  return condition;
}

// "Less than 10" becomes "at least 10", negated. Operators that are not in the table, such as
// kHasNoValue, give nothing and are kept as they are.
std::optional<QueryOperator> oppositeOfNegative(QueryOperator op) {
  using enum QueryOperator;
  constexpr std::pair<QueryOperator, QueryOperator> kOpposites[] = {{kDoesNotContain, kContains},
                                                                    {kLess, kGreaterOrEqual},
                                                                    {kNotEqual, kEqual},
                                                                    {kGreater, kLessOrEqual},
                                                                    {kNotSimilar, kSimilar}};
  for (const auto& [negative, opposite] : kOpposites) {
    if (negative == op) return opposite;
  }
  return std::nullopt;
}

template <typename Subject>
CSingleCondition normalised(const QueriedTable& table, const QueryCondition& item, const Subject& subject) {
  requireSameTable(table, item.table);
  const std::optional<QueryOperator> opposite = oppositeOfNegative(item.op);
  return {item.combination, opposite.value_or(item.op), opposite.has_value(), subject};
}

}  // namespace

void requireSameTable(const QueriedTable& table, const CXString& name) {
  require(name.equals(table.name, kCompareIgnoreCase), Fault::kBadArgument);
}

CSingleCondition CSingleCondition::readCondition(const QueriedTable& table, IQuery* query, int32_t index) {
  ConditionKind kind{};
  check(query->getConditionKind(index, &kind));
  switch (kind) {
    case ConditionKind::kField: {
      FieldCondition item;
      check(query->getFieldCondition(index, &item));
      // Comes before the binding, which looks the field up in the queried table and would
      // otherwise take the type of another table's field with the same number.
      requireSameTable(table, item.table);
      return normalised(table, item, bindFieldType(table, item));
    }
    case ConditionKind::kLink: {
      LinkCondition item;
      const auto links = queryInterface<IQuery3>(query);
      // Only IQuery3 can hand over a subquery with the link; a query without that interface is
      // read the plain way.
      check(links ? links->getLinkConditionWithSubQuery(index, &item) : query->getLinkCondition(index, &item));
      return normalised(table, item, item);
    }
    case ConditionKind::kPaired: {
      PairedCondition item;
      check(query->getPairedCondition(index, &item));
      // A range is a distance to either side, so a negative one is refused; zero is allowed.
      require(item.meanRange >= 0 && item.deviationRange >= 0, Fault::kBadArgument);
      return normalised(table, item, item);
    }
    case ConditionKind::kPairedReference: {
      PairedReferenceCondition item;
      check(query->getPairedReferenceCondition(index, &item));
      return normalised(table, item, item);
    }
  }
  // Reached only by a kind that is none of the four above.
  throw StorageError(Fault::kBadArgument);
}

}  // namespace query

// The filters of users' permissions: cells of connector, field, comparison and value, all in words.
#include <algorithm>

#include "base/language/language.h"
#include "base/resources/module_resources.h"
#include "base/text/number_text.h"
#include "base/values/value_objects.h"
#include "interfaces/catalog/categories.h"
#include "interfaces/database/string_list_table.h"
#include "interfaces/fields/built_in_fields.h"
#include "interfaces/fields/common_fields.h"
#include "interfaces/fields/table_names.h"
#include "interfaces/options/option_ids.h"
#include "interfaces/options/options.h"
#include "interfaces/values/query_conditions.h"
#include "model/session/app_env.h"
#include "operations/catalogs/catalog_helpers.h"
#include "operations/operations_error.h"
#include "operations/query/query_strings.h"
#include "operations/query/query_values.h"

using namespace record_field_uid;

namespace {

// One row of a filter. readCondition fills it cell by cell, and add turns it into a condition of
// the query. The defaults matter for categories, for which findField sets nothing but the field.
struct tCondition {
  Combination combination = Combination::kOr;
  GUID field;
  BaseType type = BaseType::kString;
  QueryOperator op = QueryOperator::kEqual;
  CXString value;

  bool needsValue() const { return op != QueryOperator::kHasValue && op != QueryOperator::kHasNoValue; }
};

// Judges the operator, not the word: "before" and "less" both give kLess and are treated alike.
bool isAllowed(const tCondition& condition, int32_t indexKind) {
  using enum QueryOperator;
  const auto isOneOf = [&](std::initializer_list<QueryOperator> ops) {
    return std::ranges::count(ops, condition.op) > 0;
  };
  const bool isBasic = isOneOf({kEqual, kNotEqual, kHasValue, kHasNoValue});
  // Finding text inside a value needs the suffix index. For strings, kBeginsWith is allowed
  // without it further down; for string lists it is not.
  const bool byParts = (indexKind & index_bits::kSuffixes) && isOneOf({kBeginsWith, kContains, kDoesNotContain});
  // Has to come before the type: a category condition still has the type kString and the index
  // kind 0, with which kContains would be refused.
  if (condition.field == kCategories) return isBasic || isOneOf({kContains, kDoesNotContain});
  switch (condition.type) {
    case BaseType::kString:
      return isBasic || byParts || condition.op == kBeginsWith;
    case BaseType::kStringList:
      return isBasic || byParts;
    case BaseType::kBool:
      return true;
    case BaseType::kPicture:
      return condition.field == kThumbnail && isOneOf({kSimilar, kNotSimilar});
    case BaseType::kData:
    case BaseType::kAudio:
      return false;
    default:
      return isBasic || isOneOf({kLess, kLessOrEqual, kGreaterOrEqual, kGreater});
  }
}

// Reads a filter in one pass. readInto takes row after row, readCondition moves rest_ forward
// through nextCell, and add writes to the query at once. After a failure the query may hold the
// earlier rows, so the caller has to drop it. An object serves for one text, which must outlive
// it, as rest_ is a view.
class FilterReader {
 public:
  FilterReader(CAppEnv* env, ICatalog* catalog, ICategories* categories, LayoutKind kind, const CXString& text)
      : env_(env), categories_(categories), kind_(kind), layout_(layoutOf(catalog, kind)), rest_(text.view()) {}

  bool readInto(IQuery* query) {
    if (!layout_) return false;
    // The first row has no connector, but may have the tab that would follow one.
    if (rest_.starts_with(u'\t')) rest_.remove_prefix(1);
    for (bool first = true; !rest_.empty(); first = false) {
      tCondition condition;
      // cell_ is the last cell that was read, so the error names the connector, field or
      // comparison that was not understood, or the value when add fails.
      if (!readCondition(first, &condition) || !add(condition, query)) return fail(DataError::kBadCondition, cell_);
    }
    return true;
  }

 private:
  // Gives a reference to cell_, which the next call overwrites. At the end of the text the cell is
  // empty. From "Name\tis\tCat\r\nand", the calls give "Name", "is", "Cat" and "and".
  const CXString& nextCell() {
    constexpr size_t kMaxCell = 255;
    const size_t end = std::min(rest_.find_first_of(u"\t\r"), rest_.size());
    // A longer cell is cut to 255 units, but the whole of it is taken off the text, so that the
    // next cell starts in the right place.
    cell_ = rest_.substr(0, std::min(end, kMaxCell));
    rest_.remove_prefix(std::min(end + 1, rest_.size()));
    // The "\r" has ended the cell; the "\n" behind it would otherwise become part of the next
    // connector.
    if (rest_.starts_with(u'\n')) rest_.remove_prefix(1);
    return cell_;
  }

  bool readCondition(bool first, tCondition* condition) {
    static constexpr QueryWord kConnectors[] = {kWordAnd, kWordOr};
    static constexpr QueryWord kComparisons[] = {kWordBeginsWith, kWordContains,   kWordDoesNotContain, kWordLess,
                                                 kWordAtMost,     kWordIs,         kWordIsNot,          kWordAtLeast,
                                                 kWordGreater,    kWordBefore,     kWordAfter,          kWordSimilar,
                                                 kWordNotSimilar, kWordHasNoValue, kWordHasValue};
    const auto connector = first ? kWordOr : languages_.findWord(nextCell(), kConnectors);
    int32_t indexKind = 0;
    // The connector is tested before the next cell is read, so that a bad one is still in cell_
    // for the error.
    if (!connector || !findField(nextCell(), condition, &indexKind)) return false;
    condition->combination = connector == kWordOr ? Combination::kOr : Combination::kAnd;

    // Goes through findWord and not findComparison, so that symbols and numbers such as "==" or
    // "2" are not accepted here.
    const auto comparison = languages_.findWord(nextCell(), kComparisons);
    if (!comparison || !quGetComparisonFromID(*comparison, &condition->op) || !isAllowed(*condition, indexKind))
      return false;
    // The value cell is used up even when the operator takes no value. Left there, it would be
    // read as the connector of the next row.
    nextCell();
    if (condition->needsValue()) condition->value = cell_;
    return true;
  }

  // The search writes each field it tries into the condition, so that after false the field there
  // means nothing. The first field of that name wins.
  bool findField(const CXString& name, tCondition* condition, int32_t* indexKind) const {
    condition->field = kCategories;
    if (kind_ == LayoutKind::kRecords && name.equals(moduleString(kWordCategories), kCompareIgnoreCase)) return true;
    int32_t count = 0;
    layout_->getFieldCount(&count);
    for (int32_t i = 0; i < count; ++i) {
      CXString fieldName;
      bool named = false;
      // A field whose ID or name cannot be had is passed over, while a failure after the name has
      // matched ends the search.
      if (FAILED(layout_->getIndFieldGUID(i, &condition->field)) ||
          FAILED(layout_->getFieldName(condition->field, language_, &fieldName, &named)) ||
          !fieldName.equals(name, kCompareIgnoreCase)) {
        continue;
      }
      tTypedString type;
      if (FAILED(layout_->getFieldType(condition->field, &type))) return false;
      condition->type = type.type;
      return SUCCEEDED(layout_->getIndexKind(condition->field, indexKind));
    }
    return false;
  }

  bool add(const tCondition& condition, IQuery* query) const {
    if (condition.field == kCategories) return addCategory(condition, query);
    if (condition.field == kThumbnail) return addSimilarity(condition, query);
    // An empty optional stands for a value that cannot be used and makes add fail; none() is for
    // operators that need no value.
    const auto value = condition.needsValue() ? valueOf(condition) : ConditionValue::none();
    int32_t field = 0;
    return value && SUCCEEDED(layout_->getFieldID(condition.field, &field)) &&
           value->addTo(query, condition.combination, field, condition.op);
  }

  std::optional<ConditionValue> valueOf(const tCondition& condition) const {
    const CXString& text = condition.value;
    switch (condition.type) {
      case BaseType::kString:
        return text.isEmpty() ? std::nullopt : std::optional(ConditionValue::ofText(text));
      case BaseType::kBool:
        // Anything but the word for true counts as false, an empty cell included.
        return ConditionValue::of<uint8_t>(pack_type::kBool, text.equals(moduleString(kWordTrue), kCompareIgnoreCase));
      case BaseType::kInteger:
        return ConditionValue::of(pack_type::kLong, text::parseInteger(text.toUtf8()));
      case BaseType::kReal:
        return ConditionValue::of(pack_type::kDouble, text::parseDecimal(text.toUtf8()));
      case BaseType::kInt64:
        return ConditionValue::of(pack_type::kInt64, parseInt64(text));
      case BaseType::kDate:
        return parseDateValue(text);
      case BaseType::kStringList:
        return entryOf(condition);
      default:
        return std::nullopt;
    }
  }

  // Fails only when the list itself is not there. A name that is not in the list gives kNoEntry,
  // and the condition is still added.
  std::optional<ConditionValue> entryOf(const tCondition& condition) const {
    CXString name;
    CInterfacePtr<IStringListTable> list;
    if (FAILED(layout_->getStringListTable(condition.field, &name, list.out()))) return std::nullopt;
    // With both "Red" and "red" in a list, the exact spelling has to win, so case is ignored only
    // in a second search.
    auto entry = findEntryByText(list, condition.value, {&language_, 1}, kCompareExact);
    if (!entry) entry = findEntryByText(list, condition.value, {&language_, 1}, kCompareIgnoreCase);
    // The first entry of a list has the ID 0.
    return ConditionValue::of(pack_type::kLong, entry.value_or(LinkCondition::kNoEntry));
  }

  // A path that leads nowhere does not make the filter fail: the condition is added with kNoEntry
  // and the text.
  bool addCategory(const tCondition& condition, IQuery* query) const {
    int32_t id = 0;
    // The silencer lasts for the whole if statement and covers the lookup. Comparing with S_OK
    // makes other success codes count as not found, too.
    if (const ErrorSilencer quiet;
        !categories_ || condition.value.isEmpty() || categories_->findCategoryByPath(condition.value, 0, &id) != S_OK) {
      id = LinkCondition::kNoEntry;
    }
    return SUCCEEDED(query->addLinkCondition(condition.combination, nullptr, table_name::kCategories,
                                             table_name::kRecordCategoryRelations, condition.op, id, &condition.value,
                                             option(option_id::kSearchFlags)));
  }

  // Needs a value and the IDs of all three fields; when one is missing, the whole filter is
  // refused.
  bool addSimilarity(const tCondition& condition, IQuery* query) const {
    int32_t mean = 0;
    int32_t deviation = 0;
    int32_t name = 0;
    return !condition.value.isEmpty() && SUCCEEDED(layout_->getFieldID(kThumbnailMean, &mean)) &&
           SUCCEEDED(layout_->getFieldID(kThumbnailStddev, &deviation)) &&
           SUCCEEDED(layout_->getFieldID(kRecordName, &name)) &&
           SUCCEEDED(query->addPairedReferenceCondition(
               condition.combination, mean, deviation, nullptr, condition.op, 0, &condition.value, name,
               option(option_id::kSimilarityMeanValueRange), option(option_id::kSimilarityStdDevRange), 0));
  }

  // Gives 0 when there is no environment or it has no options.
  int32_t option(const GUID& id) const {
    int32_t value = 0;
    if (env_ && env_->options) env_->options->getOptionIntegerValue(id, &value);
    return value;
  }

  CAppEnv* const env_;
  ICategories* const categories_;
  const LayoutKind kind_;
  const CInterfacePtr<ITableLayout> layout_;
  const uint8_t language_ = oiuGetModuleDefaultLanguage();
  // Built from language_, so it must stay declared after it: members are initialized in the order
  // of their declaration.
  const CParserLanguages languages_{language_};
  std::u16string_view rest_;
  CXString cell_;
};

}  // namespace

// An empty text gives a query that finds no records. The result is handed out only after the whole
// text has been read, so a half-filled query does not get out.
bool duCreateIQueryFromRecordQueryString(CAppEnv* env, ICatalog* catalog, ICategories* categories, const CXString& text,
                                         IQuery** result) {
  const auto query = newQuery(table_name::kAssetRecords);
  return query &&
         (text.isEmpty() ? SUCCEEDED(query->setQueryType(QueryType::kNoRecords))
                         : FilterReader(env, catalog, categories, LayoutKind::kRecords, text).readInto(query)) &&
         SUCCEEDED(query.handOut(result));
}

bool duCreateIQueryFromCategoryQueryString(CAppEnv* env, ICatalog* catalog, ICategories* categories,
                                           const CXString& text, IQuery** result) {
  // The table and the layout kind have to match. With kCategories, the word for categories is not
  // taken as a field of its own.
  const auto query = newQuery(table_name::kCategories);
  return query && FilterReader(env, catalog, categories, LayoutKind::kCategories, text).readInto(query) &&
         SUCCEEDED(query.handOut(result));
}

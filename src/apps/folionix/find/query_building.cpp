#include "apps/folionix/find/query_building.h"

#include <functional>

#include "apps/folionix/find/texts.h"
#include "apps/folionix/find/value_text.h"
#include "base/error/error.h"
#include "base/language/language.h"
#include "base/values/value_objects.h"
#include "interfaces/database/database.h"
#include "interfaces/fields/table_names.h"
#include "interfaces/values/query_conditions.h"
#include "operations/query/query_strings.h"
#include "operations/query/query_table.h"
#include "services/preferences/application_preferences.h"

namespace finding {
namespace {

/// Null when it fails.
using QueryMaker = std::function<CInterfacePtr<IQuery>(const Member&, IDatabase*)>;

constexpr int32_t kCategoryFlags =
    parse_flag::kCategoriesAbove | parse_flag::kCategoriesBelow | parse_flag::kRelatedCategories;

CXString tableName(const SearchScope& scope) {
  return scope.table() == LayoutKind::kRecords ? CXString(table_name::kAssetRecords) : table_name::kCategories;
}

/// Adds conditions to the query of one catalog.
class QueryWriter {
 public:
  QueryWriter(const Member& member, const CApplicationPreferences& preferences, QueryTable& table, IQuery* query)
      : member_(member), preferences_(preferences), table_(table), query_(query) {}

  bool add(const Condition& condition) const {
    if (condition.field->isCategories()) return addCategory(condition);
    const tFieldDesc* field = table_.findField(condition.field->uid.toString());
    if (!field || !offers(*field, condition.comparison)) {
      return fail(FindError::kFieldNotSearchable, condition.field->name);
    }
    if (field->uid == record_field_uid::kThumbnail) return addSimilarity(condition);
    const auto value = condition.takesValue()
                           ? table_.parseValue(*field, condition.value, parse_flag::kUnknownEntryTolerated)
                           : ConditionValue::none();
    return value && value->addTo(query_, condition.join, field->id, condition.op());
  }

 private:
  static bool offers(const tFieldDesc& field, QueryWord comparison) {
    ComparisonList offered;
    quGetComparisonIDList(field.uid, field.type.type, field.interpretation, field.indexKind, &offered);
    return std::ranges::find(offered, comparison) != offered.end();
  }

  int32_t categoryID(const Condition& condition) const {
    if (condition.comparison != kWordIs && condition.comparison != kWordIsNot) return LinkCondition::kNoEntry;
    if (condition.category && condition.category->catalog == member_.catalog) return condition.category->id;
    const ErrorSilencer silence;
    int32_t id = 0;
    const bool found = SUCCEEDED(member_.categories->findCategoryByPath(condition.comparedText(), 0, &id));
    return found ? id : LinkCondition::kNoEntry;
  }

  bool addCategory(const Condition& condition) const {
    const CXString text = condition.takesValue() ? condition.comparedText() : CXString();
    return SUCCEEDED(query_->addLinkCondition(
        condition.join, &table_.name(), table_name::kCategories, table_name::kRecordCategoryRelations, condition.op(),
        categoryID(condition), &text, preferences_.getSearchFlags() & kCategoryFlags));
  }

  bool addSimilarity(const Condition& condition) const {
    const auto reference = statisticsIn(condition.value);
    const auto layout = layoutOf(member_.catalog, LayoutKind::kRecords);
    int32_t mean = 0;
    int32_t deviation = 0;
    return reference && layout && SUCCEEDED(layout->getFieldID(record_field_uid::kThumbnailMean, &mean)) &&
           SUCCEEDED(layout->getFieldID(record_field_uid::kThumbnailStddev, &deviation)) &&
           SUCCEEDED(query_->addPairedCondition(condition.join, mean, deviation, &table_.name(), condition.op(),
                                                reference->mean, reference->deviation,
                                                preferences_.getSearchThumbnailSimilarityMeanValueRange(),
                                                preferences_.getSearchThumbnailSimilarityStdDevRange(), 0));
  }

  const Member& member_;
  const CApplicationPreferences& preferences_;
  QueryTable& table_;
  IQuery* const query_;
};

Queries forEachCatalog(const SearchScope& scope, const QueryMaker& make) {
  const std::vector<Member> members = membersOf(scope.collection());
  CListOf<tQueryRec> queries;
  bool anyMade = false;
  for (const Member& member : members) {
    // Only the last catalog that could still be searched tells what is wrong.
    const bool isLastHope = !anyMade && &member == &members.back();
    const ErrorSilencer silence(isLastHope ? uerGetMode() : uerMode::kSilent);
    CInterfacePtr<IDatabase> database;
    auto query = SUCCEEDED(member.catalog->getDatabase(database.out())) ? make(member, database) : nullptr;
    if (query) {
      anyMade = true;
    } else if (query = newQuery(tableName(scope)); !query || FAILED(query->setQueryType(QueryType::kNoRecords))) {
      return std::nullopt;
    }
    queries.append({member.catalogID, query});
  }
  return anyMade ? Queries(std::move(queries)) : std::nullopt;
}

}  // namespace

Queries queriesFor(const SearchScope& scope, std::span<const Condition> conditions) {
  const auto preferences = scope.preferences();
  if (!preferences) return std::nullopt;
  const CParserLanguages languages(oiuGetModuleDefaultLanguage());
  return forEachCatalog(scope, [&](const Member& member, IDatabase* database) -> CInterfacePtr<IQuery> {
    QueryTable table(database, tableName(scope), languages);
    const auto query = newQuery(table.name());
    if (!query || !table.load()) return nullptr;
    const QueryWriter writer(member, *preferences.get(), table, query);
    const auto add = [&](const Condition& condition) { return writer.add(condition); };
    return std::ranges::all_of(conditions, add) ? query : nullptr;
  });
}

Queries queriesFor(const SearchScope& scope, const CXString& text) {
  const bool isStored = formOf(text) == QueryForm::kStored;
  // Rows are read as the find window reads them, so that both find the same. The parser knows some more fields.
  std::vector<Condition> conditions;
  if (isStored && scope.defaultField() && (ErrorSilencer(), readConditions(scope, text, &conditions)) &&
      !conditions.empty()) {
    return queriesFor(scope, conditions);
  }
  const auto preferences = scope.preferences();
  const int32_t flags =
      (preferences ? preferences->getSearchFlags() & kCategoryFlags : 0) | parse_flag::kUnknownEntryTolerated;
  return forEachCatalog(scope, [&](const Member&, IDatabase* database) {
    CInterfacePtr<IQuery> query;
    quFromString(isStored ? unescaped(text) : text, oiuGetModuleDefaultLanguage(), database,
                 scope.table() == LayoutKind::kCategories, flags, query.out());
    return query;
  });
}

}  // namespace finding

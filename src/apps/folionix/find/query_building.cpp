/*
 * Turns a query, given as rows or as text, into one database query for each catalog of the
 * collection. Both entry points supply a function that builds the query of a single catalog, and
 * forEachCatalog runs it over the members and decides whether the whole counts as a success. A
 * SearchedTogether passes through all of these calls and gathers what no single catalog can tell:
 * the databases involved, gaps in the current catalog and a name that is unknown. A catalog that
 * can't take part gets a query that finds nothing, so the others can still be searched.
 */
#include "apps/folionix/find/query_building.h"

#include <algorithm>
#include <functional>

#include "apps/folionix/find/texts.h"
#include "apps/folionix/find/value_text.h"
#include "base/error/error_state.h"
#include "base/language/language.h"
#include "base/values/value_objects.h"
#include "interfaces/database/database.h"
#include "interfaces/fields/table_names.h"
#include "interfaces/values/query_conditions.h"
#include "operations/query/query_group.h"
#include "operations/query/query_strings.h"
#include "operations/query/query_table.h"
#include "services/preferences/application_preferences.h"

namespace finding {
namespace {

/// Null when it fails.
using QueryMaker = std::function<CInterfacePtr<IQuery>(const Member&, IDatabase*, SearchedTogether*)>;

/// The entries of stored rows are known by their texts.
constexpr int32_t kEntryFlags = parse_flag::kUnknownEntryTolerated | parse_flag::kEntriesByText;
// Masks the search preferences, so that only these three choices about categories reach a query
// and other flags don't leak in.
constexpr int32_t kCategoryFlags =
    parse_flag::kCategoriesAbove | parse_flag::kCategoriesBelow | parse_flag::kRelatedCategories;

CXString tableName(const SearchScope& scope) {
  return scope.table() == LayoutKind::kRecords ? CXString(table_name::kAssetRecords) : table_name::kCategories;
}

/// Adds conditions to the query of one catalog, so that all find the same wherever they stand.
class QueryWriter {
 public:
  QueryWriter(const Member& member, const CApplicationPreferences& preferences, const CParserLanguages& languages,
              QueryTable& table, SearchedTogether& together)
      : member_(member), preferences_(preferences), languages_(languages), table_(table), together_(together) {}

  /// Null while nothing has been added.
  const CInterfacePtr<IQuery>& query() const { return group_.query(); }

  bool add(const Condition& condition) {
    // The group picks the query and combination that fit this operator and join. The condition
    // goes in there first, and the group learns of it only if that worked; after a failure the
    // writer's query is not used.
    const QueryGroup::Place place = group_.placeFor(condition.op(), condition.join);
    return place.query && addTo(place, condition) && group_.add(place.query, condition.join);
  }

 private:
  bool addTo(const QueryGroup::Place& place, const Condition& condition) const {
    if (condition.field->isCategories()) return addCategory(place, condition);
    const CXString token = CXString(condition.field->uid.toString()) + ':' + condition.field->name;
    const tFieldDesc* field = table_.findField(token);
    // The catalog has no such field at all, which is normal when several are searched together. A
    // condition on nothing keeps the place in the and/or structure, and the gap is noted so that
    // this catalog doesn't vouch for the query.
    if (!field && !table_.hasUnindexedField(token)) {
      together_.hasGaps = true;
      return addConditionOnNothing(place, condition.op());
    }
    // The field was found by its name but has another identity. It is accepted only if its type is
    // the same, because the value would otherwise be read differently. An unindexed field or a
    // comparison that isn't offered for it is refused too.
    const bool isNamesake = field && field->uid != condition.field->uid;
    if (!field || (isNamesake && field->type.type != condition.field->type) || !offers(*field, condition.comparison)) {
      return fail(FindError::kFieldNotSearchable, condition.field->name);
    }
    if (field->uid == record_field_uid::kThumbnail) return addSimilarity(place, condition);
    if (field->type.type == BaseType::kStringList && condition.takesValue()) {
      // Only notes the entry for a later notice; the flags let the search go on with an entry that
      // isn't in the list.
      noteUnknownEntry(together_, languages_, table_.name(), token, condition.op(), condition.value, kEntryFlags);
    }
    const auto value =
        condition.takesValue() ? table_.parseValue(*field, condition.value, kEntryFlags) : ConditionValue::none();
    return value && value->addTo(place.query, place.combination, field->id, condition.op());
  }

  static bool offers(const tFieldDesc& field, QueryWord comparison) {
    ComparisonList offered;
    quGetComparisonIDList(field.uid, field.type.type, field.interpretation, field.indexKind, &offered);
    return std::ranges::find(offered, comparison) != offered.end();
  }

  int32_t categoryID(const Condition& condition) const {
    if (condition.comparison != kWordIs && condition.comparison != kWordIsNot) return LinkCondition::kNoEntry;
    // Category IDs hold within one catalog, so the picked ID is used only there. Other catalogs
    // look the category up by its path: "Flowers:Tulips" can yield an ID, while plain "Tulips"
    // stays a comparison by name.
    if (condition.category && condition.category->catalog == member_.catalog) return condition.category->id;
    // A name alone means all categories of that name.
    if (!condition.comparedText().contains(":")) return LinkCondition::kNoEntry;
    // Not finding the path is an ordinary outcome here, so it must leave no error behind.
    const ErrorSilencer silence;
    return table_.findCategory(condition.comparedText()).value_or(LinkCondition::kNoEntry);
  }

  bool addCategory(const QueryGroup::Place& place, const Condition& condition) const {
    const CXString text = condition.takesValue() ? condition.comparedText() : CXString();
    const int32_t category = categoryID(condition);
    if (category == LinkCondition::kNoEntry) noteUnknownCategory(together_, languages_, condition.op(), text);
    return SUCCEEDED(place.query->addLinkCondition(place.combination, &table_.name(), table_name::kCategories,
                                                   table_name::kRecordCategoryRelations, condition.op(), category,
                                                   &text, preferences_.getSearchFlags() & kCategoryFlags));
  }

  // Compares two numbers, mean and deviation of the thumbnail, with those read from the
  // condition's value. How far each may differ comes from the preferences. The condition fails if
  // the value can't be read or the catalog lacks either field.
  bool addSimilarity(const QueryGroup::Place& place, const Condition& condition) const {
    const auto reference = statisticsIn(condition.value);
    const auto layout = layoutOf(member_.catalog, LayoutKind::kRecords);
    int32_t mean = 0;
    int32_t deviation = 0;
    return reference && layout && SUCCEEDED(layout->getFieldID(record_field_uid::kThumbnailMean, &mean)) &&
           SUCCEEDED(layout->getFieldID(record_field_uid::kThumbnailStddev, &deviation)) &&
           SUCCEEDED(place.query->addPairedCondition(place.combination, mean, deviation, &table_.name(), condition.op(),
                                                     reference->mean, reference->deviation,
                                                     preferences_.getSearchThumbnailSimilarityMeanValueRange(),
                                                     preferences_.getSearchThumbnailSimilarityStdDevRange(), 0));
  }

  const Member& member_;
  const CApplicationPreferences& preferences_;
  const CParserLanguages& languages_;
  QueryTable& table_;
  SearchedTogether& together_;
  // Initialised from table_, so it has to stay declared after it.
  QueryGroup group_{table_.name(), EmptyValues::kAlwaysDiffer};
};

Queries forEachCatalog(const SearchScope& scope, CXString* unknownName, const QueryMaker& make) {
  const std::vector<Member> members = membersOf(scope.collection());
  SearchedTogether together;
  // Gathers all databases before the first query is made, so that every catalog's turn sees the
  // complete list. One that has no database is passed over quietly here; the loop below records
  // that failure.
  for (const Member& member : members) {
    const ErrorSilencer silence;
    if (CInterfacePtr<IDatabase> database; SUCCEEDED(member.catalog->getDatabase(database.out()))) {
      together.databases.push_back(database);
    }
  }
  CListOf<tQueryRec> queries;
  bool anyWhole = false;
  SavedError failure;
  for (const Member& member : members) {
    CInterfacePtr<IQuery> query;
    // Gaps belong to one catalog and are reset for each, while the unknown name carries over from
    // one to the next.
    together.hasGaps = false;
    const SavedError own = SavedError::of([&] {
      CInterfacePtr<IDatabase> database;
      if (SUCCEEDED(member.catalog->getDatabase(database.out()))) query = make(member, database, &together);
    });
    if (query) {
      anyWhole |= !together.hasGaps;
    } else {
      failure = own;
      // Takes the place of the query that couldn't be made, so each member keeps an entry in the
      // list. If even this fails, the whole call does.
      query = newQuery(tableName(scope));
      if (!query || FAILED(query->setQueryType(QueryType::kNoRecords))) return std::nullopt;
    }
    queries.append({member.catalogID, query});
  }
  if (unknownName) *unknownName = together.unknownName;
  // Those that lack a field or a category can't tell whether the rest of the conditions is right.
  if (anyWhole || (!failure && !members.empty())) return queries;
  failure.report();
  return std::nullopt;
}

}  // namespace

Queries queriesFor(const SearchScope& scope, std::span<const Condition> conditions, CXString* unknownName) {
  const auto preferences = scope.preferences();
  if (!preferences) return std::nullopt;
  const CParserLanguages languages(oiuGetModuleDefaultLanguage());
  const auto make = [&](const Member& member, IDatabase* database, SearchedTogether* together) {
    QueryTable table(database, tableName(scope), languages);
    if (!table.load()) return CInterfacePtr<IQuery>();
    QueryWriter writer(member, *preferences.get(), languages, table, *together);
    const auto add = [&](const Condition& condition) { return writer.add(condition); };
    // Stops at the first condition that fails. Without any conditions the writer's query is still
    // null, and forEachCatalog puts one that finds nothing in its place.
    return std::ranges::all_of(conditions, add) ? writer.query() : nullptr;
  };
  return forEachCatalog(scope, unknownName, make);
}

Queries queriesFor(const SearchScope& scope, const CXString& text, CXString* unknownName) {
  const bool isStored = formOf(text) == QueryForm::kStored;
  // Rows are read as the find window reads them, so that both find the same. The parser knows some more fields.
  std::vector<Condition> conditions;
  // The silencer is a temporary that lasts until the end of the whole condition, so it also covers
  // readConditions. Text that can't be read as rows then goes on to the parser below.
  if (isStored && scope.defaultField() && (ErrorSilencer(), readConditions(scope, text, &conditions)) &&
      !conditions.empty()) {
    return queriesFor(scope, conditions, unknownName);
  }
  const auto preferences = scope.preferences();
  // Missing preferences merely mean no category options here, whereas the version for rows gives
  // up without them. Entries are matched by their texts only for stored rows.
  const int32_t flags = (preferences ? preferences->getSearchFlags() & kCategoryFlags : 0) |
                        (isStored ? kEntryFlags : parse_flag::kUnknownEntryTolerated) | parse_flag::kEmptyValuesDiffer;
  return forEachCatalog(scope, unknownName, [&](const Member&, IDatabase* database, SearchedTogether* together) {
    CInterfacePtr<IQuery> query;
    quFromString(isStored ? unescaped(text) : text, oiuGetModuleDefaultLanguage(), database,
                 scope.table() == LayoutKind::kCategories, flags, query.out(), together);
    return query;
  });
}

void tellUnknownName(const CXString& name) {
  // An empty name means that nothing was unknown, so callers can pass on the result unchecked.
  if (!name.isEmpty()) reportError(FindError::kNoSuchName, name);
}

}  // namespace finding

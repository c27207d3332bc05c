/*
 * Turns the selection of an outline into record queries, and finds categories by their aliases or
 * by text. A search takes its flags from the preferences, then builds one query per section, and
 * fails as a whole if any of these cannot be built. The other functions return keys, which may lie
 * in collapsed branches. None of them changes the outline.
 */
#include "apps/folionix/categories/category_search.h"

#include "interfaces/fields/table_names.h"
#include "model/collection/catalog_entries.h"
#include "model/session/pictara_session.h"
#include "services/databases/catalog_utilities.h"
#include "services/preferences/application_preferences.h"
#include "services/preferences/preferences.h"

namespace categories {
namespace {

/// Stands for the records that have no category.
constexpr char16_t kUnassigned[] = u"! Unassigned";

bool addCondition(IQuery* query, const CategoryRow& category, Combination combination, int32_t searchFlags) {
  const CXString records = table_name::kAssetRecords;
  const auto addLink = [&](Combination how, QueryOperator op, int32_t id, int32_t flags) {
    return SUCCEEDED(query->addLinkCondition(how, &records, table_name::kCategories,
                                             table_name::kRecordCategoryRelations, op, id, nullptr, flags));
  };
  // A record without categories cannot also be in one, so joining this condition with AND to
  // another category would match nothing. It is therefore joined with OR whatever the caller asked
  // for, and carries no search flags.
  return category.name.equals(kUnassigned, kCompareIgnoreCase)
             ? addLink(Combination::kOr, QueryOperator::kHasNoValue, -1, 0)
             : addLink(combination, QueryOperator::kEqual, category.key.categoryID, searchFlags);
}

CInterfacePtr<IQuery> queryFor(CCategoryRec& section, const CategorySelection& selection, int32_t searchFlags) {
  const bool anyCategory = (searchFlags & search_flag::kAllSelectedCategories) != 0;
  // When any one category is enough, a selected catalog row covers all its records and the other
  // keys no longer matter. Otherwise the loop passes over the catalog row.
  if (anyCategory && selection.contains({kRootCategory, section.GetCatalogID()})) {
    return newRecordQuery(QueryType::kAllRecords);
  }
  // Stays a query for no records if nothing but the catalog row, or nothing at all, is selected in
  // this section.
  const auto query = newRecordQuery(QueryType::kNoRecords);
  if (!query) return nullptr;
  // The first condition is joined with OR, later ones as the flag says. For A and B, the flag
  // gives A or B; without it a record must be in both.
  Combination combination = Combination::kOr;
  for (const CategoryKey& key : selection.keys()) {
    if (key.catalogID != section.GetCatalogID() || key.isRoot()) continue;
    const auto category = section.Describe(key.categoryID);
    // One category that is gone or inaccessible voids the query, so the search never silently
    // leaves out part of the selection.
    if (!category || category->isInaccessible() || FAILED(query->setQueryType(QueryType::kByConditions)) ||
        !addCondition(query, *category, combination, searchFlags)) {
      return nullptr;
    }
    combination = anyCategory ? Combination::kOr : Combination::kAnd;
  }
  return query;
}

}  // namespace

int32_t searchFlagsOf(CPictaraSession* session) {
  CRefPtr<CPreferences> preferences;
  CRefPtr<CApplicationPreferences> application;
  const bool found =
      session->getPreferences(preferences.out()) && preferences->getApplicationPreferences(application.out());
  // With 0, kAllSelectedCategories is unset, so queryFor asks for records that are in all the
  // selected categories.
  return found ? application->getSearchFlags() : 0;
}

std::optional<CListOf<tQueryRec>> queriesForSelection(const CategoryOutline& outline, int32_t searchFlags) {
  CListOf<tQueryRec> queries;
  for (const auto& section : outline.GetSections()) {
    const auto query = queryFor(*section, outline.selection(), searchFlags);
    if (!query) return std::nullopt;
    // Sections with nothing selected are listed too, with a query that finds no records.
    queries.append({section->GetCatalogID(), query});
  }
  return queries;
}

std::vector<CategoryKey> originalsOfSelection(const CategoryOutline& outline) {
  std::vector<CategoryKey> originals;
  for (const CategoryKey& key : outline.selection().keys()) {
    const auto section = outline.FindCatalogSection(key.catalogID);
    int32_t originalID = 0;
    bool related = false;
    if (!key.isRoot()) section->GetCategories()->getAliasOriginal(key.categoryID, &originalID, &related);
    // Selected categories that are not aliases are left out. An alias whose original cannot be
    // shown stands for itself, and two aliases of one original yield it twice.
    if (related) originals.push_back(section->CanShow(originalID) ? CategoryKey{originalID, key.catalogID} : key);
  }
  return originals;
}

std::vector<CategoryKey> relatedOfSelection(const CategoryOutline& outline) {
  std::vector<CategoryKey> related;
  bool anyFound = false;
  for (const CategoryKey& key : outline.selection().keys()) {
    const auto row = outline.Describe(key);
    if (!row || row->isRoot()) continue;
    if (row->isRelated()) related.push_back(key);
    ICategories* tree = row->section->GetCategories();
    int32_t count = 0;
    tree->countAliases(key.categoryID, &count);
    for (int32_t index = 0, id = 0; index < count && SUCCEEDED(tree->getIndAlias(key.categoryID, index, &id));
         ++index) {
      related.push_back({id, key.catalogID});
      anyFound = true;
    }
  }
  // A selected alias is added before its relatives are known. If no key had any, the list would
  // merely repeat part of the selection, so it is emptied.
  if (!anyFound) related.clear();
  return related;
}

std::vector<CategoryKey> findContaining(const CategoryOutline& outline, const CXString& text) {
  constexpr int32_t kMatch = category_match::kContains | category_match::kIgnoreCase;
  CXString wanted = text.trimmed();
  wanted.stripUpper();
  std::vector<CategoryKey> found;
  for (const auto& section : outline.GetSections()) {
    CXString name = section->GetName();
    name.stripUpper();
    if (name.contains(wanted)) found.push_back({kRootCategory, section->GetCatalogID()});

    int32_t count = 0;
    section->GetCategories()->countCategories(false, &count);
    // The count sizes the buffer, then goes into the search, which replaces it with the number of
    // matches.
    std::vector<int32_t> ids(count);
    // A failure in one catalog discards what was found in the others.
    if (FAILED(section->GetCategories()->findCategoriesByName(kMatch, text, ids.data(), &count))) return {};
    // Never grows the vector, which would add zeros that pass for category IDs.
    ids.resize(std::min<size_t>(count, ids.size()));
    for (const int32_t id : ids) {
      if (section->CanShow(id)) found.push_back({id, section->GetCatalogID()});
    }
  }
  return found;
}

}  // namespace categories

// Finding records and categories in a catalog collection.
#include "base/language/language.h"
#include "interfaces/catalog/table_layout.h"
#include "interfaces/options/option_ids.h"
#include "model/catalog/catalog_collection.h"
#include "model/collection/catalog_entries.h"
#include "model/session/app_env.h"
#include "model/session/pictara_session.h"
#include "operations/query/query_strings.h"
#include "services/classes_error.h"
#include "services/utilities/utils.h"

namespace {

/// The find flag with which a record needs only one of the categories.
constexpr int32_t kMatchAnyCategory = 0x10;
/// The find flags that say how a query treats unknown fields and entries.
constexpr uint32_t kToleranceFlags = 0xF0000;

HRESULT showRecords(IAssetTagCollection* records, IQuery* query, tQueryCombine mode) {
  if (mode == tQueryCombine::kReplace) return records->findByQuery(query);
  if (mode == tQueryCombine::kNarrow) return records->narrowByQuery(query);
  return mode == tQueryCombine::kExtend ? records->extendByQuery(query) : fail(ClassesError::kBadArgument);
}

bool findRecords(IAssetTagCollection* records, IQuery* query, tQueryCombine mode, int32_t* count) {
  return SUCCEEDED(showRecords(records, query, mode)) && (!count || SUCCEEDED(records->countRecords(count)));
}

HRESULT showCategories(IEnterpriseCategories* categories, IQuery* query, tQueryCombine mode) {
  if (mode == tQueryCombine::kReplace) return categories->findCategoriesByQuery(query);
  if (mode == tQueryCombine::kNarrow) return categories->narrowCategoriesByQuery(query);
  return mode == tQueryCombine::kExtend ? categories->extendCategoriesByQuery(query) : fail(ClassesError::kBadArgument);
}

}  // namespace

CAppEnv* CCatalogCollection::defaultEnvironment(bool optionsOnly) const {
  const auto session = openSession();
  CAppEnv* env = nullptr;
  return session && session->getDefaultAppEnvByICatalog(catalogObject_, &env, optionsOnly) ? env : nullptr;
}

bool CCatalogCollection::getFindFlags(int32_t* flags) const {
  const CAppEnv* env = defaultEnvironment(true);
  return env && SUCCEEDED(env->options->getOptionIntegerValue(option_id::kSearchFlags, flags));
}

CInterfacePtr<IQuery> CCatalogCollection::parseQuery(const CXString& text, LayoutKind table, int32_t flags) const {
  CInterfacePtr<IQuery> query;
  const bool categories = table == LayoutKind::kCategories;
  return quFromString(text, oiuGetModuleDefaultLanguage(), database_, categories, flags, query.out()) ? query : nullptr;
}

bool CCatalogCollection::hlpFind(IAssetTagCollection* records, const CXString& text, tQueryCombine mode,
                                 int32_t* count) const {
  int32_t flags = 0;
  const auto query = getFindFlags(&flags) ? parseQuery(text, LayoutKind::kRecords, flags) : nullptr;
  return query && findRecords(records, query, mode, count);
}

bool CCatalogCollection::find(const CXString& text, tQueryCombine mode, int32_t* count) {
  return hlpFind(records_, text, mode, count);
}

bool CCatalogCollection::removeAllRecords() { return find({}, tQueryCombine::kReplace, nullptr); }

bool CCatalogCollection::findAll() { return checkConsistency() && SUCCEEDED(records_->findAll()); }

bool CCatalogCollection::findMatchingRecords(Handle categoryIDs, tQueryCombine mode, const int32_t* findFlags,
                                             int32_t* count) {
  int32_t flags = findFlags ? *findFlags : 0;
  if (!checkConsistency() || (!findFlags && !getFindFlags(&flags))) return false;
  const Combination combination = flags & kMatchAnyCategory ? Combination::kOr : Combination::kAnd;
  const auto query = newCategoryQuery(handleItems<int32_t>(categoryIDs), combination, flags);
  return query && findRecords(records_, query, mode, count);
}

bool CCatalogCollection::findAllCategories() {
  const auto view = categories_.as<IEnterpriseCategories>();
  return checkConsistency() && view && SUCCEEDED(view->showAllCategories());
}

bool CCatalogCollection::findCategories(const CXString& text, tFindBarMode mode, int32_t* count) {
  int32_t flags = 0;
  const auto query = getFindFlags(&flags) ? parseQuery(text, LayoutKind::kCategories, flags) : nullptr;
  const auto view = categories_.as<IEnterpriseCategories>();
  return query && view && SUCCEEDED(showCategories(view, query, mode)) &&
         (!count || SUCCEEDED(categories_->countCategories(false, count)));
}

bool CCatalogCollection::findCategoryIDs(const CXString& text, uint32_t flags, Handle* ids) {
  if (!checkConsistency()) return false;
  const auto query = parseQuery(text, LayoutKind::kCategories, static_cast<int32_t>(flags & kToleranceFlags));
  const auto finder = categories_.as<IEnterpriseCategories2>();
  return query && finder && SUCCEEDED(finder->findCategoryIDs(query, static_cast<int32_t>(flags), ids));
}

bool CCatalogCollection::removeCategory(int32_t index) {
  const auto session = openSession();
  int32_t id = 0;
  return session && CUtils::getCategoryIDFromIndex(session, categories_, index, &id) && removeCategoryByID(id);
}

bool CCatalogCollection::removeCategory(const CXString& name) {
  const auto session = openSession();
  int32_t id = 0;
  return session && CUtils::getCategoryIDFromName(session, categories_, name, &id) && removeCategoryByID(id);
}

bool CCatalogCollection::removeCategoryByID(int32_t categoryID) {
  const auto view = categories_.as<IEnterpriseCategories>();
  return checkConsistency() && view && SUCCEEDED(view->removeCategoryFromView(categoryID));
}

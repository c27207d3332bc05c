/*
 * Reads a set of categories and hands out single ones as CCategory objects. The lookups first
 * obtain the held references from use(), then turn an index, a name or a folder into a category
 * id, which handOut() wraps. kind_ decides where the ids come from: the whole tree of the catalog,
 * the kids of id_, or the tag of one record. Ids and folders given by the caller also pass
 * checkMember(), so a category outside the set is refused. initialize() binds the references on
 * which the other methods rely.
 */
#include "model/categories/categories.h"

#include <algorithm>

#include "base/values/value_objects.h"
#include "interfaces/database/record_browser.h"
#include "interfaces/fields/built_in_fields.h"
#include "interfaces/fields/table_names.h"
#include "model/categories/category.h"
#include "model/categories/category_transfer.h"
#include "model/fields/field_error.h"
#include "model/record/record.h"
#include "services/utilities/utils.h"

namespace {

using enum tCategoriesKind;

/// The categories whose URL begins with `url`, each with that field alone.
CInterfacePtr<IRecordBrowser> browseURLs(ICatalog* catalog, int32_t urlField, const CXString& url) {
  const auto query = newQuery(table_name::kCategories);
  const auto fields = newIDList({&urlField, 1});
  // The condition takes its size in bytes, not characters: a URL of 10 characters gives 20.
  const auto size = static_cast<int32_t>(url.length() * sizeof(char16_t));
  CInterfacePtr<IRecordBrowser> browser;
  const bool opened =
      query && fields &&
      SUCCEEDED(query->addFieldCondition(Combination::kOr, urlField, nullptr, QueryOperator::kBeginsWith,
                                         pack_type::kUnicode, url.data(), size)) &&
      SUCCEEDED(catalog->newRecordBrowser(query, fields, browser.out()));
  return opened ? browser : nullptr;
}

}  // namespace

bool CCategories::createCategories(IRef* parent, CPictaraSession* session, CCatalogCollection* collection,
                                   tCategoriesKind kind, int32_t id, CRecord* record, CCategories** categories) {
  return handOutInitialized(categories, parent, session, collection, kind, id, record);
}

bool CCategories::initialize(IRef* parent, CPictaraSession* session, CCatalogCollection* collection,
                             tCategoriesKind kind, int32_t id, CRecord* record) {
  kind_ = kind;
  id_ = id;
  auto references = CatalogReferences::of(parent, session, collection);
  if (!session || !references.catalog || !references.tree) return fail(FieldError::kNotApplicable);
  // Only a record's set watches a subject. The watch must stand before the binding is made,
  // because use() asks the binding whether the record has been deleted; if watching fails, nothing
  // is bound.
  if (kind == kOfRecord) {
    IAssetTagCollection* records = collection->peekIAssetTagCollection();
    references.record = record;
    references.subject = std::make_shared<WatchedItem>();
    if (!records || !references.subject->watch(ChangeWatch::of(references.catalog, records), id)) return false;
  }
  return binding_.bind(references, references.tree);
}

CCategories::Held CCategories::use() const {
  const Held held = binding_.use();
  // Sets that depend on the catalog alone need no further test. A record's set also needs its
  // record, and a kind outside the named ones, such as 2, ends in kNotPossible.
  if (!held || kind_ == kAll || kind_ == kSubCategories) return held;
  if (kind_ == kOfRecord && held->record && !binding_.isSubjectDeleted()) return held;
  if (kind_ == kOfRecord) {
    reportError(Error::kRecordNotFound);
  } else {
    reportError(FieldError::kNotPossible);
  }
  return nullptr;
}

uint32_t CCategories::hashCode() const {
  // Built from the same three values that equals() compares, so equal sets have equal hashes.
  // Different sets may collide: in one catalog, id 5 with kind 0 and id 4 with kind 1 give the
  // same sum.
  return identityHash(binding_.identity() + id_ + static_cast<uint32_t>(kind_));
}

bool CCategories::equals(const CCategories* other) const {
  return other && binding_.identity() == other->binding_.identity() && kind_ == other->kind_ && id_ == other->id_;
}

bool CCategories::countCategory(int32_t* count) const {
  const Held held = use();
  if (!held) return false;
  // Hidden categories are counted too. idAt() passes the same flag, and the two must agree or the
  // indexes below this count would not fit.
  if (kind_ == kAll) return SUCCEEDED(held->tree->countCategories(/*visibleOnly=*/false, count));
  if (kind_ == kSubCategories) return SUCCEEDED(held->tree->countKids(id_, count));
  return withAssigned(held,
                      [count](IAssetTagCategories* assigned) { return SUCCEEDED(assigned->countCategories(count)); });
}

// Gives `work` the record's category interface for the duration of the call only. A tag without
// that interface counts as failure, and `work` is then not run.
bool CCategories::withAssigned(const Held& held, const std::function<bool(IAssetTagCategories*)>& work) const {
  return held->record->withAssetTag(CRecord::TagUse::kAny, [&work](IAssetTag* tag) {
    const auto assigned = queryInterface<IAssetTagCategories>(tag);
    return assigned && work(assigned);
  });
}

std::optional<int32_t> CCategories::idAt(const Held& held, int32_t index) const {
  if (!held) return std::nullopt;
  int32_t id = 0;
  HRESULT result = E_FAIL;
  if (kind_ == kAll) {
    result = held->tree->getIndCategory(/*visibleOnly=*/false, index, &id, nullptr, nullptr, nullptr, nullptr);
  } else if (kind_ == kSubCategories) {
    result = held->tree->getIndKid(id_, index, &id);
    if (FAILED(result)) reportError(Error::kCategoryNotFound);
  } else {
    const bool found = withAssigned(
        held, [&](IAssetTagCategories* assigned) { return SUCCEEDED(assigned->getCategoryID(index, &id)); });
    // Turned back into an HRESULT so that the three kinds share one exit, where a failure becomes
    // nullopt.
    result = found ? S_OK : E_FAIL;
  }
  return SUCCEEDED(result) ? std::optional(id) : std::nullopt;
}

std::optional<std::vector<int32_t>> CCategories::memberIDs(const Held& held) const {
  std::vector<int32_t> ids;
  const auto collect = [&] {
    int32_t count = 0;
    if (!countCategory(&count)) return false;
    for (int32_t index = 0; index < count; ++index) {
      const auto id = idAt(held, index);
      // One unreadable id makes the whole list unknown; a shortened list would make checkMember()
      // deny real members.
      if (!id) return false;
      ids.push_back(*id);
    }
    return true;
  };
  // For a record the entire loop runs inside one withAssigned(), so the categories cannot change
  // between counting and reading. countCategory() and idAt() enter withAssigned() again from
  // within, so withAssetTag must allow such nesting.
  const bool known =
      kind_ == kOfRecord ? withAssigned(held, [&](IAssetTagCategories*) { return collect(); }) : collect();
  return known ? std::optional(std::move(ids)) : std::nullopt;
}

std::optional<int32_t> CCategories::idNamed(const Held& held, const CXString& name) const {
  if (!held) return std::nullopt;
  if (kind_ == kAll) {
    // The silencer lives only inside this block, so the kCategoryGone report at the end is not
    // silenced with it.
    const ErrorSilencer silence;
    int32_t id = 0;
    if (CUtils::getCategoryIDFromName(nullptr, held->tree, name, &id)) return id;
  } else if (const auto ids = memberIDs(held)) {
    // A record may have categories that the user cannot see.
    const ErrorSilencer silence;
    // Names that cannot be read are passed over. The comparison is exact, and among members of the
    // same name the first one wins.
    for (const int32_t id : *ids) {
      CXString candidate;
      if (SUCCEEDED(held->tree->getCategoryName(id, &candidate)) && candidate == name) return id;
    }
  }
  reportError(FieldError::kCategoryGone, name);
  return std::nullopt;
}

bool CCategories::checkMember(const Held& held, int32_t id) const {
  if (!held) return false;
  // In the set of the whole catalog any id is accepted without a lookup.
  if (kind_ == kAll) return true;
  if (kind_ == kSubCategories) {
    int32_t parent = 0;
    // Only direct kids belong to the set: with id_ 7, a category whose parent is 12 is refused
    // even if 12 itself lies below 7.
    return SUCCEEDED(held->tree->getParent(id, &parent)) && (parent == id_ || reportError(FieldError::kNotApplicable));
  }
  const auto ids = memberIDs(held);
  return ids && (std::ranges::find(*ids, id) != ids->end() || reportError(FieldError::kCategoryGone, id));
}

bool CCategories::handOut(const Held& held, int32_t id, CCategory** category) {
  return CCategory::createCategory(this, held->session, held->collection, id, category);
}

bool CCategories::getCategory(int32_t index, CCategory** category) {
  const Held held = use();
  // idAt() gives nullopt for null references, so handOut() is not reached without them.
  const auto id = idAt(held, index);
  return id && handOut(held, *id, category);
}

bool CCategories::getCategory(const CXString& name, CCategory** category) {
  const Held held = use();
  const auto id = idNamed(held, name);
  return id && handOut(held, *id, category);
}

bool CCategories::getCategoryByID(int32_t id, CCategory** category) {
  const Held held = use();
  return checkMember(held, id) && handOut(held, id, category);
}

bool CCategories::findWindowsDirectoryCategory(const CXString& folder, CCategory** category) {
  const Held held = use();
  int32_t id = 0;
  // The tree searches the whole catalog, not just this set. Going through getCategoryByID() adds
  // the membership test, so a folder found elsewhere is refused.
  return held &&
         (SUCCEEDED(held->tree->findWindowsDirectoryCategory(folder, &id)) ||
          reportError(FieldError::kCategoryGone, folder)) &&
         getCategoryByID(id, category);
}

bool CCategories::findMacOSDirectoryCategory(int32_t volumeID, int32_t directoryID, CCategory** category) {
  const Held held = use();
  int32_t id = 0;
  return held &&
         (SUCCEEDED(held->tree->findMacDirectoryCategory(volumeID, directoryID, &id)) ||
          reportError(FieldError::kCategoryGone, directoryID)) &&
         getCategoryByID(id, category);
}

bool CCategories::findURLDirectoryCategory(const CXString& url, CCategory** category) {
  const Held held = use();
  int32_t id = 0;
  return held &&
         (SUCCEEDED(held->tree->findURLDirectoryCategory(url, &id)) || reportError(FieldError::kCategoryGone, url)) &&
         getCategoryByID(id, category);
}

bool CCategories::findURLSubCategoryIDs(const CXString& url, CListOf<int32_t>* ids) const {
  const Held held = use();
  const auto layout = held ? layoutOf(held->catalog, LayoutKind::kCategories) : nullptr;
  int32_t urlField = 0;
  if (!layout || FAILED(layout->getFieldID(category_field_uid::kURLFolderPath, &urlField))) return false;
  const auto browser = browseURLs(held->catalog, urlField, url);
  int32_t count = 0;
  if (!browser || FAILED(browser->browseCount(&count))) return false;

  // The query compares plain beginnings, so for "x/a" it also yields "x/a" itself and "x/ab". The
  // prefix "x/a/" drops both and keeps "x/a/b".
  const CXString prefix = url.endsWith(u"/") ? url : url + u'/';
  // Gathered locally, so that a failure halfway leaves the caller's list as it was.
  CListOf<int32_t> found;
  for (int32_t index = 0; index < count; ++index) {
    CInterfacePtr<IRecord> record;
    CXString path;
    int32_t id = 0;
    if (FAILED(index == 0 ? browser->browseFirst(record.out()) : browser->browseNext(record.out())) ||
        FAILED(record->getString(urlField, &path)) || FAILED(record->getRecordID(&id))) {
      return false;
    }
    if (path.startsWith(prefix)) found.append(id);
  }
  *ids = std::move(found);
  return true;
}

bool CCategories::exportCategories(const CXString& path, bool utf8) const {
  const Held held = use();
  if (!held) return false;
  if (kind_ == kSubCategories) return fail(FieldError::kCannotExportSubCategories);
  // nullopt stands for the whole catalog, whereas a record's set passes its explicit list of ids.
  if (kind_ == kAll) return category_transfer::exportToFile(*held, std::nullopt, path, utf8);
  const auto ids = memberIDs(held);
  return ids && category_transfer::exportToFile(*held, *ids, path, utf8);
}

/*
 * Presents two kinds of source as one list of entries: the values of a module's field, which can
 * only be read, and the string table of a catalog, which can also be edited. Methods that need the
 * source take it from the binding, fail when it gives none, and then branch on which kind it is.
 * Reads by position in a catalog's list go through `idAt`, which turns the position into an entry
 * ID with orders cached by language. Adding and removing entries empties that cache.
 */
#include "model/fields/string_enum_list.h"

#include "base/language/language.h"
#include "cataloging/tag/value_conversion.h"
#include "interfaces/values/pack.h"
#include "model/catalog/same_catalog.h"
#include "model/fields/catalog_references.h"
#include "model/fields/display_order.h"
#include "model/fields/field_error.h"
#include "model/fields/string_enum.h"
#include "services/databases/list_entries.h"

namespace {

// Must come before any use of `held->strings` in an edit, since it turns away both a null `held`
// and a module's values.
bool checkWritable(const std::shared_ptr<const CatalogReferences>& held) {
  if (!held) return false;
  return held->moduleFields ? reportError(FieldError::kNotApplicable) : held->checkAdminPermission();
}

/// What takes the place of a removed entry: another one, or, for a 0 that is no other one's ID, nothing. The removed
/// entry itself then stands for that.
std::optional<int32_t> successorOf(IStringListTable* table, int32_t removedID, int32_t replacementID) {
  const auto isThere = [table](int32_t id) {
    CXString text;
    return SUCCEEDED(table->getStringByID(id, kLanguageNone, &text, nullptr));
  };
  if (!isThere(removedID)) return std::nullopt;
  // With `removedID` 7 and `replacementID` 0, this gives 0 if the list has an entry 0, and 7
  // otherwise. The lookup is silenced because a missing entry 0 is an ordinary answer here.
  if (replacementID == 0) {
    const ErrorSilencer silence;
    return isThere(0) ? 0 : removedID;
  }
  // The removed entry cannot be named as its own replacement, because that result already stands
  // for "nothing".
  if (replacementID != removedID) return isThere(replacementID) ? std::optional(replacementID) : std::nullopt;
  reportError(FieldError::kNotApplicable);
  return std::nullopt;
}

// Goes through the values one by one and gives the index, not the ID, because module entries are
// initialized by index. One value that cannot be read ends the search.
std::optional<int32_t> findModuleValue(IFieldSupport* fields, const GUID& field, int32_t id, uint8_t language) {
  int32_t count = 0;
  if (FAILED(fields->GetFieldValueCount(field, &count))) return std::nullopt;
  for (int32_t index = 0; index < count; ++index) {
    int32_t valueID = 0;
    CXString name;
    bool named = false;
    if (FAILED(fields->GetFieldValueName(field, language, index, &valueID, &name, &named))) return std::nullopt;
    if (valueID == id) return index;
  }
  reportError(FieldError::kNotApplicable);
  return std::nullopt;
}

}  // namespace

bool CStringEnumList::initialize(CPictaraSession* session, IFieldSupport* moduleFields, const GUID& moduleField) {
  field_ = moduleField;
  // `strings` is not set here, and the catalog variant passes no module fields. The other methods
  // tell the two kinds apart by that.
  CatalogReferences references;
  references.session = session;
  references.moduleFields = moduleFields;
  return binding_.bind(std::move(references), moduleFields);
}

bool CStringEnumList::initialize(CPictaraSession* session, CCatalog* catalog, const GUID& field, ITableLayout* layout,
                                 IStringListTable* table) {
  field_ = field;
  auto references = CatalogReferences::of(nullptr, session, catalog);
  references.layout = layout;
  references.strings = table;
  // Only a list with a layout caches orders in `idAt`, so only that one has to hear of changes to
  // the table.
  return binding_.bind(std::move(references), table) && (!layout || binding_.watchStrings(table));
}

bool CStringEnumList::getID(int32_t* id) const {
  *id = static_cast<int32_t>(binding_.identity());
  return true;
}

bool CStringEnumList::getName(CXString* name) const {
  const auto held = binding_.use();
  if (!held) return false;
  // Cleared first, so that a module's list succeeds with an empty name whatever the caller passed
  // in.
  name->clear();
  return held->moduleFields || SUCCEEDED(held->strings->getTableName(name));
}

bool CStringEnumList::isIn(ICatalog* catalog) const {
  const auto held = binding_.use();
  return held && (isSameCatalog(held->catalog, catalog) || reportError(FieldError::kNotApplicable));
}

bool CStringEnumList::countString(int32_t* count) const {
  const auto held = binding_.use();
  if (!held) return false;
  if (held->moduleFields) return SUCCEEDED(held->moduleFields->GetFieldValueCount(field_, count));
  return SUCCEEDED(held->strings->countStrings(count));
}

bool CStringEnumList::getString(int32_t index, CStringEnum** entry) {
  return getString(index, uiuGetModuleDefaultLanguage(), entry);
}

bool CStringEnumList::getString(int32_t index, uint8_t language, CStringEnum** entry) {
  const auto held = binding_.use();
  if (!held) return false;
  // A module's values are taken by index as they come. In a catalog's list the index counts in the
  // order for `language`, so the same index may give another entry in another language.
  if (held->moduleFields) return handOutInitialized(entry, held->session, held->moduleFields, field_, index, language);
  const auto id = idAt(*held, index, language);
  return id && handOutInitialized(entry, held->session, held->catalogWrapper, held->strings, *id, language);
}

bool CStringEnumList::getStringByID(int32_t id, uint8_t language, CStringEnum** entry) {
  const auto held = binding_.use();
  if (!held) return false;
  if (held->strings) return handOutInitialized(entry, held->session, held->catalogWrapper, held->strings, id, language);
  // A module's values can only be had by index, so the ID has to be searched for first.
  const auto index = findModuleValue(held->moduleFields, field_, id, language);
  return index && handOutInitialized(entry, held->session, held->moduleFields, field_, *index, language);
}

std::optional<int32_t> CStringEnumList::idAt(const CatalogReferences& held, int32_t index, uint8_t language) {
  if (!held.layout) {
    int32_t id = 0;
    CXString text;
    const bool found = SUCCEEDED(held.strings->getStringAt(index, kLanguageNone, &id, &text, nullptr));
    return found ? std::optional(id) : std::nullopt;
  }
  int32_t count = 0;
  if (FAILED(held.strings->countStrings(&count))) return std::nullopt;

  // Somebody else may have changed the list. Where the news is late, another count tells too.
  const std::scoped_lock guard(mutex_);
  const uint64_t revision = binding_.stringsRevision();
  // Stores the new revision while comparing the old one: with 4 stored and 5 current, 5 is kept
  // and the orders of all languages go, not just the one asked for.
  if (std::exchange(ordersRevision_, revision) != revision) orders_.clear();
  std::vector<int32_t>& order = orders_[language];
  // A language asked for the first time starts with an empty order, so any count but 0 builds it
  // here. If building fails, the sizes still differ and the next call tries again.
  if (std::ssize(order) != count) {
    CInterfacePtr<IPack> options;
    if (FAILED(held.layout->getFieldPack(field_, options.out()))) return std::nullopt;
    auto ids = displayOrder(held.strings, options, language);
    if (!ids) return std::nullopt;
    order = std::move(*ids);
  }
  if (index >= 0 && index < std::ssize(order)) return order[index];
  reportError(FieldError::kNotApplicable);
  return std::nullopt;
}

// Takes the mutex itself, which is not recursive. Code that holds it already, such as `idAt`, has
// to clear `orders_` directly.
void CStringEnumList::clearIDList() {
  const std::scoped_lock guard(mutex_);
  orders_.clear();
}

template <class Add>
bool CStringEnumList::addOnce(const CXString& text, int32_t* id, Add add) {
  const auto held = binding_.use();
  if (!checkWritable(held)) return false;
  // The second of two threads finds what the first has added, so that no entry comes and goes under those who read.
  static auto& adding = *new std::recursive_mutex;  // Threads may outlast the static objects.
  const std::scoped_lock once(adding);
  // Counted before the search, so that an entry that arrives in between is not passed to `add` as
  // one already searched.
  int32_t count = 0;
  if (FAILED(held->strings->countStrings(&count))) return false;
  const uint8_t language = uiuGetModuleDefaultLanguage();
  auto entry = cataloging::findListEntry(held->strings, text, language);
  if (!entry) entry = add(held->strings.get(), language, count);
  clearIDList();
  // `id` is written only on success, be the entry found or new.
  if (entry) *id = *entry;
  return entry.has_value();
}

bool CStringEnumList::addString(const CXString& text, int32_t* id) {
  return addOnce(text, id, [&](IStringListTable* table, uint8_t language, int32_t searched) {
    return duAddListEntry(table, language, text, searched);
  });
}

// The position counts only for a new entry. If the text is there already, its entry stays where it
// is.
bool CStringEnumList::addString(const CXString& text, int32_t position, int32_t* id) {
  return addOnce(text, id, [&](IStringListTable* table, uint8_t language, int32_t) {
    int32_t added = 0;
    return SUCCEEDED(table->insertStringAt(language, text, position, &added)) ? std::optional(added) : std::nullopt;
  });
}

bool CStringEnumList::removeString(int32_t index, int32_t replacementID) {
  const auto held = binding_.use();
  // The permission check comes first because `idAt` needs a string table, which a module's list
  // lacks. The index is resolved in the default language, as in `getString` without a language.
  const auto id = checkWritable(held) ? idAt(*held, index, uiuGetModuleDefaultLanguage()) : std::nullopt;
  return id && removeStringByID(*id, replacementID);
}

bool CStringEnumList::removeStringByID(int32_t id, int32_t replacementID) {
  const auto held = binding_.use();
  const auto successor = checkWritable(held) ? successorOf(held->strings, id, replacementID) : std::nullopt;
  CXString name;
  // The layouts below find the list by its name, so without one nothing may be changed.
  if (!successor || !getName(&name)) return false;
  clearIDList();
  // Fields of either table may share the list. They come first, so that a failure leaves none with a value that the
  // list has lost.
  for (const tLayoutTable table : {LayoutKind::kRecords, LayoutKind::kCategories}) {
    const auto layout = layoutOf(held->catalog, table);
    // If the second layout fails, the first keeps its replaced values. The entry is still in the
    // list then, so the removal can be tried again.
    if (!layout || FAILED(layout->replaceStringListValue(name, id, *successor))) return false;
  }
  return SUCCEEDED(held->strings->removeStringByID(id));
}

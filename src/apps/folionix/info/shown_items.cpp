/*
 * Gives access to the values of the records or categories whose information is shown, singly or
 * many in one request. ShownItems::assign takes their IDs and opens each catalog once; fetch, only
 * and visitValues look the catalogs up among those, so it has to run first. An item with an asset
 * tag is a record and one without is a category, which decides the value store, the permission and
 * the way of saving. Items from visitValues bring their values along, and read answers from these
 * alone. Writing changes one field, and ShownItem::store then saves the item.
 */
#include "apps/folionix/info/shown_items.h"

#include <algorithm>
#include <set>

#include "apps/folionix/categories/category_row.h"
#include "apps/folionix/shell/write_access.h"
#include "base/error/error.h"
#include "base/language/language.h"
#include "base/values/pack_access.h"
#include "interfaces/catalog/asset_information.h"
#include "interfaces/database/string_list_table.h"
#include "interfaces/database/super_collection.h"
#include "interfaces/fields/built_in_fields.h"
#include "interfaces/users/permission_names.h"
#include "model/collection/multi_catalog_collection.h"
#include "model/record/value_store.h"
#include "model/session/pictara_session.h"
#include "operations/saving/category_metadata.h"
#include "operations/saving/record_saving.h"
#include "operations/selection/records_ahead.h"
#include "services/permissions/permission_helper.h"

namespace {

/// Of a value in the pack of `getRecordFieldValues`.
FieldValue valueIn(PackView stored, BaseType type) {
  // The empty value decides which alternative the variant holds, and the visit fills just that
  // one. For a Boolean it holds false and asBool is asked; a stored value that does not convert
  // leaves the default. Types without an empty value are read as bytes.
  FieldValue value = emptyValueOf(type).value_or(BytesValue());
  std::visit(
      [&]<class Value>(Value& result) {
        if constexpr (std::is_same_v<Value, CXString>) {
          result = stored.asString().value_or(std::u16string());
        } else if constexpr (std::is_same_v<Value, bool>) {
          result = stored.asBool().value_or(false);
        } else if constexpr (std::is_same_v<Value, BytesValue> || std::is_same_v<Value, StringListValue>) {
          result = stored.asArray<typename Value::value_type>();
        } else {
          result = stored.as<Value>().value_or(Value());
        }
      },
      value);
  return value;
}

}  // namespace

// ---- ShownCatalog

std::optional<GUID> ShownCatalog::findField(const tViewFieldInfo& field) const {
  const ErrorSilencer silence;
  GUID uid = field.uid;
  bool found = false;
  // The ID goes first, and the display name is tried only where the layout does not know the ID.
  // In that case uid is replaced by the ID that this catalog uses for the name.
  if (FAILED(layout->hasField(uid, &found)) || !found) {
    const auto names = layout.as<ITableLayout2>();
    if (names) names->findFieldByName(field.displayName, oiuGetModuleDefaultLanguage(), &found, &uid);
  }
  tTypedString type;
  // The type has to match in both cases, so a field that merely has the same name but holds, say,
  // a number instead of a string is not taken.
  return found && SUCCEEDED(layout->getFieldType(uid, &type)) && type.type == field.type ? std::optional(uid)
                                                                                         : std::nullopt;
}

std::vector<tValueListEntry> ShownCatalog::valueList(const GUID& field) const {
  const ErrorSilencer silence;
  CInterfacePtr<IStringListTable> list;
  // A list that cannot be fetched gives the same result as one without entries.
  const bool found = SUCCEEDED(layout->getStringListTable(field, nullptr, list.out())) && list;
  return found ? entriesOf(list) : std::vector<tValueListEntry>();
}

CAppEnv* ShownCatalog::environment() const {
  CAppEnv* found = nullptr;
  return session->getDefaultAppEnvByICatalog(catalog, &found) ? found : nullptr;
}

// ---- ShownItem

bool ShownItem::isRoot() const { return !tag_ && id_ == kRootCategory; }

// Picks the store by whether the item is a record or a category. The store exists only during the
// call, so the callback must not keep a reference to it.
template <class Use>
bool ShownItem::withStore(const GUID& field, Use use) const {
  if (tag_) {
    RecordValueStore store(tag_, field);
    return use(store);
  }
  CategoryValueStore store(catalog_->categories, id_, field);
  return use(store);
}

bool ShownItem::hasValue(const GUID& field) const {
  bool present = false;
  // The callback fills in present before the last operand reads it, so the order of the conditions
  // matters. The root category counts as having no values at all.
  return !isRoot() && withStore(field, [&](ValueStore& store) { return store.hasValue(&present); }) && present;
}

CXString ShownItem::name() const {
  const auto value = read(tag_ ? record_field_uid::kRecordName : category_field_uid::kName, BaseType::kString);
  return value ? std::get<CXString>(*value) : CXString();
}

// Asks for the permission on this very record or category, not just in general. The root category
// can never be modified.
bool ShownItem::mayModify() const {
  const ErrorSilencer silence;
  if (tag_) return CPermissionHelper::hasPermission(catalog_->session, tag_.get(), permission::kModifyRecords);
  return !isRoot() &&
         CPermissionHelper::hasPermission(catalog_->session, catalog_->categories, id_, permission::kModifyCategories);
}

std::optional<FieldValue> ShownItem::read(const GUID& field, BaseType type) const {
  // Once values were brought along, a field that is missing among them is reported as having no
  // value, without a look at the catalog.
  if (values_) {
    const auto known = values_->find(field);
    return known == values_->end() ? std::nullopt : std::optional(valueIn(known->second, type));
  }
  const ErrorSilencer silence;
  // The root category has no stored name and shows that of its catalog. Its other fields end at
  // the hasValue check below.
  if (CXString name; isRoot() && field == category_field_uid::kName) {
    catalog_->catalog->getCatalogName(&name);
    return name;
  }
  // Keeps a field without a value apart from one that holds an empty value.
  if (!hasValue(field)) return std::nullopt;
  FieldValue value = emptyValueOf(type).value_or(BytesValue());
  if (!withStore(field, [&](ValueStore& store) { return store.read(&value); })) return std::nullopt;
  return value;
}

// No value means clearing the field. Clearing one that has nothing succeeds without touching the
// store.
bool ShownItem::write(const GUID& field, const std::optional<FieldValue>& value) const {
  if (!value && !hasValue(field)) return true;
  return withStore(field, [&](ValueStore& store) { return value ? store.write(*value) : store.clear(); });
}

CInterfacePtr<IPixmap> ShownItem::readPicture(const GUID& field) const {
  const ErrorSilencer silence;
  CInterfacePtr<IPixmap> picture;
  // A null picture means that there is none or that it could not be read; the two are not told
  // apart.
  if (!hasValue(field)) return picture;
  tag_ ? tag_.as<IAssetInformation>()->getPixmap(field, picture.out())
       : catalog_->categories->getPixmapValue(id_, field, picture.out());
  return picture;
}

bool ShownItem::writePicture(const GUID& field, IPixmap* picture) const {
  // A null picture clears the field the way any other value is cleared.
  if (!picture) return write(field, std::nullopt);
  return SUCCEEDED(tag_ ? tag_.as<IAssetInformation>()->setPixmap(field, picture)
                        : catalog_->categories->setPixmapValue(id_, field, picture));
}

// Writing a field and saving the item are separate steps, so several fields can be written before
// one save. Without an application environment nothing is saved and the result is false.
bool ShownItem::store() const {
  CAppEnv* environment = catalog_->environment();
  if (!environment) return false;
  if (tag_) return duSaveAssetTag(environment, tag_, tWriteMetaMode::kMayAsk, true);
  return duWriteCategoryMetadata(environment, catalog_->catalog, catalog_->categories.get(), id_);
}

// ---- ShownItems

std::shared_ptr<const ShownCatalog> ShownItems::open(int32_t catalogID) const {
  const ErrorSilencer silence;
  auto shown = std::make_shared<ShownCatalog>();
  shown->id = catalogID;
  shown->session = data_.GetSession();
  // Categories are required even when records are shown; a catalog that gives none is treated as
  // one that cannot be opened.
  if (FAILED(data_.GetSuperCollection()->getCatalogByID(catalogID, shown->catalog.out(), nullptr,
                                                        shown->categories.out())) ||
      !shown->categories) {
    return nullptr;
  }
  ICatalog& catalog = *shown->catalog.get();
  // The kind of the items decides the layout, so findField looks among record fields or category
  // fields, never both.
  if (FAILED(areRecords() ? catalog.getRecordLayout(shown->layout.out())
                          : catalog.getCategoryLayout(shown->layout.out()))) {
    return nullptr;
  }
  shown->readOnly = !shell::isEditable(shown->session, &catalog);
  catalog.getIsRemote(&shown->remote);
  return shown;
}

void ShownItems::assign(std::vector<tRecordRec> ids) {
  ids_ = std::move(ids);
  catalogs_.clear();
  refresh();
  std::set<int32_t> tried;
  std::set<int32_t> missing;
  std::optional<int32_t> last;
  for (const tRecordRec& id : ids_) {
    // Neighbours from the same catalog are skipped without a search, and the set catches a catalog
    // that comes up again later. For the catalogs 1, 1, 2, 1 the first and third ID open one each,
    // the second is skipped as a neighbour, and the fourth because 1 was tried. A failed catalog
    // is not tried again either.
    if (std::exchange(last, id.catalogID) == id.catalogID || !tried.insert(id.catalogID).second) continue;
    if (auto catalog = open(id.catalogID)) {
      catalogs_.push_back(std::move(catalog));
    } else {
      missing.insert(id.catalogID);
    }
  }
  // Has to come before first_ and last_ are noted, so that these refer to IDs whose catalog is
  // open. The order of the remaining IDs is kept.
  if (!missing.empty()) std::erase_if(ids_, [&](const tRecordRec& id) { return missing.contains(id.catalogID); });
  if (ids_.empty()) first_ = last_ = {};
  if (ids_.empty() || !areRecords()) return;
  first_.note(data_, ids_.front());
  last_.note(data_, ids_.back());
}

// Nothing comes back for an item that does not exist as well as for one that could not be asked
// for; isOutOfReach tells these apart. It is left untouched when the catalog is not among the open
// ones.
std::optional<ShownItem> ShownItems::fetch(const tRecordRec& id, bool* isOutOfReach) const {
  const ErrorSilencer silence;
  const auto catalog = std::ranges::find(catalogs_, id.catalogID, &ShownCatalog::id);
  if (catalog == catalogs_.end()) return std::nullopt;
  CInterfacePtr<IAssetTag> tag;
  // The root category exists without a query. For records this is overwritten by whether there is
  // a tag.
  bool exists = id.recordID == kRootCategory;
  if (areRecords()) {
    tag = data_.GetAssetTag(id, isOutOfReach);
    exists = tag != nullptr;
  } else if (!exists) {
    const bool known = SUCCEEDED((*catalog)->categories->categoryExists(id.recordID, &exists));
    if (isOutOfReach) *isOutOfReach = !known;
  }
  return exists ? std::optional(ShownItem(*catalog, id.recordID, tag)) : std::nullopt;
}

// The position must not lie beyond the end of the IDs, while the count may: with 10 IDs, starting
// at 8 with a count of 5 reads 2. Categories are not read ahead.
void ShownItems::readAhead(size_t first, size_t count) const {
  const auto items = std::span(ids_).subspan(first);
  if (areRecords()) readRecordsAhead(data_.GetSuperCollection(), items.first(std::min(items.size(), count)));
}

// False means that the answer was missing or did not fit, or that the visitor stopped. Items may
// have been visited before that, so a caller that falls back to another way has to discard what it
// gathered.
bool ShownItems::visitValues(std::span<const tRecordRec> ids, std::span<const GUID> fields,
                             const std::function<bool(const ShownItem&)>& visit) const {
  namespace key = field_values_key;
  const ErrorSilencer silence;
  CInterfacePtr<IPack> answer;
  if (!data_.GetCollection()->getRecordFieldValues(ids, fields, answer.out())) return false;
  // Has to outlive the loop, because the records and the values handed to the visitor are views
  // into this answer. An item must not be kept beyond the visit.
  const packs::LockedBytes reply(answer);
  const PackView records = reply.view()[key::kList];
  // An answer with more or fewer records than were asked for is refused as a whole, before the
  // first visit.
  if (std::cmp_not_equal(records.count(), ids.size())) return false;
  for (const PackItem& record : records) {
    const int32_t catalogID = record.value.getLong(key::kCatalogID).value_or(kAllCatalogs);
    const auto catalog = std::ranges::find(catalogs_, catalogID, &ShownCatalog::id);
    if (catalog == catalogs_.end()) return false;
    std::map<GUID, PackView> values;
    for (const PackItem& value : record.value[key::kList]) {
      // If a field comes twice, the first value stays; an entry without a field ID is skipped.
      if (const auto field = value.value.getGUID(key::kField)) values.emplace(*field, value.value[key::kValue]);
    }
    if (!visit({*catalog, record.value.getLong(key::kRecordID).value_or(0), std::move(values)})) return false;
  }
  return true;
}

std::optional<ShownItem> ShownItems::only(bool* isOutOfReach) const {
  if (size() != 1) return std::nullopt;
  // A successful fetch is kept for later calls, a failed one is tried again each time. When the
  // kept item is returned, isOutOfReach is not set, so the caller has to initialize it.
  if (!only_) only_ = fetch(ids_.front(), isOutOfReach);
  return only_;
}

/*
 * Decides whether a catalog event matches a trigger, and builds the pack that describes the event
 * to the trigger's action. Each `check` first turns down other events and catalogs for which
 * `isMirrorCopy` holds, then reuses its description or builds it. The description grows in layers:
 * `describeCatalog` starts it, `describeValues` adds the values and the table, `putIdentity` the
 * ID and name. A layer that fails yields null, which `check` returns just as it does for no match,
 * so no partial description gets out.
 */
#include "services/triggers/catalog_triggers.h"

#include <algorithm>

#include "base/values/pack_access.h"
#include "interfaces/database/database.h"
#include "interfaces/database/db_categories.h"
#include "interfaces/database/db_mirroring.h"
#include "interfaces/database/field_properties.h"
#include "interfaces/fields/built_in_fields.h"

using namespace trigger_event_key;

namespace {

using PackPtr = CInterfacePtr<IPack>;

// Stands in for a name that cannot be found, so that a missing name alone does not suppress the
// event.
constexpr char16_t kUnknownName[] = u"?";

bool isMirrorCopy(IDatabase* catalog) {
  const auto mirroring = queryInterface<IDBMirroring2>(catalog);
  bool isCopy = false;
  return mirroring && SUCCEEDED(mirroring->isMirrorResetPending(&isCopy)) && isCopy;
}

bool isCategory(const TriggerSubject& subject) { return subject.tableName() == table_name::kCategories; }

// Finds the name field by its GUID, since categories and records keep their names in different
// fields.
CXString nameOf(const TriggerSubject& subject) {
  const GUID& nameField = isCategory(subject) ? category_field_uid::kName : record_field_uid::kRecordName;
  const auto fields = queryInterface<IFieldProperties>(subject.table);
  int32_t field = 0;
  bool found = false;
  if (!fields || FAILED(fields->findFieldByGUID(nameField, &field, nullptr, nullptr, nullptr, &found)) || !found) {
    return kUnknownName;
  }
  // The new name wins. The old values serve when the new ones have no name, as after a deletion.
  IPack* values = packs::has(subject.after, field) ? subject.after : subject.before;
  return packs::find<CXString>(values, field).value_or(kUnknownName);
}

PackPtr describeCatalog(IDatabase* catalog) {
  CXString name;
  return SUCCEEDED(catalog->getCatalogName(&name)) ? packs::record(kCatalog, name) : nullptr;
}

/// How the description of a record's event starts. `values` are pairs of key and pack.
template <class... Values>
PackPtr describeValues(const TriggerSubject& subject, const Values&... values) {
  // Items go in by call order: the catalog, the given values, then the table.
  const PackPtr description = describeCatalog(subject.catalog);
  return description && packs::put(description, values..., kTable, subject.tableName()) ? description : nullptr;
}

// The same two facts go under different keys: a category's ID under `kCategoryID`, a record's
// under `kRecordID`, and likewise the names.
bool putIdentity(IPack* description, const TriggerSubject& subject) {
  const bool category = isCategory(subject);
  return packs::put(description, category ? kCategoryID : kRecordID, subject.recordID,
                    category ? kCategoryName : kRecordName, nameOf(subject));
}

PackPtr describeRecord(const TriggerSubject& subject, FourCC valuesKey, IPack* values) {
  const PackPtr description = describeValues(subject, valuesKey, values);
  return description && putIdentity(description, subject) ? description : nullptr;
}

// Adds the names of the category's ancestors to the usual description. For "Birds" below "Animals"
// the path is "Animals" alone; the category's own name is under `kCategoryName`.
PackPtr describeDeletedCategory(const TriggerSubject& subject) {
  const auto categories = queryInterface<IDBCategoriesPrivate>(subject.catalog);
  const OwnedHandle ids = OwnedHandle::create();
  const PackPtr path = newListPack();
  if (!categories || !ids || !path || FAILED(categories->addCategoryAncestors(subject.recordID, ids))) return nullptr;
  for (const int32_t id : handleItems<int32_t>(ids.get())) {
    CXString name;
    // One unreadable ancestor gives up the whole description, as a path with a gap would mislead.
    if (FAILED(categories->getCategoryInfo(id, nullptr, nullptr, nullptr, &name))) return nullptr;
    const ByteSpan text = bytesOf(name.view());
    // The length is in bytes: "Animals" has seven UTF-16 units and gives 14.
    if (FAILED(path->listAppendData(pack_type::kUnicode, text.data(), std::ssize(text)))) return nullptr;
  }
  const PackPtr description = describeRecord(subject, kDeletedValues, subject.before);
  return description && packs::put(description, kCategoryPath, path) ? description : nullptr;
}

// Goes from the field's number to its GUID, and from there to its type and names. A field without
// a GUID cannot be described, so its change matches no trigger.
PackPtr describeChange(const TriggerSubject& subject, int32_t field) {
  const auto fields = queryInterface<IFieldProperties>(subject.table);
  const auto descriptions = queryInterface<IFieldProperties2>(subject.table);
  GUID id;
  bool hasID = false;
  FieldDescription about;
  if (!fields || !descriptions || FAILED(fields->getFieldGUID(field, &id, &hasID)) || !hasID ||
      FAILED(descriptions->getFieldDescriptionByGUID(id, IMasterTable2::kLanguageInForce, &about))) {
    return nullptr;
  }
  // An empty pack replaces missing names, so `kFieldNames` is present in every description of a
  // change.
  const PackPtr names = about.names ? about.names : newRecordPack();
  const PackPtr description = describeValues(subject, kOldValues, subject.before, kNewValues, subject.after);
  const bool complete = description && packs::put(description, kFieldType, about.type.type, kFieldNames, names) &&
                        putIdentity(description, subject);
  return complete ? description : nullptr;
}

}  // namespace

// Empty if the table does not offer `ITablePrivate`; callers get no error.
CXString TriggerSubject::tableName() const {
  CXString name;
  if (const auto named = queryInterface<ITablePrivate>(table)) named->getName(&name);
  return name;
}

PackPtr CCatalogSettingsChangedTrigger::check(TriggerEvent event, IPack* /*conditionData*/) {
  if (event != TriggerEvent::kCatalogSettingsChanged || isMirrorCopy(catalog_)) return nullptr;
  // A description that could not be built stays null, so the next trigger tries again.
  if (!description_) description_ = describeCatalog(catalog_);
  return description_;
}

PackPtr CRecordAddedTrigger::check(TriggerEvent event, IPack* /*conditionData*/) {
  if (event != TriggerEvent::kRecordAdded || isMirrorCopy(subject_.catalog)) return nullptr;
  if (!description_) description_ = describeRecord(subject_, kNewValues, subject_.after);
  return description_;
}

PackPtr CRecordDeletedTrigger::check(TriggerEvent event, IPack* /*conditionData*/) {
  if (event != TriggerEvent::kRecordDeleted || isMirrorCopy(subject_.catalog)) return nullptr;
  if (!description_) {
    description_ = isCategory(subject_) ? describeDeletedCategory(subject_)
                                        : describeRecord(subject_, kDeletedValues, subject_.before);
  }
  return description_;
}

PackPtr CFieldValueChangedTrigger::check(TriggerEvent event, IPack* conditionData) {
  if (event != TriggerEvent::kFieldValueChanged || isMirrorCopy(subject_.catalog)) return nullptr;
  const auto field = changedField(conditionData);
  if (!field) return nullptr;
  // The description fits one field only. Triggers that watch fields 5, 5 and 8 in turn build it
  // twice: the second reuses the first's, the third replaces it.
  if (!description_ || describedField_ != *field) description_ = describeChange(subject_, *field);
  describedField_ = *field;
  return description_;
}

// Returns the field whose change satisfies the condition, or nothing if there is none.
std::optional<int32_t> CFieldValueChangedTrigger::changedField(IPack* conditionData) const {
  // The views below read from these two, which therefore stay in scope until the method returns.
  const packs::LockedBytes before(subject_.before);
  const packs::LockedBytes after(subject_.after);
  if (packs::find<bool>(conditionData, trigger_key::kAnyField).value_or(false)) {
    for (const PackItem& value : after.view()) {
      // The first differing item in the order of the new values decides. If fields 8 and 3 changed
      // and 8 comes first, 8 is reported and 3 is not.
      if (!std::ranges::equal(value.value.bytes(), before.view()[value.key].bytes())) return value.key;
    }
    return std::nullopt;
  }
  const auto watched = packs::find<int32_t>(conditionData, trigger_key::kWatchedField);
  if (!watched) return std::nullopt;
  const PackView old = before.view()[*watched];
  const PackView now = after.view()[*watched];
  // Presence is compared apart from the bytes: a missing value and an empty one both have no
  // bytes, yet going from one to the other is a change.
  return !old == !now && std::ranges::equal(old.data(), now.data()) ? std::nullopt : watched;
}

#include "services/layout/super_layout.h"

#include <algorithm>

#include "base/error/error.h"
#include "base/language/language.h"
#include "base/resources/module_resources.h"
#include "base/values/pack_access.h"
#include "interfaces/catalog/catalog.h"
#include "interfaces/database/pseudo_fields.h"

namespace {

using MasterField = CSuperLayout::MasterField;

constexpr int32_t kCategoriesNameString = 26;

// The keys of a field's record in `ITableLayout3::getAllFieldsAsPack`.
constexpr FourCC kBaseTypeKey = "BasT"_fcc;
constexpr FourCC kStringListKey = "SENm"_fcc;
constexpr FourCC kIndexKindKey = "IxKd"_fcc;
constexpr FourCC kUIDKey = "GlID"_fcc;
constexpr FourCC kPropertiesKey = "FPro"_fcc;
constexpr FourCC kNamesKey = "FENm"_fcc;
constexpr FourCC kLanguageKey = "LaID"_fcc;
constexpr FourCC kNameKey = "ExNm"_fcc;

MasterField categoriesField(int32_t catalogID) {
  MasterField field;
  field.name = moduleString(kCategoriesNameString);
  field.entries = {{CSuperLayout::m_fidCategories, pseudo_field::kCategories, catalogID, index_bits::kSuffixes}};
  return field;
}

int32_t valueInterpretationIn(IPack* properties) {
  return packs::find<int32_t>(properties, field_property::kValueInterpretation).value_or(0);
}

/// Nothing, and no error, for a field that the layout lacks.
std::optional<MasterField> describeField(const GUID& uid, ITableLayout* layout, int32_t catalogID) {
  if (uid == CSuperLayout::m_fidCategories) return categoriesField(catalogID);
  if (!layout) return std::nullopt;

  const ErrorSilencer silence;
  MasterField field;
  tSuperFieldEntry entry{.fieldUID = uid, .catalogID = catalogID};
  CInterfacePtr<IPack> properties;
  uint8_t language = oiuGetModuleDefaultLanguage();
  if (const auto atOnce = queryInterface<ITableLayout2>(layout)) {
    if (FAILED(atOnce->getFieldInfo(uid, &entry.shortID, &field.type, &entry.indexKind, nullptr, &language, &field.name,
                                    nullptr, properties.out()))) {
      return std::nullopt;
    }
  } else if (FAILED(layout->getFieldID(uid, &entry.shortID)) ||
             FAILED(layout->getFieldName(uid, language, &field.name, nullptr)) ||
             FAILED(layout->getFieldType(uid, &field.type)) || FAILED(layout->getIndexKind(uid, &entry.indexKind)) ||
             FAILED(layout->getFieldPack(uid, properties.out()))) {
    return std::nullopt;
  }
  field.valueInterpretation = valueInterpretationIn(properties);
  field.entries = {entry};
  return field;
}

/// In the language in force, else the neutral one.
CXString displayNameIn(IPack* record) {
  const auto list = packs::findPack(record, kNamesKey);
  const auto names = list ? packs::listPacks(list) : std::nullopt;
  if (!names) return {};

  CXString neutral;
  for (const auto& entry : *names) {
    const auto language = packs::find<uint8_t>(entry, kLanguageKey);
    CXString name = packs::find<CXString>(entry, kNameKey).value_or(CXString());
    if (language == oiuGetModuleDefaultLanguage()) return name.isEmpty() ? neutral : name;
    if (language == kLanguageNone) neutral = std::move(name);
  }
  return neutral;
}

std::optional<MasterField> readField(IPack* record, int32_t shortID, int32_t catalogID) {
  MasterField field;
  tSuperFieldEntry entry{.fieldUID = {}, .shortID = shortID, .catalogID = catalogID};
  if (!packs::read(record, kBaseTypeKey, &field.type.type, kIndexKindKey, &entry.indexKind, kUIDKey, &entry.fieldUID)) {
    return std::nullopt;
  }
  if (field.type.type == BaseType::kStringList && !packs::read(record, kStringListKey, &field.type.stringListTable)) {
    return std::nullopt;
  }
  field.name = displayNameIn(record);
  field.valueInterpretation = valueInterpretationIn(packs::findPack(record, kPropertiesKey));
  field.entries = {entry};
  return field;
}

/// One call, which saves a served catalog a round trip for each field.
bool readAllFields(ITableLayout3* layout, int32_t catalogID, std::vector<MasterField>& fields) {
  CInterfacePtr<IPack> records;
  if (FAILED(layout->getAllFieldsAsPack(records.out()))) return false;
  for (int32_t i = 0, count = packs::count(records); i < count; ++i) {
    FourCC shortID = 0;
    if (FAILED(records->recGetKeyAt(i, &shortID))) return false;
    const auto record = packs::getPack(records, shortID);
    if (!record) return false;
    // A field is given its UID only after it has been added.
    if (!packs::has(record, kUIDKey)) continue;
    auto field = readField(record, static_cast<int32_t>(shortID), catalogID);
    if (!field) return false;
    fields.push_back(std::move(*field));
  }
  return true;
}

bool describeAllFields(ITableLayout* layout, int32_t catalogID, std::vector<MasterField>& fields) {
  int32_t count = 0;
  if (FAILED(layout->getFieldCount(&count))) return false;
  for (int32_t i = 0; i < count; ++i) {
    GUID uid;
    if (FAILED(layout->getIndFieldGUID(i, &uid))) return false;
    auto field = describeField(uid, layout, catalogID);
    if (!field) return false;
    fields.push_back(std::move(*field));
  }
  return true;
}

std::optional<GUID> resolve(ITableLayout* layout, int32_t shortID) {
  const ErrorSilencer silence;
  GUID uid;
  if (FAILED(layout->getFieldGUID(shortID, &uid)) || uid.isNull()) return std::nullopt;
  return uid;
}

}  // namespace

std::optional<tSuperFieldEntry> MasterField::entryOf(int32_t catalogID) const {
  const auto found = std::ranges::find(entries, catalogID, &tSuperFieldEntry::catalogID);
  return found == entries.end() ? std::nullopt : std::optional(*found);
}

bool CSuperLayout::appendAllFields(ICatalog* catalog, int32_t catalogID) {
  CInterfacePtr<ITableLayout> layout;
  if (!catalog || FAILED(catalog->getRecordLayout(layout.out()))) return false;

  std::vector<MasterField> fields{categoriesField(catalogID)};
  const auto atOnce = layout.as<ITableLayout3>();
  if (!(atOnce ? readAllFields(atOnce, catalogID, fields) : describeAllFields(layout, catalogID, fields))) return false;
  for (MasterField& field : fields) {
    const GUID uid = field.uid();
    merge(uid, std::move(field));
  }
  return true;
}

bool CSuperLayout::appendOneField(const GUID& masterUID, const GUID& fieldUID, ITableLayout* layout, int32_t catalogID,
                                  int32_t callerValue, int32_t* shortID) {
  auto field = describeField(fieldUID, layout, catalogID);
  if (!field) return getMasterFieldEntry(masterUID).has_value();
  field->callerValue = callerValue;
  if (shortID) *shortID = field->entries.front().shortID;
  merge(masterUID, std::move(*field));
  return true;
}

void CSuperLayout::merge(const GUID& masterUID, MasterField field) {
  const std::scoped_lock guard(lock_);
  if (const int32_t index = indexOf(masterUID); holds(index)) {
    fields_[index].entries.push_back(field.entries.front());
  } else {
    fields_.push_back(std::move(field));
  }
}

bool CSuperLayout::addField(int32_t catalogID, int32_t shortID, ITableLayout* layout) {
  if (!layout) return false;
  // A served catalog announces a field twice.
  removeField(catalogID, shortID, {});
  if (const auto uid = resolve(layout, shortID)) return appendOneField(*uid, *uid, layout, catalogID);

  MasterField placeholder;
  placeholder.layout = layout;
  placeholder.entries = {{kPlaceholderUID, shortID, catalogID}};
  const std::scoped_lock guard(lock_);
  fields_.push_back(std::move(placeholder));
  return true;
}

void CSuperLayout::tryToUpdateInvalidMasterEntries(int32_t catalogID, int32_t shortID) {
  CInterfacePtr<ITableLayout> layout;
  {
    const std::scoped_lock guard(lock_);
    if (const auto place = findField(catalogID, shortID)) layout = fields_[place->master].layout;
  }
  if (layout) addField(catalogID, shortID, layout);
}

bool CSuperLayout::updateField(int32_t catalogID, int32_t shortID, const Refresh& refresh) {
  std::unique_lock guard(lock_);
  auto place = findField(catalogID, shortID);
  if (!place || !refresh) return true;
  tSuperFieldEntry entry = fields_[place->master].entries[place->entry];
  CXString name = fields_[place->master].name;

  guard.unlock();
  if (!refresh(entry, name)) return false;
  guard.lock();

  place = findField(catalogID, shortID);
  if (!place) return true;
  fields_[place->master].entries[place->entry] = entry;
  fields_[place->master].name = std::move(name);
  return true;
}

bool CSuperLayout::removeField(int32_t catalogID, int32_t shortID, const Refresh& refresh) {
  std::unique_lock guard(lock_);
  const auto place = findField(catalogID, shortID);
  if (!place) return true;
  auto& entries = fields_[place->master].entries;
  entries.erase(entries.begin() + place->entry);
  if (entries.empty()) {
    fields_.erase(fields_.begin() + place->master);
    return true;
  }
  if (place->entry != 0) return true;

  const tSuperFieldEntry successor = entries.front();
  guard.unlock();
  return updateField(successor.catalogID, successor.shortID, refresh);
}

void CSuperLayout::removeAllFields(int32_t catalogID) {
  const std::scoped_lock guard(lock_);
  for (MasterField& field : fields_) {
    std::erase_if(field.entries, [&](const tSuperFieldEntry& entry) { return entry.catalogID == catalogID; });
  }
  std::erase_if(fields_, [](const MasterField& field) { return field.entries.empty(); });
}

void CSuperLayout::m_fields_RemoveAll() {
  const std::scoped_lock guard(lock_);
  fields_.clear();
}

bool CSuperLayout::moveMasterFieldEntry(const GUID& from, const GUID& to) {
  if (from == to) return true;
  const std::scoped_lock guard(lock_);
  const int32_t source = indexOf(from);
  const int32_t target = indexOf(to);
  if (!holds(source) || !holds(target)) return false;
  std::ranges::copy(fields_[source].entries, std::back_inserter(fields_[target].entries));
  fields_.erase(fields_.begin() + source);
  return true;
}

int32_t CSuperLayout::countMasterFields() const {
  const std::scoped_lock guard(lock_);
  return static_cast<int32_t>(fields_.size());
}

std::vector<MasterField> CSuperLayout::getMasterFields() const {
  const std::scoped_lock guard(lock_);
  return fields_;
}

std::optional<MasterField> CSuperLayout::getMasterFieldEntry(const GUID& masterUID, int32_t* index) const {
  const std::scoped_lock guard(lock_);
  const int32_t found = indexOf(masterUID);
  if (index) *index = found;
  return holds(found) ? std::optional(fields_[found]) : std::nullopt;
}

std::optional<MasterField> CSuperLayout::getIndMasterFieldEntry(int32_t index) const {
  const std::scoped_lock guard(lock_);
  return holds(index) ? std::optional(fields_[index]) : std::nullopt;
}

std::optional<tSuperFieldEntry> CSuperLayout::getIndFieldEntryByCatalogID(int32_t index, int32_t catalogID) const {
  const std::scoped_lock guard(lock_);
  return holds(index) ? fields_[index].entryOf(catalogID) : std::nullopt;
}

std::optional<tSuperFieldEntry> CSuperLayout::getFieldEntry(const GUID& masterUID, int32_t catalogID) const {
  const std::scoped_lock guard(lock_);
  const int32_t index = indexOf(masterUID);
  return holds(index) ? fields_[index].entryOf(catalogID) : std::nullopt;
}

std::optional<GUID> CSuperLayout::getFidByCatalogID(const GUID& masterUID, int32_t catalogID) const {
  const auto entry = getFieldEntry(masterUID, catalogID);
  return entry ? std::optional(entry->fieldUID) : std::nullopt;
}

bool CSuperLayout::hasFieldEntry(const CXString& name) const {
  const std::scoped_lock guard(lock_);
  return std::ranges::any_of(fields_,
                             [&](const MasterField& field) { return field.name.equals(name, kCompareIgnoreCase); });
}

bool CSuperLayout::hasFieldEntry(const GUID& fieldUID, int32_t catalogID) const {
  const auto matches = [&](const tSuperFieldEntry& entry) {
    return entry.fieldUID == fieldUID && entry.catalogID == catalogID;
  };
  const std::scoped_lock guard(lock_);
  return std::ranges::any_of(fields_,
                             [&](const MasterField& field) { return std::ranges::any_of(field.entries, matches); });
}

int32_t CSuperLayout::indexOf(const GUID& masterUID) const {
  const auto found = std::ranges::find(fields_, masterUID, &MasterField::uid);
  return found == fields_.end() ? -1 : static_cast<int32_t>(found - fields_.begin());
}

bool CSuperLayout::holds(int32_t index) const { return index >= 0 && index < std::ssize(fields_); }

std::optional<CSuperLayout::Place> CSuperLayout::findField(int32_t catalogID, int32_t shortID) const {
  for (int32_t master = 0; holds(master); ++master) {
    const auto& entries = fields_[master].entries;
    const auto found = std::ranges::find_if(entries, [&](const tSuperFieldEntry& entry) {
      return entry.catalogID == catalogID && entry.shortID == shortID;
    });
    if (found != entries.end()) return Place{master, static_cast<int32_t>(found - entries.begin())};
  }
  return std::nullopt;
}

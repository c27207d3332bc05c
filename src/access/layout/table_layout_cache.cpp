#include "access/layout/table_layout_cache.h"

#include <algorithm>
#include <cstring>

#include "base/language/language.h"
#include "base/values/pack_access.h"

CCachedField::CCachedField(const FieldDescription& description)
    : guid(description.guid),
      fieldID(description.id),
      internalName(description.internalName),
      type(description.type),
      indexKind(description.indexKind),
      fieldPack(packs::bytes(description.properties)) {
  for (uint8_t language = kLanguageNone; language <= kLanguageSami; ++language) {
    if (auto name = packs::find<CXString>(description.names, language)) names[language] = std::move(*name);
  }
}

bool CCachedField::getName(uint8_t language, CXString* name) const {
  const bool defined = names.contains(language);
  const auto found = names.find(defined ? language : uint8_t{kLanguageNone});
  *name = found == names.end() ? CXString() : found->second;
  return defined;
}

bool CCachedField::hasName(uint8_t language, const CXString& name) const {
  const auto found = names.find(language);
  return found != names.end() && found->second == name;
}

CInterfacePtr<IPack> CCachedField::namesPack() const {
  auto pack = newRecordPack();
  const auto putName = [&](const auto& entry) { return packs::put(pack, entry.first, entry.second); };
  return pack && std::ranges::all_of(names, putName) ? pack : nullptr;
}

CInterfacePtr<IPack> CCachedField::propertiesPack() const {
  return fieldPack.empty() ? newRecordPack() : newPack(fieldPack);
}

std::vector<CachedFields::Entry>::const_iterator CachedFields::lowerBound(const GUID& guid) const {
  return std::ranges::partition_point(
      guidIndex_, [&](const Entry& field) { return std::memcmp(&field->guid, &guid, sizeof guid) < 0; });
}

CachedFields::Entry CachedFields::find(const GUID& guid) const {
  const auto found = lowerBound(guid);
  return found != guidIndex_.end() && (*found)->guid == guid ? *found : nullptr;
}

CachedFields::Entry CachedFields::find(int32_t fieldID) const {
  const auto found = idIndex_.find(fieldID);
  return found == idIndex_.end() ? nullptr : found->second;
}

void CachedFields::put(Entry field) {
  remove(field->fieldID);
  if (const Entry twin = find(field->guid)) remove(twin->fieldID);
  guidIndex_.insert(lowerBound(field->guid), field);
  idIndex_[field->fieldID] = field;
}

void CachedFields::remove(int32_t fieldID) {
  if (const auto entry = idIndex_.extract(fieldID)) guidIndex_.erase(lowerBound(entry.mapped()->guid));
}

CTableLayoutCache::Snapshot CTableLayoutCache::current() const {
  const std::scoped_lock guard(lock_);
  return fields_;
}

CTableLayoutCache::Snapshot CTableLayoutCache::readTable() const {
  const auto descriptions = table_.describeAll();
  if (!descriptions) return nullptr;
  auto fields = std::make_shared<CachedFields>();
  for (const FieldDescription& description : *descriptions) {
    if (description.hasGUID) fields->put(std::make_shared<CCachedField>(description));
  }
  return fields;
}

// Every notification loads the cache first, so a load that a change has overtaken finds a better result in place.
CTableLayoutCache::Snapshot CTableLayoutCache::loadCache() {
  if (Snapshot fields = current()) return fields;
  Snapshot loaded = readTable();
  const std::scoped_lock guard(lock_);
  if (!fields_) fields_ = std::move(loaded);
  return fields_;
}

bool CTableLayoutCache::askTable(const GUID& field, CachedFields::Entry* found) {
  std::unique_lock guard(lock_);
  if (missing_.contains(field)) return true;
  const uint32_t changes = changes_;
  guard.unlock();

  std::optional<FieldDescription> description;
  if (!table_.describe(field, &description)) return false;
  if (description) {
    *found = std::make_shared<CCachedField>(*description);
    return true;
  }
  guard.lock();
  if (changes_ == changes) missing_.insert(field);
  return true;
}

void CTableLayoutCache::forgetMissing() {
  const std::scoped_lock guard(lock_);
  ++changes_;
  missing_.clear();
}

CTableLayoutCache::Refresh CTableLayoutCache::refreshField(int32_t fieldID) {
  forgetMissing();
  while (const Snapshot before = loadCache()) {
    std::optional<FieldDescription> description;
    const bool described = table_.describe(fieldID, &description);
    if (described && !description) return Refresh::kWithoutGUID;

    std::shared_ptr<CachedFields> after;
    if (described) {
      after = std::make_shared<CachedFields>(*before);
      after->put(std::make_shared<CCachedField>(*description));
    }
    const std::scoped_lock guard(lock_);
    if (fields_ != before) continue;  // Another refresh came between, and may have read something newer.
    fields_ = after;                  // After a failure nothing stale is kept.
    if (!described) break;
    return before->find(fieldID) ? Refresh::kUpdated : Refresh::kAdded;
  }
  return Refresh::kFailed;
}

void CTableLayoutCache::removeField(int32_t fieldID) {
  loadCache();
  const std::scoped_lock guard(lock_);
  if (!fields_) return;
  auto after = std::make_shared<CachedFields>(*fields_);
  after->remove(fieldID);
  fields_ = std::move(after);
}

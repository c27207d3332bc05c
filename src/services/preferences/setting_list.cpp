#include "services/preferences/setting_list.h"

#include "interfaces/options/options.h"
#include "services/pack/ref_pack.h"
#include "services/preferences/options_generation.h"

using prefs::PackPtr;

namespace {

constexpr FourCC kOptionID = "OpID"_fcc;
constexpr FourCC kOptionValue = "OpVl"_fcc;
constexpr FourCC kModuleType = "MTyp"_fcc;
constexpr FourCC kEntries = "LRUs"_fcc;

}  // namespace

FoundSet CSettingList::findEntry(const OptionID& id) const {
  return findSetInList(pack(), kOptionID, id, kCompareIgnoreCase);
}

template <class Value>
bool CSettingList::store(const OptionID& id, const Value& value) {
  if (!pack()) return true;
  const ErrorSilencer silence;
  const PackPtr entry = rpkNewRec();
  const bool stored = packs::put(entry, kOptionID, CXString(id), kOptionValue, value) && deleteOption(id) &&
                      SUCCEEDED(pack()->listAppendPack(entry));
  modified_ |= stored;
  noteOptionsChanged();
  return stored;
}

bool CSettingList::setOptionIntegerValue(const OptionID& id, int32_t value) {
  return getOptionIntegerValue(id) == value || store(id, value);
}

bool CSettingList::setOptionStringValue(const OptionID& id, const CXString& value) {
  return getOptionStringValue(id) == value || store(id, value);
}

bool CSettingList::setOptionBinaryValue(const OptionID& id, std::span<const uint8_t> value) { return store(id, value); }

std::optional<int32_t> CSettingList::getOptionIntegerValue(const OptionID& id) const {
  return prefs::value<int32_t>(findEntry(id).pack, kOptionValue);
}

std::optional<CXString> CSettingList::getOptionStringValue(const OptionID& id) const {
  return prefs::value<CXString>(findEntry(id).pack, kOptionValue);
}

std::optional<std::vector<uint8_t>> CSettingList::getOptionBinaryValue(const OptionID& id) const {
  return prefs::value<std::vector<uint8_t>>(findEntry(id).pack, kOptionValue);
}

bool CSettingList::optionHasValue(const OptionID& id) const { return bool(findEntry(id)); }

bool CSettingList::deleteOption(const OptionID& id) {
  const FoundSet entry = findEntry(id);
  if (!entry) return pack() != nullptr;
  const ErrorSilencer silence;
  if (FAILED(pack()->listDeleteItem(entry.index))) return false;
  modified_ = true;
  noteOptionsChanged();
  return true;
}

bool CLRUSettings::initialize(CPictaraSession* session, bool child, const CXString& name) {
  const ErrorSilencer silence;
  initializeBase(session, child);
  name_ = name;
  PackPtr user;
  return getUserRecord(true, user.out()) && setPack(prefs::ensureList(ensureRecord(user), kEntries));
}

PackPtr CLRUSettings::ensureRecord(IPack* user) const {
  const PackPtr all = prefs::ensureList(user, option_key::kRecentValues);
  if (const FoundSet found = findSetInList(all, option_key::kModuleID, name_, kCompareIgnoreCase)) return found.pack;
  const PackPtr record = rpkNewRec();
  const bool added = all &&
                     packs::put(record, option_key::kModuleID, name_, kModuleType, OptionsModuleType::kApplication) &&
                     SUCCEEDED(all->listAppendPack(record));
  return added ? record : nullptr;
}

bool CLRUSettings::writeBack() {
  if (!modified_ || !pack()) return true;
  const ErrorSilencer silence;
  // A record that had to be made up would lack the other modules' values, and storing it would erase them.
  PackPtr user;
  const PackPtr record = getUserRecord(false, user.out()) ? ensureRecord(user) : nullptr;
  if (!record) return false;
  const bool isCached = prefs::child(record, kEntries).get() == pack();
  if (!isCached && !(packs::put(record, kEntries, pack()) && setPack(prefs::child(record, kEntries)))) return false;

  const auto manager = getOptionsManager(session());
  CXString userName;
  modified_ = !(manager && getOptionsUserName(session(), &userName) &&
                SUCCEEDED(manager->setLRU(userName, prefs::child(user, option_key::kRecentValues))));
  return !modified_;
}

void CLRUSettings::reset() {
  writeBack();
  CSettingList::reset();
}

bool CModuleOptionsList::createModuleOptionsList(CPictaraSession* session, bool child, IPack* options,
                                                 CModuleOptionsList** list) {
  return prefs::create(list, session, child, options ? PackPtr(options) : rpkNewList());
}

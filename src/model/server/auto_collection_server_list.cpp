#include "model/server/auto_collection_server_list.h"

#include "base/error/error.h"
#include "base/security/passwords.h"
#include "base/security/scrambler.h"
#include "base/settings/prefs.h"
#include "base/values/pack_access.h"

namespace {

using Entry = tAutoCollectionServerListEntry;

constexpr char kPreference[] = "AutoCollectionServerList_v2";
constexpr FourCC kIDKey = "Uniq"_fcc;
constexpr FourCC kServerKey = "Serv"_fcc;
constexpr FourCC kUserKey = "User"_fcc;
constexpr FourCC kPasswordKey = "Pass"_fcc;
constexpr FourCC kAskKey = "AskP"_fcc;

std::optional<std::vector<Entry>> readEntries(const OwnedHandle& scrambled) {
  std::vector<uint8_t> plain(scrambled.size());
  int32_t length = scrambled.size();
  if (!uscDecryptText(uscPasswordKey(), scrambled, plain.data(), &length)) return std::nullopt;
  const auto items = packs::listPacks(newPack(std::span(plain).first(length)));
  if (!items) return std::nullopt;

  std::vector<Entry> entries;
  for (IPack* item : *items) {
    Entry& entry = entries.emplace_back();
    if (!packs::read(item, kIDKey, &entry.uniqueID, kServerKey, &entry.server, kUserKey, &entry.userName, kPasswordKey,
                     &entry.password, kAskKey, &entry.askPassword)) {
      return std::nullopt;
    }
  }
  return entries;
}

}  // namespace

bool CPersistentAutoCollectionServerList::getCount(int32_t* count) {
  if (!assureLoaded()) return false;
  *count = static_cast<int32_t>(entries_.size());
  return true;
}

bool CPersistentAutoCollectionServerList::getIndEntry(int32_t index, Entry* entry) {
  if (!assureLoaded() || index < 0 || index >= std::ssize(entries_)) return false;
  *entry = entries_[index];
  return true;
}

bool CPersistentAutoCollectionServerList::addUnique(const Entry& entry) {
  if (!assureLoaded()) return false;
  if (getIndex(entry.uniqueID) >= 0) return true;
  auto entries = entries_;
  entries.push_back(entry);
  return saveListToPrefs(std::move(entries));
}

bool CPersistentAutoCollectionServerList::removeUnique(const CXString& uniqueID) {
  if (!assureLoaded()) return false;
  const int32_t index = getIndex(uniqueID);
  if (index < 0) return true;
  auto entries = entries_;
  entries.erase(entries.begin() + index);
  return saveListToPrefs(std::move(entries));
}

bool CPersistentAutoCollectionServerList::removeDuplicateServerEntries_Temp() {
  if (!assureLoaded()) return false;
  std::vector<Entry> kept;
  for (const Entry& entry : entries_) {
    const auto first = std::ranges::find_if(
        kept, [&](const Entry& other) { return other.server == entry.server && other.userName == entry.userName; });
    if (first == kept.end()) {
      kept.push_back(entry);
    } else {
      first->askPassword = first->askPassword || entry.askPassword;
    }
  }
  entries_ = std::move(kept);
  return true;
}

bool CPersistentAutoCollectionServerList::destroy() {
  const CPrefs prefs;
  return !prefs.prefValueExists(kPreference) || prefs.prefDeleteValue(kPreference);
}

bool CPersistentAutoCollectionServerList::assureLoaded() {
  if (loaded_) return true;
  OwnedHandle scrambled;
  if (!CPrefs().getPrefHdl(kPreference, scrambled.out())) return false;
  auto entries = scrambled.size() == 0 ? std::vector<Entry>() : readEntries(scrambled);
  if (entries) entries_ = std::move(*entries);
  loaded_ = entries.has_value();
  return loaded_;
}

bool CPersistentAutoCollectionServerList::saveListToPrefs(std::vector<Entry> entries) {
  const auto list = newListPack();
  if (!list) return false;
  for (const Entry& entry : entries) {
    const auto item =
        packs::record(kIDKey, entry.uniqueID, kServerKey, entry.server, kUserKey, entry.userName, kPasswordKey,
                      entry.askPassword ? CXString() : entry.password, kAskKey, entry.askPassword);
    if (!item || FAILED(list->listAppendPack(item))) return false;
  }
  const std::vector<uint8_t> plain = packs::bytes(list);
  const OwnedHandle scrambled = OwnedHandle::create();
  if (!scrambled || !uscEncryptText(uscPasswordKey(), plain.data(), static_cast<int32_t>(plain.size()), scrambled) ||
      !CPrefs().setPrefHdl(kPreference, scrambled)) {
    return false;
  }
  entries_ = std::move(entries);
  return true;
}

int32_t CPersistentAutoCollectionServerList::getIndex(const CXString& uniqueID) const {
  const auto found = std::ranges::find(entries_, uniqueID, &Entry::uniqueID);
  return found == entries_.end() ? -1 : static_cast<int32_t>(found - entries_.begin());
}

/*
 * Reads and writes single values and lists of texts under string keys in the settings of the
 * session's preferences. Each call fetches the settings anew, so a changed session takes effect at
 * once; without settings, reads give their fallback and writes return false. A list is stored as
 * its length under the key itself and one text under each numbered key.
 */
#include "apps/folionix/records/common_collection_data.h"

#include "model/session/pictara_session.h"
#include "services/preferences/preferences.h"
#include "services/preferences/setting_list.h"

namespace {

constexpr char16_t kSettingsName[] = u"com.orvid.application.pictara";

// The entry at index 2 of the key "Find" is stored under "Find.2".
CXString entryKey(const CXString& key, int32_t index) { return key + u"." + CXString(index); }

}  // namespace

// Null when the session has no preferences or these have no such settings, so callers must check.
CRefPtr<CLRUSettings> CCommonCollectionData::Settings() const {
  CRefPtr<CPreferences> preferences;
  CRefPtr<CLRUSettings> settings;
  if (session_->getPreferences(preferences.out())) preferences->getModuleLRUSettings(kSettingsName, settings.out());
  return settings;
}

int32_t CCommonCollectionData::GetLRUValue(const CXString& key, int32_t fallback) const {
  const auto settings = Settings();
  return settings ? settings->getOptionIntegerValue(key).value_or(fallback) : fallback;
}

CXString CCommonCollectionData::GetLRUText(const CXString& key, const CXString& fallback) const {
  const auto settings = Settings();
  return settings ? settings->getOptionStringValue(key).value_or(fallback) : fallback;
}

bool CCommonCollectionData::SetLRUValue(const CXString& key, int32_t value) {
  const auto settings = Settings();
  return settings && settings->setOptionIntegerValue(key, value) && settings->writeBack();
}

bool CCommonCollectionData::SetLRUText(const CXString& key, const CXString& text) {
  const auto settings = Settings();
  return settings && settings->setOptionStringValue(key, text) && settings->writeBack();
}

std::vector<CXString> CCommonCollectionData::GetPrefStringList(const CXString& key) const {
  std::vector<CXString> list;
  const auto settings = Settings();
  const int32_t count = settings ? settings->getOptionIntegerValue(key).value_or(0) : 0;
  for (int32_t index = 0; index < count; ++index) {
    const auto entry = settings->getOptionStringValue(entryKey(key, index));
    // A missing entry ends the list early, and those before it are still returned.
    if (!entry) break;
    list.push_back(*entry);
  }
  return list;
}

bool CCommonCollectionData::AddToPrefStringList(const CXString& key, const CXString& text, int32_t most) {
  std::vector<CXString> list = GetPrefStringList(key);
  std::erase_if(list, [&](const CXString& entry) { return entry.compareTo(text, kCompareIgnoreCase) == 0; });
  list.push_back(text);
  // With `most` at 3, adding D to A, B, C leaves B, C, D, while adding b leaves A, C, b.
  if (std::ssize(list) > most) list.erase(list.begin(), list.end() - most);

  const auto settings = Settings();
  if (!settings) return false;
  int32_t count = 0;
  for (const CXString& entry : list) {
    if (!settings->setOptionStringValue(entryKey(key, count++), entry)) return false;
  }
  // The length is written after the texts it counts. Old texts behind it may remain, but reading
  // stops at the length.
  return settings->setOptionIntegerValue(key, count) && settings->writeBack();
}

#include "apps/folionix/records/common_collection_data.h"

#include "model/session/pictara_session.h"
#include "services/preferences/preferences.h"
#include "services/preferences/setting_list.h"

namespace {

constexpr char16_t kSettingsName[] = u"com.orvid.application.pictara";

}  // namespace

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

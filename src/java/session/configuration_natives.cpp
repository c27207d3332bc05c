#include "base/settings/prefs.h"
#include "java/peers.h"

namespace {

/// The preference behind a key of the configuration files; any other key names one itself.
struct Setting {
  explicit Setting(const CXString& key) : preference(key.toUtf8()) {
    isKnown = CPrefs().getConfigInfo(key, &preference, &text, &number);
  }

  std::string preference;
  CXString text;
  uint32_t number = 0;
  bool isKnown;
};

bool getText(const CXString& key, std::optional<CXString>* value) {
  const Setting setting(key);
  if (setting.isKnown || CPrefs().prefValueExists(setting.preference)) {
    *value = CPrefs().getPrefString(setting.preference, setting.text);
  }
  return true;
}

int32_t getNumber(const CXString& key) {
  constexpr uint32_t kUnknown = UINT32_MAX;
  const Setting setting(key);
  return static_cast<int32_t>(CPrefs().getPrefInteger(setting.preference, setting.isKnown ? setting.number : kUnknown));
}

bool getSwitch(const CXString& key, bool* value) {
  const Setting setting(key);
  *value = CPrefs().getPrefBool(setting.preference, setting.isKnown && setting.number != 0);
  return true;
}

constexpr JavaMethod kNatives[] = {
    {java::Configuration::getStringValue1, native<getText>()},
    {java::Configuration::getIntegerValue1, native<getNumber>()},
    {java::Configuration::getBooleanValue1, native<getSwitch>()},
};

}  // namespace

CJNIClassRegistration java::Configuration::registration = javaClass<java::Configuration, kNatives>();

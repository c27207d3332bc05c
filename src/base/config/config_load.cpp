// Copies the configuration file into the preferences.
#include <cerrno>

#include "base/config/common_preferences.h"
#include "base/config/config_file.h"
#include "base/config/config_keys.h"
#include "base/notify/updates.h"
#include "base/pack/pack.h"
#include "base/settings/prefs.h"
#include "base/system/system_paths.h"
#include "base/text/number_text.h"
#include "platform/system/file_system.h"

namespace config {
namespace {

bool appendPlace(Pack& places, const CXString& name, const CXString& path) {
  Pack place = Pack::record();
  return place.putString(kPlaceName, name.view()) && place.putString(kPlacePath, path.view()) &&
         places.appendPack(place);
}

int32_t toInteger(const CXString& value) { return text::parseInteger(value.toUtf8()); }

/// Editors that format a file give long values lines of their own.
CXString valueOf(IDOMElement* element) { return xml::textOf(element).trimmed(); }

/// Gathers all values and stores them at once, so that no other process sees the defaults in between.
class Loader {
 public:
  explicit Loader(const Role& role) : uri_(role.namespaceURI) { setDefaults(); }

  void read(IDOMElement* element) {
    if (xml::namespaceOf(element) != uri_) return;
    const std::string name = xml::nameOf(element).toUtf8();
    if (name == kFavorites.name) return readPlaces(element, kFavorites);
    if (name == kBaseWebURLs.name) return readPlaces(element, kBaseWebURLs);

    const CXString value = valueOf(element);
    if (const Key* key = findKey(name)) {
      if (!value.isEmpty()) readSetting(*key, value);
      return;
    }

    const CXString text = xml::textOf(element);
    CXString preference;
    if (text.isEmpty() || FAILED(element->getAttribute(u"key", &preference))) return;
    if (name == "String") values_.setString(preference.toUtf8(), text);
    if (name == "Integer") values_.setInteger(preference.toUtf8(), toInteger(value));
  }

  void store() const { values_.store(); }

 private:
  void setDefaults() {
    for (const Key* key : allKeys()) {
      if (key->isText()) {
        values_.setString(key->preference, key->defaultText);
      } else {
        values_.setInteger(key->preference, key->defaultInteger);
      }
    }
    values_.setInteger(kPortGiven, 0);
    values_.setInteger(kCacheSizeGiven, 0);
    values_.setBinary(kGuestData, {});

    Pack favorites = Pack::list();
    if (appendPlace(favorites, u"Catalogs", ospGetCatalogsDir()) && appendPlace(favorites, u"Logs", ospGetLogsDir())) {
      values_.setBinary(kFavorites.preference, favorites.bytes());
      values_.setBinary(kBaseWebURLs.preference, {});
    }
  }

  void readSetting(const Key& key, const CXString& value) {
    if (key.isText()) return values_.setString(key.preference, value);
    const int32_t number = toInteger(value);
    if (number < key.lowest || number > key.highest) return;
    values_.setInteger(key.preference, number);
    if (&key == &kPortNumber) values_.setInteger(kPortGiven, 1);
    if (&key == &kCacheSize) values_.setInteger(kCacheSizeGiven, 1);
  }

  void readPlaces(IDOMElement* element, const PlaceList& list) {
    Pack places = Pack::list();
    for (IDOMElement* entry : xml::childElements(element)) {
      if (xml::namespaceOf(entry) != uri_) continue;
      CXString name;
      if (FAILED(entry->getAttribute(u"name", &name)) || !appendPlace(places, name, valueOf(entry))) return;
    }
    // A server with an empty list opens all volumes, which is not what somebody means who writes a folder into it, or
    // makes a comment of the only one.
    bool isMeant = true;
    for (auto child = xml::firstChild(element); child; child = xml::nextSibling(child)) {
      isMeant &= xml::typeOf(child) == DOMNodeType::kText && xml::valueOf(child).trimmed().isEmpty();
    }
    if (places.view().count() > 0 || isMeant) values_.setBinary(list.preference, places.bytes());
  }

  const CXString uri_;
  PrefsBatch values_;
};

}  // namespace
}  // namespace config

bool CCommonPreferences::load() {
  const config::Role& role = config::currentRole();
  const auto root = config::readRootElement(role);
  // While the file can't be read, or has a slip of whoever edits it, the defaults must not replace what was read last,
  // such as the password. A running server goes by that, too.
  if (!root && !platform::meansMissing(errno)) return false;
  const auto settings = xml::childElements(root);
  config::Loader loader(role);
  for (IDOMElement* setting : settings) loader.read(setting);
  loader.store();
  umsDoUpdate(update_kind::kPreferencesChanged, 0);
  return !settings.empty();
}

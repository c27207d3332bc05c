// Writes the preferences back into the configuration file, leaving whatever else it holds.
#include <algorithm>

#include "base/config/common_preferences.h"
#include "base/config/config_file.h"
#include "base/config/config_keys.h"
#include "base/pack/pack_view.h"
#include "base/settings/prefs.h"

namespace config {
namespace {

/// Nothing for a setting that has its default, which the file leaves out.
std::optional<CXString> textToSave(const Key& key) {
  if (key.isText()) {
    CXString text = key.text();
    return text == key.defaultText ? std::nullopt : std::optional(std::move(text));
  }
  const int32_t number = key.integer();
  bool isDefault = number == key.defaultInteger;
  if (&key == &kPortNumber || &key == &kRemoteAdminPortNumber) isDefault = false;
  if (&key == &kCacheSize) isDefault = CPrefs().getPrefInteger(kCacheSizeGiven, 0) == 0;
  return isDefault ? std::nullopt : std::optional(CXString(number));
}

class Saver {
 public:
  Saver(IDOMElement* root, const Role& role) : root_(root), role_(role) { root->ownerDocument(document_.out()); }

  bool save() {
    return std::ranges::all_of(allKeys(), [&](const Key* key) { return putSetting(*key); }) && putPlaces(kFavorites) &&
           putPlaces(kBaseWebURLs) && write();
  }
  bool save(const Key& setting) { return putSetting(setting) && write(); }

 private:
  bool write() { return xmlWriteConfigFile(document_, role_.folder, role_.fileName); }

  bool putSetting(const Key& key) {
    const auto text = textToSave(key);
    if (!text) return put(key.name, nullptr);
    const auto element = newElement(key.name);
    return xml::insertText(element, *text) && put(key.name, element);
  }

  bool putPlaces(const PlaceList& list) {
    OwnedHandle stored;
    if (!CPrefs().getPrefHdl(list.preference, stored.out())) return false;
    const PackView places(stored.get());
    if (places.count() == 0) {
      CPrefs().setPrefBinary(list.preference, nullptr, 0);
      return put(list.name, nullptr);
    }

    const auto element = newElement(list.name);
    for (const PackItem& place : places) {
      const auto entry = newElement(list.entryName);
      if (!xml::insertText(entry, place.value.getString(kPlacePath).value_or(u"")) ||
          FAILED(entry->setAttribute(u"name", place.value.getString(kPlaceName).value_or(u""))) ||
          FAILED(element->appendChild(entry))) {
        return false;
      }
    }
    return put(list.name, element);
  }

  CInterfacePtr<IDOMElement> newElement(std::string_view name) {
    CInterfacePtr<IDOMElement> element;
    document_->createElementNS(role_.namespaceURI, name, element.out());
    return element;
  }

  /// Takes the place of every element of that name, since a later one would win at the next load. Null only removes.
  bool put(std::string_view name, IDOMElement* element) {
    for (IDOMElement* old : xml::childElements(root_)) {
      if (xml::nameOf(old) != name || xml::namespaceOf(old) != role_.namespaceURI) continue;
      const HRESULT result =
          element ? root_->replaceChild(std::exchange(element, nullptr), old) : root_->removeChild(old);
      if (FAILED(result)) return false;
    }
    return !element || SUCCEEDED(root_->appendChild(element));
  }

  IDOMElement* const root_;
  const Role& role_;
  CInterfacePtr<IDOMDocument> document_;
};

}  // namespace
}  // namespace config

bool CCommonPreferences::save() {
  const config::Role& role = config::currentRole();
  const auto root = config::readRootElement(role);
  return root && config::Saver(root, role).save();
}

bool CCommonPreferences::save(const config::Key& setting) {
  const config::Role& role = config::currentRole();
  const auto root = config::readRootElement(role);
  return root && config::Saver(root, role).save(setting);
}

// The list of installed languages.
#include <algorithm>
#include <mutex>
#include <optional>
#include <vector>

#include "base/file/path.h"
#include "base/language/language.h"
#include "base/system/system_paths.h"
#include "base/xml/xml_files.h"
#include "base/xml/xml_nodes.h"
#include "interfaces/dom/dom.h"
#include "platform/system/file_system.h"

namespace {

using LanguageList = std::vector<tInstalledLanguage>;

LanguageList allLanguages() {
  LanguageList list;
  CXString code;
  for (uint8_t language = kLanguageNone; uiuLanguageIDToString(language, &code); ++language) {
    list.push_back({language, code, code + u"-Display", code + u"-InfoPList"});
  }
  return list;
}

std::mutex mutex;

LanguageList& installed() {
  static LanguageList list = allLanguages();
  return list;
}

const tInstalledLanguage* uiuFindLanguage(const LanguageList& list, uint8_t language) {
  const auto found = std::ranges::find(list, language, &tInstalledLanguage::language);
  return found != list.end() ? &*found : nullptr;
}

std::optional<tInstalledLanguage> uiuParseLocaleFile(const CXString& path) {
  CInterfacePtr<IDOMDocument> document;
  CInterfacePtr<IDOMElement> root;
  if (!xmlReadFile(path, document.out()) || !xmlGetFirstElement(document, root.out())) return std::nullopt;

  tInstalledLanguage described;
  for (const auto& element : xml::childElements(root)) {
    const auto content = xml::firstChild(element);
    if (!content) return std::nullopt;
    const CXString name = xml::nameOf(element);
    if (name == u"name") described.name = xml::valueOf(content);
    if (name == u"iso639") described.isoCode = xml::valueOf(content);
    if (name == u"infoplist") described.infoList = xml::valueOf(content);
  }
  if (described.name.isEmpty() || described.infoList.isEmpty()) return std::nullopt;
  if (!uiuStringToLanguageID(described.isoCode, &described.language)) return std::nullopt;
  return described;
}

}  // namespace

void uiuInitLanguages() {
  const std::scoped_lock guard(mutex);
  installed() = allLanguages();
}

void uiuParseLocales() {
  static std::once_flag parsed;
  std::call_once(parsed, [] { uiuParseLocaleFolder(ofiAppendFileOrFolder(ospGetConfDir(), u"locales")); });
}

void uiuParseLocaleFolder(const CXString& folder) {
  LanguageList found;
  for (const CXString name : platform::listFolder(nativePath(folder)).value_or(std::vector<std::string>())) {
    if (!name.endsWith(u".xml", kCompareIgnoreCase)) continue;
    const auto described = uiuParseLocaleFile(ofiAppendFileOrFolder(folder, name));
    if (!described) continue;
    if (found.empty()) found.push_back({kLanguageNone, u"--", u"*NoLanguage*", u"*NoLanguage*"});
    if (!uiuFindLanguage(found, described->language)) found.push_back(*described);
  }
  const std::scoped_lock guard(mutex);
  if (!found.empty()) installed() = std::move(found);
}

int32_t uiuGetLanguageCount() {
  const std::scoped_lock guard(mutex);
  return static_cast<int32_t>(installed().size());
}

uint8_t uiuGetIndLanguage(uint32_t index) {
  const std::scoped_lock guard(mutex);
  return index < installed().size() ? installed()[index].language : uint8_t{kLanguageNone};
}

bool uiuGetLanguageData(uint8_t language, tInstalledLanguage* data) {
  const std::scoped_lock guard(mutex);
  const tInstalledLanguage* found = uiuFindLanguage(installed(), language);
  if (found) *data = *found;
  return found != nullptr;
}

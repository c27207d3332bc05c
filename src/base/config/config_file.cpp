#include "base/config/config_file.h"

#include "base/config/common_preferences.h"
#include "base/error/error.h"
#include "base/file/path.h"
#include "base/language/language.h"
#include "base/product/product_info.h"
#include "platform/system/file.h"

namespace config {

const Role& currentRole() { return productInfo().isAnyServer() ? kServer : kClient; }

CInterfacePtr<IDOMElement> readRootElement(const Role& role) {
  CInterfacePtr<IDOMDocument> document;
  CInterfacePtr<IDOMElement> root;
  if (xmlReadConfigFile(role.fileName, role.folder, document.out())) xmlGetFirstElement(document, root.out());
  return root;
}

}  // namespace config

uint8_t prescanConfiguredLanguage() {
  constexpr std::string_view kStartTag = "<ns:Language>";
  constexpr std::string_view kEndTag = "</ns:Language>";

  const ErrorSilencer silent;
  const config::Role& role = config::currentRole();
  auto text = platform::readFile(nativePath(configFilePath(role.folder, role.fileName)));
  if (!text) text = platform::readFile(nativePath(configFilePath(ConfigFolder::kCommon, role.fileName)));
  if (!text) return kLanguageEnglish;

  const size_t start = text->find(kStartTag);
  const size_t end = text->find(kEndTag);
  if (end == std::string::npos || start > end) return kLanguageEnglish;
  uint8_t language = kLanguageNone;
  const std::string code = text->substr(start + kStartTag.size(), end - start - kStartTag.size());
  return uiuCharBufToLanguageID(code, &language) ? language : uint8_t{kLanguageEnglish};
}

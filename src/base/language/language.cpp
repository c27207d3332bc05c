// Language codes, and the languages in force.
#include "base/language/language.h"

#include <array>
#include <atomic>

#include "base/com/registry.h"
#include "base/config/common_preferences.h"
#include "base/config/config_keys.h"
#include "base/product/product_info.h"
#include "base/resources/resource_strings.h"
#include "base/text/code_page.h"
#include "base/text/number_text.h"
#include "interfaces/dom/dom.h"

namespace {

/// By language number.
constexpr std::array<std::string_view, kLanguageSami + 1> kCodes = {"--",    "en", "de", "ja", "fr", "it",  "pt",
                                                                    "es",    "nl", "ko", "el", "pl", "cs",  "zh_TW",
                                                                    "zh_CN", "da", "no", "ar", "sv", "nno", "smi"};

thread_local uint8_t threadLanguage = kLanguageNone;
std::atomic<uint8_t> processLanguage = kLanguageNone;
std::atomic<uint8_t> inputLanguage = kLanguageNone;

/// The product names the file, and a component parses it. A load without either would store only the defaults.
bool canReadConfiguration() {
  const ProductInfo* info = nullptr;
  bool isSet = false;
  updGetInfo(&info, &isSet);
  return isSet && createInstance<IDOMImplementation>(CLSID_DOMImplementation);
}

bool claimProcessLanguage(uint8_t language) {
  uint8_t expected = kLanguageNone;
  return processLanguage.compare_exchange_strong(expected, language);
}

void chooseCodePage() {
  const CXString codePage = config::kCodePage.text();
  if (codePage.isEmpty()) {
    oiuSetCodePageByLanguage(uiuGetInputLanguage());
  } else {
    oiuSetCodePage(text::parseInteger(codePage.trimmed().toUtf8()));
  }
}

void readConfiguredLanguages() {
  // Loading the configuration needs texts, and so a language: the pre-scanned one serves meanwhile,
  // for other threads too.
  const uint8_t prescanned = prescanConfiguredLanguage();
  if (!claimProcessLanguage(prescanned != kLanguageNone ? prescanned : uint8_t{kLanguageEnglish})) return;
  CCommonPreferences::load();

  uint8_t language = kLanguageNone;
  uiuStringToLanguageID(config::kLanguage.text(), &language);
  processLanguage = language != kLanguageNone ? language : uint8_t{kLanguageEnglish};
  inputLanguage = kLanguageNone;
  chooseCodePage();
}

}  // namespace

bool uiuCharBufToLanguageID(std::string_view text, uint8_t* language) {
  for (uint8_t number = 0; number < kCodes.size(); ++number) {
    if (!text.starts_with(kCodes[number])) continue;
    *language = number;
    return true;
  }
  return false;
}

bool uiuStringToLanguageID(const CXString& text, uint8_t* language) {
  return uiuCharBufToLanguageID(text.toUtf8(), language);
}

bool uiuLanguageIDToString(uint8_t language, CXString* code) {
  if (language < kCodes.size()) *code = kCodes[language];
  return language < kCodes.size();
}

void uiuSetModuleDefaultLanguage(uint8_t language) {
  threadLanguage = language;
  claimProcessLanguage(language);
}

uint8_t uiuGetModuleDefaultLanguage() {
  if (threadLanguage != kLanguageNone) return threadLanguage;
  if (processLanguage == kLanguageNone && canReadConfiguration()) readConfiguredLanguages();
  const uint8_t language = processLanguage;
  return language != kLanguageNone ? language : uint8_t{kLanguageEnglish};
}

uint8_t oiuGetModuleDefaultLanguage() { return uiuGetModuleDefaultLanguage(); }

uint8_t uiuGetInputLanguage() {
  if (const uint8_t known = inputLanguage; known != kLanguageNone) return known;
  // Asked first, since it may load the configuration that names the input language.
  uint8_t language = uiuGetModuleDefaultLanguage();
  uiuStringToLanguageID(config::kInputLanguage.text(), &language);
  return inputLanguage = language;
}

bool uiuInvalidateModuleDefaultLanguage() {
  processLanguage = kLanguageNone;
  inputLanguage = kLanguageNone;
  rsrcDisposeStringListCache();
  return rsrcInitStringListCache();
}

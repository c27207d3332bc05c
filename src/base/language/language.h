// The languages of the user interface: their numbers and codes, which are installed, and which is
// in force for the process and for each thread. Safe to call from any thread.
#pragma once

#include <cstdint>
#include <string_view>

#include "base/text/cxstring.h"

/// These numbers are stored in catalogs.
enum Language : uint8_t {
  kLanguageNone = 0,
  kLanguageEnglish,
  kLanguageGerman,
  kLanguageJapanese,
  kLanguageFrench,
  kLanguageItalian,
  kLanguagePortuguese,
  kLanguageSpanish,
  kLanguageDutch,
  kLanguageKorean,
  kLanguageGreek,
  kLanguagePolish,
  kLanguageCzech,
  kLanguageTraditionalChinese,
  kLanguageSimplifiedChinese,
  kLanguageDanish,
  kLanguageNorwegian,
  kLanguageArabic,
  kLanguageSwedish,
  kLanguageNynorsk,
  kLanguageSami,
};

struct tInstalledLanguage {
  uint8_t language = kLanguageNone;
  CXString isoCode;
  CXString name;
  CXString infoList;
};

/// The first language whose code is a prefix of the text.
bool uiuCharBufToLanguageID(std::string_view text, uint8_t* language);
bool uiuStringToLanguageID(const CXString& text, uint8_t* language);
bool uiuLanguageIDToString(uint8_t language, CXString* code);

/// Makes every known language installed, which is also the state at the start.
void uiuInitLanguages();
/// Once a process: narrows the installed languages to those described in conf/locales, if any.
void uiuParseLocales();
void uiuParseLocaleFolder(const CXString& folder);
int32_t uiuGetLanguageCount();
/// 0 for an index out of range.
uint8_t uiuGetIndLanguage(uint32_t index);
bool uiuGetLanguageData(uint8_t language, tInstalledLanguage* data);

/// Sets the calling thread's language, and the process's when that has none yet.
void uiuSetModuleDefaultLanguage(uint8_t language);
/// The thread's language, else the process's, which is read from the configuration on first use.
uint8_t uiuGetModuleDefaultLanguage();
uint8_t oiuGetModuleDefaultLanguage();
uint8_t uiuGetInputLanguage();
/// Forgets the process's languages and the loaded texts, so that a new setting takes effect.
bool uiuInvalidateModuleDefaultLanguage();

#include "base/java/native.h"
#include "base/language/language.h"

using Descriptor = java::LanguageManager_LanguageDescriptor;
CJNIClassRegistration Descriptor::registration = javaClass<Descriptor>();

template <>
struct jni::Value<tInstalledLanguage> {
  using Java = jobject;
  static constexpr Type kType{"", Descriptor::kClass};
  static bool write(JNIEnv* env, const tInstalledLanguage& language, jobject* result) {
    jstring code = nullptr;
    jstring name = nullptr;
    jstring info = nullptr;
    if (!to_jstring(env, language.isoCode, &code) || !to_jstring(env, language.name, &name) ||
        !to_jstring(env, language.infoList, &info)) {
      return false;
    }
    *result = newJavaObject(env, Descriptor::registration, jint{language.language}, code, name, info);
    return *result != nullptr;
  }
};

namespace {

bool getLocale(uint8_t language, CXString* locale) {
  return uiuLanguageIDToString(language, locale) || reportError(Error::kBadArgument);
}

bool getDescriptor(uint8_t language, tInstalledLanguage* descriptor) {
  return uiuGetLanguageData(language, descriptor) || reportError(Error::kBadArgument);
}

constexpr JavaMethod kNatives[] = {
    {java::LanguageManager::countAvailableLanguages, native<uiuGetLanguageCount>()},
    {java::LanguageManager::getLanguageID, native([](uint32_t index) { return int32_t{uiuGetIndLanguage(index)}; })},
    {java::LanguageManager::getLocaleForLanguageID, native<getLocale>()},
    {java::LanguageManager::getLocaleDescriptorLanguageID, native<getDescriptor>()},
};

}  // namespace

CJNIClassRegistration java::LanguageManager::registration = javaClass<java::LanguageManager, kNatives>();

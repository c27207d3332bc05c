// The classes whose natives are still to come. Whoever writes those of a class removes it here: each class is
// registered exactly once, or the library does not link.
#include "java/api.h"

namespace {

template <class Class>
CJNIClassRegistration withoutNatives() {
  return {Class::kClass, {}, Class::kCalledMembers};
}

}  // namespace

// String lists, groups and languages
CJNIClassRegistration java::LanguageManager::registration = withoutNatives<java::LanguageManager>();

// Modules
CJNIClassRegistration java::DBEngineModule::registration = withoutNatives<java::DBEngineModule>();
CJNIClassRegistration java::ModuleRegistry::registration = withoutNatives<java::ModuleRegistry>();
CJNIClassRegistration java::NativeModule::registration = withoutNatives<java::NativeModule>();
CJNIClassRegistration java::NativeModules::registration = withoutNatives<java::NativeModules>();

// Pictures and the desktop
CJNIClassRegistration java::PlatformUtils::registration = withoutNatives<java::PlatformUtils>();

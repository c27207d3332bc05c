// The classes whose natives are still to come. Whoever writes those of a class removes it here: each class is
// registered exactly once, or the library does not link.
#include "java/api.h"

namespace {

template <class Class>
CJNIClassRegistration withoutNatives() {
  return {Class::kClass, {}, Class::kCalledMembers};
}

}  // namespace

// Servers
CJNIClassRegistration java::Server::registration = withoutNatives<java::Server>();
CJNIClassRegistration java::ServerCatalog::registration = withoutNatives<java::ServerCatalog>();
CJNIClassRegistration java::ServerCatalogs::registration = withoutNatives<java::ServerCatalogs>();

// String lists, groups and languages
CJNIClassRegistration java::Group::registration = withoutNatives<java::Group>();
CJNIClassRegistration java::Groups::registration = withoutNatives<java::Groups>();
CJNIClassRegistration java::LanguageManager::registration = withoutNatives<java::LanguageManager>();

// User management
CJNIClassRegistration java::AuthenticationManager::registration = withoutNatives<java::AuthenticationManager>();

// User contexts and permissions
CJNIClassRegistration java::UserContext::registration = withoutNatives<java::UserContext>();
CJNIClassRegistration java::UserPermission::registration = withoutNatives<java::UserPermission>();
CJNIClassRegistration java::UserPermissions::registration = withoutNatives<java::UserPermissions>();

// Modules
CJNIClassRegistration java::DBEngineModule::registration = withoutNatives<java::DBEngineModule>();
CJNIClassRegistration java::ModuleRegistry::registration = withoutNatives<java::ModuleRegistry>();
CJNIClassRegistration java::NativeModule::registration = withoutNatives<java::NativeModule>();
CJNIClassRegistration java::NativeModules::registration = withoutNatives<java::NativeModules>();

// Pictures and the desktop
CJNIClassRegistration java::PlatformUtils::registration = withoutNatives<java::PlatformUtils>();

// Preferences
CJNIClassRegistration java::NotifyPrefs::registration = withoutNatives<java::NotifyPrefs>();
CJNIClassRegistration java::PreferencesImpl::registration = withoutNatives<java::PreferencesImpl>();

// Activity monitor
CJNIClassRegistration java::ActivityMonitor::registration = withoutNatives<java::ActivityMonitor>();

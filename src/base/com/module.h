// What makes a shared object a component server. One file of the module holds its class table:
//
//   constexpr ComponentClass kClasses[] = {
//       componentClass<CPNGFilter>(CLSID_PNGFilter, "Orvid.Filter.PNG.1", "Orvid PNG Filter", CATID_Filter),
//   };
//   FOLIONIX_COMPONENT_MODULE(kClasses)
//
// Every class may be created and called on any thread.
#pragma once

#include <span>

#include "interfaces/com/component_registry.h"
#include "platform/com/class_factory.h"

namespace com_module {

/// The table must lie in the module: its address tells which file that is.
HRESULT registerClasses(std::span<const ComponentClass> classes);
HRESULT unregisterClasses(std::span<const ComponentClass> classes);
HRESULT getClassObject(std::span<const ComponentClass> classes, const CLSID& id, const IID& iid, void** factory);

}  // namespace com_module

#define FOLIONIX_ENTRY_POINT extern "C" __attribute__((visibility("default"))) HRESULT

/// Defines the four entry points. Objects are not counted, so a module never agrees to be unloaded.
#define FOLIONIX_COMPONENT_MODULE(classes)                                                  \
  FOLIONIX_ENTRY_POINT DllCanUnloadNow() { return S_FALSE; }                                \
  FOLIONIX_ENTRY_POINT DllGetClassObject(const CLSID& id, const IID& iid, void** factory) { \
    return com_module::getClassObject(classes, id, iid, factory);                           \
  }                                                                                         \
  FOLIONIX_ENTRY_POINT DllRegisterServer() { return com_module::registerClasses(classes); } \
  FOLIONIX_ENTRY_POINT DllUnregisterServer() { return com_module::unregisterClasses(classes); }

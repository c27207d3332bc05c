#include "base/com/module.h"

#include <algorithm>

#include "base/com/registry.h"
#include "platform/system/folders.h"

namespace com_module {

HRESULT registerClasses(std::span<const ComponentClass> classes) {
  const std::string path = platform::modulePathOf(classes.data());
  for (const ComponentClass& row : classes) {
    const std::span<const GUID> categories(&row.category, row.category.isNull() ? 0 : 1);
    com_getComponentRegistryInterface()->Register(path, row.id, row.progID, row.displayName, categories);
    comregSetCurrentClass(row.id);
    comregSetCurrentClassValue("InprocServer32", "ThreadingModel", "Both");
  }
  return S_OK;
}

HRESULT unregisterClasses(std::span<const ComponentClass> classes) {
  for (const ComponentClass& row : classes) com_getComponentRegistryInterface()->Unregister(row.id, row.progID);
  return S_OK;
}

HRESULT getClassObject(std::span<const ComponentClass> classes, const CLSID& id, const IID& iid, void** factory) {
  const auto row = std::ranges::find(classes, id, &ComponentClass::id);
  if (row == classes.end()) return CLASS_E_CLASSNOTAVAILABLE;
  return newClassFactory(*row)->QueryInterface(iid, factory);
}

}  // namespace com_module

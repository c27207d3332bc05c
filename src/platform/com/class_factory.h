// How a module describes the classes that can be created by class id, and the factory that creates them.
#pragma once

#include "platform/com/com_object.h"

struct IClassFactory : IUnknown {
  using Base = IUnknown;
  static constexpr IID kIID = "00000001-0000-0000-C000-000000000046"_guid;

  /// Makes a new object and hands out its interface `iid`. May be called by several threads at once.
  virtual HRESULT CreateInstance(const IID& iid, void** object) = 0;
};

/// One row of a module's class table.
struct ComponentClass {
  CLSID id;
  const char* progID;
  const char* displayName;
  GUID category;  ///< null for none
  HRESULT (*create)(const IID& iid, void** object);
};

/// The row for a class that derives from `ComObject<>` and has a default constructor.
template <class T>
constexpr ComponentClass componentClass(const CLSID& id, const char* progID, const char* displayName,
                                        const GUID& category = GUID_NULL) {
  const auto create = [](const IID& iid, void** object) { return makeObject<T>()->QueryInterface(iid, object); };
  return {id, progID, displayName, category, create};
}

CInterfacePtr<IClassFactory> newClassFactory(const ComponentClass& row);

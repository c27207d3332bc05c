// The counted references of the object model. CRefPtr holds one, as CInterfacePtr does for a component.
#pragma once

#include "platform/com/interface_ptr.h"

struct IRef {
  virtual void AddRef() = 0;
  virtual void Release() = 0;

 protected:
  ~IRef() = default;
};

template <class T>
using CRefPtr = CInterfacePtr<T>;

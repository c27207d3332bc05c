// The plug-ins of an asset handling set: the stores and processors, then the filters.
#pragma once

#include "cataloging/assets/handling_set_object.h"
#include "platform/com/guid.h"

class CNativeModule;

class CNativeModules final : public HandlingSetObject {
 public:
  CNativeModules() : HandlingSetObject("NativeModules") {}

  bool countNativeModules(int32_t* count) const;
  bool getNativeModule(int32_t index, CNativeModule** module) const;
  bool getNativeModule(const CLSID& id, CNativeModule** module) const;
};

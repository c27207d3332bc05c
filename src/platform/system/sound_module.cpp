#include "platform/system/sound_module.h"

#include <dlfcn.h>

#include "platform/system/folders.h"

namespace sound {

Device* loadDevice() {
  static Device* const loaded = [] {
    const std::string library = platform::modulePathOf(&loaded);
    void* module = dlopen((library.substr(0, library.rfind('/') + 1) + kModuleName).c_str(), RTLD_LAZY);
    const auto entry =
        reinterpret_cast<decltype(&folionixSoundDevice)>(module ? dlsym(module, "folionixSoundDevice") : nullptr);
    return entry ? entry() : nullptr;
  }();
  return loaded;
}

}  // namespace sound

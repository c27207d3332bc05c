/*
 * Loads the FFmpeg module on the first call of loadBackend and keeps the answer, null included,
 * until the process ends.
 */
#include "platform/media/backend.h"

#include <dlfcn.h>

namespace media {
namespace {

constexpr char kModuleName[] = "folionix_media_ffmpeg.so";

/// The module lies beside this library.
std::string modulePath() {
  Dl_info self{};
  // The address of kModuleName lies in this library, so dladdr names its file: /lib/a.so gives
  // /lib/ plus the module's name.
  if (::dladdr(kModuleName, &self) == 0 || !self.dli_fname) return kModuleName;
  const std::string library = self.dli_fname;
  return library.substr(0, library.rfind('/') + 1) + kModuleName;
}

const Backend* openModule() {
  void* module = ::dlopen(modulePath().c_str(), RTLD_LAZY | RTLD_LOCAL);
  if (!module) return nullptr;
  const auto entry = reinterpret_cast<decltype(&folionixMediaBackend)>(::dlsym(module, "folionixMediaBackend"));
  return entry ? entry() : nullptr;
}

}  // namespace

const Backend* loadBackend() {
  static const Backend* const backend = openModule();
  return backend;
}

}  // namespace media

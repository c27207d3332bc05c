/*
 * Loads two shared libraries from the folder of the base library and collects their functions in
 * tables of pointers. A table is handed out only when the library and all functions bound here
 * were found, so callers test one pointer and not each function. The static locals make the first
 * call load and later calls reuse the result, also across threads. A failed load is kept too and
 * is not tried again.
 */
#include "plugins/stores/video/scenes/outside_libraries.h"

#include <dlfcn.h>

#include <optional>
#include <string>

#include "base/resources/module_resources.h"

namespace {

/// A library that lies beside the base library. No search path is consulted.
class Library {
 public:
  explicit Library(const char* name) {
    osFileSpec base;
    if (FAILED(GetModuleFileSpec(&base, "Orvid_Lib"))) return;
    const std::string path = base.toUtf8();
    // Keeps the folder with its slash and puts the name behind it. RTLD_NOW makes a library with
    // unresolved functions fail here and not in the middle of a later call.
    handle_ = dlopen((path.substr(0, path.rfind('/') + 1) + name + ".so").c_str(), RTLD_NOW);
    isComplete_ = handle_ != nullptr;
  }

  template <class Function>
  Library& bind(const char* name, Function*& function) {
    // The signature comes from the type of the table's field, and dlsym cannot check it, so the
    // fields must match the library. Once isComplete_ is false it stays false, so one missing name
    // spoils the whole chain.
    function = handle_ ? reinterpret_cast<Function*>(dlsym(handle_, name)) : nullptr;
    isComplete_ = isComplete_ && function;
    return *this;
  }
  bool isComplete() const { return isComplete_; }

 private:
  // The tables with its function pointers outlive this object, which is a local variable of the
  // load functions.
  void* handle_ = nullptr;  ///< Never closed.
  bool isComplete_ = false;
};

std::optional<ShotLibrary> loadShotLibrary() {
  ShotLibrary shots;
  Library library(kShotLibraryName);
  library.bind("ShotDetection_Initialize", shots.initialize)
      .bind("ShotDetection_ProcessFrame", shots.processFrame)
      .bind("ShotDetection_GetSceneCutData", shots.getSceneCutData)
      .bind("ShotDetection_DeInitialize", shots.deinitialize);
  return library.isComplete() ? std::optional(shots) : std::nullopt;
}

std::optional<DecoderLibrary> loadDecoderLibrary() {
  DecoderLibrary decoder;
  Library library(kDecoderLibraryName);
  library.bind("AVDecoder2_InitializeFile", decoder.initializeFile)
      .bind("AVDecoder2_InitializeStream", decoder.initializeStream)
      .bind("AVDecoder2_IsInitialized", decoder.isInitialized)
      .bind("AVDecoder2_Deinitialize", decoder.deinitialize)
      .bind("AVDecoder2_GetDimX", decoder.getDimX)
      .bind("AVDecoder2_GetDimY", decoder.getDimY)
      .bind("AVDecoder2_GetNextVideoFrame", decoder.getNextVideoFrame)
      .bind("AVDecoder2_GetVideoFrame", decoder.getVideoFrame)
      .bind("AVDecoder2_GetIndexData", decoder.getIndexData);
  return library.isComplete() ? std::optional(decoder) : std::nullopt;
}

}  // namespace

// The pointer leads into the static table. Callers share it and must not free it.
const ShotLibrary* findShotLibrary() {
  static const auto library = loadShotLibrary();
  return library ? &*library : nullptr;
}

const DecoderLibrary* findDecoderLibrary() {
  static const auto library = loadDecoderLibrary();
  return library ? &*library : nullptr;
}

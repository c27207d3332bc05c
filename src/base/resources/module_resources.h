// Which module the calling code belongs to, and where its texts are. Safe to call from any thread.
//
// Leave `module` out: the build gives every source file its module's name.
#pragma once

#include <string_view>

#include "base/text/cxstring.h"
#include "platform/com/hresult.h"

/// Names a string list of a module.
struct tRsrcFileRec {
  CXString listName = u"Strings";
  osFileSpec module;
};

/// The module's file name without folder and extension.
constexpr const char* GetModuleName(const char* module = FOLIONIX_MODULE) { return module; }

/// The module's list "Strings". The record lives as long as the process. A module that is not loaded is taken to lie
/// beside the base library.
const tRsrcFileRec* GetModuleRsrcFile(std::string_view module = FOLIONIX_MODULE);

HRESULT GetModuleFileSpec(osFileSpec* file, std::string_view module = FOLIONIX_MODULE);

/// A text of the module's list "Strings" in the language in force, as `CXString::loadRsrc` gives it. `id` is a number
/// or an enumerator.
template <class Id>
CXString moduleString(Id id, std::string_view module = FOLIONIX_MODULE) {
  return CXString::fromRsrc(GetModuleRsrcFile(module), static_cast<uint32_t>(id));
}

// Which plug-in the kit has been linked into. The kit is compiled once, so its code cannot use the name that the build
// gives to a plug-in's own files, and finds texts and reports errors through these. Safe to call from any thread.
#pragma once

#include <source_location>

#include "base/error/error.h"
#include "base/resources/module_resources.h"

namespace plug_in {

/// The file name of the module, without folder and extension.
const char* name();
const tRsrcFileRec* resources();

/// Numbers in every plug-in's string list: its name, a sentence for its about box, and what a store calls its assets.
inline constexpr int32_t kNameString = 100;
inline constexpr int32_t kDescriptionString = 101;
inline constexpr int32_t kAssetKindString = 103;
/// The kit brings these with it.
inline constexpr int32_t kAboutTitleString = 90000;
inline constexpr int32_t kFileTypeString = 90001;
inline constexpr int32_t kFileTypeDescriptionString = 90002;

/// A text of the plug-in; empty when it has none of that number.
CXString string(int32_t id, uint8_t language = 0);
/// The same, from the language in force when the wanted one lacks it.
CXString stringWithFallback(int32_t id, uint8_t language);

/// What the kit reports. Every plug-in's list has the messages, unless its own Strings.xml uses the number.
enum class KitError : int32_t {
  kOutOfMemory = 1,
  kUnsupportedDepth = 2,
  kBadBlock = 3,
  kNoImage = 5,
  kMovieUnreadable = 10,
};

Failure fail(KitError error, ErrorParameter parameter = {},
             std::source_location where = std::source_location::current());

}  // namespace plug_in

/// "1.2.3", or "1.2" when the last number is 0.
HRESULT GetModuleVersionString(CXString* version);

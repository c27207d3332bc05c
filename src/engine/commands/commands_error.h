// The errors and texts of the catalog commands. Each number is that of an entry in the engine's "Strings" list.
#pragma once

#include "engine/catalog/catalog_error.h"

enum class CommandError : int32_t {
  kDialogFailed = 4,
  kNoPlaceForPath = 6,
  kUnknownMessage = 8000,
  kNotACatalog = 8040,
  kNoPeer = 8046,
  kUnknownBackupKind = 8051,  ///< The parameter is the options text.
  kNoPathTyped = 8052,
};

enum class CommandText : int32_t {
  kInCurrentWindow = 15,
  kInNewWindow = 16,
  kNewPrompt = 9001,
  kOpenPrompt = 9002,
  kClonePrompt = 9003,
  kCopyPrompt = 9004,
  kBackupPrompt = 9006,
  kConvertTitle = 9007,
  kNewCatalogName = 9008,
  kOpenFilter = 9100,
  kSaveFilter = 9101,
  kBackupFilter = 9102,
  kConvertQuestion = 9201,
  kBytes = 9220,
  kKilobytes = 9221,
  kMegabytes = 9222,
  kEngineName = 9300,
  kServerFilePrompt = 9303,
  kReplaceQuestion = 9304,  ///< The parameter is the path, as in the next.
  kMayReplaceQuestion = 9305,
  kReplace = 9306,
};

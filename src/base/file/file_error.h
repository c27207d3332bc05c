// Turns the reason of a failed file operation into the library's file error.
#pragma once

#include "base/error/error.h"
#include "base/text/cxstring.h"

enum class FileError : int32_t { kHasChanged = 2021 };

/// Reports the error that `errno` stands for, or `fallback` when it has no code of its own, with
/// the path as the message's parameter. Always false.
bool failFileOperation(Error fallback, const CXString& path = {});

// The texts of the library's "Strings" list that name fields, modules and categories.
#pragma once

#include <cstdint>

#include "base/resources/module_resources.h"

enum class FieldText : uint32_t {
  kCategoriesField = 26,
  kNewField = 27,
  kUnknownModule = 32909,
  kCataloger = 32924,
  kNewCategory = 45219,
};

/// Language 0 is the one in force.
inline CXString fieldText(FieldText text, uint8_t language = 0) {
  return CXString::fromRsrc(GetModuleRsrcFile(), static_cast<uint32_t>(text), language);
}

// A field's value in the form of the field's type.
#pragma once

#include <cstdint>
#include <optional>
#include <variant>
#include <vector>

#include "base/text/cxstring.h"

enum class BaseType : int32_t;

struct DateValue {
  uint32_t seconds = 0;

  friend bool operator==(DateValue, DateValue) = default;
};

/// Of binary, picture and audio fields, as stored.
using BytesValue = std::vector<uint8_t>;
/// The IDs of entries of the field's string list.
using StringListValue = std::vector<int32_t>;

using FieldValue = std::variant<CXString, bool, int32_t, double, DateValue, BytesValue, StringListValue, int64_t>;

/// Nothing for an unknown type.
std::optional<FieldValue> emptyValueOf(BaseType type);

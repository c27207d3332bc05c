#include "model/record/field_value.h"

#include "interfaces/engine/master_table.h"

std::optional<FieldValue> emptyValueOf(BaseType type) {
  switch (type) {
    case BaseType::kString:
      return CXString();
    case BaseType::kBool:
      return false;
    case BaseType::kInteger:
      return int32_t();
    case BaseType::kReal:
      return double();
    case BaseType::kDate:
      return DateValue();
    case BaseType::kData:
    case BaseType::kPicture:
    case BaseType::kAudio:
      return BytesValue();
    case BaseType::kStringList:
      return StringListValue();
    case BaseType::kInt64:
      return int64_t();
  }
  return std::nullopt;
}

// The value of a picture field as the bytes of a JPEG file. No state.
#pragma once

#include <optional>

#include "model/record/field_value.h"

struct GUID;
struct IAssetInformation;
struct ICategories;

/// Both answer nothing, without a report, for a field that has no value.
std::optional<BytesValue> getPixmap(const GUID& field, IAssetInformation* record);
std::optional<BytesValue> getPixmap(const GUID& field, ICategories* categories, int32_t categoryID);

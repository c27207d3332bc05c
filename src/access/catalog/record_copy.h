// Copies the contents of one asset tag into another, which may belong to another catalog. Nothing is saved.
#pragma once

#include "platform/com/unknown.h"

struct ICategories;

namespace record_copy {

/// Those of the fields that both catalogs have. Another catalog has none of the records that this one is related to.
bool copyValues(IUnknown* source, IUnknown* target);
/// What tells values that people have entered from those of the asset.
bool copyAssetNotes(IUnknown* source, IUnknown* target);
/// By path; categories that the target lacks are made.
bool copyCategories(IUnknown* source, ICategories* sourceCategories, IUnknown* target, ICategories* targetCategories);
bool copyPermissions(IUnknown* source, IUnknown* target);

}  // namespace record_copy

// Short ways for the operations to look at a record and to store it.
#pragma once

#include "cataloging/run/asset_helpers.h"
#include "interfaces/fields/built_in_fields.h"
#include "interfaces/fields/common_fields.h"
#include "interfaces/options/options.h"
#include "interfaces/users/permission_names.h"
#include "model/session/app_env.h"
#include "operations/saving/record_saving.h"
#include "operations/selection/selected_record.h"
#include "services/permissions/permission_helper.h"

namespace selection {

inline bool hasField(ICatalog* catalog, const GUID& field) {
  CInterfacePtr<ITableLayout> layout;
  return SUCCEEDED(catalog->getRecordLayout(layout.out())) && cataloging::hasField(layout, field);
}

inline bool hasValue(const SelectedRecord& record, const GUID& field) {
  return cataloging::hasValue(record.values, field);
}

/// Whether a value can be written to the field.
inline bool takesValue(const SelectedRecord& record, const GUID& field) {
  return cataloging::wants(record.values, field);
}

inline bool setLongIfTaken(const SelectedRecord& record, const GUID& field, int32_t value) {
  return !takesValue(record, field) || SUCCEEDED(record.values->setLong(field, value));
}

inline bool save(const SelectedRecord& record, tWriteMetaMode mode = tWriteMetaMode::kMayAsk) {
  return duSaveAssetTag(record.env, record.tag, mode, true);
}

inline bool may(const SelectedRecord& record, const CXString& right) {
  return CPermissionHelper::hasPermission(record.session, record.tag.get(), right);
}

/// As `may`, and reports a denial.
inline bool require(const SelectedRecord& record, const CXString& right) {
  return CPermissionHelper::checkPermission(record.session, record.tag.get(), right);
}

/// Whether the user may have the record name its asset elsewhere, which takes a right of its own. Reports a denial.
inline bool requireToRelocate(const SelectedRecord& record) {
  return require(record, permission::kModifyRecords) && require(record, permission::kModifyRecordAssetReference);
}

/// Whether an integer option of the handling set can be read and is 0.
inline bool optionIsZero(CAppEnv* env, const GUID& option) { return cataloging::integerOption(env, option) == 0; }

}  // namespace selection

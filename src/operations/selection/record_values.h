// Short ways for the operations to look at a record and to store it.
#pragma once

#include "interfaces/catalog/table_layout.h"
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
  bool exists = false;
  return SUCCEEDED(catalog->getRecordLayout(layout.out())) && SUCCEEDED(layout->hasField(field, &exists)) && exists;
}

/// False too when the catalog lacks the field.
inline bool hasValue(ICatalog* catalog, IAssetInformation* values, const GUID& field) {
  bool present = false;
  return hasField(catalog, field) && SUCCEEDED(values->hasValue(field, &present)) && present;
}

inline bool hasValue(const SelectedRecord& record, const GUID& field) {
  return hasValue(record.catalog, record.values, field);
}

/// Whether a value can be written to the field.
inline bool takesValue(const SelectedRecord& record, const GUID& field) {
  bool available = false;
  return hasField(record.catalog, field) && SUCCEEDED(record.values->isFieldAvailable(field, &available)) && available;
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

/// Whether an integer option of the handling set can be read and is 0.
inline bool optionIsZero(CAppEnv* env, const GUID& option) {
  int32_t value = 0;
  return SUCCEEDED(env->options->getOptionIntegerValue(option, &value)) && value == 0;
}

}  // namespace selection

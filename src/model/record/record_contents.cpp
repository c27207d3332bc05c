// The operations of CRecord on its thumbnail, and its export.
#include "base/values/stream_access.h"
#include "base/values/value_objects.h"
#include "interfaces/catalog/asset_information.h"
#include "interfaces/catalog/asset_tag.h"
#include "interfaces/fields/built_in_fields.h"
#include "interfaces/users/permission_names.h"
#include "model/record/record.h"
#include "model/record/records_error.h"
#include "operations/catalogs/catalog_files.h"
#include "operations/exchange/export.h"
#include "operations/selection/selected_record.h"
#include "operations/selection/thumbnails.h"
#include "platform/system/atomic_file.h"

bool CRecord::changeThumbnail(const std::function<bool(const SelectedRecord&)>& change) {
  const std::scoped_lock guard(lock_);
  CAppEnv* environment = beginOperation({permission::kModifyRecords});
  if (!environment) return false;
  const SelectedRecord record{.env = environment, .tag = tag_, .values = tag_.as<IAssetInformation>()};
  return record.values && change(record) && saveTag(environment);
}

bool CRecord::optimizeThumbnail() { return changeThumbnail(::optimizeThumbnail); }

bool CRecord::rotateThumbnail(int32_t degrees) {
  constexpr int32_t kQuarterTurn = 90;
  if (degrees % kQuarterTurn != 0) return fail(RecordsError::kBadAngle);
  return changeThumbnail(
      [degrees](const SelectedRecord& record) { return ::rotateThumbnail(record, degrees / kQuarterTurn); });
}

bool CRecord::exportRecord(const CXString& path, bool utf8) {
  if (!checkReplacesNoCatalog(path)) return false;
  const std::scoped_lock guard(lock_);
  CAppEnv* environment = beginOperation();
  // Through memory, so that a failed export leaves an existing file alone.
  const auto stream = environment ? newMemoryStream() : nullptr;
  CExport exporter;
  if (!stream || !exporter.initialize(environment, catalog_, categories_, stream, utf8, LayoutKind::kRecords, true) ||
      !exporter.exportAssetTag(tag_)) {
    return false;
  }
  const auto text = streams::readAll(stream);
  if (!text) return false;
  const std::string_view content(reinterpret_cast<const char*>(text->data()), text->size());
  if (!platform::replaceFile(path.toUtf8(), content)) return fail(Error::kCannotChangeFile, path, SystemError{errno});
  return exporter.checkAllWasWritten();
}

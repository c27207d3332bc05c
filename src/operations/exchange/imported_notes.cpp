#include "operations/exchange/imported_notes.h"

#include <algorithm>

#include "base/error/error_state.h"
#include "base/file/path.h"
#include "cataloging/run/asset_helpers.h"
#include "cataloging/run/cataloger.h"
#include "cataloging/run/known_state.h"
#include "cataloging/run/other_photo.h"
#include "interfaces/fields/common_fields.h"
#include "model/fields/field_def.h"
#include "operations/catalogs/catalog_helpers.h"
#include "operations/exchange/export_format.h"
#include "operations/exchange/import_source.h"
#include "operations/selection/asset_files.h"

namespace {

/// Whoever clears a text changes the record. A spreadsheet that has cut off the seconds does not tell.
bool mayHaveBeenChanged(IAssetInformation* record) {
  using namespace record_field_uid;
  constexpr uint32_t kMinute = 60;
  uint32_t created = 0;
  uint32_t modified = 0;
  return cataloging::hasValue(record, kRecordCreated) && cataloging::hasValue(record, kRecordModified) &&
         SUCCEEDED(record->getDate(kRecordCreated, &created)) &&
         SUCCEEDED(record->getDate(kRecordModified, &modified)) && (created != modified || created % kMinute == 0);
}

}  // namespace

ImportedNotes::ImportedNotes(ImportSource& source) : source_(source), notes_(source.env, source.catalog) {
  int32_t count = 0;
  source.layout->getFieldCount(&count);
  std::vector<GUID> fields(count);
  for (int32_t index = 0; index < count; ++index) source.layout->getIndFieldGUID(index, &fields[index]);
  isPart_ = std::ranges::any_of(fields, [&](const GUID& field) {
    CFieldDef definition;
    return !isListed(field) && definition.initialize(source.env, source.catalog, LayoutKind::kRecords, field) &&
           definition.GetWhenUpdating();
  });
  // Former versions have left fields empty for which their files had a text.
  if (source.columnOf(export_format::kRecordNumberColumn)) fields_ = std::move(fields);
}

bool ImportedNotes::isListed(const GUID& field) const {
  return std::ranges::count(source_.columns, field, &ImportSource::ColumnRec::field) > 0;
}

std::vector<GUID> ImportedNotes::unknownFields(IAssetInformation* record) const {
  // People also clear texts in the list itself.
  const bool mayBeCleared = source_.isEdited() || mayHaveBeenChanged(record);
  std::vector<GUID> unknown = fields_;
  std::erase_if(unknown, [&](const GUID& field) {
    return isListed(field) && (mayBeCleared || cataloging::hasValue(record, field));
  });
  return unknown;
}

bool ImportedNotes::isCurrent(const cataloging::KnownState& known, IAssetAccess* asset) const {
  CXString state;
  return CCataloger(source_.env, source_.catalog, source_.categories).GetAssetModID(asset, &state) &&
         (source_.isEdited() ? known.restoreFromList(asset, state) : known.isCurrent(asset, state));
}

void ImportedNotes::take(IAssetTag* record) {
  const ErrorSilencer quiet;
  const auto values = queryInterface<IAssetInformation>(record);
  const auto asset = fields_.empty() ? nullptr : cataloging::accessOf(source_.env, record);
  const auto catalog = catalogReferenceOf(source_.catalog);
  const cataloging::KnownState known(source_.env, source_.catalog, values);
  const bool isKnown = asset && catalog && isCurrent(known, asset);
  // People take out the columns that nobody can read, and spreadsheets cut off large thumbnails.
  const bool lacksValues = isPart_ || !cataloging::hasValue(values, record_field_uid::kThumbnail);
  const bool isLeftUnread = lacksValues && known.leaveUnread();
  // To read thousands of documents again would take as long as to catalog them.
  const auto path = isKnown && cataloging::isPlainFile(asset) ? localFilePath(asset) : std::nullopt;
  const bool isNoted = path && cataloging::isPicture(nativePath(*path)) &&
                       notes_.takeAgain(record, asset, *catalog, unknownFields(values));
  if (!isNoted && (isLeftUnread || (isKnown && source_.isEdited()))) record->saveRecord();
}

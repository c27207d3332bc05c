#include "apps/folionix/records/record_operations.h"

#include <algorithm>

#include "apps/folionix/records/asset_menus.h"
#include "apps/folionix/records/collection_data.h"
#include "apps/folionix/records/rating.h"
#include "apps/folionix/records/record_texts.h"
#include "apps/folionix/shell/commands.h"
#include "apps/folionix/shell/file_questions.h"
#include "apps/folionix/shell/write_access.h"
#include "base/pixels/jpeg_utilities.h"
#include "interfaces/fields/built_in_fields.h"
#include "interfaces/users/permission_names.h"
#include "model/collection/multi_catalog_collection.h"
#include "operations/selection/selection_helper.h"
#include "ui/dialogs/generic_dialogs.h"

namespace record_operations {
namespace {

constexpr const char16_t* kChangesNothing = nullptr;

struct Operation {
  int32_t command;
  const char16_t* permission;  ///< What a change takes.
  bool (*run)(CSelectionHelper& helper);
};

using Helper = CSelectionHelper;

template <JpegTransform kTransform>
bool transformFiles(Helper& helper) {
  return helper.TransformSelectedOriginalJPEGs(kTransform);
}

bool exportRecords(Helper& helper) {
  const auto path = askFileToSave(shell::Text::kExportRecords, shell::DocumentKind::kRecordExport,
                                  moduleString(RecordText::kExportName));
  return path &&
         helper.ExportSelectedAssetTags(nullptr, *path, /*allRecords=*/false, /*interactive=*/false, /*utf8=*/true);
}

constexpr Operation kOperations[] = {
    {kCmd_ExportSelectedRecords, kChangesNothing, exportRecords},
    {kCmd_PrintAssets, kChangesNothing, [](Helper& helper) { return helper.PrintSelectedAssetsWithApp(nullptr); }},
    {kCmd_OptimizeThumbnails, permission::kModifyRecords,
     [](Helper& helper) { return helper.OptimizeSelectedThumbnails(); }},
    {kCmd_RotateFilesLeft, permission::kModifyRecords, transformFiles<JpegTransform::kRotate270>},
    {kCmd_RotateFilesRight, permission::kModifyRecords, transformFiles<JpegTransform::kRotate90>},
    {kCmd_RotateFiles180, permission::kModifyRecords, transformFiles<JpegTransform::kRotate180>},
    {kCmd_FlipFilesHorizontally, permission::kModifyRecords, transformFiles<JpegTransform::kFlipHorizontal>},
    {kCmd_FlipFilesVertically, permission::kModifyRecords, transformFiles<JpegTransform::kFlipVertical>},
    {kCmd_OpenAssets, kChangesNothing, [](Helper& helper) { return helper.OpenSelectedAssetsWithApp(nullptr); }},
    {kCmd_RevealAssets, kChangesNothing, [](Helper& helper) { return helper.RevealSelectedAssets(); }},
    {kCmd_CopyAssets, kChangesNothing, [](Helper& helper) { return helper.CopySelectedAssets(false, nullptr); }},
    {kCmd_MailAssets, kChangesNothing, [](Helper& helper) { return helper.MailSelectedAssets(false); }},
    {kCmd_RemoveFromCollection, kChangesNothing, [](Helper& helper) { return helper.RemoveSelectedAssetTags(); }},
    {kCmd_MoveAssets, permission::kModifyRecords,
     [](Helper& helper) { return helper.MoveSelectedAssets(false, nullptr); }},
    {kCmd_Clear, permission::kDeleteRecords, [](Helper& helper) { return helper.DeleteSelectedAssetTags(true); }},
    {kCmd_RotateRight, permission::kModifyRecords, [](Helper& helper) { return helper.RotateSelectedThumbnails(1); }},
    {kCmd_Rotate180, permission::kModifyRecords, [](Helper& helper) { return helper.RotateSelectedThumbnails(2); }},
    {kCmd_RotateLeft, permission::kModifyRecords, [](Helper& helper) { return helper.RotateSelectedThumbnails(3); }},
    {kCmd_UpdateAssetReferences, permission::kModifyRecords,
     [](Helper& helper) { return helper.UpdateSelectedAssetReferences(); }},
};

const Operation* operationOf(int32_t command) {
  const auto found = std::ranges::find(kOperations, command, &Operation::command);
  return found == std::end(kOperations) ? nullptr : found;
}

/// A label or a rating: a place in a field's list of values, which may be one that the list doesn't have.
struct Mark {
  GUID field;
  int32_t index;
};

std::optional<Mark> markOf(int32_t command, const CCollectionData& data) {
  static_assert(Helper::kClearValue == -1);
  if (command >= kCmd_LabelFirst && command <= kCmd_LabelLast) {
    return Mark{record_field_uid::kLabel, command - kCmd_LabelFirst - 1};
  }
  if (command < kCmd_RatingFirst || command > kCmd_RatingLast) return std::nullopt;
  const int32_t stars = command - kCmd_RatingFirst;
  if (stars == 0) return Mark{record_field_uid::kRating, Helper::kClearValue};
  const auto entry = rating::entryFor(data.GetValueList(record_field_uid::kRating), stars);
  return Mark{record_field_uid::kRating, entry ? static_cast<int32_t>(*entry) : INT32_MAX};
}

/// A slip of Return after Select All must not bring the desktop to its knees.
bool mayRun(int32_t command, int64_t recordCount) {
  constexpr int64_t kMostProgramsUnasked = 10;
  const bool startsPrograms =
      command == kCmd_OpenAssets || command == kCmd_PrintAssets || asset_menus::startsPrograms(command);
  if (!startsPrograms || recordCount <= kMostProgramsUnasked) return true;
  const auto text = CXString::formatted(moduleString(RecordText::kAskManyPrograms), static_cast<int32_t>(recordCount));
  return dlgShowDialog2(kDlgIconQuestion, text, kDlgOK, kDlgCancel, {}, {}, kDlgCancel) == kDlgOK;
}

bool changesRecords(int32_t command, const CCollectionData& data) {
  const Operation* operation = operationOf(command);
  return operation ? operation->permission != kChangesNothing : markOf(command, data).has_value();
}

bool unlock(const CCollectionData& data, const std::vector<tRecordRec>& records) {
  return shell::unlockForEditing(*data.GetSuperCollection(), records);
}

}  // namespace

std::optional<RecordUpdate> updateOf(int32_t command) {
  switch (command) {
    case kCmd_UpdateRecords:
      return RecordUpdate{};
    case kCmd_ForceUpdateRecords:
      return RecordUpdate{.always = true};
    case kCmd_RecatalogRecords:
    case kCmd_ForceRecatalogRecords:
      return RecordUpdate{.recatalog = true, .always = true};
    default:
      return std::nullopt;
  }
}

std::optional<bool> isAvailable(int32_t command, const CCollectionData& data, const std::optional<tRecordRec>& only) {
  const Operation* operation = operationOf(command);
  const auto mark = markOf(command, data);
  const bool updates = updateOf(command).has_value();
  if (!operation && !mark && !updates && !asset_menus::isCommand(command)) return std::nullopt;
  if (Helper::IsSelectionHelperRunning() || (!only && data.CountSelected() == 0)) return false;
  if (asset_menus::isCommand(command)) return asset_menus::hasChoices(command, data);
  if (mark)
    return data.Allows(permission::kModifyRecords) &&
           std::max(mark->index, 0) < std::ssize(data.GetValueList(mark->field));
  const char16_t* needed = updates ? permission::kModifyRecords : operation->permission;
  return needed == kChangesNothing || data.Allows(needed);
}

void run(int32_t command, const CCollectionData& data, const std::optional<tRecordRec>& only) {
  const CRefPtr<CMultiCatalogCollection> collection(data.GetCollection());
  if (!only && !mayRun(command, data.CountSelected())) return;
  if (changesRecords(command, data) && !unlock(data, only ? std::vector{*only} : data.GetSelectedRecords())) return;
  Helper helper(collection.get(), nullptr, true, nullptr);
  if (only) helper.SetExternalWorkingList({*only});
  if (const Operation* operation = operationOf(command)) {
    operation->run(helper);
  } else if (const auto mark = markOf(command, data)) {
    helper.LabelOrRateSelectedRecords(mark->field, mark->field == record_field_uid::kLabel, mark->index);
  } else if (asset_menus::isCommand(command)) {
    asset_menus::run(command, data, helper);
  }
}

void runOn(std::vector<tRecordRec> records, int32_t command, const CCollectionData& data) {
  if (!mayRun(command, std::ssize(records)) || (changesRecords(command, data) && !unlock(data, records))) return;
  Helper helper(data.GetCollection(), nullptr, true, nullptr);
  helper.SetExternalWorkingList(std::move(records));
  if (const Operation* operation = operationOf(command)) operation->run(helper);
}

}  // namespace record_operations

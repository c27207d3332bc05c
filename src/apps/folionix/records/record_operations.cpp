#include "apps/folionix/records/record_operations.h"

#include <algorithm>
#include <map>

#include "apps/folionix/info/texts.h"
#include "apps/folionix/records/asset_menus.h"
#include "apps/folionix/records/collection_data.h"
#include "apps/folionix/records/rating.h"
#include "apps/folionix/records/record_menu.h"
#include "apps/folionix/records/record_texts.h"
#include "apps/folionix/records/shown_record.h"
#include "apps/folionix/shell/commands.h"
#include "apps/folionix/shell/file_questions.h"
#include "apps/folionix/shell/write_access.h"
#include "base/error/error.h"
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
  const auto path = askFileToSave(shell::Text::kExportSelected, shell::DocumentKind::kRecordExport,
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
    {kCmd_MoveAssets, permission::kModifyRecordAssetReference,
     [](Helper& helper) { return helper.MoveSelectedAssets(false, nullptr); }},
    {kCmd_Clear, permission::kDeleteRecords, [](Helper& helper) { return helper.DeleteSelectedAssetTags(true); }},
    {kCmd_RotateRight, permission::kModifyRecords, [](Helper& helper) { return helper.RotateSelectedThumbnails(1); }},
    {kCmd_Rotate180, permission::kModifyRecords, [](Helper& helper) { return helper.RotateSelectedThumbnails(2); }},
    {kCmd_RotateLeft, permission::kModifyRecords, [](Helper& helper) { return helper.RotateSelectedThumbnails(3); }},
    {kCmd_UpdateAssetReferences, permission::kModifyRecordAssetReference,
     [](Helper& helper) { return helper.UpdateSelectedAssetReferences(); }},
};

const Operation* operationOf(int32_t command) {
  const auto found = std::ranges::find(kOperations, command, &Operation::command);
  return found == std::end(kOperations) ? nullptr : found;
}

struct Mark {
  GUID field;
  /// That many stars, or the label with that number in the menu. 0 for none.
  int32_t number;
};

std::optional<Mark> markOf(int32_t command) {
  if (command >= kCmd_LabelFirst && command <= kCmd_LabelLast) {
    return Mark{record_field_uid::kLabel, command - kCmd_LabelFirst};
  }
  if (command < kCmd_RatingFirst || command > kCmd_RatingLast) return std::nullopt;
  return Mark{record_field_uid::kRating, command - kCmd_RatingFirst};
}

/// Answers the position of a label in the list of another catalog.
std::optional<size_t> positionOf(const tValueListEntry& label, const std::vector<tValueListEntry>& list) {
  // The built-in ones have the same names everywhere, and perhaps other colours. Others go by their own names.
  const auto isSame = [&](const tValueListEntry& entry) { return entry.id == label.id && isBuiltInLabel(entry); };
  auto found = isBuiltInLabel(label) ? std::ranges::find_if(list, isSame) : list.end();
  if (found == list.end()) found = std::ranges::find(list, label.text, &tValueListEntry::text);
  return found == list.end() ? std::nullopt : std::optional<size_t>(found - list.begin());
}

bool isOffered(const Mark& mark, const CCollectionData& data) {
  if (mark.field == record_field_uid::kLabel) {
    const size_t count = offeredLabels(data).entries.size();
    return count > 0 && std::cmp_less_equal(mark.number, count);
  }
  const auto ratings = data.GetValueList(mark.field);
  return mark.number == 0 ? !ratings.empty() : rating::entryFor(ratings, mark.number).has_value();
}

/// Answers the ID of the mark's entry in a catalog.
std::optional<int32_t> entryIn(int32_t catalogID, const Mark& mark, const OfferedLabels& offered,
                               const CCollectionData& data) {
  const auto list = data.GetValueList(mark.field, catalogID);
  std::optional<size_t> position;
  if (mark.field == record_field_uid::kRating) {
    position = rating::entryFor(list, mark.number);
  } else if (const size_t index = mark.number - 1; index < offered.entries.size()) {
    const int32_t id = offered.entries[index].id;
    if (catalogID == offered.catalogID) {
      return std::ranges::count(list, id, &tValueListEntry::id) > 0 ? std::optional(id) : std::nullopt;
    }
    position = positionOf(offered.entries[index], list);
  }
  return position ? std::optional(list[*position].id) : std::nullopt;
}

Helper::EntryIn entriesFor(const Mark& mark, const CCollectionData& data) {
  if (mark.number == 0) return nullptr;
  return [mark, &data, offered = offeredLabels(data),
          known = std::map<int32_t, std::optional<int32_t>>()](int32_t catalogID) mutable {
    const auto [entry, isNew] = known.try_emplace(catalogID);
    if (isNew) entry->second = entryIn(catalogID, mark, offered, data);
    const bool isRating = mark.field == record_field_uid::kRating;
    if (!entry->second) {
      reportError(info::InfoError::kValueNotInList, moduleString(isRating ? RecordText::kRating : RecordText::kLabel));
    }
    return entry->second;
  };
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

bool changesRecords(int32_t command) {
  const Operation* operation = operationOf(command);
  return operation ? operation->permission != kChangesNothing : markOf(command).has_value();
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
  const auto mark = markOf(command);
  const bool updates = updateOf(command).has_value();
  if (!operation && !mark && !updates && !asset_menus::isCommand(command)) return std::nullopt;
  if (Helper::IsSelectionHelperRunning() || (!only && data.CountSelected() == 0)) return false;
  if (asset_menus::isCommand(command)) return asset_menus::hasChoices(command, data);
  if (mark) return data.Allows(permission::kModifyRecords) && isOffered(*mark, data);
  const char16_t* needed = updates ? permission::kModifyRecords : operation->permission;
  return needed == kChangesNothing || data.Allows(needed);
}

void run(int32_t command, const CCollectionData& data, const std::optional<tRecordRec>& only) {
  const CRefPtr<CMultiCatalogCollection> collection(data.GetCollection());
  // Those that are selected now, whatever others do while a question is open.
  const auto records = only ? std::optional(std::vector{*only}) : data.TakeSelectedRecords();
  if (!records || (!only && !mayRun(command, std::ssize(*records)))) return;
  if (changesRecords(command) && !unlock(data, *records)) return;
  Helper helper(collection.get(), nullptr, true, nullptr);
  helper.SetExternalWorkingList(*records);
  if (const Operation* operation = operationOf(command)) {
    operation->run(helper);
  } else if (const auto mark = markOf(command)) {
    helper.LabelOrRateSelectedRecords(mark->field, mark->field == record_field_uid::kLabel, entriesFor(*mark, data));
  } else if (asset_menus::isCommand(command)) {
    asset_menus::run(command, data, helper);
  }
}

void runOn(std::vector<tRecordRec> records, int32_t command, const CCollectionData& data) {
  if (!mayRun(command, std::ssize(records)) || (changesRecords(command) && !unlock(data, records))) return;
  Helper helper(data.GetCollection(), nullptr, true, nullptr);
  helper.SetExternalWorkingList(std::move(records));
  if (const Operation* operation = operationOf(command)) operation->run(helper);
}

}  // namespace record_operations

// The kinds of option, in the order in which they are loaded, saved and merged.
#pragma once

#include "interfaces/options/option_keys.h"

namespace options {

struct Kind {
  FourCC code;
  const char* fileStem;
  bool checked;  ///< Whether its sets are subject to a user's rights.
  bool sharedFileEvenIfEmpty;

  /// The item that tells its entries apart.
  constexpr FourCC nameKey() const {
    return code == set_kind::kModulePreferences ? option_key::kModuleID : option_key::kSetName;
  }
};

inline constexpr Kind kKinds[] = {
    {set_kind::kModulePreferences, "ModulePreferences", false, false},
    {set_kind::kRecordView, "RecordViewSets", true, false},
    {set_kind::kCategoryView, "CategoryViewSets", true, false},
    {set_kind::kAssetHandling, "AssetHandlingSets", true, false},
    {set_kind::kAssetAction, "AssetActions", true, false},
    {set_kind::kRecordQuery, "RecordQueries", true, true},
    {set_kind::kCategoryQuery, "CategoryQueries", true, true},
    {set_kind::kMetadataTemplate, "MetadataTemplates", true, false},
    {set_kind::kPrint, "PrintSets", true, false},
    {set_kind::kPermissionTemplate, "PermissionTemplates", true, false},
    {set_kind::kCollection, "Collections", true, true},
    {set_kind::kSchedulerJob, "SchedulerJobs", true, true},
    {set_kind::kRecordFilter, "RecordFilters", true, false},
    {set_kind::kWorkspace, "Workspaces", false, true},
};

/// Null for an unknown code.
constexpr const Kind* findKind(FourCC code) {
  for (const Kind& kind : kKinds) {
    if (kind.code == code) return &kind;
  }
  return nullptr;
}

}  // namespace options

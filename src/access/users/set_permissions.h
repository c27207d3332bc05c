// The permissions that concern each kind of named sets. No state.
#pragma once

#include <algorithm>

#include "base/text/cxstring.h"
#include "interfaces/options/option_keys.h"

/// Names a set kind's permissions: "$CanAccessAll", "$ModifyShared" and so on with one of these behind them.
struct SetPermissions {
  FourCC kind;
  const char16_t* all;
  const char16_t* shared;
  const char16_t* own;
  bool hasDefault = true;
};

inline constexpr SetPermissions kSetPermissions[] = {
    {set_kind::kAssetAction, u"AssetActions", u"AssetAction", u"AssetActions"},
    {set_kind::kAssetHandling, u"AssetHandlingSets", u"AssetHandlingSet", u"AssetHandlingSet"},
    {set_kind::kCategoryQuery, u"CategoryQueries", u"CategoryQuery", u"CategoryQueries", false},
    {set_kind::kCategoryView, u"CategoryViewSets", u"CategoryViewSet", u"CategoryViewSet"},
    {set_kind::kCollection, u"Collections", u"Collection", u"Collections"},
    {set_kind::kMetadataTemplate, u"MetadataTemplates", u"MetadataTemplate", u"MetadataTemplates"},
    {set_kind::kPermissionTemplate, u"PermissionTemplates", u"PermissionTemplate", u"PermissionTemplates"},
    {set_kind::kPrint, u"PrintSets", u"PrintSet", u"PrintSets"},
    {set_kind::kRecordView, u"RecordViewSets", u"RecordViewSet", u"RecordViewSet"},
    {set_kind::kRecordQuery, u"RecordQueries", u"RecordQuery", u"RecordQueries", false},
    {set_kind::kRecordFilter, u"RecordFilters", u"RecordFilter", u"RecordFilters"},
    {set_kind::kSchedulerJob, u"SchedulerJobs", u"SchedulerJob", u"SchedulerJobs"},
};

inline const SetPermissions* permissionsOf(FourCC kind) {
  const auto found = std::ranges::find(kSetPermissions, kind, &SetPermissions::kind);
  return found == std::end(kSetPermissions) ? nullptr : found;
}

inline CXString accessAllPermission(const SetPermissions& kind) { return CXString(u"$CanAccessAll") + kind.all; }

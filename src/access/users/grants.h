// The kinds of things that a role grants, by the key under which they travel. A role holds them in categories of these
// names, and again in the category of each of its catalogs. Never changes.
#pragma once

#include <algorithm>

#include "interfaces/options/option_keys.h"

namespace grant {

inline constexpr FourCC kPermissions = "Perm"_fcc;
inline constexpr FourCC kConversions = "Conv"_fcc;
inline constexpr FourCC kServerPermissions = "SPrm"_fcc;

struct Kind {
  FourCC key;
  const char16_t* node;
  bool perCatalog = true;
  /// Granted in every catalog, when the role may access all.
  bool inAllCatalogs = true;
};

/// In the order in which they travel.
inline constexpr Kind kKinds[] = {
    {kPermissions, u"$Permissions"},
    {kConversions, u"$Conversions", true, false},
    {kServerPermissions, u"$ServerPermissions", false, false},
    {set_kind::kRecordView, u"$RecordViewSets"},
    {set_kind::kCategoryView, u"$CategoryViewSets"},
    {set_kind::kAssetHandling, u"$AssetHandlingSets"},
    {set_kind::kAssetAction, u"$AssetActions"},
    {set_kind::kRecordQuery, u"$RecordQueries"},
    {set_kind::kCategoryQuery, u"$CategoryQueries"},
    {set_kind::kMetadataTemplate, u"$MetadataTemplates"},
    {set_kind::kPrint, u"$PrintSets"},
    {set_kind::kPermissionTemplate, u"$PermissionTemplates"},
    {set_kind::kCollection, u"$Collections", false, false},
    {set_kind::kSchedulerJob, u"$SchedulerJobs", false, false},
    {set_kind::kRecordFilter, u"$RecordFilters"},
};

constexpr bool isSetKind(FourCC key) { return key != kPermissions && key != kConversions && key != kServerPermissions; }

/// Null for an unknown key.
constexpr const Kind* findKind(FourCC key) {
  const auto found = std::ranges::find(kKinds, key, &Kind::key);
  return found == std::end(kKinds) ? nullptr : found;
}

}  // namespace grant

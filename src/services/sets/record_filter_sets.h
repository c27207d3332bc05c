// The sets that say which records count as related to some given ones.
#pragma once

#include "interfaces/assets/relations.h"
#include "services/sets/named_sets.h"

/// What a set can follow beside the relations between assets (see relations.h).
namespace filter_relation {
inline constexpr GUID kSelection = "5B855C73-EE64-41F5-A20B-FE119AAD64D0"_guid;
inline constexpr GUID kAnyCategory = "5B855C74-EE64-41F5-A20B-FE119AAD64D0"_guid;
inline constexpr GUID kAllCategories = "5B855C75-EE64-41F5-A20B-FE119AAD64D0"_guid;
}  // namespace filter_relation

class CRecordFilterSet final : public CPrefsSet {
 public:
  // Any other stored value counts as the last of each.
  enum class tDirection : int32_t { kSubAssets = 0, kMasterAssets = 1 };
  enum class tScope : int32_t { kOneLevel = 0, kLastLevel = 1, kAllLevels = 2 };
  enum class tTypeRestrictionMode : int32_t { kNone = -1, kOnlyListed = 0, kAllButListed = 1 };

  CRecordFilterSet() : CPrefsSet("RecordFilterSet") {}
  static bool createRecordFilterSet(CPictaraSession* session, bool child, IPack* pack, CRecordFilterSet** set) {
    return prefs::create(set, session, child, pack);
  }

  GUID getAssetRelationID() const;
  tDirection getDirection() const;
  tScope getScope() const;
  tTypeRestrictionMode getTypeRestrictionMode() const;
  CSimpleListOf<GUID> getTypeRestrictions() const;
  /// Nothing when the set uses no query.
  std::optional<CXString> getQueryString() const;

  /// The order of menus: negative when `a` comes first.
  static int compareRecordFilters(const CRecordFilterSet& a, const CRecordFilterSet& b);
};

class CRecordFilterSets final : public TypedSetList<CRecordFilterSet> {
 public:
  CRecordFilterSets() : TypedSetList("RecordFilterSets") {}
  static bool createRecordFilterSets(CPictaraSession* session, bool child, CRecordFilterSets** sets) {
    return prefs::create(sets, session, child, set_kind::kRecordFilter);
  }

  /// An empty name gives the shared default set, if there is one.
  bool getSet(const CXString& name, CRecordFilterSet** set) const override {
    return (name.isEmpty() && set && getDefaultSet(set)) || TypedSetList::getSet(name, set);
  }
};

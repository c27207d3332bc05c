/*
 * Reads record filters out of their packs as typed values and defines an order among them. The
 * order rests on relation, direction and scope, which `sortKeyOf` joins into one key. Type
 * restrictions and queries take no part, so filters that differ only in those compare as equal.
 */
#include "services/sets/record_filter_sets.h"

#include <tuple>

namespace {

constexpr FourCC kRelation = "Rela"_fcc;
constexpr FourCC kDirection = "Dir "_fcc;
constexpr FourCC kScope = "Scop"_fcc;
constexpr FourCC kRestrict = "Rstr"_fcc;
constexpr FourCC kRestrictionMode = "RMod"_fcc;
constexpr FourCC kRestrictedTypes = "RTyp"_fcc;
constexpr FourCC kType = "UID "_fcc;
constexpr FourCC kUseQuery = "UQue"_fcc;
constexpr FourCC kQuery = "Quer"_fcc;

auto sortKeyOf(const CRecordFilterSet& set) {
  using namespace filter_relation;
  static constexpr GUID kRanking[] = {kSelection,           kAnyCategory,     kAllCategories,    kContainmentRelation,
                                      kDefaultXRefRelation, kVariantRelation, kAlternateRelation};
  const GUID relation = set.getAssetRelationID();
  // A relation outside the table gets rank 7, the table's length, and so sorts after all the
  // listed ones. The bytes that follow in the key keep different unlisted relations apart.
  const auto rank = std::ranges::find(kRanking, relation) - std::begin(kRanking);
  return std::tuple(rank, std::bit_cast<std::array<uint8_t, sizeof(GUID)>>(relation), set.getDirection(),
                    set.getScope());
}

}  // namespace

GUID CRecordFilterSet::getAssetRelationID() const {
  // A filter without a relation counts as containment, and so sorts with rank 3.
  return prefs::value<GUID>(pack(), kRelation).value_or(kContainmentRelation);
}

CRecordFilterSet::tDirection CRecordFilterSet::getDirection() const {
  return tDirection{prefs::number(pack(), kDirection)};
}

CRecordFilterSet::tScope CRecordFilterSet::getScope() const { return tScope{prefs::number(pack(), kScope)}; }

CRecordFilterSet::tTypeRestrictionMode CRecordFilterSet::getTypeRestrictionMode() const {
  auto mode = tTypeRestrictionMode::kNone;
  // The stored mode has no effect while the restriction is switched off.
  if (prefs::flag(pack(), kRestrict)) prefs::read(pack(), kRestrictionMode, &mode);
  return mode;
}

CSimpleListOf<GUID> CRecordFilterSet::getTypeRestrictions() const {
  CSimpleListOf<GUID> types;
  for (const auto& entry : prefs::items(prefs::child(pack(), kRestrictedTypes))) {
    const auto type = prefs::value<GUID>(entry, kType);
    // The first entry without a type ends the list; those before it are still returned.
    if (!type) break;
    types.append(*type);
  }
  return types;
}

std::optional<CXString> CRecordFilterSet::getQueryString() const {
  // Nothing is returned unless the flag is exactly 1, even when a query is stored.
  return prefs::number(pack(), kUseQuery) == 1 ? prefs::value<CXString>(pack(), kQuery) : std::nullopt;
}

int CRecordFilterSet::compareRecordFilters(const CRecordFilterSet& a, const CRecordFilterSet& b) {
  const auto order = sortKeyOf(a) <=> sortKeyOf(b);
  return order < 0 ? -1 : order > 0;
}

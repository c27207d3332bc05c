/*
 * Keeps the index of viewers in step with the permission lists of records. viewersOf reads the
 * viewers a list names, and updateViewKeys compares the lists before and after a change and
 * removes or adds keys in the form that viewKeyOf builds. Whether the index holds keys of the old
 * form is looked up on demand and remembered until a removal makes it uncertain.
 */
#include "engine/values/view_keys.h"

#include "engine/values/record_values.h"
#include "engine/values/stored_lists.h"
#include "interfaces/users/permission_names.h"
#include "services/permissions/permissions.h"

namespace {

bool lists(const ViewKeys::Viewers& viewers, const CXString& viewer) {
  return std::ranges::find(viewers, viewer) != viewers.end();
}

}  // namespace

// Moves the ID behind the name: in "U:{7}:Ann" the colons are at 1 and 5, which gives "U:Ann:{7}".
// Later colons stay part of the name, and text with fewer than two comes back unchanged.
CXString ViewKeys::viewKeyOf(const CXString& viewer) {
  const int32_t first = viewer.indexOf(u':');
  const int32_t second = first == CXString::kNotFound ? first : viewer.indexOf(u':', first + 1);
  if (second == CXString::kNotFound) return viewer;
  const CXString id = viewer.substring(first + 1, second - first - 1);
  return viewer.substring(0, first + 1) + viewer.substring(second + 1) + u':' + id;
}

bool ViewKeys::hasLegacyViewKeys() {
  if (legacyKeys_ == LegacyKeys::kUnknown) {
    const auto mayHaveKeys = [&](std::u16string_view prefix) {
      int32_t first = 0;
      int32_t end = 0;
      // A failed search counts as a hit, so that removals still try the old form.
      return FAILED(index_->findPrefix(prefix, &first, &end)) || first < end;
    };
    legacyKeys_ = mayHaveKeys(u"U:{") || mayHaveKeys(u"R:{") ? LegacyKeys::kPresent : LegacyKeys::kAbsent;
  }
  return legacyKeys_ == LegacyKeys::kPresent;
}

std::optional<ViewKeys::Viewers> ViewKeys::viewersOf(IRecord* record) const {
  // No list means no viewers, which is a valid answer, unlike the nullopt for an unreadable one.
  if (!record_values::has(record, pseudo_field::kPermissions)) return Viewers();
  const auto list = readStoredList(record, pseudo_field::kPermissions);
  const CXString right = ofCategories_ ? permission::kViewCategories : permission::kViewRecords;
  CListOf<CXString> viewers;
  if (!list || !CPermissions(list).getPermissionUsersAndRoles(right, &viewers)) return std::nullopt;
  return Viewers(viewers.begin(), viewers.end());
}

bool ViewKeys::updateViewKeys(const Viewers& before, const Viewers& after, int32_t recordID) {
  bool succeeded = true;
  bool removedAny = false;
  for (const CXString& viewer : before) {
    if (lists(after, viewer)) continue;
    if (hasLegacyViewKeys()) {
      succeeded &= SUCCEEDED(index_->removeValue(viewer, recordID));
      // This may have been the last old key, so the next check has to search again.
      forgetLegacyState();
    }
    succeeded &= SUCCEEDED(index_->removeValue(viewKeyOf(viewer), recordID));
    removedAny = true;
  }
  // Keys are cut and folded, so one that was removed may also have been that of a viewer who stays.
  for (const CXString& viewer : after) {
    if (removedAny || !lists(before, viewer)) succeeded &= SUCCEEDED(index_->addValue(viewKeyOf(viewer), recordID));
  }
  return succeeded;
}

bool ViewKeys::addViewKeys(IRecord* record, int32_t recordID) {
  const auto viewers = viewersOf(record);
  return viewers && updateViewKeys({}, *viewers, recordID);
}

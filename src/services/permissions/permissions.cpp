/*
 * Answers permission questions from a pack that numbers its names and lists grants by those
 * numbers, and derives new packs from it. A query turns the permission and the principal into
 * numbers with findName, then looks for the principal's number among the permission's holders. The
 * methods that produce packs leave the held one unchanged and hand out another. For a template,
 * replaceCurrentUserPlaceholder has to run before applyTemplateToPermissions, which does not touch
 * the placeholder.
 */
#include "services/permissions/permissions.h"

#include <algorithm>

#include "base/pack/pack.h"
#include "base/security/thread_context.h"
#include "base/values/pack_access.h"
#include "interfaces/network/user_info.h"
#include "interfaces/users/user_context.h"
#include "services/pack/ref_pack.h"

using namespace permission_key;

namespace {

// Applies to listing only: getPermissionUsersAndRoles leaves out longer IDs, while hasPermission
// still matches them.
constexpr size_t kMaxPrincipalLength = 256;

// The first match wins. Texts are compared byte for byte, so case counts, and entries of another
// type are passed over.
std::optional<uint32_t> findName(PackView permissions, const CXString& name) {
  for (const PackItem& entry : permissions[kNames]) {
    if (entry.value.type() == pack_type::kUnicode && std::ranges::equal(entry.value.data(), bytesOf(name.view()))) {
      return entry.key;
    }
  }
  return std::nullopt;
}

// An unlisted permission leaves an empty view, and a grant that is not of type kLong counts as
// having no holders too.
std::vector<uint32_t> holdersOf(PackView permissions, const CXString& permission) {
  const auto key = findName(permissions, u"P:" + permission);
  const PackView grant = key ? permissions[kGrants][*key] : PackView();
  return grant.type() == pack_type::kLong ? grant.asArray<uint32_t>() : std::vector<uint32_t>();
}

bool isAmong(PackView permissions, std::span<const uint32_t> holders, const CXString& principalID) {
  const auto key = findName(permissions, principalID);
  return key && std::ranges::find(holders, *key) != holders.end();
}

/// Gives what `oldKey` holds in one table of grants to `newKey`.
bool transferGrants(Pack& permissions, FourCC table, int32_t oldKey, int32_t newKey) {
  const PackView grants = permissions.view()[table];
  if (!grants) return true;
  // The new table is collected apart, because `grants` is a view into the pack that putPack
  // changes at the end.
  Pack changed = Pack::record();
  for (const PackItem& grant : grants) {
    auto holders = grant.value.asArray<int32_t>();
    // A holder that has both numbers must not end up with the new one twice. With old 3 and new 5,
    // {5, 4, 3, 4} sorts to {3, 4, 4, 5}, contains 5 and just loses 3, while {3} lacks 5 and
    // becomes {5}. binary_search needs the sorting.
    std::ranges::sort(holders);
    if (std::ranges::binary_search(holders, newKey)) std::erase(holders, oldKey);
    std::ranges::replace(holders, oldKey, newKey);
    if (!changed.putLongs(grant.key, holders)) return false;
  }
  return permissions.putPack(table, changed);
}

bool handOut(const Pack& pack, IPack** result) { return pack && SUCCEEDED(newPack(pack.bytes()).handOut(result)); }

}  // namespace

bool CPermissions::initialize(IPack* pack) {
  pack_ = queryInterface<IRefPack>(pack) ? newPack(packs::bytes(pack)) : CInterfacePtr(pack);
  // Null is accepted and leaves an object that grants nothing. It is a failure only if a pack was
  // given and none could be kept.
  return pack_ || !pack;
}

bool CPermissions::hasPermission(IUserContext* user, const CXString& permission) const {
  const packs::LockedBytes locked(pack_);
  const auto holders = holdersOf(locked.view(), permission);
  const auto context = queryInterface<IUserContext2>(user);
  CXString id;
  if (holders.empty() || !context || FAILED(context->getUniqueUserID(&id))) return false;
  if (isAmong(locked.view(), holders, id)) return true;

  int32_t roles = 0;
  if (FAILED(context->countRoles(&roles))) return false;
  // `id` is reused for each role. A role whose ID cannot be read ends the search, and the answer
  // is then no.
  for (int32_t role = 0; role < roles && SUCCEEDED(context->getIndRoleUniqueID(role, &id)); ++role) {
    if (isAmong(locked.view(), holders, id)) return true;
  }
  return false;
}

bool CPermissions::currentUserHasPermission(const CXString& permission) const {
  CInterfacePtr<IUserInfo> user;
  return uscGetCurrentUserInfo(user.out()) && hasPermission(user.as<IUserContext>().get(), permission);
}

bool CPermissions::hasPermission(const CXString& principalID, const CXString& permission) const {
  const packs::LockedBytes locked(pack_);
  return isAmong(locked.view(), holdersOf(locked.view(), permission), principalID);
}

bool CPermissions::getPermissionUsersAndRoles(const CXString& permission, CListOf<CXString>* principalIDs) const {
  principalIDs->removeAll();
  const packs::LockedBytes locked(pack_);
  const PackView names = locked.view()[kNames];
  for (const uint32_t holder : holdersOf(locked.view(), permission)) {
    const auto id = names.getString(holder);
    // Numbers without a text are skipped, and an ID appears once, at its first place: holders {4,
    // 4, 5} give at most two IDs.
    if (id && id->size() <= kMaxPrincipalLength && !principalIDs->contains(*id)) principalIDs->append(*id);
  }
  return true;
}

bool CPermissions::getInitialChildCategoryPermissions(bool* hasPermissions, IPack** permissions) const {
  const packs::LockedBytes locked(pack_);
  const PackView own = locked.view();
  // Names and grants are switched together, since the numbers in a table of grants mean something
  // only in its own table of names.
  const bool separate = own.getLong(kUseChildPermissions).value_or(0) != 0;
  const PackView names = own[separate ? kChildNames : kNames];
  const PackView grants = own[separate ? kChildGrants : kGrants];
  *hasPermissions = names && grants;
  // This is success without a pack: `permissions` stays untouched, so callers must look at
  // `hasPermissions` as well.
  if (!*hasPermissions) return true;

  Pack child = Pack::record();
  return child.putPack(kNames, names) && child.putPack(kGrants, grants) && handOut(child, permissions);
}

bool CPermissions::replaceCurrentUserPlaceholder(const CXString& userID, IPack** permissions) const {
  const packs::LockedBytes locked(pack_);
  const PackView own = locked.view();
  if (!own) return SUCCEEDED(newPack().handOut(permissions));
  Pack result = Pack::copyOf(own);
  const auto placeholder = findName(own, kCurrentUserPlaceholder);
  if (!placeholder) return handOut(result, permissions);

  Pack names = Pack::copyOf(own[kNames]);
  if (!names.putString(*placeholder, userID)) return false;
  // The search is in `own`, because `names` already has this ID under the placeholder's number.
  // The user's earlier number is removed and its grants move over; otherwise findName could stop
  // at a number that lacks the placeholder's grants.
  if (const auto old = findName(own, userID); old && old != placeholder) {
    if (!names.remove(*old) || !transferGrants(result, kGrants, *old, *placeholder) ||
        !transferGrants(result, kTemplateGrants, *old, *placeholder)) {
      return false;
    }
  }
  return result.putPack(kNames, names) && handOut(result, permissions);
}

bool CPermissions::applyTemplateToPermissions(const CPermissions* otherTemplate, IPack** permissions) const {
  if (otherTemplate) return false;
  const packs::LockedBytes locked(pack_);
  if (!locked.view()) return SUCCEEDED(newPack().handOut(permissions));
  Pack result = Pack::copyOf(locked.view());
  // Names that only the template grants referred to stay in the result.
  return result.remove(kTemplateGrants) && handOut(result, permissions);
}

/*
 * Makes and reads user permissions as a list of records, each with a name and a number of
 * permission bits. The accessors work on a single record of the list, and their results come
 * straight from the two item descriptions below.
 */
#include "base/legacy/permissions.h"

#include "base/legacy/pack_item.h"
#include "base/pack/pack.h"

namespace {

constexpr legacy::TextItem kUser{"PUsr"_fcc};
constexpr legacy::UnsignedItem kPermissions{"PPrm"_fcc, pack_type::kLong};
constexpr uint32_t kDefaultPermissions = 0x8003;

}  // namespace

bool urtNewUserPerms(Handle* list) {
  Pack entry = Pack::record();
  Pack entries = Pack::list();
  // The entry is completed before it joins the list, and `*list` is set only once all of that has
  // succeeded.
  return entry.putString(kUser.key, u"") && kPermissions.set(kDefaultPermissions, entry.get()) &&
         entries.appendPack(entry) && entries.handOut(list);
}

void urtDisposeUserPerms(Handle list) { upkDispose(list); }

bool urtGetPermUserName(ConstHandle entry, int32_t capacity, uisString255* name) {
  return kUser.get(entry, capacity, name);
}

bool urtSetPermUserName(const uisString255* name, Handle entry) { return kUser.set(name, entry); }

bool urtGetPermPermissions(ConstHandle entry, uint32_t* permissions) { return kPermissions.get(entry, permissions); }

bool urtSetPermPermissions(uint32_t permissions, Handle entry) { return kPermissions.set(permissions, entry); }

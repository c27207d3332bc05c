/*
 * Finds users and roles for a client to choose from, and turns their keys into display names. A
 * search gathers Entry values from the user records and then from the directory plug-ins, sorts
 * the merged list by name and cuts it to the configured limit. Lists and single entries use the
 * same two-field pack of key and name. The sender's permission is checked before browseUsers opens
 * its AsServer scope.
 */
#include "access/catalog/record_values.h"
#include "access/users/as_server.h"
#include "access/users/authenticator.h"
#include "access/users/user_build.h"
#include "access/users/user_error.h"
#include "access/users/user_keys.h"
#include "base/config/config_keys.h"
#include "base/language/language.h"
#include "base/resources/module_resources.h"
#include "base/values/pack_access.h"
#include "interfaces/database/record_browser.h"
#include "interfaces/users/permission_names.h"
#include "interfaces/users/user_context.h"
#include "services/permissions/permissions.h"

namespace {

constexpr FourCC kKey = "UnID"_fcc;
constexpr FourCC kDisplayName = "DNam"_fcc;
constexpr uint32_t kCurrentUserText = 507;

/// A user or role, as a client's list shows it.
struct Entry {
  CXString key;
  CXString name;
};

// Fails as a whole: one entry that cannot be packed makes the result null, so a caller does not
// get a list with silent gaps. No entries give an empty list.
CInterfacePtr<IPack> packEntries(std::span<const Entry> entries) {
  const auto list = newListPack();
  for (const Entry& entry : entries) {
    const auto pack = packs::record(kKey, entry.key, kDisplayName, entry.name);
    if (!list || !pack || FAILED(list->listAppendPack(pack))) return nullptr;
  }
  return list;
}

// False only when a stored value cannot be read. A field that the table lacks, or a record without
// a value in it, gives true and leaves text as it was, so callers pass in an empty string and take
// empty to mean missing.
bool readText(const UserFields& fields, IRecord* user, const GUID& guid, CXString* text) {
  const auto field = fields.idOf(guid);
  return !field || !record_values::has(user, *field) || SUCCEEDED(user->getString(*field, text));
}

/// The parts of the name, else the login name.
std::optional<CXString> getRecordDisplayName(const UserFields& fields, IRecord* user) {
  std::vector<CXString> parts(std::size(user_field_uid::kNameParts));
  for (size_t i = 0; i < parts.size(); ++i) {
    if (!readText(fields, user, user_field_uid::kNameParts[i], &parts[i])) return std::nullopt;
  }
  CXString name = users::joinDisplayName(parts);
  if (name.isEmpty() && !readText(fields, user, user_field_uid::kLoginName, &name)) return std::nullopt;
  return name;
}

/// Users with an ID whose login name or name contains the text. A field counts only if it has the index.
CInterfacePtr<IQuery> queryForUsers(const UserFields& fields, const CXString& text) {
  using namespace user_field_uid;
  const auto query = newQuery(table_name::kAssetRecords);
  const auto addName = [&](const GUID& guid) {
    const FieldDescription* field = fields.find(guid);
    // True with no condition added is the normal way to leave a name field out; false means that
    // the query refused the condition. The length is in bytes, so a search text of three char16_t
    // units passes 6.
    return text.isEmpty() || !field || !(field->indexKind & index_bits::kSuffixes) ||
           SUCCEEDED(query->addFieldCondition(Combination::kOr, field->id, nullptr, QueryOperator::kContains,
                                              pack_type::kUnicode, text.data(),
                                              static_cast<int32_t>(text.length() * sizeof(char16_t))));
  };
  if (!query || !addName(kLoginName) || !std::ranges::all_of(kNameParts, addName)) return nullptr;
  const FieldDescription* id = fields.find(kUserID);
  return !id || !(id->indexKind & index_bits::kWholeValue) ||
                 SUCCEEDED(query->addFieldCondition(Combination::kAnd, id->id, nullptr, QueryOperator::kHasValue, 0,
                                                    nullptr, 0))
             ? query
             : nullptr;
}

bool findCatalogUsers(const UserFields& fields, const CXString& text, int32_t limit, std::vector<Entry>* entries,
                      bool* more) {
  using namespace user_field_uid;
  std::vector<int32_t> wanted;
  for (const GUID& guid : {kLoginName, kUserID, kNameParts[0], kNameParts[1], kNameParts[2]}) {
    if (const auto field = fields.idOf(guid)) wanted.push_back(*field);
  }
  const auto query = queryForUsers(fields, text);
  CInterfacePtr<IRecordBrowser> browser;
  int32_t count = 0;
  if (!query || FAILED(fields.table().database->createRecordBrowser(query, newIDList(wanted), browser.out())) ||
      FAILED(browser->browseCount(&count))) {
    return false;
  }
  // The count covers all hits, so with a limit of 100 and 130 hits more becomes true and 100
  // records are read. The flag is only raised here, never cleared, because the directories report
  // through it too.
  if (count > limit) *more = true;
  for (int32_t i = 0; i < std::min(count, limit); ++i) {
    CInterfacePtr<IRecord> user;
    CXString id;
    if (FAILED(i == 0 ? browser->browseFirst(user.out()) : browser->browseNext(user.out())) ||
        !readText(fields, user, kUserID, &id)) {
      return false;
    }
    const auto name = getRecordDisplayName(fields, user);
    if (!name) return false;
    entries->push_back({makeUserKey(kBuiltInProvider.classID, id), *name});
  }
  return true;
}

bool findDirectoryUsers(const CServerPlugIns& plugIns, const CXString& text, int32_t limit, std::vector<Entry>* entries,
                        bool* more) {
  for (const tServerModuleDesc& directory : plugIns.getModulesOffering(IAuthenticator2::kIID)) {
    std::vector<IUserFields*> found(limit);
    bool hasOthers = false;
    {
      const ErrorSilencer aSilentDirectoryIsLeftOut;
      if (FAILED(directory.module.as<IAuthenticator2>()->FindUsers(text.data(), found.data(), limit, &hasOthers))) {
        hasOthers = false;
      }
    }
    std::vector<CInterfacePtr<IUserFields>> users;
    // Each pointer is adopted before anything below can return early, so its reference is released
    // on every path. Unused slots are null because the vector starts out zeroed, and whatever a
    // failed search did fill in is taken as well.
    for (IUserFields* user : found) {
      if (user) users.push_back(CInterfacePtr<IUserFields>::adopt(user));
    }
    if (hasOthers) *more = true;
    for (const auto& user : users) {
      const auto id = users::directoryValue(user, user_field_uid::kUserID);
      const auto name = users::getDirectoryDisplayName(user);
      if (!id || !name) return false;
      entries->push_back({makeUserKey(directory.classID, *id), *name});
    }
  }
  return true;
}

}  // namespace

bool CAuthenticator::browseUsers(const CXString& text, IPack** entries, bool* more) {
  *entries = nullptr;
  *more = false;
  CInterfacePtr<IUserInfo> sender;
  // Without a current user the answer is success with a null list, not an error.
  if (!uscGetCurrentUserInfo(sender.out())) return true;
  const auto rights = sender.as<IUserContext>();
  bool granted = false;
  if (!rights || FAILED(rights->hasServerPermission(permission::kBrowseUsers, &granted)) || !granted) {
    return fail(AccessError::kNotAllowed, permission::kBrowseUsers);
  }

  const AsServer server;
  const int32_t limit = config::kMaxUsersReturnedInList.integer();
  const auto known = fields();
  std::vector<Entry> found;
  if (!known || !findCatalogUsers(*known, text, limit, &found, more) ||
      !findDirectoryUsers(plugIns_, text, limit, &found, more)) {
    return false;
  }
  // Each source may bring up to limit entries of its own, so the cut must follow the merge and the
  // sort. With a limit of 50, 50 catalog users and 20 from a directory make 70, and the first 50
  // by name stay. Equal names keep the order in which they were found, catalog users first.
  std::ranges::stable_sort(found, {}, &Entry::name);
  if (std::ssize(found) > limit) {
    *more = true;
    found.resize(limit);
  }
  return SUCCEEDED(packEntries(found).handOut(entries));
}

CInterfacePtr<IPack> CAuthenticator::listRoleEntries() {
  const AsServer server;
  const auto roles = tree();
  if (!roles) return nullptr;
  std::vector<Entry> entries;
  for (const int32_t role : roles->roles()) {
    entries.push_back({makeRoleKey(roles->keyNameOf(role)), roles->nameOf(role)});
  }
  return packEntries(entries);
}

CInterfacePtr<IPack> CAuthenticator::getUserEntry(const CXString& loginName) {
  const ErrorSilencer anUnknownUserIsNoError;
  const AsServer server;
  const auto user = findUser(loginNameFor(loginName));
  CXString name;
  // Null stands alike for an unknown login name, a user without a key and a failed lookup; the
  // silencer covers the errors behind it.
  if (!user || user->rights->userKey.isEmpty() || !getDisplayNameForKey(user->rights->userKey, &name)) return nullptr;
  return packs::record(kKey, user->rights->userKey, kDisplayName, name);
}

CInterfacePtr<IPack> CAuthenticator::getUserPackByKey(const CXString& key) {
  const AsServer server;
  const auto user = findUserByKey(key);
  return user ? newPack(user->rights->toPack().bytes()) : nullptr;
}

// Starts from the ID inside the key and replaces it when a better name turns up, so a role or user
// that is not found still yields true and shows its ID. False is for a key that cannot be parsed
// and for role or user data that cannot be read.
bool CAuthenticator::getDisplayNameForKey(const CXString& key, CXString* name) {
  const AsServer server;
  const auto parsed = parsePrincipalKey(key);
  if (!parsed) return false;
  *name = parsed->id;
  if (parsed->isRole) {
    const auto roles = tree();
    const auto role = roles ? roles->findRoleByKeyName(parsed->id) : std::nullopt;
    if (role) *name = roles->nameOf(*role);
    return roles != nullptr;
  }
  if (key == kCurrentUserPlaceholder) {
    name->loadRsrc(GetModuleRsrcFile(), kCurrentUserText, oiuGetModuleDefaultLanguage());
    return true;
  }
  std::optional<CXString> known;
  if (parsed->provider == kBuiltInProvider.classID) {
    // The result has two levels: an empty user means that the lookup failed, a null record inside
    // it that nobody matches. Only the second case goes on to findUserRecord with the same text,
    // and if that finds nobody either, the ID stays as the name.
    auto user = findUserRecordByID(parsed->id);
    if (user && !*user) user = findUserRecord(parsed->id);
    const auto all = fields();
    if (!user || !all) return false;
    if (!*user) return true;
    known = getRecordDisplayName(*all, *user);
    if (!known) return false;
  } else if (const auto user = users::findDirectoryUser(plugIns_, parsed->provider, parsed->id)) {
    known = users::getDirectoryDisplayName(user);
  }
  if (known) *name = *known;
  return true;
}

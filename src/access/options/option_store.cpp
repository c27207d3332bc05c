/*
 * Keeps the shared options and a list of loaded users, and decides when each is read, built from
 * templates, saved or dropped. `ensureMasterPack` opens the shared options, which must happen
 * before a user can be loaded; `loadUser` then finds a user in memory, reads the folder or starts
 * a new user from templates. Changes go to the `OptionFolder` and stay dirty there until a save
 * succeeds. The public methods take the lock, which isn't recursive, so the private ones rely on
 * it being held.
 */
#include "access/options/option_store.h"

#include <algorithm>

#include "access/access_error.h"
#include "access/options/option_files.h"
#include "access/options/set_list.h"
#include "base/error/error_state.h"
#include "platform/system/file_system.h"
#include "services/utilities/identifiers.h"

namespace options {
namespace {

using namespace option_key;

bool mergeTemplate(Owner owner, const CXString& key, const CXString& name, Pack& options) {
  const auto folder = claimFolderOf(owner, key, name);
  if (!folder) return false;
  const Pack pattern = loadFolder(*folder, FileOrigin::kOwn);
  // A kind that the options don't have yet is taken over whole; otherwise the template's sets are
  // merged into those of the templates before it. The first kind that fails ends the merge.
  return pattern && std::ranges::all_of(kKinds, [&](const Kind& kind) {
           const PackView incoming = pattern.view()[kind.code];
           if (!incoming) return true;
           if (!options.view().has(kind.code)) return options.putPack(kind.code, incoming);
           SetList sets(options, kind);
           return sets.mergeSetLists(incoming, SetMergeMode::kKeep) && sets.storeIn(options);
         });
}

Pack optionsOfNewUser(const std::vector<Role>& roles) {
  Pack options = Pack::record();
  for (const Role& role : roles) {
    // An empty pack is no record, so `startWith` refuses it and `loadUser` fails. A user thus
    // never starts with half of the templates, and the next request tries again.
    if (!mergeTemplate(Owner::kRole, role.key, role.name, options)) return {};
  }
  if (!mergeTemplate(Owner::kUser, getUserUIDByName(kDefaultUserName), kDefaultUserName, options)) return {};
  return options;
}

std::optional<CXString> localUserNameOf(const CXString& key) {
  const CXString prefix = kLocalUserIDPrefix;
  return key.startsWith(prefix) ? std::optional(key.substring(prefix.length())) : std::nullopt;
}

}  // namespace

uint32_t OptionStore::changeCounter() {
  const Guard guard(lock_);
  return changeCounter_;
}

Pack OptionStore::getOptions(const Caller& caller) {
  const Guard guard(lock_);
  const OptionFolder* user = ensureMasterPack() ? ensureUserLoaded(caller) : nullptr;
  Pack users = Pack::list();
  Pack options = Pack::record();
  // The list holds the caller's entry alone, even when other users are loaded. If one step fails,
  // the answer is an empty pack rather than a partial one.
  const bool built = user && users.appendPack(user->view()) && options.putPack(kUsers, users) &&
                     options.putPack(kSharedSets, caller.visiblePart(shared_->view())) &&
                     options.putString(kCurrentUserName, caller.name()) &&
                     options.putString(kCurrentUserID, caller.key()) &&
                     options.putLong(kChangeCounter, static_cast<int32_t>(changeCounter_));
  return built ? std::move(options) : Pack();
}

bool OptionStore::setLRU(const Caller& caller, PackView recentValues) {
  const Guard guard(lock_);
  // Goes up even if the call fails further down.
  ++changeCounter_;
  OptionFolder* user = ensureUserLoaded(caller);
  if (!user) return false;
  if (!pack_type::isContainer(recentValues.type())) return fail(AccessError::kBadArgument);
  Pack options = user->copy();
  return options.putPack(kRecentValues, recentValues) && user->hasRoomFor(caller, options) &&
         user->replace(std::move(options));
}

bool OptionStore::removeUser(const CXString& id) {
  const Guard guard(lock_);
  const CXString key = getUserUIDByName(id);
  if (OptionFolder* user = findUser(key)) {
    const ErrorSilencer whoIsToGoMustGo;
    user->save();
  }
  // Dropped even if the save has failed: a user left here dirty would be saved again later, and
  // that would create the folder anew.
  users_.remove_if([&](const OptionFolder& user) { return user.userKey() == key; });
  const auto folder = claimFolderOf(Owner::kUser, key, id);
  return folder && retireUserFolder(*folder);
}

bool OptionStore::copyUserOptions(const CXString& sourceKey, const CXString& newKey) {
  const auto sourceName = localUserNameOf(sourceKey);
  const auto newName = localUserNameOf(newKey);
  if (!sourceName || !newName || sourceKey == newKey) return fail(AccessError::kBadArgument);

  const Guard guard(lock_);
  const OptionFolder* source = ensureMasterPack() ? loadUser(sourceKey, *sourceName) : nullptr;
  // `source` stays valid while this adds a user, because a list doesn't move its elements.
  OptionFolder* user = source ? loadUser(newKey, *newName) : nullptr;
  if (!user) return false;
  Pack options = source->copy();
  // The copy still carries the source's key and name; `replace` puts those of the new user in
  // their place. Collections are not passed on, and whatever the new user had is replaced.
  return options.putPack(set_kind::kCollection, Pack::list()) && user->replace(std::move(options));
}

std::vector<CXString> OptionStore::unloadableUsers() {
  const Guard guard(lock_);
  std::vector<CXString> keys;
  for (const OptionFolder& user : users_) keys.push_back(user.userKey());
  std::erase(keys, getUserUIDByName(kDefaultUserName));
  std::erase(keys, getUserUIDByName(kServerUserName));
  return keys;
}

bool OptionStore::unloadUser(const CXString& key) {
  const Guard guard(lock_);
  OptionFolder* user = findUser(key);
  if (!user) return true;
  // A user whose changes can't be written stays loaded, since memory holds the only copy of them.
  if (!user->save()) return false;
  users_.remove_if([&](const OptionFolder& loaded) { return &loaded == user; });
  return shared_->save();
}

std::optional<std::string> OptionStore::prepareUserFolder(const CXString& key) {
  const Guard guard(lock_);
  OptionFolder* user = findUser(key);
  auto folder = user ? std::optional(user->path()) : folderOf(Owner::kUser, key);
  if (!folder || platform::isFolder(*folder)) return folder;
  // A new user's options come from templates and aren't dirty, so `save` alone would write
  // nothing. Replacing them with their own copy marks them for saving.
  if (user && !(user->replace(user->copy()) && user->save())) return std::nullopt;
  return createFolder(*folder) ? folder : std::nullopt;
}

bool OptionStore::saveOneDirtyUser() {
  // Gives up at once when another thread has the lock, so a false answer doesn't prove that
  // everything is saved.
  const std::unique_lock guard(lock_, std::try_to_lock);
  if (!guard || !shared_) return false;
  const bool sharedWasDirty = shared_->isDirty();
  shared_->save();

  // With A and B dirty and A not writable, A moves to the end and the next call takes B.
  const auto user = std::ranges::find_if(users_, &OptionFolder::isDirty);
  if (user == users_.end()) return sharedWasDirty;
  user->save();
  // Whether it worked or not, the others come first next time.
  users_.splice(users_.end(), users_, user);
  return true;
}

bool OptionStore::saveAllDirtyUsers() {
  const Guard guard(lock_);
  bool saved = !shared_ || shared_->save();
  for (OptionFolder& user : users_) saved &= user.save();
  return saved;
}

bool OptionStore::ensureMasterPack() {
  if (shared_) return true;
  OptionFolder shared(sharedFolder());
  // Its folder is made when something is saved, so that catalogs can also be opened from a home that is read-only.
  if (!shared.load()) return false;
  // Set only after a successful load, so a failed attempt leaves the store closed and can be
  // repeated.
  shared_ = std::move(shared);
  return true;
}

OptionFolder* OptionStore::ensureUserLoaded(const Caller& caller) {
  if (!shared_) {
    fail(AccessError::kBadArgument);
    return nullptr;
  }
  OptionFolder* user = findUser(caller.key());
  return user ? user : loadUser(caller.key(), caller.name(), caller.roles());
}

OptionFolder* OptionStore::loadUser(const CXString& key, const CXString& name, const std::vector<Role>& roles) {
  if (OptionFolder* user = findUser(key)) return user;
  const auto folder = claimFolderOf(Owner::kUser, key, name);
  if (!folder) return nullptr;
  OptionFolder user(*folder, key, name);
  // The existence of the folder decides: once it is there, templates are no longer consulted, even
  // if it is empty. Without `roles`, a new user gets the default user's template alone. Nothing is
  // written here.
  const bool loaded = platform::isMissing(*folder) ? user.startWith(optionsOfNewUser(roles)) : user.load();
  return loaded ? &users_.emplace_back(std::move(user)) : nullptr;
}

OptionFolder* OptionStore::findUser(const CXString& key) {
  const auto found = std::ranges::find(users_, key, &OptionFolder::userKey);
  return found == users_.end() ? nullptr : &*found;
}

}  // namespace options

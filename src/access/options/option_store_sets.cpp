#include <algorithm>

#include "access/access_error.h"
#include "access/options/option_files.h"
#include "access/options/option_store.h"
#include "access/options/set_list.h"
#include "base/file/plain_name.h"
#include "platform/system/file_system.h"

namespace options {
namespace {

using namespace option_key;

SetOperation operationOn(Scope scope, SetOperation ifShared) {
  return scope == Scope::kShared ? ifShared : SetOperation::kManageOwn;
}

Scope scopeOf(const OptionFolder& folder) { return folder.isShared() ? Scope::kShared : Scope::kOwn; }

bool storeNow(const Caller& caller, OptionFolder& folder, const Kind& kind, const SetList& sets) {
  Pack options = folder.copy();
  return sets.storeIn(options) && folder.hasRoomFor(caller, options) && folder.replace(std::move(options)) &&
         folder.save([&](FourCC changed) { return changed == kind.code; });
}

bool isAutoCollection(const Kind& kind, PackView set) {
  return kind.code == set_kind::kCollection && (set.getLong(kCollectionFlags).value_or(0) & kCollectionIsAutomatic);
}

/// Empty for a set that stands for another one's collection.
std::string collectionFileOf(const OptionFolder& folder, PackView set) {
  const CXString name = set.getString(kCollectionFile).value_or(u"");
  if (set.has(kCollectionOriginal) || !isPlainFileName(name)) return {};
  return platform::joinPath(platform::joinPath(folder.path(), kCollectionsFolderName), name.toUtf8());
}

/// Anybody may make and delete an automatic collection, also one that names the file of another.
bool isUsedByACollection(const OptionFolder& folder, const std::string& file) {
  for (const PackItem& set : folder.view()[set_kind::kCollection]) {
    if (collectionFileOf(folder, set.value) == file) return true;
  }
  return false;
}

bool mayReplace(const Caller& caller, const Kind& kind, Scope scope, const CXString& name, PackView old, PackView set) {
  if (scope == Scope::kOwn && kind.code == set_kind::kModulePreferences &&
      name.equals(kApplicationModuleID, kCompareIgnoreCase)) {
    const ErrorSilencer silence;
    return caller.checkPreferencesChange(old, set);
  }
  return caller.may(kind, name, operationOn(scope, old ? SetOperation::kModifyShared : SetOperation::kCreateShared));
}

/// A remote user's list holds only what that user sees, so it adds and replaces but never removes.
bool takeAllowedSets(const Caller& caller, const Kind& kind, Scope scope, PackView incoming, Pack& options) {
  SetList sets(options, kind);
  for (const PackItem& set : incoming) {
    const auto name = set.value.getString(kind.nameKey());
    if (!name || !mayReplace(caller, kind, scope, *name, sets.find(*name), set.value)) continue;
    sets.remove(*name);
    sets.append(set.value);
  }
  return sets.storeIn(options);
}

bool takeOptions(const Caller& caller, PackView incoming, OptionFolder& folder) {
  Pack options = folder.copy();
  const PackView recent = incoming[kRecentValues];
  if (!folder.isShared() && pack_type::isContainer(recent.type()) && !options.putPack(kRecentValues, recent))
    return false;
  for (const Kind& kind : kKinds) {
    const PackView list = incoming[kind.code];
    if (!list.isList()) continue;
    const bool taken = caller.isRemote() ? takeAllowedSets(caller, kind, scopeOf(folder), list, options)
                                         : options.putPack(kind.code, list);
    if (!taken) return false;
  }
  return folder.hasRoomFor(caller, options) && folder.replace(std::move(options)) &&
         folder.save([&](FourCC changed) { return incoming.has(changed); });
}

}  // namespace

bool OptionStore::putOptionsPack(const Caller& caller, PackView options) {
  const Guard guard(lock_);
  ++changeCounter_;
  OptionFolder* user = ensureUserLoaded(caller);
  if (!user || (options.has(kSharedSets) && !takeOptions(caller, options[kSharedSets], *shared_))) return false;
  for (const PackItem& entry : options[kUsers]) {
    if (entry.value.getString(kUserID) == caller.key().view()) return takeOptions(caller, entry.value, *user);
  }
  return true;
}

bool OptionStore::importSettingsSets(const Caller& caller, PackView source, SetMergeMode mode) {
  const Guard guard(lock_);
  if (!ensureMasterPack()) return false;
  Pack options = shared_->copy();
  for (const Kind& kind : kKinds) {
    if (kind.code == set_kind::kModulePreferences || source[kind.code].count() == 0) continue;
    const auto permit = [&](const CXString& name, bool replaces) {
      return caller.may(kind, name, replaces ? SetOperation::kModifyShared : SetOperation::kCreateShared);
    };
    SetList sets(options, kind);
    if (!sets.mergeSetLists(source[kind.code], mode, permit) || !sets.storeIn(options)) return false;
  }
  return shared_->hasRoomFor(caller, options) && shared_->replace(std::move(options)) &&
         shared_->save([&](FourCC changed) { return source.has(changed); });
}

bool OptionStore::copySet(const Caller& caller, const Kind& kind, const CXString& source, const CXString& name,
                          Scope scope) {
  const Guard guard(lock_);
  if (!caller.check(kind, source, operationOn(scope, SetOperation::kCreateShared)) ||
      !checkNameIsFree(caller, kind, name, scope)) {
    return false;
  }
  // A copy must not show what the caller may not read: other users' sets, or hidden shared ones.
  const OptionFolder* folder = folderWithSet(caller, kind, source, caller.isRestricted() ? Scope::kOwn : scope);
  if (!folder || (folder->isShared() && !caller.check(kind, source, SetOperation::kView))) return false;
  return addSet(caller, kind, name, scope, SetList(folder->view(), kind).find(source));
}

bool OptionStore::newSet(const Caller& caller, const Kind& kind, const CXString& name, Scope scope, PackView set) {
  if (set && !set.isRecord()) return fail(AccessError::kBadArgument);
  const Guard guard(lock_);
  return (isAutoCollection(kind, set) || caller.check(kind, name, operationOn(scope, SetOperation::kCreateShared))) &&
         checkNameIsFree(caller, kind, name, scope) && addSet(caller, kind, name, scope, set);
}

bool OptionStore::renameSet(const Caller& caller, const Kind& kind, const CXString& oldName, const CXString& name,
                            Scope* scope) {
  const Guard guard(lock_);
  if (!checkNameIsFree(caller, kind, name, Scope::kOwn)) return false;
  OptionFolder* folder = folderWithSet(caller, kind, oldName, Scope::kOwn);
  if (!folder) return false;
  *scope = scopeOf(*folder);
  if (!caller.check(kind, oldName, operationOn(*scope, SetOperation::kModifyShared))) return false;

  SetList sets(folder->view(), kind);
  const PackView set = sets.find(oldName);
  if (!sets.appendAs(set, name, isDefaultSet(set))) return false;
  sets.remove(oldName);
  return storeNow(caller, *folder, kind, sets);
}

bool OptionStore::deleteSet(const Caller& caller, const Kind& kind, const CXString& name, Scope* scope) {
  const Guard guard(lock_);
  OptionFolder* folder = folderWithSet(caller, kind, name, Scope::kOwn);
  if (!folder) return false;
  *scope = scopeOf(*folder);
  SetList sets(folder->view(), kind);
  const PackView set = sets.find(name);
  if (!isAutoCollection(kind, set) && !caller.check(kind, name, operationOn(*scope, SetOperation::kDeleteShared))) {
    return false;
  }

  const std::string file = kind.code == set_kind::kCollection ? collectionFileOf(*folder, set) : "";
  sets.remove(name);
  if (!storeNow(caller, *folder, kind, sets)) return false;
  if (!file.empty() && !isUsedByACollection(*folder, file)) platform::removeFile(file);
  return true;
}

std::vector<OptionFolder*> OptionStore::foldersInSight(const Caller& caller, Scope scope) {
  OptionFolder* own = ensureUserLoaded(caller);
  if (!own) return {};
  std::vector<OptionFolder*> folders{own, &*shared_};
  for (OptionFolder& user : users_) {
    if (scope == Scope::kShared && &user != own) folders.push_back(&user);
  }
  return folders;
}

OptionFolder* OptionStore::folderWithSet(const Caller& caller, const Kind& kind, const CXString& name, Scope scope) {
  for (OptionFolder* folder : foldersInSight(caller, scope)) {
    if (SetList(folder->view(), kind).find(name)) return folder;
  }
  fail(AccessError::kBadArgument);
  return nullptr;
}

bool OptionStore::checkNameIsFree(const Caller& caller, const Kind& kind, const CXString& name, Scope scope) {
  const auto folders = foldersInSight(caller, scope);
  for (const OptionFolder* folder : folders) {
    if (SetList(folder->view(), kind).find(name)) return fail(OptionsError::kSetNameInUse, name);
  }
  return !folders.empty();
}

bool OptionStore::addSet(const Caller& caller, const Kind& kind, const CXString& name, Scope scope, PackView set) {
  OptionFolder& folder = scope == Scope::kShared ? *shared_ : *findUser(caller.key());
  SetList sets(folder.view(), kind);
  return sets.appendAs(set, name, false) && storeNow(caller, folder, kind, sets);
}

}  // namespace options

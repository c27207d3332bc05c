// The shared options and those of the users who have been asked for. Safe to call from any thread.
//
// Changes to named sets are written at once; the others wait for `saveOneDirtyUser` or `saveAllDirtyUsers`. A change
// that cannot be written stays in memory and is tried again. Only `getOptions` and the imports open the store.
#pragma once

#include <list>
#include <mutex>

#include "access/options/caller.h"
#include "access/options/option_folder.h"
#include "interfaces/options/options_mgr.h"
#include "interfaces/values/pack.h"

namespace options {

enum class Scope { kOwn, kShared };

class OptionStore {
 public:
  uint32_t changeCounter();

  // Users and saving: option_store.cpp
  Pack getOptions(const Caller& caller);
  bool setLRU(const Caller& caller, PackView recentValues);
  /// Takes the ID within the user's key. It is the name of a user who was never renamed.
  bool removeUser(const CXString& id);
  bool copyUserOptions(const CXString& sourceKey, const CXString& newKey);
  /// The keys of the users whom `unloadUser` may be given.
  std::vector<CXString> unloadableUsers();
  bool unloadUser(const CXString& key);
  /// Creates it. A user who is only in memory is saved first, since the folder will be taken for all there is.
  std::optional<std::string> prepareUserFolder(const CXString& key);
  /// Never waits. Answers whether there was something to save.
  bool saveOneDirtyUser();
  bool saveAllDirtyUsers();

  // Paths: option_store_paths.cpp
  CInterfacePtr<IPack> getOptionAtPath(const Caller& caller, const CXString& path);
  bool setOptionAtPath(const Caller& caller, const CXString& path, IPack* value);

  // Sets: option_store_sets.cpp
  bool putOptionsPack(const Caller& caller, PackView options);
  bool importSettingsSets(const Caller& caller, PackView source, SetMergeMode mode);
  bool copySet(const Caller& caller, const Kind& kind, const CXString& source, const CXString& name, Scope scope);
  bool newSet(const Caller& caller, const Kind& kind, const CXString& name, Scope scope, PackView set);
  /// These two tell where the set was.
  bool renameSet(const Caller& caller, const Kind& kind, const CXString& oldName, const CXString& name, Scope* scope);
  bool deleteSet(const Caller& caller, const Kind& kind, const CXString& name, Scope* scope);

 private:
  using Guard = std::scoped_lock<std::mutex>;

  /// New options for a folder, which the caller has been found allowed to store.
  struct Change {
    OptionFolder* folder;
    Pack options;
  };

  // All of these need the lock.
  bool ensureMasterPack();
  /// Null, with an error, while the store is not open.
  OptionFolder* ensureUserLoaded(const Caller& caller);
  OptionFolder* loadUser(const CXString& key, const CXString& name, const std::vector<Role>& roles = {});
  OptionFolder* findUser(const CXString& key);

  Pack visibleTree(const Caller& caller, FourCC onlyKey);
  bool planChange(const Caller& caller, std::u16string_view path, IPack* value, std::vector<Change>* changes);
  bool planSharedChange(const Caller& caller, std::u16string_view rest, IPack* value, std::vector<Change>* changes);
  bool planUserChange(const Caller& caller, std::u16string_view rest, IPack* value, std::vector<Change>* changes);

  /// The folders whose names a set of that scope must not take, the caller's own first.
  std::vector<OptionFolder*> foldersInSight(const Caller& caller, Scope scope);
  /// Null, with an error, when none has it.
  OptionFolder* folderWithSet(const Caller& caller, const Kind& kind, const CXString& name, Scope scope);
  bool checkNameIsFree(const Caller& caller, const Kind& kind, const CXString& name, Scope scope);
  bool addSet(const Caller& caller, const Kind& kind, const CXString& name, Scope scope, PackView set);

  std::mutex lock_;
  std::optional<OptionFolder> shared_;
  std::list<OptionFolder> users_;
  /// What has been stored at other paths. It is not saved.
  Pack others_ = Pack::record();
  uint32_t changeCounter_ = 0;
};

}  // namespace options

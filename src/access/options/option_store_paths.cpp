/*
 * Reads and writes single values by their path in a tree of shared options, users and other items.
 * A read assembles the part of the tree that the caller may see and looks the path up in it. A
 * write first turns into planned changes, at most one for the shared options and one for a user,
 * each checked by path, by content and by size. Only when the whole plan stands do the folders
 * take their new options. Both need the store open and the caller loaded, which `ensureUserLoaded`
 * sees to under the lock.
 */
#include <algorithm>

#include "access/access_error.h"
#include "access/options/option_store.h"
#include "base/values/pack_access.h"
#include "services/pack/ref_pack.h"
#include "services/utilities/identifiers.h"
#include "services/utilities/option_path.h"

namespace options {
namespace {

using namespace option_key;

/// Empty when none stands there, or a malformed one.
OptionSelector readSelector(std::u16string_view* rest) {
  OptionSelector selector;
  optGetKeysValuesUnicode(rest, &selector);
  return selector;
}

CXString setNameIn(const OptionSelector& selector) {
  const auto term = std::ranges::find(selector, kSetName, &OptionSelectorTerm::key);
  return term == selector.end() ? CXString() : term->value;
}

// The result points into `selector`, which must outlive it. If both an ID and a name are given,
// the first one counts.
const OptionSelectorTerm* userTermOf(const OptionSelector& selector) {
  const auto term =
      std::ranges::find_if(selector, [](auto& one) { return one.key == kUserID || one.key == kUserName; });
  return term == selector.end() ? nullptr : &*term;
}

bool namesCaller(const OptionSelectorTerm* term, const Caller& caller) {
  return term && term->value == (term->key == kUserID ? caller.key() : caller.name());
}

bool checkReadPath(const Caller& caller, std::u16string_view rest) {
  const FourCC first = optGetKeyUnicode(&rest);
  if (first == kUsers && caller.isRestricted()) {
    const OptionSelector selector = readSelector(&rest);
    // Without a selector the path means the whole list, which `visibleTree` cuts down to the
    // caller's own entry.
    return selector.empty() || namesCaller(userTermOf(selector), caller) ||
           reportError(AccessError::kNotAllowed, selector.front().value);
  }
  const Kind* kind = first == kSharedSets ? findKind(optGetKeyUnicode(&rest)) : nullptr;
  const CXString name = setNameIn(readSelector(&rest));
  // A path that names no set passes here, since `visibleTree` takes the shared options through
  // `visiblePart`.
  return !kind || name.isEmpty() || caller.check(*kind, name, SetOperation::kView);
}

/// What the path alone asks for, below the shared options or a user's.
bool checkWritePath(const Caller& caller, std::u16string_view rest, SetOperation operation) {
  const Kind* kind = findKind(optGetKeyUnicode(&rest));
  // A path that ends above the kinds, or leads to something else, says too little to be judged.
  // The planning methods compare the old and new options afterwards.
  if (!kind) return true;
  const OptionSelector selector = readSelector(&rest);
  if (kind->checked) return caller.check(*kind, setNameIn(selector), operation);

  // Among the unchecked kinds, only the application's own preferences in a user's options are
  // subject to a right, and only if the selector names that module and nothing else.
  const bool ownApplication = operation == SetOperation::kManageOwn && selector.size() == 1 &&
                              selector[0].key == kModuleID && selector[0].value == kApplicationModuleID;
  if (!ownApplication) return true;
  // Read in a statement of its own, because the order in which arguments are evaluated isn't fixed
  // and the group must be taken from the path first.
  const FourCC group = optGetKeyUnicode(&rest);
  return caller.checkPreference(group, optGetKeyUnicode(&rest));
}

/// The kind of the set with a name, or of the several, that it leads to; null for what a program notes for itself.
const Kind* kindOfNamedSets(std::u16string_view path) {
  if (optGetKeyUnicode(&path) == kUsers) readSelector(&path);
  const Kind* kind = findKind(optGetKeyUnicode(&path));
  return kind && kind->code != set_kind::kModulePreferences ? kind : nullptr;
}

/// None unless the result is a sound record.
Pack withValueAt(PackView options, std::u16string_view path, IPack* value) {
  // The in-process pack keeps the order of the items, so that only what has changed differs.
  const auto tree = rpkClonePack(newPack(options.bytes()));
  // The value goes into a clone, so the options in use stay untouched if this or a later check
  // fails.
  if (!setOptionsPackByPath(tree, path, value)) return {};
  Pack result = Pack::fromBytes(packs::LockedBytes(tree).bytes());
  if (result.view().isRecord()) return result;
  fail(AccessError::kBadArgument);
  return {};
}

CInterfacePtr<IPack> entryOf(const Caller& caller, IPack* users) {
  const packs::LockedBytes locked(users);
  for (const PackItem& user : locked.view()) {
    // Only the ID counts; an entry that merely has the caller's name isn't found.
    if (user.value.getString(kUserID) == caller.key().view()) return newPack(user.value.bytes());
  }
  return nullptr;
}

}  // namespace

CInterfacePtr<IPack> OptionStore::getOptionAtPath(const Caller& caller, const CXString& path) {
  const Guard guard(lock_);
  // Loading comes first: `visibleTree` needs the shared options and lists only users who are in
  // memory.
  if (!ensureUserLoaded(caller) || !checkReadPath(caller, path)) return nullptr;
  std::u16string_view rest = path;
  const Pack tree = visibleTree(caller, optGetKeyUnicode(&rest));
  CInterfacePtr<IPack> value;
  if (tree) getOptionsPackByPath(newPack(tree.bytes()), path, value.out());
  return value;
}

Pack OptionStore::visibleTree(const Caller& caller, FourCC onlyKey) {
  Pack tree = Pack::copyOf(others_);
  // The first key of the path saves work: for `kUsers` the shared options are left out, for
  // `kSharedSets` the users. Any other key gets both, along with what is in `others_`.
  if (onlyKey != kUsers && !tree.putPack(kSharedSets, caller.visiblePart(shared_->view()))) return {};
  if (onlyKey == kSharedSets) return tree;

  Pack users = Pack::list();
  for (const OptionFolder& user : users_) {
    if (caller.isRestricted() && user.userKey() != caller.key()) continue;
    if (!users.appendPack(user.view())) return {};
  }
  return tree.putPack(kUsers, users) ? std::move(tree) : Pack();
}

bool OptionStore::setOptionAtPath(const Caller& caller, const CXString& path, IPack* value) {
  if (!value || !path.startsWith(u"/")) return fail(AccessError::kBadArgument);
  const Guard guard(lock_);
  std::vector<Change> changes;
  // A refusal in any part of the plan ends here, before a folder has changed.
  if (!ensureUserLoaded(caller) || !planChange(caller, path, value, &changes)) return false;
  ++changeCounter_;
  // Like their other changes to sets. A client cannot ask for it afterwards.
  const Kind* savedAtOnce = caller.isRemote() ? kindOfNamedSets(path) : nullptr;
  // Stops at the first change that fails. If only the save fails, the answer is false, but the new
  // options stay in memory and dirty. Without `savedAtOnce` they wait for a later save.
  return std::ranges::all_of(changes, [&](Change& change) {
    return change.folder->replace(std::move(change.options)) &&
           (!savedAtOnce || change.folder->save([&](FourCC changed) { return changed == savedAtOnce->code; }));
  });
}

bool OptionStore::planChange(const Caller& caller, std::u16string_view path, IPack* value,
                             std::vector<Change>* changes) {
  if (isOptionsPathEnd(path)) {
    // At the root, `value` is a whole tree, of which these two parts are used and other items are
    // passed over.
    const auto shared = packs::findPack(value, kSharedSets);
    const auto users = packs::findPack(value, kUsers);
    return (!shared || planSharedChange(caller, {}, shared, changes)) &&
           (!users || planUserChange(caller, {}, users, changes));
  }
  std::u16string_view rest = path;
  const FourCC first = optGetKeyUnicode(&rest);
  if (first == kSharedSets) return planSharedChange(caller, rest, value, changes);
  if (first == kUsers) return planUserChange(caller, rest, value, changes);

  // It is kept in memory, for everybody.
  if (caller.isRestricted()) return fail(AccessError::kNotAllowed, CXString(path));
  Pack others = withValueAt(others_, path, value);
  if (!others) return false;
  // Takes effect at once and adds nothing to `changes`, so `setOptionAtPath` has only the counter
  // left to raise.
  others_ = std::move(others);
  return true;
}

bool OptionStore::planSharedChange(const Caller& caller, std::u16string_view rest, IPack* value,
                                   std::vector<Change>* changes) {
  if (!checkWritePath(caller, rest, SetOperation::kModifyShared)) return false;
  Pack options = withValueAt(shared_->view(), rest, value);
  // The path alone may cover many sets, so the rights are checked again on the difference between
  // the old and new options.
  if (!options || !caller.checkSharedChange(shared_->view(), options) || !shared_->hasRoomFor(caller, options)) {
    return false;
  }
  changes->push_back({&*shared_, std::move(options)});
  return true;
}

bool OptionStore::planUserChange(const Caller& caller, std::u16string_view rest, IPack* value,
                                 std::vector<Change>* changes) {
  OptionFolder* user = findUser(caller.key());
  CInterfacePtr<IPack> part = value;
  if (isOptionsPathEnd(rest)) {
    part = entryOf(caller, value);
    // Entries of other users are ignored. A list without the caller's is no error and changes
    // nothing.
    if (!part) return true;
  } else if (const OptionSelector selector = readSelector(&rest); !namesCaller(userTermOf(selector), caller)) {
    const OptionSelectorTerm* term = userTermOf(selector);
    if (caller.isRestricted()) return fail(AccessError::kNotAllowed, term ? term->value : CXString(rest));
    if (!term) return fail(AccessError::kBadArgument);
    const CXString key = term->key == kUserID ? term->value : getUserUIDByName(term->value);
    // The name is what follows the last colon of the key: "a:b:anna" gives "anna". No roles are
    // passed, so a user without a folder starts from the default user's template.
    user = loadUser(key, key.substring(key.lastIndexOf(u':') + 1));
  }

  // From here on, `rest` is the path within that user's options.
  if (!user || !checkWritePath(caller, rest, SetOperation::kManageOwn)) return false;
  Pack options = withValueAt(user->view(), rest, part);
  if (!options || !caller.checkOwnChange(user->view(), options) || !user->hasRoomFor(caller, options)) return false;
  changes->push_back({user, std::move(options)});
  return true;
}

}  // namespace options

// Named sets: records of preferences of one kind, each the user's own or shared. Names are compared exactly, and a
// user's set hides a shared one of the same name.
//
// A list changes its own view only after the options manager has stored the change. To see what others have changed,
// ask for a new list.
#pragma once

#include "services/preferences/base_prefs.h"
#include "services/preferences/preferences.h"

class CPrefsSet : public CBasePrefs {
 public:
  bool initialize(CPictaraSession* session, bool child, IPack* pack, bool shared = false) {
    shared_ = shared;
    return CBasePrefs::initialize(session, child, pack);
  }

  bool getName(CXString* name) const { return prefs::read(pack(), option_key::kSetName, name); }
  bool getIsDefault() const { return prefs::flag(pack(), option_key::kIsDefault); }
  bool getIsShared() const { return shared_; }
  bool getIPack(IPack** set) const { return prefs::handOut(pack(), set); }

 protected:
  using CBasePrefs::CBasePrefs;

 private:
  bool shared_ = false;
};

class CPrefsSetList : public CBasePrefs {
 public:
  bool initialize(CPictaraSession* session, bool child, FourCC kind);
  void reset() override;

  int32_t countSets(SetScope scope = SetScope::kAll) const;
  bool getIndSetName(int32_t index, CXString* name, SetScope scope = SetScope::kAll) const;
  bool isSharedSet(const CXString& name) const { return bool(findIn(sharedSets_, name)); }
  bool isUserSet(const CXString& name) const { return bool(findIn(userSets_, name)); }
  /// An unknown name is reported, an empty one is not.
  bool findSetPack(const CXString& name, IPack** set, bool* shared = nullptr) const;

  /// The shared set that is marked as the default.
  bool getDefaultSetPack(IPack** set) const;
  /// Empty when there is none.
  CXString getDefaultSetName() const;
  /// A set without a name, which is stored nowhere.
  virtual bool createDefaultSetPack(IPack** set) const;

  bool createSet(const CXString& name, bool shared, IPack* set);
  bool copySet(const CXString& source, const CXString& newName, bool shared);
  /// These three take the set that `findSetPack` finds.
  bool renameSet(const CXString& oldName, const CXString& newName);
  bool replaceSet(const CXString& name, IPack* set);
  /// Reports no errors.
  bool deleteSet(const CXString& name);

 protected:
  using CBasePrefs::CBasePrefs;

 private:
  static FoundSet findIn(IPack* list, const CXString& name);
  IPack* listOf(bool shared) const { return shared ? sharedSets_ : userSets_; }
  template <class Method, class... Args>
  bool askManager(Method method, const Args&... args) const;
  bool appendSet(IPack* set, const CXString& name, bool shared);
  bool storeSet(const CXString& name, bool shared, IPack* set) const;

  FourCC kind_ = 0;
  CInterfacePtr<IPack> userSets_;
  CInterfacePtr<IPack> sharedSets_;
};

/// The sets of any kind, as packs.
class CNamedSets final : public CPrefsSetList {
 public:
  CNamedSets() : CPrefsSetList("NamedSets") {}
  static bool createNamedSets(CPictaraSession* session, bool child, FourCC kind, CNamedSets** sets) {
    return prefs::create(sets, session, child, kind);
  }
};

/// A list that hands out its sets as objects.
template <class Set>
class TypedSetList : public CPrefsSetList {
 public:
  /// An empty name gives a set of default values. With a null `set` it only tells whether the set exists.
  virtual bool getSet(const CXString& name, Set** set) const {
    CInterfacePtr<IPack> record;
    bool shared = false;
    if (!set) return findSetPack(name, record.out());
    const bool found = name.isEmpty() ? createDefaultSetPack(record.out()) : findSetPack(name, record.out(), &shared);
    return found && prefs::create(set, session(), isChild(), record, shared);
  }

  /// Fails when no shared set is marked as the default.
  bool getDefaultSet(Set** set) const {
    CInterfacePtr<IPack> record;
    return getDefaultSetPack(record.out()) && prefs::create(set, session(), isChild(), record, true);
  }

 protected:
  using CPrefsSetList::CPrefsSetList;
};

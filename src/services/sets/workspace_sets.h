// Saved layouts of the collection window.
#pragma once

#include "services/sets/named_sets.h"

namespace workspace_key {
// Stored in each set, so several can carry the mark at once; CWorkspaceSets settles on one.
inline constexpr FourCC kIsUserDefault = "IUDW"_fcc;
inline constexpr FourCC kLayout = "Layo"_fcc;
}  // namespace workspace_key

class CWorkspaceSet final : public CPrefsSet {
 public:
  CWorkspaceSet() : CPrefsSet("WorkspaceSet") {}
  static bool createWorkspaceSet(CPictaraSession* session, bool child, IPack* pack, bool shared, CWorkspaceSet** set) {
    return prefs::create(set, session, child, pack, shared);
  }

  // A missing mark counts as false. It says nothing about scope, so a shared set can answer true
  // here and still not be the user's default.
  bool getIsDefaultWorkspace() const {
    return prefs::value<bool>(pack(), workspace_key::kIsUserDefault).value_or(false);
  }
  // Hands the layout on as a pack, without reading what is in it.
  bool getLayoutPack(IPack** layout) const {
    return prefs::handOut(prefs::child(pack(), workspace_key::kLayout), layout);
  }
};

class CWorkspaceSets final : public TypedSetList<CWorkspaceSet> {
 public:
  CWorkspaceSets() : TypedSetList("WorkspaceSets") {}
  static bool createWorkspaceSets(CPictaraSession* session, bool child, CWorkspaceSets** sets) {
    return prefs::create(sets, session, child, set_kind::kWorkspace);
  }

  /// The first of the user's own sets that is marked as the default.
  bool getUserDefaultWorkspaceLayout(CXString* name) const;
};

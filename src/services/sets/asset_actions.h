// The sets that name the plug-ins which assets are run through, in three levels of numbered steps.
#pragma once

#include "services/sets/named_sets.h"

enum class ActionLevel : int32_t { kProcessing = 0, kPackaging = 1, kSaving = 2 };

class CAssetAction final : public CPrefsSet {
 public:
  CAssetAction() : CPrefsSet("AssetAction") {}
  static bool createAssetAction(CPictaraSession* session, bool child, IPack* pack, CAssetAction** set) {
    return prefs::create(set, session, child, pack);
  }

  int32_t countSteps(ActionLevel level) const { return prefs::countOf(stepsOf(level)); }
  bool getLevelActive(ActionLevel level) const;

  bool getShowUserInterface(ActionLevel level, int32_t position) const;
  bool getConfiguration(ActionLevel level, int32_t position, IPack** configuration) const;
  bool getModuleID(ActionLevel level, int32_t position, CXString* id) const;
  bool getModuleClassID(ActionLevel level, int32_t position, GUID* id) const;
  bool getModuleName(ActionLevel level, int32_t position, CXString* name) const;

  /// Whether the action runs with an asset handling set of its own. The name is given in any case.
  bool getAssetHandlingSet(CXString* name = nullptr) const;

 private:
  CInterfacePtr<IPack> stepsOf(ActionLevel level) const;
  CInterfacePtr<IPack> findStep(ActionLevel level, int32_t position) const;
};

class CAssetActions final : public TypedSetList<CAssetAction> {
 public:
  CAssetActions() : TypedSetList("AssetActions") {}
  static bool createAssetActions(CPictaraSession* session, bool child, CAssetActions** sets) {
    return prefs::create(sets, session, child, set_kind::kAssetAction);
  }

  bool createDefaultSetPack(IPack** set) const override;
};

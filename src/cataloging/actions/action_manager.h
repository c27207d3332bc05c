// Runs one asset action, once: processors for each asset, one packaging module for all, then one destination.
//
// Call `prepareAction`, `processAsset` for each record, `processCollectedAssets` and `storeResults`. Intermediate files
// lie in temporary folders that go with the object at the latest. One thread uses it at a time; any may cancel.
#pragma once

#include <array>
#include <atomic>
#include <vector>

#include "base/text/cxstring.h"
#include "interfaces/assets/asset_action.h"
#include "interfaces/catalog/asset_tag.h"
#include "interfaces/values/pack.h"
#include "platform/com/interface_ptr.h"

class CAssetAction;
class CPictaraSession;
struct CAppEnv;
struct IAssetTagSuperCollection;
struct IPlugInModule;
enum class ActionLevel : int32_t;

class CActionManager {
 public:
  CActionManager();
  CActionManager(const CActionManager&) = delete;
  CActionManager& operator=(const CActionManager&) = delete;
  ~CActionManager();

  /// Without a name the user is asked for the modules. `handlingSet` receives the name of the action's own set, if it
  /// has one. All but the session may be null.
  bool prepareAction(CPictaraSession* session, IAssetTagSuperCollection* records, const CXString* name,
                     CXString* handlingSet);
  /// The flags of the first processor: with `IAssetProcessor::kNeedsAsset` the records' assets must be resolved.
  uint32_t queryProcessorMode();
  /// `cancel`, which may be null, is set when the user cancels a dialog.
  bool processAsset(CAppEnv* env, IAssetTag* record, IAssetAccess* asset, bool* cancel);
  bool processCollectedAssets();
  /// With a folder, the assets are stored there and the action's destination is not used. Both may be null.
  bool storeResults(IAssetAccessCollection2* results, const CXString* folder);

  void cancel() { cancelled_ = true; }
  bool isCancelled() const { return cancelled_; }

 private:
  struct tSingleAssetData {
    CInterfacePtr<IAssetAccess> asset{};
    CInterfacePtr<IAssetTag> assetTag{};
    /// Set when a module has made the asset in a folder of this object.
    CInterfacePtr<IAssetAccess> temporaryFolder{};
  };
  using Assets = std::vector<tSingleAssetData>;

  struct tLevelActionData {
    CLSID moduleID{};
    CInterfacePtr<IPackSDK> parameters{};
    bool showUI = false;
    bool askParameters = true;
  };

  std::vector<tLevelActionData>& level(ActionLevel which) { return levels_[static_cast<size_t>(which)]; }
  bool loadLevel(const CAssetAction& action, ActionLevel which);
  CInterfacePtr<IPlugInModule> moduleOf(tLevelActionData& entry, ActionLevel which, CAppEnv* env);
  bool chooseModule(ActionLevel which, CLSID* id);
  CInterfacePtr<IAssetAccess> createTemporaryFolder(CAppEnv* env);
  bool runProcessorStep(tLevelActionData& entry, CAppEnv* env, tSingleAssetData* current);
  bool runPackagingStep(tLevelActionData& entry);
  bool runActionStep(tLevelActionData& entry, bool mayCatalog, IAssetAccessCollection2* results);
  bool askActionParameters(tLevelActionData& entry, IPlugInModule* module);
  static void deleteTemporaryResults(std::span<tSingleAssetData> assets);

  CPictaraSession* session_ = nullptr;
  CAppEnv* actionEnv_ = nullptr;
  CAppEnv* env_ = nullptr;
  CInterfacePtr<IAssetTagSuperCollection> records_;
  std::array<std::vector<tLevelActionData>, 3> levels_;
  /// What the levels have produced so far.
  Assets collected_;
  /// Temporary assets for which a processor has handed back another access, which may lead to or into the same file.
  Assets passedOn_;
  uint32_t nextFolderNumber_ = 0;
  bool failed_ = false;
  std::atomic<bool> cancelled_ = false;
  const bool productHasUI_;
};

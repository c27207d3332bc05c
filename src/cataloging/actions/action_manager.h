// Runs one asset action, once: processors for each asset, one packaging module for all, then one destination.
//
// Call `prepareAction`, `processAsset` for each record, `processCollectedAssets` and `storeResults`. Intermediate files
// lie in temporary folders that go with the object at the latest; nothing outside them is ever deleted, whatever a
// module answers. One thread uses it at a time; any may cancel.
#pragma once

#include <array>
#include <atomic>
#include <optional>
#include <vector>

#include "base/text/cxstring.h"
#include "interfaces/assets/asset_action.h"
#include "interfaces/catalog/asset_tag.h"
#include "interfaces/catalog/super_collection_types.h"
#include "interfaces/values/pack.h"
#include "platform/com/interface_ptr.h"
#include "platform/system/temporary.h"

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
  /// Of the results that were cataloged.
  const std::vector<tRecordRec>& newRecords() const { return newRecords_; }

  void cancel() { cancelled_ = true; }
  bool isCancelled() const { return cancelled_; }

 private:
  /// Where one module puts its result. It is removed, with all that it holds, when the object goes.
  struct StepFolder : platform::TemporaryPath {
    explicit StepFolder(std::string path) { path_ = std::move(path); }

    CInterfacePtr<IAssetAccess> access;
  };

  struct tSingleAssetData {
    CInterfacePtr<IAssetAccess> asset{};
    CInterfacePtr<IAssetTag> assetTag{};
    /// Those in which the asset may lie; none for a record's own asset.
    std::vector<StepFolder> folders{};
  };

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
  std::optional<StepFolder> createTemporaryFolder(CAppEnv* env);
  bool runProcessorStep(tLevelActionData& entry, CAppEnv* env, tSingleAssetData* current);
  bool runPackagingStep(tLevelActionData& entry);
  bool runActionStep(tLevelActionData& entry, bool mayCatalog, IAssetAccessCollection2* results);
  bool askActionParameters(tLevelActionData& entry, IPlugInModule* module);
  bool storeInFolder(const CXString& folder, IAssetAccessCollection2* results);
  bool storeWithNativeStore(IAssetAccessCollection2* results);
  void deleteTemporaryResults() { collected_.clear(); }

  CPictaraSession* session_ = nullptr;
  CAppEnv* actionEnv_ = nullptr;
  CAppEnv* env_ = nullptr;
  CInterfacePtr<IAssetTagSuperCollection> records_;
  std::array<std::vector<tLevelActionData>, 3> levels_;
  /// What the levels have produced so far.
  std::vector<tSingleAssetData> collected_;
  std::vector<tRecordRec> newRecords_;
  uint32_t nextFolderNumber_ = 0;
  bool failed_ = false;
  std::atomic<bool> cancelled_ = false;
  const bool productHasUI_;
};

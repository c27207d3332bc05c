/*
 * Builds a component module from three classes that tests run the program against. The table ties
 * each class to a class ID, a program ID and a display name, and the macro at the end exports the
 * table. LowResolutionFinder and VersionStore reach files through the store manager that their
 * shared base takes from the host in Initialize, so that call has to come first.
 */
#include <cstdlib>

#include "base/com/module.h"
#include "interfaces/assets/opi_processor.h"
#include "interfaces/plugins/plug_in_ids.h"
#include "interfaces/values/progress.h"
#include "operations/selection/asset_files.h"
#include "tests/operations/version_store.h"

namespace {

/// In place of the progress dialog and its user, who cancels on seeing the record "last".
class ImpatientUser final : public ComObject<IProgress> {
 public:
  HRESULT init(const CXString*, bool, bool) override { return S_OK; }
  HRESULT setMaximum(int32_t) override { return S_OK; }
  // The flag is set anew with each text, so a text after "last" clears it again.
  HRESULT setText(const CXString& text) override { return answer(&cancelled_, text == "last"); }
  HRESULT setValue(int32_t) override { return S_OK; }
  HRESULT addValue(int32_t) override { return S_OK; }
  HRESULT isCancelled(bool* cancelled) override { return answer(cancelled, cancelled_); }

 private:
  bool cancelled_ = false;
};

/// Takes the file that $LOW_RESOLUTION_FILE names for that of every asset.
class LowResolutionFinder final : public PlainPlugIn<IOPIAssetProcessor> {
 public:
  HRESULT GetOPIFileOffline(IAsset*, const CXString& conversion, uint32_t, IAssetAccess** result) override {
    const char* path = std::getenv("LOW_RESOLUTION_FILE");
    // Without the variable, or for another conversion, this fails and leaves result untouched.
    return path && conversion == conversion_name::kGetLowRes ? stores_->CreateFileAssetAccess(path, result) : E_FAIL;
  }
};

constexpr ComponentClass kClasses[] = {
    componentClass<ImpatientUser>(CLSID_ProgressDialog, "Orvid.Test.Progress.1", "Progress"),
    componentClass<LowResolutionFinder>(CLSID_OPIConverter, "Orvid.AssetStore.LowResolution.1", "OPI",
                                        CATID_AssetStore),
    componentClass<VersionStore>(CLSID_VersionStore, "Orvid.AssetStore.Versions.1", "Versions", CATID_AssetStore),
};

}  // namespace

FOLIONIX_COMPONENT_MODULE(kClasses)

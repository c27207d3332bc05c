// Notes the path on the file server for files on shares.
#include "base/com/module.h"
#include "plugins/stores/unix_volume/unix_reference.h"

namespace {

// Joins both ends: newReference makes the references that ask, and answer serves the requests that
// they send.
class CUnixVolumeStore final : public CVolumeStore {
 private:
  CInterfacePtr<CVolumeReference> newReference(bool mayAskServers) override {
    return makeObject<CUnixFileAssetRef>(context(), mayAskServers);
  }
  // Needs context().sharing to be set, since it is dereferenced here.
  Pack answer(PackView request) override { return answerUnixPathRequest(*context().sharing, request); }
};

// Uses the class id that CUnixFileAssetRef also hands to its base.
constexpr ComponentClass kClasses[] = {
    componentClass<CUnixVolumeStore>(CLSID_UnixVolumeStore, "Orvid.AssetStore.UnixFile.1", "Orvid Unix File AssetStore",
                                     CATID_AssetStore),
};

}  // namespace

FOLIONIX_COMPONENT_MODULE(kClasses)

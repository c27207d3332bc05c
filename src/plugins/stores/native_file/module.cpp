/*
 * Registers the copy action with the component system, as one class in the category of asset
 * stores.
 */
#include "base/com/module.h"

#include "interfaces/plugins/plug_in_ids.h"
#include "plugins/stores/native_file/native_file_store.h"

constexpr ComponentClass kClasses[] = {
    componentClass<CNativeFileStore>(CLSID_NativeFileStore, "Orvid.AssetStore.NativeFile.1",
                                     "Orvid Native File AssetStore", CATID_AssetStore),
};
FOLIONIX_COMPONENT_MODULE(kClasses)

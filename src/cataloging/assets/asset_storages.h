// The asset-store modules of an asset handling set.
#pragma once

#include "cataloging/assets/handling_set_object.h"
#include "interfaces/plugins/plug_in_module.h"

// One module, known by its class ID. It can outlive the module's presence in the manager; calls
// that need the module then fail.
class CAssetStorage final : public HandlingSetObject {
 public:
  CAssetStorage() : HandlingSetObject("AssetStorage") {}

  bool initialize(CPictaraSession* session, const CLSID& id, CAppEnv* env);

  bool getAssetStorageUID(CLSID* id) const;
  bool getActive(bool* active) const;
  bool setActive(bool active);
  bool getName(uint8_t language, CXString* name) const;
  bool hasSetup() const;
  bool showSetupDialog(bool* changed);
  bool showAboutDialog();

 private:
  // May be null.
  CInterfacePtr<IPlugInModule> module() const;

  // All zero until initialize has run.
  CLSID id_{};
};

// Keeps no list of its own: each call asks the manager again, and a storage found by index or by
// ID is a new object.
class CAssetStorages final : public HandlingSetObject {
 public:
  CAssetStorages() : HandlingSetObject("AssetStorages") {}

  bool countAssetStorage(int32_t* count) const;
  bool getAssetStorage(int32_t index, CAssetStorage** storage) const;
  bool getAssetStorage(const CLSID& id, CAssetStorage** storage) const;
};

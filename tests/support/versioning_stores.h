// Gives one file of an asset handling set versions, for as long as the object lives: a record of that file then opens
// `asset`. All else is left to the real stores.
#pragma once

#include "interfaces/assets/asset.h"
#include "model/session/app_env.h"
#include "tests/support/versioned_asset.h"

// Puts a wrapper in the place of the environment's store manager and takes it out again at the
// end. Assets that the wrapper makes are wrapped too, and when one of them is asked for access to
// the chosen file, it hands out `asset` instead of the real access. Most other calls go through to
// the real objects, and a few that the tests do not need fail. The environment must outlive this
// object, and several such objects on one environment must go in the reverse order of their
// making.
class VersioningStores {
 public:
  VersioningStores(CAppEnv* env, IAssetAccess* file) : env_(env), real_(env->assetStoreMgr) {
    // From here on the versioned asset reads its content from the real file, and the wrappers
    // recognise that file by it.
    asset->file = file;
    manager_ = makeObject<Manager>(real_, asset);
    // Assets made before this line are not wrapped and keep opening the real file.
    env->assetStoreMgr = manager_;
  }
  VersioningStores(const VersioningStores&) = delete;
  VersioningStores& operator=(const VersioningStores&) = delete;
  ~VersioningStores() { env_->assetStoreMgr = real_; }

  /// How often somebody has asked them about any file.
  int32_t timesAsked() const { return manager_->timesAsked; }

  // Public so that a test can set up versions and look at them afterwards. It is initialised
  // before the constructor's body, which already uses it.
  const CInterfacePtr<VersionedAsset> asset = makeObject<VersionedAsset>();

 private:
  // What both wrappers share: references to the real object and to the versioned asset, which keep
  // the two alive as long as a wrapper is in use.
  template <class Interface>
  class Wrapper : public ComObject<Interface> {
   public:
    Wrapper(Interface* real, VersionedAsset* versioned) : real_(real), versioned_(versioned) {}

    HRESULT QueryInterface(const IID& iid, void** object) override {
      // Interface is answered by the wrapper, any other interface by the real object. Calls
      // through such another interface therefore pass the wrapper by: they replace nothing and are
      // not counted.
      return SUCCEEDED(ComObject<Interface>::QueryInterface(iid, object)) ? S_OK : real_->QueryInterface(iid, object);
    }

   protected:
    CInterfacePtr<Interface> real_;
    CInterfacePtr<VersionedAsset> versioned_;
  };

  class Asset final : public Wrapper<IAsset> {
   public:
    using Wrapper::Wrapper;

    // The one place where the exchange happens. The real asset finds its file first, so a record
    // of any other file gets its usual access.
    HRESULT GetAssetAccess(uint32_t flags, IAssetAccess** access) override {
      CInterfacePtr<IAssetAccess> found;
      bool same = false;
      if (FAILED(real_->GetAssetAccess(flags, found.out()))) return E_FAIL;
      // A failed comparison counts as another file. The access found is compared with the real
      // file, not with the versioned asset, which accepts nobody but itself as the same.
      if (SUCCEEDED(found->IsSameAsset(versioned_->file, &same)) && same) found = versioned_.get();
      return found.handOut(access);
    }

    HRESULT SaveToStream(IDataStream* stream) override { return real_->SaveToStream(stream); }
    // Fills the real asset, so that a later GetAssetAccess finds the file that the stream
    // describes and can then exchange it.
    HRESULT LoadFromStream(IDataStream* stream) override { return real_->LoadFromStream(stream); }
    HRESULT IsSameAsset(IAsset* other, int32_t mode, bool* same) override {
      return real_->IsSameAsset(other, mode, same);
    }
    HRESULT SetFromAssetAccess(IAssetAccess* access) override { return real_->SetFromAssetAccess(access); }
    HRESULT AddAssetRef(IAssetRef* reference) override { return real_->AddAssetRef(reference); }
    HRESULT GetLevelCount(int32_t* count) override { return real_->GetLevelCount(count); }
    HRESULT GetRefCount(int32_t level, int32_t* count) override { return real_->GetRefCount(level, count); }
    HRESULT GetRef(int32_t level, int32_t index, IAssetRef** ref) override { return real_->GetRef(level, index, ref); }
  };

  class Manager final : public Wrapper<IAssetStoreMgr> {
   public:
    using Wrapper::Wrapper;

    // Every asset made through this manager gets the wrapper, whichever file it will stand for,
    // since that is not known yet.
    HRESULT NewAsset(IAsset** asset) override {
      CInterfacePtr<IAsset> made;
      return FAILED(real_->NewAsset(made.out())) ? E_FAIL : makeObject<Asset>(made, versioned_).handOut(asset);
    }

    HRESULT GetModuleCount(int32_t* count) override { return real_->GetModuleCount(count); }
    HRESULT GetModuleClassID(int32_t index, CLSID* id) override { return real_->GetModuleClassID(index, id); }
    HRESULT GetModule(const CLSID& id, IPlugInModule** module) override { return real_->GetModule(id, module); }
    HRESULT IsModuleActive(const CLSID& id, bool* active) override { return real_->IsModuleActive(id, active); }
    // Answers the real file, even for the chosen path; the exchange takes place only in an asset's
    // GetAssetAccess.
    HRESULT CreateFileAssetAccess(const CXString& path, IAssetAccess** asset) override {
      return real_->CreateFileAssetAccess(path, asset);
    }
    HRESULT GetAssetInformation(IAssetAccess* asset, IAssetInformation* record) override {
      // Counts before the call, so failed questions count too. Reading metadata does not.
      ++timesAsked;
      return real_->GetAssetInformation(asset, record);
    }
    HRESULT PutAssetInformation(IAssetInformation* record, IAssetAccess* asset) override {
      return real_->PutAssetInformation(record, asset);
    }
    HRESULT ReadMetadata(IAssetAccess* asset, std::span<const uint8_t> catalog, int32_t id,
                         IAssetInformation* record) override {
      return real_->ReadMetadata(asset, catalog, id, record);
    }
    HRESULT WriteMetadata(std::span<const uint8_t> catalog, int32_t id, IAssetInformation* record,
                          IAssetAccess* asset) override {
      return real_->WriteMetadata(catalog, id, record, asset);
    }
    HRESULT ConvertAsset(IAssetAccess* asset, uint32_t flags, IAssetAccess** converted) override {
      return real_->ConvertAsset(asset, flags, converted);
    }

    // Work on versions needs none of these.
    HRESULT Initialize(IFilterMgr*, IOptions*, IConnectionManager*) override { return E_FAIL; }
    HRESULT GetAssetAccess(uint32_t, const CXString&, IAssetAccess**) override { return E_FAIL; }
    HRESULT BrowseAssets(uint32_t, const CXString&, IAssetAccessCollection**) override { return E_FAIL; }
    HRESULT CreateTemporaryCopy(IAssetAccess*, const IID&, IAssetAccess**) override { return E_FAIL; }
    HRESULT CreateStreamAssetAccess(const StreamAssetDescription&, IAssetAccess**) override { return E_FAIL; }
    HRESULT Shutdown() override { return E_FAIL; }
    HRESULT CanAcceptDrop(IDataObject*, bool*) override { return E_FAIL; }
    HRESULT GetDroppedAssets(IDataObject*, IAssetAccessCollection**) override { return E_FAIL; }
    HRESULT SetStoreActive(const CLSID&, bool) override { return E_FAIL; }
    HRESULT RefreshRemoteServers() override { return E_FAIL; }

    // Starts at 0 with each manager, thus with each VersioningStores.
    int32_t timesAsked = 0;
  };

  CAppEnv* env_;
  // The manager found at the start, kept for the destructor to put back.
  CInterfacePtr<IAssetStoreMgr> real_;
  // Typed as the wrapper, because timesAsked is no part of the interface.
  CInterfacePtr<Manager> manager_;
};

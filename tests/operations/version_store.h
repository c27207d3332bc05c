// A versioning store for tests. It claims the files named "*.ver", and keeps version N of one as "*.ver.N" beside it.
// It leaves those in a folder "copies" alone. The file "foreign.ver" belongs to the catalog "Elsewhere".
#pragma once

#include <filesystem>

#include "base/values/stream_access.h"
#include "interfaces/assets/asset_store.h"
#include "interfaces/assets/asset_store_mgr.h"
#include "interfaces/assets/asset_versions.h"
#include "interfaces/assets/central_location.h"
#include "interfaces/assets/file_asset_access.h"
#include "interfaces/plugins/plug_in_module.h"
#include "platform/com/com_object.h"

// VersionedFileRef hands out this same ID as that of its store, so the registered class and saved
// references have to agree on it.
inline constexpr CLSID CLSID_VersionStore = "0F3D5C71-8A24-4E96-B1C7-59E2D4A6F803"_guid;

// T is deduced from both arguments and has to come out the same, which is why callers write
// CXString("...") or 0u instead of a bare literal. The pointer must not be null.
template <class T>
HRESULT answer(T* result, T value) {
  *result = std::move(value);
  return S_OK;
}

// Gives a test plug-in its IPlugInModule half, so that a derived class has just its own interfaces
// left to implement. Initialize fills stores_, and whatever uses stores_ depends on that having
// happened.
template <class... Interfaces>
class PlainPlugIn : public ComObject<IPlugInModule, Interfaces...> {
 public:
  HRESULT Initialize(IUnknown* host, IOptions*) override {
    return answer(&stores_, queryInterface<IAssetStoreMgr>(host));
  }
  HRESULT GetName(uint8_t, CXString* name) override { return answer(name, CXString("Test Plug-In")); }
  HRESULT GetFlags(uint32_t* flags) override { return answer(flags, IPlugInModule::kStandardFlags); }
  HRESULT ShowAbout() override { return S_OK; }
  // S_FALSE is a success code in COM, so a caller has to compare with S_OK; SUCCEEDED would take
  // this for a yes.
  HRESULT HasSetup() override { return S_FALSE; }
  HRESULT Setup(bool*) override { return E_FAIL; }

 protected:
  CInterfacePtr<IAssetStoreMgr> stores_;
};

// Lets this header recognise a VersionedFile behind a plain IAssetAccess and read its path, by way
// of queryInterface.
struct IVersionedFile : IUnknown {
  static constexpr IID kIID = "0F3D5C72-8A24-4E96-B1C7-59E2D4A6F803"_guid;

  // The reference points into the object, so it is valid no longer than the object lives.
  virtual const std::string& path() const = 0;
};

// One versioned file, known by the path of its newest version. Requests go to a fresh file access
// made by file(). The selected version decides what Delete and OpenDataStream work on; name,
// extension, container, fork stream and dates come from the newest file whatever is selected.
class VersionedFile final : public ComObject<IAssetAccess, IAssetAccessVersions, IAssetAccess3, IVersionedFile> {
 public:
  VersionedFile(IAssetStoreMgr* stores, std::string path) : stores_(stores), path_(std::move(path)) {}

  const std::string& path() const override { return path_; }

  HRESULT GetName(CXString* name) override { return file()->GetName(name); }
  HRESULT GetMacTypeCreator(CXString*, CXString*) override { return S_OK; }
  HRESULT GetExtension(CXString* extension) override { return file()->GetExtension(extension); }
  HRESULT Delete() override { return file(selected_)->Delete(); }
  HRESULT GetContainer(IAssetAccess** container) override { return file()->GetContainer(container); }
  bool IsContainer() override { return false; }
  HRESULT OpenDataStream(StreamMode mode, IDataStream** stream) override {
    return file(selected_)->OpenDataStream(mode, stream);
  }
  HRESULT GetAssetParser(IAssetParser**) override { return E_FAIL; }
  HRESULT CopyInto(const GUID&, int32_t, IAssetAccess*, IAssetAccess**) override { return E_FAIL; }
  // Two objects for one path count as the same asset even when they have different versions
  // selected. An asset of another kind gives false, not an error.
  HRESULT IsSameAsset(IAssetAccess* other, bool* same) override {
    const auto versioned = queryInterface<IVersionedFile>(other);
    return answer(same, versioned && versioned->path() == path_);
  }
  HRESULT CopyFrom(IAssetAccess*) override { return E_FAIL; }
  HRESULT OpenForkStream(StreamMode mode, IDataStream** stream) override {
    return file()->OpenForkStream(mode, stream);
  }
  HRESULT GetDates(uint32_t* created, uint32_t* modified) override { return file()->GetDates(created, modified); }
  HRESULT Reveal() override { return E_FAIL; }
  HRESULT CreateChild(const GUID&, const CXString&, int32_t, IAssetAccess**) override { return E_FAIL; }

  // Versions are numbered from 1 without gaps, so the newest number is also the count.
  HRESULT CountVersions(int32_t* count) override { return answer(count, newest()); }
  // Indexes start at 0 and versions at 1: index 0 is version 1.
  HRESULT GetVersionAt(int32_t index, int32_t* version) override { return answer(version, index + 1); }
  HRESULT SelectVersion(int32_t version) override { return answer(&selected_, version); }
  // With nothing selected this reports the newest version, the one file(0) opens too.
  HRESULT GetSelectedVersion(int32_t* version) override { return answer(version, selected_ ? selected_ : newest()); }
  // The date is 0 and the two strings stay as the caller passed them.
  HRESULT GetVersionInfo(uint32_t* date, CXString*, CXString*) override { return answer(date, 0u); }
  HRESULT SetVersionInfo(uint32_t, const CXString&, const CXString&) override { return S_OK; }
  // Copies the newest version out, even if an older one is selected.
  HRESULT CheckOut(IAssetAccess* target) override { return target->CopyFrom(file()); }
  HRESULT UndoCheckOut() override { return S_OK; }
  HRESULT CheckIn(IAssetAccess* source, uint32_t, const CXString&, const CXString&) override {
    // The old contents must be saved before CopyFrom replaces them. With "a.ver" alone, newest()
    // is 1, so it is copied to "a.ver.1"; afterwards "a.ver" is version 2. The target name is
    // free, since newest() stops at the first number without a file.
    std::filesystem::copy_file(path_, pathOf(newest()));
    return file()->CopyFrom(source);
  }

  HRESULT registerCatalog(const CXString&, const CXString&, bool) override { return E_FAIL; }
  HRESULT unregisterCatalog(const CXString&, const CXString&) override { return E_FAIL; }
  HRESULT getCatalogName(CXString* name) override {
    // The slash makes the whole file name count: "/x/foreign.ver" matches, "/x/notforeign.ver"
    // does not.
    return path_.ends_with("/foreign.ver") ? answer(name, CXString("Elsewhere")) : E_FAIL;
  }

 private:
  std::string pathOf(int32_t version) const { return path_ + '.' + std::to_string(version); }

  /// The newest version is the file itself.
  int32_t newest() const {
    // With "a.ver.1" and "a.ver.2" on disk the loop stops at 3, the number of "a.ver" itself.
    // Counting ends at the first missing number, so the copies must have no gap. The disk is asked
    // each time, which lets several objects for one path agree.
    int32_t version = 1;
    while (std::filesystem::exists(pathOf(version))) ++version;
    return version;
  }

  // Gives access to one version, where 0 stands for the newest. In calls such as
  // file()->GetName(name) the temporary pointer holds the access until the call is over.
  CInterfacePtr<IAssetAccess> file(int32_t version = 0) const {
    CInterfacePtr<IAssetAccess> access;
    // The newest version has no numbered file, so its number must lead to path_ just as 0 does.
    stores_->CreateFileAssetAccess(version && version != newest() ? pathOf(version) : path_, access.out());
    return access;
  }

  const CInterfacePtr<IAssetStoreMgr> stores_;
  const std::string path_;
  // 0 means that nothing is selected, which cannot clash with a version as those start at 1.
  int32_t selected_ = 0;
};

// A reference that can be saved and later resolved to a VersionedFile. It holds the path and no
// version, so a selection is not saved with it.
class VersionedFileRef final : public ComObject<IAssetRef> {
 public:
  VersionedFileRef(IAssetStoreMgr* stores, std::string path) : stores_(stores), path_(std::move(path)) {}

  HRESULT GetStoreClassID(CLSID* store) override { return answer(store, CLSID_VersionStore); }
  // Writes the bare bytes of the path with no length before them. LoadFromPack therefore takes all
  // that the stream yields as the path, and nothing else may follow in it.
  HRESULT SaveToPack(IDataStream* stream) override { return stream->write(path_.data(), path_.size()); }
  HRESULT LoadFromPack(IDataStream* stream) override {
    const auto bytes = streams::readAll(stream);
    return bytes ? answer(&path_, std::string(bytes->begin(), bytes->end())) : E_FAIL;
  }
  HRESULT GetDisplayName(CXString*, CXString* location) override { return answer(location, CXString(path_)); }
  // Makes a new object at each call, so a version selected on one result does not show on another.
  HRESULT Resolve(uint32_t, IAssetAccess*, IAssetAccess** asset) override {
    return makeObject<VersionedFile>(stores_, path_).handOut(asset);
  }

 private:
  const CInterfacePtr<IAssetStoreMgr> stores_;
  // Not const, unlike in VersionedFile, because LoadFromPack replaces it.
  std::string path_;
};

// Turns assets into references and saved references back into live ones. CreateAssetRef takes an
// asset's path into a VersionedFileRef, whose SaveToPack writes it out; NewAssetRef reads it in
// again, and Resolve then yields the VersionedFile.
class VersionStore final : public PlainPlugIn<IAssetStore> {
 public:
  HRESULT CanCreateAssetRef() override { return S_OK; }
  HRESULT CreateAssetRef(IAssetAccess* asset, IAssetRef** reference) override {
    // Stays empty if the asset offers neither interface, and then fails the test for ".ver" below.
    CXString path;
    if (const auto versioned = queryInterface<IVersionedFile>(asset)) path = versioned->path();
    if (const auto file = queryInterface<IWinFileAssetAccess>(asset)) file->GetPath(&path);
    // "/a/x.ver" is claimed. "/a/x.ver.1" is not, as it ends in its number, and neither is
    // "/copies/x.ver".
    if (!path.endsWith(".ver") || path.contains("/copies/")) return E_NOTIMPL;
    return makeObject<VersionedFileRef>(stores_, path.toUtf8()).handOut(reference);
  }
  HRESULT NewAssetRef(IDataStream* saved, IAssetRef** reference) override {
    // The empty path is there just to be replaced by LoadFromPack; if that fails, no reference is
    // handed out.
    const auto loaded = makeObject<VersionedFileRef>(stores_, "");
    return FAILED(loaded->LoadFromPack(saved)) ? E_FAIL : loaded.handOut(reference);
  }

  HRESULT GetAssetTypeCount(int32_t* count) override { return answer(count, 0); }
  HRESULT GetAssetTypeID(int32_t, GUID*) override { return E_FAIL; }
  HRESULT GetAssetTypeName(const GUID&, CXString*, CXString*) override { return E_FAIL; }
  HRESULT GetAssetInformation(IAssetAccess*, IAssetInformation*) override { return S_OK; }
  HRESULT WriteAssetInformation(IAssetInformation*, IAssetAccess*) override { return S_OK; }
  HRESULT CreateAssetAccess(const IID&, uint32_t, IAssetAccess**) override { return E_NOINTERFACE; }
  HRESULT CreateTemporaryAsset(IAssetAccess*, const IID&, IAssetAccess**) override { return E_NOINTERFACE; }
  HRESULT CanChooseAsset(uint32_t) override { return S_FALSE; }
  HRESULT ChooseAsset(uint32_t, const CXString&, IAssetAccess**) override { return E_FAIL; }
  HRESULT CanBrowse(uint32_t) override { return S_FALSE; }
  HRESULT BrowseAssets(uint32_t, const CXString&, IAssetAccessCollection**) override { return E_FAIL; }
  HRESULT CanAcceptDrop(IUnknown*, bool* accepted) override { return answer(accepted, false); }
  HRESULT GetDroppedAssets(IUnknown*, IAssetAccessCollection**) override { return E_FAIL; }
};

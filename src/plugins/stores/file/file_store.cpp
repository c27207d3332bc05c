// The store of files and folders on this machine's volumes and mounted shares.
#include "base/com/module.h"
#include "framework/transfer/offered_data.h"
#include "interfaces/assets/asset_store_mgr.h"
#include "interfaces/transfer/data_object.h"
#include "platform/system/temporary.h"
#include "plugins/sdk/store/store_module.h"
#include "plugins/stores/file/dialogs.h"
#include "plugins/stores/file/file_collection.h"
#include "plugins/stores/file/file_information.h"
#include "plugins/stores/file/file_reference.h"
#include "plugins/stores/file/remote_request.h"

namespace {

// Notes the cancellation as the pending error but returns E_ABORT, so that callers can tell it
// from a failure.
HRESULT cancelled() {
  fail(Error::kUserCancel);
  return E_ABORT;
}

// Makes the accesses, references and collections of this store. filePathOf() divides the assets:
// those with a path of their own are handled as files here, others are described by what their
// server says or get no reference.
class CWindowsFileStore final : public ComDerived<CStoreModule, IAssetStore2, IAssetStore3, IRemoteHandler> {
 public:
  CWindowsFileStore() : ComDerived(fileFields(), folderCategoryFields()) {}

  HRESULT HasSetup() override { return S_OK; }
  HRESULT Setup(bool* optionsChanged) override { return setUpFileStore(options(), optionsChanged); }

  HRESULT GetFieldString(CXString* text) override {
    *text = "$Sources";
    return S_OK;
  }

  // ---- Types and information

  HRESULT GetAssetTypeCount(int32_t* count) override { return file_asset_type::GetCount(count); }
  HRESULT GetAssetTypeID(int32_t index, GUID* type) override { return file_asset_type::GetID(index, type); }
  HRESULT GetAssetTypeName(const GUID& type, CXString* name, CXString* description) override {
    return file_asset_type::GetName(type, name, description);
  }

  HRESULT GetAssetInformation(IAssetAccess* asset, IAssetInformation* record) override {
    const auto path = filePathOf(asset);
    return toResult(path ? describeFile(*path, record, stores()) : describeServedFile(asset, record));
  }

  // ---- References

  HRESULT CanCreateAssetRef() override { return S_OK; }
  // The second argument has no effect, since CreateAssetRefEx ignores it.
  HRESULT CreateAssetRef(IAssetAccess* asset, IAssetRef** result) override {
    return CreateAssetRefEx(asset, true, result);
  }

  // Without an asset, the result is an empty reference that can be filled later. An asset that has
  // no file path gives E_FAIL.
  HRESULT CreateAssetRefEx(IAssetAccess* asset, bool, IAssetRef** result) override {
    const auto reference = makeObject<CWinFileAssetRef>(options());
    const auto path = filePathOf(asset);
    return !asset || (path && SUCCEEDED(reference->SetPath(*path))) ? reference.handOut(result) : E_FAIL;
  }

  HRESULT NewAssetRef(IDataStream* saved, IAssetRef** result) override {
    const auto reference = makeObject<CWinFileAssetRef>(options());
    return SUCCEEDED(reference->LoadFromPack(saved)) ? reference.handOut(result) : E_FAIL;
  }

  // The class and the name in the request are ignored: every request is taken as a question about
  // paths.
  HRESULT HandleRemoteRequest(const CLSID&, const CXString&, IDataStream* request, IDataStream* reply) override {
    return toResult(answerPathRequest(sharing_, request, reply));
  }

  // ---- Making assets

  HRESULT CreateAssetAccess(const IID& iid, uint32_t flags, IAssetAccess** asset) override {
    // The access made here has its flags but no path yet.
    if (iid != IWinFileAssetAccess::kIID) return E_NOINTERFACE;
    return makeObject<CWinFileAssetAccess>(options(), flags).handOut(asset);
  }

  // The file exists when this returns, and its asset is opened like any other. Nothing here
  // deletes it later.
  HRESULT CreateTemporaryAsset(IAssetAccess* source, const IID& iid, IAssetAccess** temporary) override {
    if (iid != IWinFileAssetAccess::kIID) return E_NOINTERFACE;
    const std::string folder = platform::privateTemporaryFolder();
    std::optional<std::string> path;
    if (!folder.empty()) {
      // A copy of a source gets a free name after the source's. Otherwise keep() lets the new file
      // outlive the TemporaryFile object, which ends with this statement.
      path = source ? CWinFileAssetAccess::createFreeFile(folder, CopyName(source))
                    : platform::TemporaryFile("Folionix", "", folder).keep();
    }
    // No path means that the folder or the free file could not be made, an empty one that the
    // temporary file could not. The message names the general folder, as the private one may not
    // exist.
    if (!path || path->empty()) return failOnPath(FileStoreError::kCannotCreate, platform::temporaryFolder());
    return CWinFileAssetAccess::open(options(), *path).handOut(temporary);
  }

  // ---- Choosing and dropping

  HRESULT CanChooseAsset(uint32_t) override { return S_OK; }
  HRESULT CanBrowse(uint32_t) override { return S_OK; }

  HRESULT ChooseAsset(uint32_t flags, const CXString& title, IAssetAccess** asset) override {
    return ChooseAssetEx(flags, title, nullptr, asset);
  }

  HRESULT ChooseAssetEx(uint32_t flags, const CXString& title, int32_t* option, IAssetAccess** asset) override {
    // This dialog picks what exists; it can't name something new.
    if (flags & access_flag::kCreate) return fail(Error::kBadArgument);
    // If both flags are set, the one for files wins. With neither, the user may pick either kind.
    const Wanted wanted = flags & access_flag::kFile     ? Wanted::kFile
                          : flags & access_flag::kFolder ? Wanted::kFolder
                                                         : Wanted::kFileOrFolder;
    const auto paths = askForPaths(wanted, title);
    if (paths.empty()) return cancelled();
    if (option) *option = 0;
    // There is one asset to hand out, so the first path counts.
    return CWinFileAssetAccess::open(options(), paths.front()).handOut(asset);
  }

  HRESULT BrowseAssets(uint32_t, const CXString& title, IAssetAccessCollection** assets) override {
    // Unlike ChooseAssetEx, this lets the user pick several files, and all the paths go into the
    // collection.
    auto paths = askForPaths(Wanted::kFilesOrFolder, title);
    return paths.empty() ? cancelled() : newFileCollection(options(), std::move(paths)).handOut(assets);
  }

  // Looks just at the offered formats. The list itself is fetched in GetDroppedAssets, where it
  // can still fail.
  HRESULT CanAcceptDrop(IUnknown* dataObject, bool* accepted) override {
    const auto data = queryInterface<IDataObject>(dataObject);
    *accepted = offers(data, gui::kFormatFiles);
    return S_OK;
  }

  HRESULT GetDroppedAssets(IUnknown* dataObject, IAssetAccessCollection** assets) override {
    const auto data = queryInterface<IDataObject>(dataObject);
    if (!data) return E_NOINTERFACE;
    gui::DataBytes list;
    if (FAILED(data->GetData(gui::kFormatFiles, &list))) return E_FAIL;
    const auto paths = gui::unpackFileList(list);
    return newFileCollection(options(), {paths.begin(), paths.end()}).handOut(assets);
  }

 private:
  // Kept as long as the store, so all remote requests are answered from the same list of shared
  // volumes.
  CFileSharingInfo sharing_;
};

// The class ID is the one that CWinFileAssetRef passes to its base, which ties a reference to this
// store.
constexpr ComponentClass kClasses[] = {
    componentClass<CWindowsFileStore>(CLSID_WindowsFileStore, "Orvid.AssetStore.WinFile.1",
                                      "Orvid Windows File AssetStore", CATID_AssetStore),
};

}  // namespace

FOLIONIX_COMPONENT_MODULE(kClasses)

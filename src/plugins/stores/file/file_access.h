// One regular file or folder, named by its absolute path. One caller uses it at a time.
#pragma once

#include <map>
#include <memory>

#include "interfaces/assets/asset_store.h"
#include "interfaces/assets/file_asset_access.h"
#include "platform/com/com_object.h"
#include "platform/system/copy_draft.h"
#include "plugins/sdk/store/asset_helpers.h"
#include "plugins/stores/file/store_context.h"

class FollowedLinks;

class CWinFileAssetAccess final
    : public ComObject<IAssetAccess, IAssetAccess4, IWinFileAssetAccess, IMacFileAssetAccess2> {
 public:
  /// `links` belongs to the walk that has found the asset, if one has.
  explicit CWinFileAssetAccess(IOptions* options, uint32_t flags = 0, std::shared_ptr<FollowedLinks> links = nullptr)
      : options_(options), flags_(flags), links_(std::move(links)) {}

  /// Null, with the error reported, unless the path names a regular file or a folder.
  static CInterfacePtr<IAssetAccess> open(IOptions* options, const CXString& path,
                                          std::shared_ptr<FollowedLinks> links = nullptr);

  /// For what a folder lists, but whose state cannot be read. All that is asked of its contents fails with the reason.
  static CInterfacePtr<IAssetAccess> unreachable(IOptions* options, const std::string& path);

  /// Creates an empty file under the first free variant of the name. `draft`, which may be null, keeps that name free
  /// for a copy until it is there. `number`, which may be null too, says where to begin, and gets the file's own.
  static std::optional<std::string> createFreeFile(const std::string& folder, const CopyName& name,
                                                   platform::CopyDraft* draft = nullptr, int32_t* number = nullptr);

  HRESULT GetName(CXString* name) override;
  HRESULT GetMacTypeCreator(CXString* type, CXString* creator) override;
  HRESULT GetExtension(CXString* extension) override;
  HRESULT Delete() override;
  HRESULT GetContainer(IAssetAccess** container) override;
  bool IsContainer() override { return isFolder_; }
  HRESULT OpenDataStream(StreamMode mode, IDataStream** stream) override;
  HRESULT GetAssetParser(IAssetParser** parser) override;
  HRESULT CopyInto(const GUID& type, int32_t reserved, IAssetAccess* source, IAssetAccess** copy) override;
  HRESULT IsSameAsset(IAssetAccess* other, bool* same) override;
  HRESULT CopyFrom(IAssetAccess* source) override;
  HRESULT OpenForkStream(StreamMode mode, IDataStream** stream) override;
  HRESULT GetDates(uint32_t* created, uint32_t* modified) override;
  HRESULT Reveal() override;
  HRESULT CreateChild(const GUID& type, const CXString& name, int32_t reserved, IAssetAccess** child) override;

  HRESULT Rename(const CXString& name, bool makeUnique) override;
  HRESULT GetPath(CXString* path) override;
  HRESULT SetPath(const CXString& path) override;
  HRESULT GetFinderFlags(uint16_t* flags) override;

 private:
  std::optional<std::string> createFolderChain(IAssetAccess* source);
  /// Whether another computer has put its own file where a copy has failed. Some network disks share no locks.
  bool isTaken() const;
  HRESULT copyFromFile(const std::string& source);
  HRESULT copyFromStreams(IAssetAccess* source);

  const CInterfacePtr<IOptions> options_;
  const uint32_t flags_;
  const std::shared_ptr<FollowedLinks> links_;
  std::string path_;
  bool isFolder_ = false;
  /// Of the last copy here under each name.
  std::map<CXString, int32_t> copyNumbers_;
  /// Of a new file whose content is still to be copied.
  platform::CopyDraft draft_;
  /// Whether the content of a new file could not be copied.
  bool isUnfilled_ = false;
};

/// Nothing for an asset of another store.
std::optional<std::string> filePathOf(IAssetAccess* asset);

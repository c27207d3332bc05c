// The bases of assets that can be read and not changed. One caller uses an asset at a time.
#pragma once

#include <optional>

#include "base/text/cxstring.h"
#include "interfaces/assets/asset_access.h"
#include "interfaces/values/data_stream.h"
#include "platform/com/com_object.h"

struct AssetDescription {
  CXString name;
  uint32_t created = 0;  ///< Seconds since 1970.
  uint32_t modified = 0;
  CXString macType{};
  CXString macCreator{};
};

/// A subclass says where the data come from.
class CReadOnlyAsset : public ComObject<IAssetAccess> {
 public:
  explicit CReadOnlyAsset(AssetDescription description) : description_(std::move(description)) {}

  HRESULT GetName(CXString* name) override;
  HRESULT GetMacTypeCreator(CXString* type, CXString* creator) override;
  HRESULT GetExtension(CXString* extension) override;
  HRESULT GetDates(uint32_t* created, uint32_t* modified) override;
  HRESULT OpenDataStream(StreamMode mode, IDataStream** stream) override;
  HRESULT OpenForkStream(StreamMode mode, IDataStream** stream) override;
  HRESULT IsSameAsset(IAssetAccess* other, bool* same) override;

  HRESULT GetContainer(IAssetAccess** container) override;
  bool IsContainer() override { return false; }
  HRESULT GetAssetParser(IAssetParser**) override { return E_NOTIMPL; }
  HRESULT Reveal() override { return E_NOTIMPL; }

  HRESULT Delete() override { return E_NOTIMPL; }
  HRESULT CopyInto(const GUID&, int32_t, IAssetAccess*, IAssetAccess**) override { return E_NOTIMPL; }
  HRESULT CopyFrom(IAssetAccess*) override { return E_NOTIMPL; }
  HRESULT CreateChild(const GUID&, const CXString&, int32_t, IAssetAccess**) override { return E_NOTIMPL; }

 protected:
  const AssetDescription& description() const { return description_; }
  /// For a file that can be rewritten after all.
  void setDescription(AssetDescription description) { description_ = std::move(description); }

  /// Each caller gets a stream with a position of its own. Null when there is none.
  virtual CInterfacePtr<IDataStream> openData() = 0;
  virtual CInterfacePtr<IDataStream> openFork() { return nullptr; }

 private:
  AssetDescription description_;
};

/// Answered by the members of every store that uses this kit.
struct IMemberAsset : IUnknown {
  static constexpr IID kIID = "8D0C5B1E-6A0F-4B7C-9F57-2E61D3A94C08"_guid;

  /// The key tells the members of one container apart.
  virtual HRESULT GetMemberKey(CLSID* store, CXString* key) = 0;
};

/// An asset that lies inside another one.
class CMemberAsset : public ComDerived<CReadOnlyAsset, IAssetAccessInAsset, IMemberAsset> {
 public:
  CMemberAsset(const CLSID& store, IAssetAccess* container, CXString key, AssetDescription description)
      : ComDerived(std::move(description)), store_(store), container_(container), key_(std::move(key)) {}

  /// True for two of one store that have the same container and key.
  HRESULT IsSameAsset(IAssetAccess* other, bool* same) override;
  /// Shows the container.
  HRESULT Reveal() override { return container_->Reveal(); }
  HRESULT GetContainerAsset(IAssetAccess** container) override { return container_.handOut(container); }
  HRESULT GetMemberKey(CLSID* store, CXString* key) override;

 protected:
  IAssetAccess* containerAsset() const { return container_; }

 private:
  const CLSID store_;
  const CInterfacePtr<IAssetAccess> container_;
  const CXString key_;
};

/// The asset itself, for one to hold on to: the wrapper in which the host shows a file to its stores has one stream for
/// all of them.
CInterfacePtr<IAssetAccess> unwrapped(IAssetAccess* asset);

/// Nothing for an asset that is no member of this store's containers.
std::optional<CXString> memberKeyOf(IAssetAccess* asset, const CLSID& store);

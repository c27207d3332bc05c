// The wrapper in which a file is shown to many modules in turn. It is opened once, and every reader gets a window with
// a position of its own. All else goes to the wrapped asset. One thread uses it at a time.
#pragma once

#include <optional>

#include "access/assets/asset/shared_data.h"
#include "interfaces/assets/asset_access.h"
#include "interfaces/assets/asset_glance.h"
#include "platform/com/com_object.h"

class CSingleTypeAsset : public ComObject<IAssetAccess, IAssetGlance> {
 public:
  explicit CSingleTypeAsset(IAssetAccess* inner) : inner_(inner) {}

  HRESULT OpenDataStream(StreamMode mode, IDataStream** stream) override;
  std::optional<std::u16string_view> PeekExtension() override;
  std::span<const uint8_t> PeekHead() override;
  const std::string& PeekPath() override;

  HRESULT GetName(CXString* name) override { return inner_->GetName(name); }
  HRESULT GetMacTypeCreator(CXString* type, CXString* creator) override {
    return inner_->GetMacTypeCreator(type, creator);
  }
  HRESULT GetExtension(CXString* extension) override { return inner_->GetExtension(extension); }
  HRESULT Delete() override { return inner_->Delete(); }
  HRESULT GetContainer(IAssetAccess** container) override { return inner_->GetContainer(container); }
  bool IsContainer() override { return inner_->IsContainer(); }
  HRESULT GetAssetParser(IAssetParser** parser) override { return inner_->GetAssetParser(parser); }
  HRESULT CopyInto(const GUID& type, int32_t reserved, IAssetAccess* source, IAssetAccess** copy) override {
    return inner_->CopyInto(type, reserved, source, copy);
  }
  HRESULT IsSameAsset(IAssetAccess* other, bool* same) override { return inner_->IsSameAsset(other, same); }
  HRESULT CopyFrom(IAssetAccess* source) override {
    shared_.reset();
    return inner_->CopyFrom(source);
  }
  HRESULT OpenForkStream(StreamMode mode, IDataStream** stream) override {
    return inner_->OpenForkStream(mode, stream);
  }
  HRESULT GetDates(uint32_t* created, uint32_t* modified) override { return inner_->GetDates(created, modified); }
  HRESULT Reveal() override { return inner_->Reveal(); }
  HRESULT CreateChild(const GUID& type, const CXString& name, int32_t reserved, IAssetAccess** child) override {
    return inner_->CreateChild(type, name, reserved, child);
  }

 protected:
  HRESULT forwardQuery(const IID& iid, void** object) override { return inner_->QueryInterface(iid, object); }

  const CInterfacePtr<IAssetAccess> inner_;
  /// Open for reading, and dropped whenever the data may change.
  std::shared_ptr<SharedData> shared_;

 private:
  HRESULT openInner(IDataStream** stream) const;
  HRESULT openShared();
  /// The asset that a module finds when it looks behind the wrapper.
  virtual IAssetAccess* behind() const { return inner_; }

  std::optional<std::u16string> extension_;
  bool askedExtension_ = false;
  std::optional<std::string> path_;
};

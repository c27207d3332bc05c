// A picture inside a document, as an asset of its own. It is the archive's member with the name that the author gave
// the picture.
#pragma once

#include "interfaces/assets/zip_assets.h"
#include "plugins/sdk/store/read_only_asset.h"
#include "plugins/stores/opendocument/document/objects.h"

/// For this store's own use, through whatever wrapper the host has put around a picture.
struct IOpenDocumentAssetAccess : IUnknown {
  static constexpr IID kIID = "EE98C472-43A4-4654-B375-7779AD539B02"_guid;

  /// The pictures of a document count from 1.
  virtual int32_t GetMemberNumber() = 0;
  /// In the package.
  virtual CXString GetMemberPath() = 0;
  /// Empty for a picture without one.
  virtual CXString GetObjectName() = 0;
  virtual CXString GetDocumentName() = 0;
  /// Changes with the picture and its path, and not when the document is only saved again.
  virtual CXString GetState() = 0;
  /// Whether the object name is that of a stored reference, which the document may have changed since.
  virtual bool NeedsObjectList() = 0;
  virtual void ApplyObjectList(const CODFObjectList& objects) = 0;
};

class COpenDocumentAssetAccess final : public ComDerived<CMemberAsset, IAssetAccess2, IOpenDocumentAssetAccess> {
 public:
  /// Null for what is no member of an archive.
  static CInterfacePtr<COpenDocumentAssetAccess> create(IAssetAccess* member, int32_t number,
                                                        const CXString& storedName = {});

  /// `path` is that of the member in its archive.
  COpenDocumentAssetAccess(IAssetAccess* document, IAssetAccess* member, const CXString& path, int32_t number,
                           const CXString& storedName);

  HRESULT GetMacTypeCreator(CXString* type, CXString* creator) override;
  HRESULT GetContainer(IAssetAccess** container) override { return member_->GetContainer(container); }
  HRESULT Reveal() override { return member_->Reveal(); }

  HRESULT GetCopyName(CXString* name) override;

  int32_t GetMemberNumber() override { return number_; }
  CXString GetMemberPath() override { return path_; }
  CXString GetObjectName() override { return objectName_; }
  CXString GetDocumentName() override;
  CXString GetState() override;
  bool NeedsObjectList() override { return !isComplete_; }
  void ApplyObjectList(const CODFObjectList& objects) override;

 private:
  CInterfacePtr<IDataStream> openData() override;
  CInterfacePtr<IDataStream> openFork() override;

  const CInterfacePtr<IAssetAccess> member_;
  const CXString path_;
  const int32_t number_;
  CXString objectName_;
  bool isComplete_ = false;
};

// Remembers where a file lies, in a form that a catalog can keep.
#pragma once

#include "interfaces/assets/asset_store.h"
#include "interfaces/assets/medium_reference.h"
#include "interfaces/assets/placed_reference.h"
#include "plugins/sdk/store/pack_reference.h"
#include "plugins/stores/file/reference_pack.h"
#include "plugins/stores/file/store_context.h"

// All that is remembered lies in the pack of CPackReference; this class adds just the options.
// IMediumReference and IPlacedReference are the views through which others compare it with a file
// or ask for its place.
class CWinFileAssetRef final
    : public ComDerived<CPackReference, IWinFileAssetRef, IPictara4ToAssetRef, IMediumReference, IPlacedReference> {
 public:
  // Starts without a state. SetPath or one of the loading methods has to fill it, as SaveToPack
  // and GetPath fail until then.
  explicit CWinFileAssetRef(IOptions* options) : ComDerived(CLSID_WindowsFileStore), options_(options) {}

  HRESULT SaveToPack(IDataStream* stream) override;
  HRESULT LoadFromPack(IDataStream* stream) override;
  HRESULT Resolve(uint32_t flags, IAssetAccess* container, IAssetAccess** asset) override;

  HRESULT GetPath(CXString* path) override;
  HRESULT SetPath(const CXString& path) override;

  HRESULT DescribesMediumOf(const CXString& path, bool isShared, bool* same) override;
  HRESULT NameDisk(bool isShared, IMediumReference* former) override;
  HRESULT IsOfOtherMoment(const CXString& path, media::Clocks clocks, bool* isOther) override;
  HRESULT GetMoment(std::string* moment) override;
  HRESULT GetOrigin(std::string* origin) override;
  HRESULT GetIdentity(std::string* identity) override;
  HRESULT GetContents(std::string* contents) override;
  HRESULT GetFormerContents(std::string* contents) override;
  HRESULT KnowsContentsOf(const CXString& path) override;
  HRESULT TakeOver(bool isShared) override;
  HRESULT KeepOwnersPlace(IMediumReference* former) override;
  HRESULT GetMedium(CXString* medium) override;
  HRESULT GetPlace(std::string* place) override;
  bool HasGone() override;
  bool NoteGone() override;

  HRESULT LoadFromMediaRefSlot(ConstHandle slot) override;
  HRESULT SaveToMediaRefSlot(Handle* slot) override;

 private:
  // Turns no pack down. One that holds neither a local path nor a network name fails later, in
  // Resolve, GetPath or location().
  bool isReference(PackView) const override { return true; }
  std::optional<CXString> location() const override;
  // Reads the text under the preferred key or, if the state lacks that key, under the other.
  std::optional<CXString> findText(FourCC preferred, FourCC otherwise) const;

  // Consulted for the label check in Resolve and passed on to the asset that it opens.
  const CInterfacePtr<IOptions> options_;
};

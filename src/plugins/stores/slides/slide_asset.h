// The slides of a presentation as assets, and the presentation as the place where they lie.
#pragma once

#include <memory>
#include <optional>

#include "interfaces/assets/descriptive_data.h"
#include "platform/system/temporary.h"
#include "plugins/sdk/store/read_only_asset.h"
#include "plugins/stores/slides/deck.h"
#include "plugins/stores/slides/slide_list.h"

/// One slide. Its data are a presentation that holds nothing else, and which is made when it is first read. The whole
/// presentation describes it until then. One caller uses an asset at a time.
class CPowerPointAssetAccess final
    : public ComDerived<CReadOnlyAsset, IPowerPointAssetAccess, IAssetAccessInAsset, IDescriptiveData> {
 public:
  /// `known` are all slides of the presentation at that time, by which this one is found again if another program saves
  /// the file before it is read or deleted.
  CPowerPointAssetAccess(std::shared_ptr<Deck> deck, CSlide slide, std::shared_ptr<const SlideList> known = nullptr);

  HRESULT GetExtension(CXString* extension) override;
  HRESULT Delete() override;
  HRESULT GetContainer(IAssetAccess** container) override;
  /// For a slide that has no content yet.
  HRESULT CopyFrom(IAssetAccess* source) override;
  HRESULT IsSameAsset(IAssetAccess* other, bool* same) override;
  HRESULT Reveal() override;

  HRESULT GetSlide(CSlide* slide) override;
  HRESULT GetPresentation(IAssetAccess** presentation) override;
  HRESULT GetPresentationPath(CXString* path) override;
  HRESULT GetContainerAsset(IAssetAccess** container) override { return GetPresentation(container); }
  HRESULT OpenDescriptiveData(IDataStream** stream) override;

 private:
  CInterfacePtr<IDataStream> openData() override;
  /// Nothing, with an error, when it has gone.
  std::optional<CSlide> presentSlide() const;

  const std::shared_ptr<Deck> deck_;
  const std::shared_ptr<const SlideList> known_;
  CSlide slide_;
  std::optional<platform::TemporaryFile> file_;
};

/// A presentation that receives slides. In all else it is the file.
class CPresentationAccess final : public ComObject<IAssetAccess, IPowerPointAssetAccess, IAssetAccessInAsset> {
 public:
  explicit CPresentationAccess(std::shared_ptr<Deck> deck) : deck_(std::move(deck)) {}

  HRESULT GetName(CXString* name) override { return deck_->asset()->GetName(name); }
  HRESULT GetMacTypeCreator(CXString* type, CXString* creator) override {
    return deck_->asset()->GetMacTypeCreator(type, creator);
  }
  HRESULT GetExtension(CXString* extension) override { return deck_->asset()->GetExtension(extension); }
  HRESULT GetDates(uint32_t* created, uint32_t* modified) override {
    return deck_->asset()->GetDates(created, modified);
  }
  HRESULT OpenDataStream(StreamMode mode, IDataStream** stream) override;
  HRESULT OpenForkStream(StreamMode, IDataStream**) override { return E_NOTIMPL; }
  HRESULT IsSameAsset(IAssetAccess* other, bool* same) override;
  HRESULT Reveal() override { return deck_->asset()->Reveal(); }

  HRESULT GetContainer(IAssetAccess**) override { return E_FAIL; }
  bool IsContainer() override { return true; }
  HRESULT GetAssetParser(IAssetParser**) override { return E_NOTIMPL; }

  /// Only its slides can be deleted here.
  HRESULT Delete() override { return S_OK; }
  HRESULT CopyInto(const GUID& type, int32_t, IAssetAccess* source, IAssetAccess** copy) override;
  HRESULT CopyFrom(IAssetAccess* source) override;
  HRESULT CreateChild(const GUID&, const CXString&, int32_t, IAssetAccess**) override { return E_NOTIMPL; }

  HRESULT GetSlide(CSlide* slide) override;
  HRESULT GetPresentation(IAssetAccess** presentation) override;
  HRESULT GetPresentationPath(CXString* path) override;
  HRESULT GetContainerAsset(IAssetAccess** container) override { return GetPresentation(container); }

 private:
  const std::shared_ptr<Deck> deck_;
};

// The small view beside a window's records that shows the first selected one: its asset's picture, page by page, or its
// stored thumbnail. Main thread only.
#pragma once

#include <array>

#include "apps/folionix/preview/preview_loader.h"
#include "apps/folionix/records/record_changes.h"
#include "apps/folionix/shell/generic_sub_view.h"
#include "framework/graphics/theme.h"

class CPreviewSubView final : public CGenericSubView {
 public:
  static constexpr FourCC kClass = "PVSV"_fcc;
  static constexpr GUID kPreviewKind = "4EE98A0D-705B-45FB-AF2C-A309697DDFBF"_guid;
  static constexpr GUID kThumbnailKind = "17BD44F0-6D23-4667-8A95-F0838373E21A"_guid;

  CPreviewSubView(ZT_View* superview, const ZT_Size& size, const GUID& kind);
  CPreviewSubView(ZT_View* superview, IPack* layout) : CGenericSubView(superview, layout) {}
  ~CPreviewSubView() override { watcher_->stop(); }

  const PreviewPicture& GetPicture() const { return picture_; }
  const CXString& GetMessageText() const { return message_; }

  bool initialize() override;
  void GoOn() override;
  void ListenForMessage(ZT_Message& message) override;
  void OnSetSize(const ZT_Size& size) override;

 protected:
  void ApplyViewSet() override;
  CXString GetViewSetKindName() const override;
  bool UpdateContents() override;
  void OnDrawSelf(ZT_Region& region) override;
  /// Whatever asks a catalog or a file waits until the mouse button is up, since the user may be clicking or dragging.
  void OnIdleSelf(ZT_Event& event) override;

 private:
  enum PageButton { kLast, kNext, kPrevious, kFirst, kPageButtons };

  bool ShowsThumbnail() const { return getID() == kThumbnailKind; }
  bool LoadThumbnail();
  /// Of the first selected record.
  bool FindSource(SelectedRecord* source, CInterfacePtr<IAsset>* asset) const;
  bool LoadPreview();
  void TakePreview(LoadedPicture loaded);
  void CatchUp();
  gui::Rect PictureFrame() const;
  void TurnPage(PageButton button);
  void EnablePageButtons();

  PreviewPicture picture_;
  /// `picture_` is the thumbnail, in the place of the preview that is being decoded.
  bool isStandIn_ = false;
  /// Whether a server has the catalog of the previewed record.
  bool isServed_ = false;
  /// When the asset that is shown was last changed, as its record says.
  uint32_t assetModified_ = 0;
  bool isWatching_ = false;
  bool hasNews_ = false;
  const CInterfacePtr<RecordWatcher> watcher_ = makeObject<RecordWatcher>();
  PreviewLoader loader_{[this](LoadedPicture loaded) { TakePreview(std::move(loaded)); }};
  CXString message_;
  ThemedColor background_ = gui::SystemColor::kButtonFace;
  std::array<CUI_ImageButton*, kPageButtons> pageButtons_{};
};

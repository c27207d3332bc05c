#include "apps/folionix/preview/preview_sub_view.h"

#include <algorithm>

#include "apps/folionix/controls/status_item.h"
#include "apps/folionix/preview/picture_zoom.h"
#include "apps/folionix/preview/preview_source.h"
#include "apps/folionix/preview/preview_texts.h"
#include "apps/folionix/records/record_drawing.h"
#include "apps/folionix/records/record_view.h"
#include "apps/folionix/shell/collection_window.h"
#include "base/error/error.h"
#include "base/resources/module_resources.h"
#include "base/values/pack_access.h"
#include "framework/graphics/canvas.h"
#include "framework/graphics/theme.h"
#include "interfaces/pixmap/pixmap.h"
#include "model/session/app_env.h"
#include "operations/selection/own_asset.h"
#include "platform/gui/input.h"
#include "platform/gui/port.h"
#include "platform/gui/screen.h"
#include "ui/views/layout_keys.h"
#include "ui/views/view_factory.h"

namespace {

constexpr ZT_Point kButtonPlace{0, 2};

constexpr std::pair<const char*, PreviewText> kButtonLooks[] = {{"MiniLastPageSmall.png", PreviewText::kLastPage},
                                                                {"MiniNextPageSmall.png", PreviewText::kNextPage},
                                                                {"MiniPrevPageSmall.png", PreviewText::kPreviousPage},
                                                                {"MiniFirstPageSmall.png", PreviewText::kFirstPage}};

/// Whole, and no larger than it is.
gui::Size shownSizeOf(gui::Size picture, gui::Size room) {
  const bool fits = picture.width <= room.width && picture.height <= room.height;
  return fits ? picture : scaledToFit(picture, room);
}

class CPreviewSubViewFactory final : public CUI_ViewFactory {
  bool createFromLayout(ZT_View* superview, IPack* record, CUI_BaseView** panel) override {
    if (packs::find<FourCC>(record, layout::kClass) != CPreviewSubView::kClass) return false;
    *panel = new CPreviewSubView(superview, record);
    return true;
  }
} factory;

}  // namespace

CPreviewSubView::CPreviewSubView(ZT_View* superview, const ZT_Size& size, const GUID& kind)
    : CGenericSubView(superview, kClass, size) {
  id_ = kind;
}

bool CPreviewSubView::initialize() {
  tracksRecordView_ = true;
  if (!CGenericSubView::initialize()) return false;
  ApplyViewSet();
  for (size_t index = 0; index < kPageButtons && !ShowsThumbnail(); ++index) {
    const auto& [picture, help] = kButtonLooks[index];
    CUI_ImageButton* button = new CUI_ImageButton(header_, kButtonPlace, picture, &GetModuleRsrcFile()->module);
    button->SetHelpString(moduleString(help));
    button->AddListener(this);
    header_->AddEntry(pageButtons_[index] = button);
  }
  EnablePageButtons();
  return true;
}

void CPreviewSubView::GoOn() {
  watcher_->stop();
  isWatching_ = false;
  loader_.stop();
  CGenericSubView::GoOn();
}

CXString CPreviewSubView::GetViewSetKindName() const { return view_id::kPreviewView; }

void CPreviewSubView::ApplyViewSet() {
  const auto set = recordViewSetNamed(window_->GetSession(), GetViewSetName());
  background_ = set ? backgroundOf(*set, view_id::kPreviewView) : gui::SystemColor::kButtonFace;
  DoRefresh();
}

void CPreviewSubView::ListenForMessage(ZT_Message& message) {
  const auto button = std::ranges::find(pageButtons_, message.GetSender());
  if (message.GetType() == kMessageType_Control && button != pageButtons_.end()) {
    (*button)->SetValue(false, false);
    return TurnPage(static_cast<PageButton>(button - pageButtons_.begin()));
  }
  CGenericSubView::ListenForMessage(message);
}

void CPreviewSubView::TurnPage(PageButton button) {
  const int32_t pages[kPageButtons] = {picture_.pageCount() - 1, picture_.page() + 1, picture_.page() - 1, 0};
  const ErrorKeeper keep;
  message_ = picture_.selectPage(pages[button]) ? CXString() : takePreviewErrorText(firstName_);
  EnablePageButtons();
  DoRefresh();
}

void CPreviewSubView::EnablePageButtons() {
  for (size_t index = 0; index < kPageButtons && pageButtons_[index]; ++index) {
    const bool forward = index == kNext || index == kLast;
    pageButtons_[index]->EnableDisableButton(forward ? picture_.page() < picture_.pageCount() - 1
                                                     : picture_.page() > 0);
  }
}

bool CPreviewSubView::UpdateContents() {
  const ErrorKeeper keep;
  if (!std::exchange(isWatching_, true)) {
    watcher_->start(window_->GetCurrentRecordView()->GetCollectionData()->GetSuperCollection(),
                    [this] { hasNews_ = true; });
  }
  loader_.stop();
  picture_ = {};
  isStandIn_ = false;
  const bool failed = firstRecord_ && !(ShowsThumbnail() ? LoadThumbnail() : LoadPreview());
  message_ = failed ? takePreviewErrorText(firstName_) : CXString();
  assetModified_ = assetModificationOf(firstRecord_);
  EnablePageButtons();
  const PreviewText named = ShowsThumbnail() ? PreviewText::kThumbnailOf : PreviewText::kPreviewOf;
  const PreviewText unnamed = ShowsThumbnail() ? PreviewText::kThumbnail : PreviewText::kPreview;
  header_->SetText(firstRecord_ ? CXString::formatted(moduleString(named), firstName_) : moduleString(unnamed));
  return true;
}

/// It is stored as the user has turned it.
bool CPreviewSubView::LoadThumbnail() {
  const auto values = firstRecord_.as<IAssetInformation>();
  bool present = false;
  if (FAILED(values->hasValue(record_field_uid::kThumbnail, &present))) return false;
  if (!present) return fail(PreviewError::kNoThumbnail);
  CInterfacePtr<IPixmap> thumbnail;
  return SUCCEEDED(values->getPixmap(record_field_uid::kThumbnail, thumbnail.out())) && picture_.take(thumbnail);
}

bool CPreviewSubView::FindSource(SelectedRecord* source, CInterfacePtr<IAsset>* asset) const {
  const CCollectionData& data = *window_->GetCurrentRecordView()->GetCollectionData();
  const auto selected = data.GetSelectedRecords(1);
  return !selected.empty() && findPreviewSource(data, selected.front(), source, asset);
}

/// The thumbnail stands in for as long as that takes.
bool CPreviewSubView::LoadPreview() {
  SelectedRecord source;
  CInterfacePtr<IAsset> asset;
  if (!FindSource(&source, &asset)) return false;
  isServed_ = isServed(source.catalog);
  const ErrorSilencer mayHaveNoThumbnail;
  isStandIn_ = LoadThumbnail();
  loader_.start(source, asset, [room = PictureFrame().size(), density = gui::screenScale()](gui::Size picture) {
    return scaledSize(shownSizeOf(picture, room), density);
  });
  return true;
}

void CPreviewSubView::TakePreview(LoadedPicture loaded) {
  const ErrorKeeper keep;
  SelectedRecord source;
  CInterfacePtr<IAsset> asset;
  // The disk has just answered, so this waits for nothing. A server would be asked many questions.
  if (!isServed_ && !loaded.picture.isEmpty() && !loaded.isFromServer && FindSource(&source, &asset) &&
      !checkIsNoOther(source, cataloging::accessOf(asset))) {
    loaded = {.reason = takePreviewErrorText(firstName_)};
  }
  isStandIn_ = false;
  picture_ = std::move(loaded.picture);
  message_ = std::move(loaded.reason);
  // The user may have turned it meanwhile.
  picture_.setRotation(previewRotationOf(firstRecord_));
  EnablePageButtons();
  DoRefresh();
}

/// The record that is shown may have been turned, or its file changed.
void CPreviewSubView::CatchUp() {
  const RecordChanges changes = watcher_->take();
  const CRecordView* records = window_->GetCurrentRecordView();
  if (!firstRecord_ || !records || (changes.touched.empty() && !changes.manyTouched)) return;
  // The selection may have moved on, of which the view hears by itself.
  const ErrorSilencer silence;
  if (!ReadSelection(*records)) return;
  if (ShowsThumbnail() || assetModificationOf(firstRecord_) != assetModified_) {
    UpdateContents();
  } else if (isStandIn_) {
    isStandIn_ = LoadThumbnail();
  } else {
    picture_.setRotation(previewRotationOf(firstRecord_));
  }
  DoRefresh();
}

void CPreviewSubView::OnSetSize(const ZT_Size& size) {
  CGenericSubView::OnSetSize(size);
  DoRefresh();
}

gui::Rect CPreviewSubView::PictureFrame() const {
  gui::Rect frame = getViewContentRect();
  frame.top += CStatusItem::UsualHeight();
  return frame;
}

void CPreviewSubView::OnIdleSelf(ZT_Event& event) {
  if (gui::currentKeyState() & gui::kLeftButton) return;
  if (std::exchange(hasNews_, false)) CatchUp();
  CGenericSubView::OnIdleSelf(event);
  if (Update()) DoRefresh();
}

void CPreviewSubView::OnDrawSelf(ZT_Region& region) {
  CGenericSubView::OnDrawSelf(region);
  gui::Port& port = *GetCanvas()->GetPlatformPort();
  const gui::Rect area = PictureFrame();
  port.fill(area, {background_});
  if (picture_.isEmpty()) {
    const CXString text = firstRecord_ ? message_ : moduleString(PreviewText::kNothingSelected);
    return record_drawing::drawHint(port, area, {}, text, background_);
  }
  const gui::Size size = picture_.size();
  picture_.draw(port, centeredIn(area, isStandIn_ ? scaledToFit(size, area.size()) : shownSizeOf(size, area.size())));
}

#include "apps/folionix/preview/preview_sub_view.h"

#include <algorithm>

#include "apps/folionix/preview/picture_zoom.h"
#include "apps/folionix/preview/preview_source.h"
#include "apps/folionix/preview/preview_texts.h"
#include "apps/folionix/records/record_drawing.h"
#include "apps/folionix/records/record_view.h"
#include "apps/folionix/records/status_item.h"
#include "apps/folionix/shell/collection_window.h"
#include "base/error/error.h"
#include "base/resources/module_resources.h"
#include "base/values/pack_access.h"
#include "framework/graphics/canvas.h"
#include "interfaces/pixmap/pixmap.h"
#include "model/session/app_env.h"
#include "platform/gui/port.h"
#include "ui/images/theme.h"
#include "ui/views/layout_keys.h"
#include "ui/views/view_factory.h"

namespace {

constexpr ZT_Point kButtonPlace{0, 2};

constexpr std::pair<const char*, PreviewText> kButtonLooks[] = {{"MiniLastPageSmall.png", PreviewText::kLastPage},
                                                                {"MiniNextPageSmall.png", PreviewText::kNextPage},
                                                                {"MiniPrevPageSmall.png", PreviewText::kPreviousPage},
                                                                {"MiniFirstPageSmall.png", PreviewText::kFirstPage}};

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

CXString CPreviewSubView::GetViewSetKindName() const { return view_id::kPreviewView; }

void CPreviewSubView::ApplyViewSet() {
  const auto set = recordViewSetNamed(window_->GetSession(), GetViewSetName());
  background_ = set ? colorFromRGB(set->getBackgroundColor(view_id::kPreviewView)) : theme::face();
  DoRefresh();
}

void CPreviewSubView::ListenForMessage(ZT_Message& message) {
  const auto button = std::ranges::find(pageButtons_, message.GetSender());
  if (message.GetType() == kMessageType_Control && button != pageButtons_.end()) {
    (*button)->SetValue(false, false);
    return TurnPage(static_cast<PageButton>(button - pageButtons_.begin()));
  }
  if (message.GetType() == kMessageType_RecordSelection) DoRefresh();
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
  picture_ = {};
  const bool failed = firstRecord_ && !(ShowsThumbnail() ? LoadThumbnail() : LoadPreview());
  message_ = failed ? takePreviewErrorText(firstName_) : CXString();
  picture_.setRotation(previewRotationOf(firstRecord_));
  EnablePageButtons();
  const PreviewText named = ShowsThumbnail() ? PreviewText::kThumbnailOf : PreviewText::kPreviewOf;
  const PreviewText unnamed = ShowsThumbnail() ? PreviewText::kThumbnail : PreviewText::kPreview;
  header_->SetText(firstRecord_ ? CXString::formatted(moduleString(named), firstName_) : moduleString(unnamed));
  return true;
}

bool CPreviewSubView::LoadThumbnail() {
  const auto values = firstRecord_.as<IAssetInformation>();
  bool present = false;
  if (FAILED(values->hasValue(record_field_uid::kThumbnail, &present))) return false;
  if (!present) return fail(PreviewError::kNoThumbnail);
  CInterfacePtr<IPixmap> thumbnail;
  return SUCCEEDED(values->getPixmap(record_field_uid::kThumbnail, thumbnail.out())) && picture_.take(thumbnail);
}

bool CPreviewSubView::LoadPreview() {
  const CCollectionData& data = *window_->GetCurrentRecordView()->GetCollectionData();
  const auto selected = data.GetSelectedRecords(1);
  SelectedRecord source;
  return !selected.empty() && openPreviewSource(data, selected.front(), PreviewQuestions::kNone, &source) &&
         picture_.load(source.env->filterMgr, source.asset, {});
}

void CPreviewSubView::OnSetSize(const ZT_Size& size) {
  CGenericSubView::OnSetSize(size);
  DoRefresh();
}

void CPreviewSubView::OnDrawSelf(ZT_Region& region) {
  Update();
  CGenericSubView::OnDrawSelf(region);
  gui::Port& port = *GetCanvas()->GetPlatformPort();
  gui::Rect area = getViewContentRect();
  area.top += CStatusItem::kHeight;
  port.fill(area, {background_});
  if (picture_.isEmpty()) {
    const CXString text = firstRecord_ ? message_ : moduleString(PreviewText::kNothingSelected);
    return record_drawing::drawHint(port, area, {}, text, background_);
  }
  const gui::Size size = picture_.size();
  const bool fits = size.width <= area.width() && size.height <= area.height();
  picture_.draw(port, centeredIn(area, fits ? size : scaledToFit(size, area.size())));
}

// Loading, scaling and drawing the picture.
#include "apps/folionix/preview/preview_pixmap_view.h"

#include <algorithm>
#include <charconv>
#include <cmath>

#include "apps/folionix/preview/preview_commands.h"
#include "apps/folionix/preview/preview_source.h"
#include "apps/folionix/preview/preview_texts.h"
#include "apps/folionix/preview/preview_view.h"
#include "apps/folionix/records/record_drawing.h"
#include "base/error/error.h"
#include "base/resources/module_resources.h"
#include "framework/graphics/canvas.h"
#include "model/session/app_env.h"
#include "platform/gui/accessibility.h"
#include "platform/gui/input.h"
#include "platform/gui/port.h"
#include "platform/gui/screen.h"

namespace {

constexpr char16_t kSizeModeKey[] = u"com.orvid.pictara.preview.view.size";
constexpr tImageViewSize kUsualSize = tImageViewSize::kMedium;
constexpr int kTitleDecimals = 2;

gui::Point middleOf(const gui::Rect& rect) { return {(rect.left + rect.right) / 2, (rect.top + rect.bottom) / 2}; }

}  // namespace

CPreviewPixmapView::CPreviewPixmapView(ZT_View* superview, ZT_M_Commander* superCommander, const ZT_S_PaneInfo& info,
                                       COrvidPreviewView& previewView)
    : ZT_View(superview, info), ZT_M_Commander(superCommander), previewView_(previewView), marqueeTimer_([this] {
        ++marqueeOffset_;
        DoRefresh();
      }) {
  gui::setAccessibleRole(*GetPlatformWindow(), gui::AccessibleRole::kPicture);
  SetScrollUnit({kScrollStep, kScrollStep});
  const tImageViewSize saved{previewView.GetData().GetLRUValue(kSizeModeKey, static_cast<int32_t>(kUsualSize))};
  sizeMode_ = saved >= tImageViewSize::kSmall && saved <= tImageViewSize::kLarge ? saved : kUsualSize;
}

// ---- What is shown

void CPreviewPixmapView::LoadPreferences() {
  prefs_ = previewView_.GetPreviewPreferences();
  colors_ = {};
  if (const auto preferences = applicationPreferencesOf(previewView_.GetData().GetSession())) {
    colors_ = {preferences->getPreviewDisplay(), colorFromRGB(preferences->getAlarmColor()),
               preferences->getPrinterProfile()};
  }
}

void CPreviewPixmapView::LoadViewSettings() {
  viewFields_ = {};
  fieldValues_ = {};
  const CCollectionData& data = previewView_.GetData();
  const auto set = recordViewSetNamed(data.GetSession(), previewView_.GetViewSetName());
  if (!previewView_.IsInPreviewWindow() || !set || !set->getShowFieldValues(view_id::kPreviewWindow)) return;
  viewFields_.BuildLayout(data, set.get(), view_id::kPreviewWindow);
  std::erase_if(viewFields_.fields, [](const tViewFieldInfo& field) { return field.isPicture(); });
}

const PreviewColorSettings& CPreviewPixmapView::ReadColors() {
  LoadPreferences();
  return colors_;
}

bool CPreviewPixmapView::SetPicture(const SelectedRecord& source, bool fit, int32_t page, PreviewPicture picture) {
  const gui::Point place = fit ? gui::Point{} : gui::Point(GetScrolledAmtLong());
  ReleasePicture();
  LoadPreferences();
  picture_ = std::move(picture);
  if (page > 0 && !picture_.selectPage(page)) return false;
  picture_.setRotation(previewRotationOf(source.tag));
  name_ = previewAssetName(source.asset);
  gui::setAccessibleName(*GetPlatformWindow(), name_);
  fieldValues_ = readShownRecord(previewView_.GetData(), {source.id, source.tag}, viewFields_, 1);
  if (fit || fit_) {
    ChooseScale();
  } else if (sizeMode_ != tImageViewSize::kNone) {
    SetSizeMode(sizeMode_);
  } else {
    SetScale(scale_, false);
  }
  ScrollViewToLong(place.x, place.y, false);
  return true;
}

void CPreviewPixmapView::FollowRecord(const tInfoItemRec& record, int32_t quarterTurns) {
  if (!HasPicture()) return;
  fieldValues_ = readShownRecord(previewView_.GetData(), record, viewFields_, 1);
  quarterTurns % 4 == 0 ? Redraw() : Rotate(quarterTurns);
}

ReadAhead::Sizer CPreviewPixmapView::GetSizer() const {
  return [room = RoomWithin(previewView_.GetAvailableSize()), how = prefs_, density = gui::screenScale()](
             gui::Size picture) { return scaledSize(scaledSize(picture, fittingScale(picture, room, how)), density); };
}

void CPreviewPixmapView::ReadPicturesAhead(std::span<const SelectedRecord> sources) {
  LoadPreferences();
  readAhead_.start(sources, colors_, GetSizer());
}

ReadAhead::Loading CPreviewPixmapView::LoadingPicture(const SelectedRecord& source) {
  LoadPreferences();
  auto begun = readAhead_.take(source, colors_);
  return begun ? begun : ReadAhead::loading(source, colors_, GetSizer());
}

void CPreviewPixmapView::SetMessageText(const CXString& text, const CXString& name) {
  ReleasePicture();
  messageText_ = text;
  name_ = name;
  gui::setAccessibleName(*GetPlatformWindow(), name + u' ' + ReasonForNoPicture());
  SetImageSizeLarge({});
  Redraw();
  BroadcastMessage({this, kMessageType_PreviewChanged, kPreviewMessage_KeepWindowSize});
}

void CPreviewPixmapView::ReleasePicture() {
  picture_ = {};
  messageText_.clear();
  name_.clear();
  SetSelection({});
}

CXString CPreviewPixmapView::GetTitle() const {
  if (!HasPicture()) return name_;
  char digits[16];
  char* const end = std::to_chars(digits, std::end(digits), scale_ * 100, std::chars_format::fixed, kTitleDecimals).ptr;
  const CXString title = name_ + u" " + CXString(std::string(digits, end)) + u"%";
  if (GetPageCount() < 2) return title;
  return title + u" (" + CXString::fromNumber(GetPage() + 1) + u"/" + CXString::fromNumber(GetPageCount()) + u")";
}

void CPreviewPixmapView::SetPage(int32_t page) {
  const ErrorKeeper keep;
  messageText_ = picture_.selectPage(page) ? CXString() : takePreviewErrorText(name_);
  ChooseScale();
}

void CPreviewPixmapView::Rotate(int32_t quarterTurns) {
  picture_.setRotation(picture_.rotation() + quarterTurns);
  fit_ ? Fit(*fit_, RoomWithin(previewView_.GetAvailableSize()), true) : SetScale(scale_);
}

// ---- Zooming

void CPreviewPixmapView::ChooseScale() {
  if (previewView_.IsInPreviewWindow() || fitOf(prefs_) != PictureFit::kSizeKind) return FitToView();
  SetSizeMode(tImageViewSize{prefs_.otherSize});
}

void CPreviewPixmapView::FitToView() { Fit(prefs_, RoomWithin(previewView_.GetAvailableSize()), true); }

void CPreviewPixmapView::FitCommand(int32_t command) {
  const PictureFit fit = command == kCmd_FitWidth    ? PictureFit::kWidth
                         : command == kCmd_FitHeight ? PictureFit::kHeight
                                                     : PictureFit::kWhole;
  Fit(alwaysFitting(fit), RoomWithin(previewView_.GetAvailableSize()), true);
}

void CPreviewPixmapView::Fit(const tPreviewPreferencesRec& how, gui::Size room, bool resizeWindow) {
  sizeMode_ = tImageViewSize::kNone;
  fit_ = followsRoom(fitOf(how)) ? std::optional(how) : std::nullopt;
  Rescale(fittingScale(picture_.size(), room, how), middleOf(WholePicture()), resizeWindow);
}

void CPreviewPixmapView::OnRoomChanged() {
  if (!fit_ || !HasPicture() || stage_) return;
  const gui::Size room = RoomWithin(GetSuperview()->GetSize());
  const gui::Size fitted = scaledSize(picture_.size(), fittingScale(picture_.size(), room, *fit_));
  // A window that has only followed the picture is smaller by what was lost in rounding.
  const bool snug = room == WholePicture().size() && fitOf(*fit_) == PictureFit::kWhole;
  if (!snug && fitted != WholePicture().size()) Fit(*fit_, room, false);
}

std::optional<double> CPreviewPixmapView::ScaleOfSize(tImageViewSize kind) const {
  const auto preferences = applicationPreferencesOf(previewView_.GetData().GetSession());
  int32_t length = 0;
  if (kind == tImageViewSize::kNone || !preferences || !preferences->getPreviewSize(kind, &length)) return std::nullopt;
  return limitedScale(picture_.size(), scaleForLength(picture_.size(), length));
}

void CPreviewPixmapView::SetSizeMode(tImageViewSize kind) {
  SetScale(ScaleOfSize(kind).value_or(scale_));
  sizeMode_ = kind;
  previewView_.GetData().SetLRUValue(kSizeModeKey, static_cast<int32_t>(kind));
}

bool CPreviewPixmapView::PreviewSizeDiffers() const { return ScaleOfSize(sizeMode_).value_or(scale_) != scale_; }

void CPreviewPixmapView::FollowPreviewSize() {
  if (HasPicture() && !busy_ && PreviewSizeDiffers()) SetSizeMode(sizeMode_);
}

void CPreviewPixmapView::SetScale(double scale, bool resizeWindow) {
  fit_.reset();
  sizeMode_ = tImageViewSize::kNone;
  Rescale(scale, middleOf(WholePicture()), resizeWindow);
}

void CPreviewPixmapView::ShowActualSize() { SetScale(1, false); }

void CPreviewPixmapView::ZoomIn() {
  if (selection_.isEmpty()) return ZoomBy(kZoomStep);
  const double factor = fittingScale(selection_.size(), GetRoom(), alwaysFitting(PictureFit::kWhole));
  fit_.reset();
  sizeMode_ = tImageViewSize::kNone;
  Rescale(scale_ * factor, middleOf(selection_), false);
}

void CPreviewPixmapView::ZoomBy(double factor) {
  const gui::Point origin = GetImageOrigin();
  const gui::Size room = GetRoom();
  const bool inverted = (gui::currentKeyState() & gui::kAlt) != 0;
  fit_.reset();
  sizeMode_ = tImageViewSize::kNone;
  Rescale(scale_ * factor, {room.width / 2 - origin.x, room.height / 2 - origin.y},
          prefs_.changeWindowSize != inverted);
}

void CPreviewPixmapView::Rescale(double scale, gui::Point middle, bool resizeWindow) {
  const double previous = std::exchange(scale_, limitedScale(picture_.size(), scale).value_or(1));
  SetSelection({});
  SetImageSizeLarge({GetScaledWidth(), GetScaledHeight() + GetFieldLinesHeight()});
  // A window may take another size now, which decides where the middle is.
  BroadcastMessage({this, kMessageType_PreviewChanged, resizeWindow ? 0 : kPreviewMessage_KeepWindowSize});
  const double factor = scale_ / previous;
  const gui::Size room = GetRoom();
  ScrollPictureTo({static_cast<int32_t>(std::lround(middle.x * factor)) - room.width / 2,
                   static_cast<int32_t>(std::lround(middle.y * factor)) - room.height / 2});
  Redraw();
}

void CPreviewPixmapView::ScrollPictureTo(gui::Point corner) {
  if (!stage_) return ScrollViewToLong(corner.x, corner.y, false);
  panOffset_ = {};
  const gui::Point centered = GetImageOrigin();
  PanFullScreen(-corner.x - centered.x, -corner.y - centered.y);
}

// ---- Full screen

void CPreviewPixmapView::SetFullScreenPane(ZT_Pane* stage) {
  if (!stage_) windowedZoom_ = {scale_, GetScrolledAmtLong(), fit_};
  stage_ = stage;
  panOffset_ = {};
  if (stage) return FitToView();
  // The picture may be another one by now.
  if (windowedZoom_.fit) return Fit(*windowedZoom_.fit, RoomWithin(GetSuperview()->GetSize()), false);
  SetScale(windowedZoom_.scale, false);
  ScrollPictureTo(windowedZoom_.scrolled);
}

bool CPreviewPixmapView::PanFullScreen(int32_t dh, int32_t dv) {
  const gui::Size room = GetRoom();
  const gui::Size reach{std::max(GetScaledWidth() - room.width, 0) / 2,
                        std::max(GetScaledHeight() - room.height, 0) / 2};
  panOffset_ = {std::clamp(panOffset_.x + dh, -reach.width, reach.width),
                std::clamp(panOffset_.y + dv, -reach.height, reach.height)};
  Redraw();
  return (dh != 0 && reach.width > 0) || (dv != 0 && reach.height > 0);
}

bool CPreviewPixmapView::NeedsScrolling() const {
  return GetScaledWidth() > GetRoom().width || GetScaledHeight() > GetRoom().height;
}

// ---- Drawing

int32_t CPreviewPixmapView::GetFieldLinesHeight() const {
  return viewFields_.fields.empty() || !HasPicture() ? 0 : record_drawing::tileSize(viewFields_).height;
}

gui::Point CPreviewPixmapView::GetImageOrigin() const {
  const gui::Rect centered = centeredIn(gui::Rect::at({}, GetRoom()), WholePicture().size());
  if (stage_) return {centered.left + panOffset_.x, centered.top + panOffset_.y};
  const ZT_LongPoint scrolled = GetScrolledAmtLong();
  return {std::max(centered.left, 0) - scrolled.h(), std::max(centered.top, 0) - scrolled.v()};
}

void CPreviewPixmapView::Redraw() { (stage_ ? stage_ : this)->DoRefresh(); }

void CPreviewPixmapView::OnDrawSelf(ZT_Region&) {
  if (!stage_) DrawWithFields(*GetCanvas()->GetPlatformPort());
}

CXString CPreviewPixmapView::ReasonForNoPicture() const {
  const bool nothing = name_.isEmpty() && messageText_.isEmpty();
  return nothing ? moduleString(PreviewText::kNothingSelected) : messageText_;
}

void CPreviewPixmapView::DrawWithFields(gui::Port& port) const {
  const gui::PortStateGuard state(port);
  port.state().origin = {};
  const gui::Rect bounds = gui::Rect::at({}, (stage_ ? stage_ : this)->GetSize());
  const gui::Color background = stage_ ? gui::kBlack : previewView_.GetPreviewBackground();
  port.fill(bounds, {background});
  if (!HasPicture()) {
    return record_drawing::drawHint(port, bounds, moduleString(PreviewText::kNoPreview), ReasonForNoPicture(),
                                    background);
  }
  picture_.draw(port, gui::Rect::at(GetImageOrigin(), WholePicture().size()));
  DrawMarquee(port);
  if (GetFieldLinesHeight() == 0) return;
  const gui::Rect lines{0, GetRoom().height, bounds.right, bounds.bottom};
  // The fields' own colours were chosen for the view set's background, which would be a bright strip on a dark screen.
  CViewFields fields = viewFields_;
  if (stage_) fields.background = gui::kBlack;
  for (tViewFieldInfo& field : fields.fields) {
    if (stage_) field.color.reset();
  }
  port.fill(lines, {fields.background});
  // Those of another view set are still to be read.
  if (fieldValues_.values.size() != fields.fields.size()) return;
  record_drawing::drawTile(port, lines, fields, fieldValues_, fields.background);
}

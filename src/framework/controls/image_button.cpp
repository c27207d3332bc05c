#include "framework/controls/image_button.h"

#include "framework/controls/control_support.h"
#include "framework/core/exceptions.h"

namespace {

constexpr int16_t kSmallEdge = 16;

template <class Image>
constexpr bool kIsIcon = std::is_same_v<Image, ZT_Icon>;

ZT_Size fitted(const ZT_Size& image, const ZT_Size& room) {
  if (image.Width() <= room.Width() && image.Height() <= room.Height()) return image;
  const int16_t edge = std::max<int16_t>(std::min({kSmallEdge, room.Width(), room.Height()}), 0);
  return {edge, edge};
}

int32_t alignedOffset(int16_t alignment, int32_t spare) {
  if (alignment == kImageAlign_Center) return spare / 2;
  return alignment == kImageAlign_End ? spare : 0;
}

ZT_Icon* iconIfThere(int16_t number) {
  try {
    return number == kZT_NoImage ? nullptr : new ZT_Icon(number);
  } catch (const ZT_BaseException&) {
    return nullptr;
  }
}

ZT_Picture* pictureOf(std::string_view modulePath, int16_t number) {
  return number == kZT_NoImage ? nullptr : new ZT_Picture(modulePath, number, true);
}

}  // namespace

template <class Image>
ZT_ImageButton<Image>::ZT_ImageButton(ZT_View* superview, const ZT_S_PaneInfo& info, const CXString& title,
                                      int16_t titleJustification, int16_t titleAlignment, int16_t titleInset,
                                      int16_t horizontal, int16_t vertical, int16_t value, int16_t minimum,
                                      int16_t maximum)
    : ZT_Button(superview, info, title, titleJustification, titleAlignment, titleInset, value, minimum, maximum),
      horizontal_(horizontal),
      vertical_(vertical) {}

template <class Image>
void ZT_ImageButton<Image>::SetImage(Look look, Image* image) {
  images_[look] = image;
  DoRefresh();
}

template <class Image>
void ZT_ImageButton<Image>::SetImageNumber(Look look, int16_t number) {
  if (images_[look] && images_[look]->GetID() == number) return;
  if constexpr (kIsIcon<Image>) {
    SetImage(look, number == kZT_NoImage ? nullptr : new ZT_Icon(number));
  } else {
    SetImage(look, pictureOf({}, number));
  }
}

template <class Image>
ZT_Size ZT_ImageButton<Image>::GetBestSize() {
  const int32_t edge = images_[kOn] ? images_[kOn]->Width() : 0;
  return {std::max(controls::labelWidth(*this, GetTitle()), edge) + kPadding, edge + kPadding};
}

template <class Image>
const Image* ZT_ImageButton<Image>::CurrentImage() const {
  const bool disabled = !IsEnabled() || GetActiveState() == kTriState_Off;
  const Look disabledLook = GetIsPushed() ? kOnDisabled : kOffDisabled;
  if (disabled && images_[disabledLook]) return images_[disabledLook].get();
  return (!LooksPushed() && images_[kOff] ? images_[kOff] : images_[kOn]).get();
}

template <class Image>
ZT_Rect ZT_ImageButton<Image>::CalcImageArea() {
  CalcTitleArea();
  CalcPopupArea();
  const Image* image = CurrentImage();
  if (!image) return ZT_ZERO_RECT;
  const ZT_Size room = GetSize() - ZT_Size(2 * kMargin, 2 * kMargin);
  const ZT_Size size = fitted({image->Width(), image->Height()}, room);
  const bool avoidsArrow = horizontal_ == kImageAlign_Center || horizontal_ == kImageAlign_End;
  const int32_t x = alignedOffset(horizontal_, room.Width() - size.Width()) - (avoidsArrow ? PopupArrowWidth() : 0);
  const int32_t y = alignedOffset(vertical_, room.Height() - size.Height());
  ZT_Rect area(ZT_Point(std::max(x, 0) + kMargin, y + kMargin), size);
  if (!HasTitle()) return area;

  const int32_t shift = std::min<int32_t>(titleArea_.Height(), room.Height() - size.Height()) / 4 + kMargin;
  if (titleAlignment_ == kAlign_Top) area.Offset(0, shift);
  if (titleAlignment_ == kAlign_Bottom) area.Offset(0, -shift);
  if (titleJustification_ == kJustify_Left) titleArea_.Offset(area.right() + titleInset_ - titleArea_.left(), 0);
  if (titleJustification_ == kJustify_Right) titleArea_.Offset(area.left() + titleInset_ - titleArea_.right(), 0);
  return area;
}

template <class Image>
void ZT_ImageButton<Image>::DrawImage() {
  constexpr int32_t kPushedShift = kIsIcon<Image> ? 2 : 1;
  ZT_Rect area = CalcImageArea();
  if (GetIsPushed()) area.Offset(kPushedShift, kPushedShift);
  if (const Image* image = CurrentImage()) image->Draw(GetCanvas(), area);
}

template <class Image>
void ZT_ImageButton<Image>::OnDrawSelf(ZT_Region&) {
  if (GetButtonStyle() != kButtonStyle_RollOver || (GetMouseOverButton() && IsEnabled())) {
    LooksPushed() ? DoDrawButtonOn() : DoDrawButtonOff();
  }
  DrawImage();
  DrawTitle();
  DrawPopupArrow();
  if (!kIsIcon<Image>) DrawFocusFrame();
}

template class ZT_ImageButton<ZT_Icon>;
template class ZT_ImageButton<ZT_Picture>;

ZT_IconButton::ZT_IconButton(ZT_View* superview, const ZT_S_PaneInfo& info, const CXString& title, int16_t iconNumber,
                             int16_t titleJustification, int16_t titleAlignment, int16_t titleInset,
                             int16_t iconHorizontal, int16_t iconVertical, int16_t value, int16_t minimum,
                             int16_t maximum, int16_t)
    : ZT_IconButton(superview, info, title, iconIfThere(iconNumber), titleJustification, titleAlignment, titleInset,
                    iconHorizontal, iconVertical, value, minimum, maximum) {}

ZT_IconButton::ZT_IconButton(ZT_View* superview, const ZT_S_PaneInfo& info, const CXString& title, ZT_Icon* icon,
                             int16_t titleJustification, int16_t titleAlignment, int16_t titleInset,
                             int16_t iconHorizontal, int16_t iconVertical, int16_t value, int16_t minimum,
                             int16_t maximum, int16_t)
    : ZT_ImageButton(superview, info, title, titleJustification, titleAlignment, titleInset, iconHorizontal,
                     iconVertical, value, minimum, maximum) {
  SetImage(kOn, icon);
}

ZT_PictureButton::ZT_PictureButton(ZT_View* superview, const ZT_S_PaneInfo& info, const CXString& title,
                                   int16_t pictureNumber, int16_t titleJustification, int16_t titleAlignment,
                                   int16_t titleInset, int16_t pictureHorizontal, int16_t pictureVertical,
                                   int16_t value, int16_t minimum, int16_t maximum)
    : ZT_PictureButton(superview, info, title, pictureOf({}, pictureNumber), titleJustification, titleAlignment,
                       titleInset, pictureHorizontal, pictureVertical, value, minimum, maximum) {}

ZT_PictureButton::ZT_PictureButton(ZT_View* superview, const ZT_S_PaneInfo& info, const CXString& title,
                                   std::string_view modulePath, int16_t pictureNumber, int16_t titleJustification,
                                   int16_t titleAlignment, int16_t titleInset, int16_t pictureHorizontal,
                                   int16_t pictureVertical, int16_t value, int16_t minimum, int16_t maximum)
    : ZT_PictureButton(superview, info, title, pictureOf(modulePath, pictureNumber), titleJustification, titleAlignment,
                       titleInset, pictureHorizontal, pictureVertical, value, minimum, maximum) {}

ZT_PictureButton::ZT_PictureButton(ZT_View* superview, const ZT_S_PaneInfo& info, const CXString& title,
                                   ZT_Picture* picture, int16_t titleJustification, int16_t titleAlignment,
                                   int16_t titleInset, int16_t pictureHorizontal, int16_t pictureVertical,
                                   int16_t value, int16_t minimum, int16_t maximum)
    : ZT_ImageButton(superview, info, title, titleJustification, titleAlignment, titleInset, pictureHorizontal,
                     pictureVertical, value, minimum, maximum) {
  SetImage(kOn, picture);
}

void ZT_PictureButton::SetPictureID_OffDisabled(std::string_view modulePath, int16_t number) {
  SetImage(kOffDisabled, pictureOf(modulePath, number));
}

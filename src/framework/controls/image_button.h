// Buttons that show an icon or a picture, with optional ones for their off and disabled looks. A button holds a
// reference to each. Main thread only.
#pragma once

#include <array>

#include "framework/controls/button.h"
#include "framework/graphics/icon.h"
#include "framework/graphics/picture.h"

/// Any other number means left or top.
enum ZT_E_IMAGE_ALIGNMENT : int16_t { kImageAlign_Start = 0, kImageAlign_Center = 2, kImageAlign_End = 3 };

inline constexpr int16_t kZT_NoImage = -1;

/// `Image` is ZT_Icon or ZT_Picture.
template <class Image>
class ZT_ImageButton : public ZT_Button {
 public:
  ZT_Size GetBestSize() override;

 protected:
  enum Look { kOn, kOff, kOnDisabled, kOffDisabled, kLookCount };

  ZT_ImageButton(ZT_View* superview, const ZT_S_PaneInfo& info, const CXString& title, int16_t titleJustification,
                 int16_t titleAlignment, int16_t titleInset, int16_t horizontal, int16_t vertical, int16_t value,
                 int16_t minimum, int16_t maximum);

  void SetImage(Look look, Image* image);
  /// Loads nothing when the look already has that number.
  void SetImageNumber(Look look, int16_t number);
  /// Where the image is drawn; also moves the title out of its way.
  ZT_Rect CalcImageArea();
  void DrawImage();
  void OnDrawSelf(ZT_Region& region) override;

 private:
  const Image* CurrentImage() const;

  std::array<ZT_Ref<Image>, kLookCount> images_;
  const int16_t horizontal_;
  const int16_t vertical_;
};

extern template class ZT_ImageButton<ZT_Icon>;
extern template class ZT_ImageButton<ZT_Picture>;

class ZT_IconButton : public ZT_ImageButton<ZT_Icon> {
 public:
  /// An icon that cannot be loaded is left out.
  ZT_IconButton(ZT_View* superview, const ZT_S_PaneInfo& info, const CXString& title, int16_t iconNumber,
                int16_t titleJustification, int16_t titleAlignment, int16_t titleInset, int16_t iconHorizontal,
                int16_t iconVertical, int16_t value, int16_t minimum, int16_t maximum, int16_t = 0);
  ZT_IconButton(ZT_View* superview, const ZT_S_PaneInfo& info, const CXString& title, ZT_Icon* icon,
                int16_t titleJustification = kJustify_Center, int16_t titleAlignment = kAlign_Center,
                int16_t titleInset = 0, int16_t iconHorizontal = kImageAlign_Center,
                int16_t iconVertical = kImageAlign_Center, int16_t value = 0, int16_t minimum = 0, int16_t maximum = 1,
                int16_t = 0);

  /// These four throw as ZT_Icon does.
  void SetIconID_On(int16_t number) { SetImageNumber(kOn, number); }
  void SetIconID_Off(int16_t number) { SetImageNumber(kOff, number); }
  void SetIconID_OnDisabled(int16_t number) { SetImageNumber(kOnDisabled, number); }
  void SetIconID_OffDisabled(int16_t number) { SetImageNumber(kOffDisabled, number); }
  void SetIcon_On(ZT_Icon* icon) { SetImage(kOn, icon); }
  void SetIcon_Off(ZT_Icon* icon) { SetImage(kOff, icon); }
  void SetIcon_OnDisabled(ZT_Icon* icon) { SetImage(kOnDisabled, icon); }
  void SetIcon_OffDisabled(ZT_Icon* icon) { SetImage(kOffDisabled, icon); }
  void DrawIcon() { DrawImage(); }
};

class ZT_PictureButton : public ZT_ImageButton<ZT_Picture> {
 public:
  ZT_PictureButton(ZT_View* superview, const ZT_S_PaneInfo& info, const CXString& title, int16_t pictureNumber,
                   int16_t titleJustification, int16_t titleAlignment, int16_t titleInset, int16_t pictureHorizontal,
                   int16_t pictureVertical, int16_t value, int16_t minimum, int16_t maximum);
  /// With a picture of the module at that path.
  ZT_PictureButton(ZT_View* superview, const ZT_S_PaneInfo& info, const CXString& title, std::string_view modulePath,
                   int16_t pictureNumber, int16_t titleJustification, int16_t titleAlignment, int16_t titleInset,
                   int16_t pictureHorizontal, int16_t pictureVertical, int16_t value, int16_t minimum, int16_t maximum);
  ZT_PictureButton(ZT_View* superview, const ZT_S_PaneInfo& info, const CXString& title, ZT_Picture* picture,
                   int16_t titleJustification = kJustify_Center, int16_t titleAlignment = kAlign_Center,
                   int16_t titleInset = 0, int16_t pictureHorizontal = kImageAlign_Center,
                   int16_t pictureVertical = kImageAlign_Center, int16_t value = 0, int16_t minimum = 0,
                   int16_t maximum = 1);

  void SetPictureID_On(int16_t number) { SetImageNumber(kOn, number); }
  void SetPictureID_Off(int16_t number) { SetImageNumber(kOff, number); }
  void SetPictureID_OnDisabled(int16_t number) { SetImageNumber(kOnDisabled, number); }
  void SetPictureID_OffDisabled(int16_t number) { SetImageNumber(kOffDisabled, number); }
  void SetPictureID_OffDisabled(std::string_view modulePath, int16_t number);
  void SetPicture_On(ZT_Picture* picture) { SetImage(kOn, picture); }
  void SetPicture_Off(ZT_Picture* picture) { SetImage(kOff, picture); }
  void SetPicture_OnDisabled(ZT_Picture* picture) { SetImage(kOnDisabled, picture); }
  void SetPicture_OffDisabled(ZT_Picture* picture) { SetImage(kOffDisabled, picture); }
  void DoDrawPicture() { DrawImage(); }
};

// Shows one picture of a preview: zoomed, turned, a page at a time, with a selection that can be copied or printed and,
// in a preview window, with fields of its record below it. In full screen it draws for the full-screen window.
// It broadcasts the messages of preview_content.h. Main thread only.
#pragma once

#include "apps/folionix/preview/picture_zoom.h"
#include "apps/folionix/preview/preview_content.h"
#include "apps/folionix/preview/read_ahead.h"
#include "apps/folionix/records/shown_record.h"
#include "platform/gui/event_loop.h"

class COrvidPreviewView;
struct tPrintViewSet;

class CPreviewPixmapView final : public ZT_View, public ZT_M_Commander, public ZT_M_Broadcaster {
 public:
  static constexpr int16_t kScrollStep = 32;

  CPreviewPixmapView(ZT_View* superview, ZT_M_Commander* superCommander, const ZT_S_PaneInfo& info,
                     COrvidPreviewView& previewView);

  // ---- What is shown
  /// Without `fit`, the scale and the place that the user has chosen stay. False, with the reason reported, when the
  /// page can't be shown.
  bool SetPicture(const SelectedRecord& source, bool fit, int32_t page, PreviewPicture picture);
  /// How an opened asset's picture is loaded, or the rest of it if that has begun.
  ReadAhead::Loading LoadingPicture(const SelectedRecord& source);
  /// As the preferences say now.
  const PreviewColorSettings& ReadColors();
  /// The picture is the same, but what is known of it may have changed, and it has been turned since.
  void FollowRecord(const tInfoItemRec& record, int32_t quarterTurns);
  /// In place of a picture. `name` is the record's.
  void SetMessageText(const CXString& text, const CXString& name);
  void ReleasePicture();
  /// Has the pictures ready by the time that SetPicture asks for them.
  void ReadPicturesAhead(std::span<const SelectedRecord> sources);
  bool IsNextPictureLoading() const { return readAhead_.isLoadingNext(); }
  void WaitForReadAhead() const { readAhead_.wait(); }
  /// Reads the fields to show from the preview view's view set.
  void LoadViewSettings();

  bool HasPicture() const { return !picture_.isEmpty(); }
  const CXString& GetMessageText() const { return messageText_; }
  CXString GetTitle() const;
  int32_t GetPageCount() const { return picture_.pageCount(); }
  int32_t GetPage() const { return picture_.page(); }
  int32_t GetRotation() const { return picture_.rotation(); }
  void SetPage(int32_t page);
  void Rotate(int32_t quarterTurns);

  // ---- Zooming
  /// Of the view, or of the full-screen window, without the field lines.
  gui::Size GetRoom() const { return RoomWithin((stage_ ? stage_ : this)->GetSize()); }
  int32_t GetScaledWidth() const { return scaledSize(picture_.size(), scale_).width; }
  int32_t GetScaledHeight() const { return scaledSize(picture_.size(), scale_).height; }
  /// Leaves the middle of the picture in the middle of the view.
  void SetScale(double scale, bool resizeWindow = true);
  /// As the preferences say. The picture then stays fitted while the view is resized, until the user zooms.
  void FitToView();
  void FitCommand(int32_t command);
  void SetSizeMode(tImageViewSize kind);
  /// Whether the size that the user chose stands for another length by now.
  bool PreviewSizeDiffers() const;
  /// Takes the new length when it does.
  void FollowPreviewSize();
  void ZoomIn();
  void ZoomOut() { ZoomBy(1 / kZoomStep); }
  void ShowActualSize();
  /// For the scroller, when the room for the picture has changed.
  void OnRoomChanged();

  // ---- Full screen
  /// From now on `stage` shows the picture, through DrawWithFields. Null brings back the scale and place of before.
  void SetFullScreenPane(ZT_Pane* stage);
  /// Moves the picture by so many pixels, but no edge of it into the screen. False when it fits that way.
  bool PanFullScreen(int32_t dh, int32_t dv);
  bool NeedsScrolling() const;
  void DrawWithFields(gui::Port& port) const;

  // ---- The selection, in pixels of the scaled picture
  const gui::Rect& GetSelection() const { return selection_; }
  void SetSelection(const gui::Rect& selection);
  /// While the mouse is being followed.
  bool IsBusy() const { return busy_; }
  void CopyToClipboard() const;
  bool PrintOrPreview(bool preview, bool selectionOnly, const tPrintViewSet* set = nullptr);

  int16_t DoMenuCommand(int32_t command) override;
  void UpdateMenuStatus(int32_t command, ZT_M_MenuEnabler* enabler) override;
  gui::Result HandleWinProcMessage(const gui::Message& message) override;
  bool DoContextMenu(const ZT_Point& point, bool fromKeyboard) override;

 protected:
  void OnDrawSelf(ZT_Region& region) override;
  void OnEraseSelf(ZT_Region&) override {}
  void ScrollViewSelf(int16_t, int16_t) override { DoRefresh(); }
  void HandleClickSelf(ZT_Event& event, ZT_Point& point, int16_t keyState) override;
  void SetTargetSelf() override;

 private:
  static constexpr double kZoomStep = 1.5;

  /// What the user has chosen of scale and place.
  struct Zoom {
    double scale;
    gui::Point scrolled;
    std::optional<tPreviewPreferencesRec> fit;
  };

  // preview_pixmap_view.cpp
  void LoadPreferences();
  ReadAhead::Sizer GetSizer() const;
  void ChooseScale();
  void Fit(const tPreviewPreferencesRec& how, gui::Size room, bool resizeWindow);
  void ZoomBy(double factor);
  /// Puts `middle`, a point of the picture as it is scaled now, into the middle of the view.
  void Rescale(double scale, gui::Point middle, bool resizeWindow);
  void ScrollPictureTo(gui::Point corner);
  std::optional<double> ScaleOfSize(tImageViewSize kind) const;
  gui::Size RoomWithin(gui::Size size) const { return {size.width, size.height - GetFieldLinesHeight()}; }
  int32_t GetFieldLinesHeight() const;
  gui::Point GetImageOrigin() const;
  CXString ReasonForNoPicture() const;
  void Redraw();

  // preview_pixmap_view_input.cpp
  void DrawMarquee(gui::Port& port) const;
  void TrackSelection(ZT_Point& start);
  void TrackPanning(ZT_Point& start);
  /// Nothing for a command that is not the view's.
  std::optional<bool> CanDo(int32_t command) const;
  void Do(int32_t command);
  gui::Rect WholePicture() const { return {0, 0, GetScaledWidth(), GetScaledHeight()}; }
  /// A part of the scaled picture, with the picture's own pixels.
  gui::Image Cut(const gui::Rect& part) const;

  COrvidPreviewView& previewView_;
  tPreviewPreferencesRec prefs_;
  PreviewColorSettings colors_;
  CViewFields viewFields_;

  PreviewPicture picture_;
  ReadAhead readAhead_;
  ShownRecord fieldValues_;
  CXString name_;
  CXString messageText_;

  double scale_ = 1;
  /// How the picture is kept fitted; nothing once the user has zoomed.
  std::optional<tPreviewPreferencesRec> fit_;
  tImageViewSize sizeMode_ = tImageViewSize::kNone;
  ZT_Pane* stage_ = nullptr;
  gui::Point panOffset_;
  Zoom windowedZoom_{};

  gui::Rect selection_;
  int32_t marqueeOffset_ = 0;
  gui::Timer marqueeTimer_;
  bool busy_ = false;
};

// The window that plays a slide show, and can build it anew, save it and mail it. It may outlive the collection window
// that started it. Main thread only.
#pragma once

#include "apps/folionix/slideshow/slide_show.h"
#include "framework/windows/window.h"

class CCollectionWindow;
class CQuickTimeView;

/// Asks for the settings, and shows the window's selected records.
void StartSlideShow(CCollectionWindow& owner);

class CSlideShowView final : public ZT_Window {
 public:
  explicit CSlideShowView(CCollectionWindow& owner);
  ~CSlideShowView() override;

  /// From the owner's selection as it is now. A failure leaves the former movie.
  bool BuildAndShow(const CSlideShowPrefs& prefs);
  /// These two need a movie.
  bool SaveMovie(const CXString& path) const;
  void MailMovie() const;

  int16_t DoMenuCommand(int32_t command) override;
  void UpdateMenuStatus(int32_t command, ZT_M_MenuEnabler* enabler) override;
  void CleanupWindowContent() override;

 private:
  /// Null once it is closed.
  CCollectionWindow* Owner() const;
  bool CanRebuild() const;
  void ChangeSettings();
  void AskAndSave();
  void SizeToMovie();

  const std::weak_ptr<ZT_Window> owner_;
  CSlideShowPrefs prefs_;
  std::unique_ptr<SlideShowMovie> show_;
  CQuickTimeView* movieView_;
};

// The window that plays a slide show, and can build it anew, save it and mail it. It may outlive the collection window
// that started it. Main thread only.
#pragma once

#include <set>

#include "apps/folionix/slideshow/slide_show.h"
#include "framework/windows/window.h"

class CCollectionWindow;
class CQuickTimeView;

/// Asks for the settings, and shows the window's selected records.
void StartSlideShow(CCollectionWindow& owner);

class CSlideShowView final : public ZT_Window {
 public:
  /// The records' catalogs have the numbers of the owner's first record view.
  CSlideShowView(CCollectionWindow& owner, std::vector<tRecordRec> records);
  ~CSlideShowView() override;

  /// Always from the same records, whatever is selected by now. A failure leaves the former movie.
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
  const std::vector<tRecordRec> records_;
  std::set<int32_t> catalogIDs_;
  CSlideShowPrefs prefs_;
  std::unique_ptr<SlideShowMovie> show_;
  CQuickTimeView* movieView_;
};

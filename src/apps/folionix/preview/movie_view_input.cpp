// A movie view's mouse, keys and commands.
#include <cmath>

#include "apps/folionix/preview/movie_view.h"
#include "apps/folionix/preview/preview_commands.h"
#include "base/system/desktop.h"
#include "framework/events/event.h"
#include "framework/menus/menu_enabler.h"

namespace {

// In units of kSliderUnits, so 50 is 0.5 % of the played part and 500 is 5 %. In a movie of 100
// seconds that makes half a second and five seconds.
constexpr int32_t kSmallStep = 50;
constexpr int32_t kLargeStep = 500;

/// They must not reach the records behind the movie.
bool isEditCommand(int32_t command) {
  return command == kCmd_Undo || command == kCmd_Copy || command == kCmd_Paste || command == kCmd_Clear;
}

}  // namespace

void CMovieView::SetTargetSelf() { GetPlatformWindow()->setFocus(); }

void CMovieView::HandleClickSelf(ZT_Event&, ZT_Point& point, int16_t) {
  if (!player_) return;
  switch (Bar().PartAt({point.h(), point.v()})) {
    case MovieBar::Part::kPlay:
      return TogglePlaying();
    case MovieBar::Part::kStop:
      return Stop();
    case MovieBar::Part::kSlider:
      // Only begins the drag: the seek is not final, so the movie stays paused while
      // HandleWinProcMessage passes on the moves that follow.
      return DragTo(point.h(), false);
    case MovieBar::Part::kNone:
      return;
  }
}

void CMovieView::DragTo(int32_t x, bool final) {
  // A fraction of 0.25 along the slider becomes position 2500 of 10000.
  Seek(static_cast<int32_t>(std::lround(Bar().FractionAt(x) * kSliderUnits)), true, final);
}

gui::Result CMovieView::HandleWinProcMessage(const gui::Message& message) {
  using enum gui::MessageCode;
  // Asks whether there is a value, not what it is: a movie that was paused before the drag holds
  // false here and must still follow the mouse.
  if (playedBeforeSeek_ && (message.code == kMouseMove || message.code == kLeftButtonUp)) {
    // Letting go of the button makes the seek final, which ends the drag and lets the movie play
    // again if it did before.
    DragTo(message.position.x, message.code == kLeftButtonUp);
  }
  return ZT_View::HandleWinProcMessage(message);
}

bool CMovieView::OnKeyDown(uint16_t key, const ZT_Event& event) {
  // Keys with Ctrl, and those HandleKey refuses, go on to the commander.
  return (!event.IsCtrlKeyDown() && HandleKey(key, event.IsCharacter())) || ZT_M_Commander::OnKeyDown(key, event);
}

bool CMovieView::HandleKey(uint16_t key, bool isCharacter) {
  // The switch compares codes alone, so a typed character whose code equalled that of an arrow key
  // would otherwise move the movie.
  if (!player_ || (isCharacter && key != gui::kKeySpace)) return false;
  switch (key) {
    case gui::kKeySpace:
      TogglePlaying();
      return true;
    case gui::kKeyLeft:
    case gui::kKeyRight:
      Seek(key == gui::kKeyLeft ? -kSmallStep : kSmallStep, false, true);
      return true;
    case gui::kKeyPageUp:
    case gui::kKeyPageDown:
      Seek(key == gui::kKeyPageUp ? -kLargeStep : kLargeStep, false, true);
      return true;
    case gui::kKeyHome:
      Seek(0, true, true);
      return true;
    case gui::kKeyEnd:
      // Comes before the seek because a final seek resumes a playing movie; paused first, it stays
      // at the end.
      Pause();
      Seek(kSliderUnits, true, true);
      return true;
    case gui::kKeyUp:
    case gui::kKeyDown:
      ChangeVolume(key == gui::kKeyUp);
      return true;
    default:
      return false;
  }
}

int16_t CMovieView::DoMenuCommand(int32_t command) {
  switch (command) {
    case kCmd_FitPicture:
      FitCommand(MovieFit::kWhole);
      break;
    case kCmd_FitWidth:
      FitCommand(MovieFit::kWidth);
      break;
    case kCmd_FitHeight:
      FitCommand(MovieFit::kHeight);
      break;
    case kCmd_ZoomIn:
      ZoomIn();
      break;
    case kCmd_ZoomOut:
      ZoomOut();
      break;
    case kCmd_ActualSize:
      SetZoom({});
      break;
    case kCmd_Help:
    case kCmd_PreviewHelp:
      CApplicationMgr().ShowHelp(u"w_preview");
      break;
    default:
      // An edit command falls through and counts as handled though nothing is done, which keeps it
      // from the commanders above.
      if (!isEditCommand(command)) return ZT_M_Commander::DoMenuCommand(command);
  }
  return kCommandHandled;
}

void CMovieView::UpdateMenuStatus(int32_t command, ZT_M_MenuEnabler* enabler) {
  const auto enableIf = [&](bool possible) {
    possible ? enabler->EnableMenuCommand(command) : enabler->DisableMenuCommand(command);
  };
  // A sound has an empty size, so all commands for the zoom are disabled for it.
  const bool hasPicture = naturalSize_.width > 0;
  switch (command) {
    case kCmd_FitPicture:
    case kCmd_FitWidth:
    case kCmd_FitHeight:
    case kCmd_ActualSize:
      return enableIf(hasPicture);
    case kCmd_ZoomIn:
      return enableIf(hasPicture && zoom_ < kLargestMovieZoom);
    case kCmd_ZoomOut:
      return enableIf(hasPicture && zoom_ > kSmallestMovieZoom);
    case kCmd_Help:
    case kCmd_PreviewHelp:
      return enableIf(true);
    default:
      return isEditCommand(command) ? enableIf(false) : ZT_M_Commander::UpdateMenuStatus(command, enabler);
  }
}

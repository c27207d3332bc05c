// What happened to a widget, free of Qt. The event funnel makes one Message for each event and
// hands it to the widget's MessageHandler. Main thread only.
#pragma once

#include <cstdint>
#include <limits>
#include <span>
#include <string>

#include "platform/gui/types.h"

class QEvent;
class QObject;

namespace gui {

class Menu;
class Port;
class Widget;

enum class MessageCode {
  kNone,
  kPaint,            ///< `area`, `erase`.
  kEraseBackground,  ///< Sent before the kPaint of a self-drawn widget that is to be erased.
  kMouseMove,        ///< This and the next eight: `position`, `screenPosition`, `keyState`.
  kLeftButtonDown,
  kLeftButtonUp,
  kLeftDoubleClick,
  kRightButtonDown,
  kRightButtonUp,
  kRightDoubleClick,
  kMiddleButtonDown,
  kMiddleButtonUp,
  kMouseLeave,
  kMouseWheel,   ///< `value`: kWheelNotch for each notch away from the user.
  kContextMenu,  ///< `position`, `fromKeyboard`.
  kKeyDown,      ///< `key`. When `isCharacter` is set, a kChar follows.
  kSysKeyDown,   ///< `key`, pressed together with Alt.
  kKeyUp,        ///< `key`.
  kChar,         ///< `key`: one UTF-16 unit when `isCharacter` is set, else a key code.
  kHelp,
  kCommand,           ///< `value`: a menu command, or with a `source` that control's notification.
  kMenuSelect,        ///< `value`: the highlighted command, or -1 for a submenu.
  kNotify,            ///< `source`, `notification`, `item`, `value`.
  kDrawItem,          ///< `source`, `item`, `area`, `port`; `value` is 1 for a selected item.
  kHorizontalScroll,  ///< `source`, `scroll`; `value` is the thumb position.
  kVerticalScroll,
  kTimer,  ///< `value`: the timer's id.
  kSetFocus,
  kKillFocus,
  kActivate,  ///< Sent to top-level widgets only, like the next one.
  kDeactivate,
  kMove,  ///< `position`.
  kSize,  ///< `area`.
  kClose,
  kDropFiles,  ///< `files`.
  kWakeUp,     ///< Stands for posted work in a step of the event loop; never sent to a widget.

  // These go to the content of a WindowShell.
  kActivateApp,    ///< `value`: 1 when the program comes to the front, 0 when it leaves.
  kEnterSizeMove,  ///< The user starts to resize the window.
  kSizing,         ///< `area`: the content that the user proposes.
  kExitSizeMove,
  kStateChange,  ///< `value`: the new WindowState.
  kColorsChanged,
  kQueryEndSession,  ///< An answer of 0 keeps the user logged on.
  kEnterMenuLoop,
  kInitMenu,   ///< The menu bar is about to be used, by a click or by an accelerator.
  kMenuPopup,  ///< `menu` is about to open and may still be changed.
  kExitMenuLoop,
};

enum class ScrollCode {
  kLineUp,  ///< Or left.
  kLineDown,
  kPageUp,
  kPageDown,
  kThumbPosition,  ///< The thumb was let go.
  kThumbTrack,     ///< The thumb is being dragged.
  kEnd,
};

/// What a control reports to its parent with kNotify.
enum class Notification {
  kNone,
  kItemClicked,
  kBeginTrack,  ///< A column divider is dragged; `value` is the column's width.
  kTrack,
  kEndTrack,
  kSelectionChanged,
  kValueChanged,
};

/// Bits of Message::keyState.
enum KeyState : uint16_t {
  kLeftButton = 0x01,
  kRightButton = 0x02,
  kShift = 0x04,
  kControl = 0x08,
  kMiddleButton = 0x10,
  kAlt = 0x20,
};

/// Codes of keys. From 193 on they overlap with letters, so look at `isCharacter` as well.
enum Key : char16_t {
  kKeyBackspace = 8,
  kKeyTab = 9,
  kKeyReturn = 13,
  kKeyShift = 16,
  kKeyControl = 17,
  kKeyAlt = 18,
  kKeyEscape = 27,
  kKeySpace = 32,
  kKeyPrintScreen = 44,
  kKeyLeft = 193,
  kKeyRight = 194,
  kKeyUp = 195,
  kKeyDown = 196,
  kKeyHome = 197,
  kKeyEnd = 198,
  kKeyPageUp = 199,
  kKeyPageDown = 200,
  kKeyInsert = 202,
  kKeyDelete = 203,
  kKeyF1 = 204,  ///< F2 to F15 follow.
  kKeyF15 = 218,
};

inline constexpr int32_t kWheelNotch = 120;

struct Message {
  MessageCode code = MessageCode::kNone;
  Widget* window = nullptr;
  Widget* source = nullptr;  ///< The child control that the message is about.
  uint32_t time = 0;         ///< Milliseconds on a steady clock.
  Point position{};          ///< Relative to `window`.
  Point screenPosition{};
  uint16_t keyState = 0;
  char16_t key = 0;
  bool isCharacter = false;
  bool fromKeyboard = false;
  bool erase = false;
  int32_t value = 0;
  int32_t item = 0;  ///< Counted from 0.
  ScrollCode scroll = ScrollCode::kEnd;
  Notification notification = Notification::kNone;
  Rect area{};
  Port* port = nullptr;
  Menu* menu = nullptr;
  std::span<const std::string> files{};

  /// The Qt event in hand, for Widget::passOn. Valid only while the message is being handled.
  QEvent* nativeEvent = nullptr;
  QObject* nativeReceiver = nullptr;
};

using Result = intptr_t;
inline constexpr Result kNotHandled = std::numeric_limits<int32_t>::min();

class MessageHandler {
 public:
  virtual Result handleMessage(const Message& message) = 0;

 protected:
  ~MessageHandler() = default;
};

}  // namespace gui

// What stands around a window's content: the frame and title of a top-level window or of a child in an MDI area, and
// perhaps a menu bar. The shell keeps the content widget fitted and sends it what happens to the window: kMove, kClose,
// kActivate, kDeactivate, kCommand and the messages from kActivateApp on. It never closes by itself.
//
// Main thread only. May be destroyed inside any of those messages.
#pragma once

#include <memory>
#include <string>
#include <string_view>

#include "platform/gui/types.h"

class QWidget;

namespace gui {

class Image;
class Menu;
class Widget;

enum class WindowState : int16_t { kNormal = 0, kMinimized = 1, kMaximized = 2 };

enum class WindowRole {
  kDocument,
  kDialog,
  kTool,       ///< Floats above its owner.
  kFrameless,  ///< No title and no border.
  kTip,        ///< Frameless, and never takes the keyboard.
};

struct WindowStyle {
  WindowRole role = WindowRole::kDocument;
  bool closeBox = true;
  bool minimizeBox = true;
  bool maximizeBox = true;
  bool resizable = true;
  bool topmost = false;
};

class WindowShell {
 public:
  /// A hidden top-level window that stays in front of `owner`, if there is one.
  static std::unique_ptr<WindowShell> makeTopLevel(Widget& content, const WindowStyle& style, WindowShell* owner);
  /// A hidden child of an area made by makeMdiArea.
  static std::unique_ptr<WindowShell> makeMdiChild(Widget& content, const WindowStyle& style, Widget& area);
  ~WindowShell();
  WindowShell(const WindowShell&) = delete;
  WindowShell& operator=(const WindowShell&) = delete;

  QWidget* native() const;
  bool isMdiChild() const;

  void setTitle(std::u16string_view title);
  std::u16string title() const;

  /// With its frame; on the screen, or in the MDI area. A top-level frame has no thickness until it has been shown.
  Rect frame() const;
  Rect frameOnScreen() const;
  /// Of the screen that the window is on.
  Rect workAreaOfScreen() const;
  Size contentSize() const;
  void move(Point corner);
  void setContentSize(Size size);
  /// What the user may resize the content to. A window that is not resizable keeps its size.
  void setContentLimits(Size minimum, Size maximum);
  /// A top-level window whose smallest content is too high for the screen is as high as that, and scrolls the content.
  bool canScroll() const;
  void scroll(bool down);

  void setVisible(bool visible);
  bool isVisible() const;
  WindowState state() const;
  void setState(WindowState state);
  void raise();
  /// Keeps a top-level window above all others.
  void makeTopmost();
  /// Gives the window the keyboard.
  void activate();
  bool isActive() const;
  /// Makes sure that the keys of the window go to its content or to something inside it.
  void takeFocus();
  /// See gui::setInputBlocked.
  void setInputBlocked(bool blocked);
  bool isInputBlocked() const;

  /// A grip in the bottom right corner of the content.
  void showSizeGrip();

  /// The window with its frame (for an MDI child) and its menu bar, as it looks now.
  Image grab() const;

  struct Parts;

 private:
  explicit WindowShell(std::shared_ptr<Parts> parts);

  std::shared_ptr<Parts> parts_;
};

/// Shows `bar` on the top-level shell that holds `inside`. Call it again after the bar's own items have changed.
void showMenuBar(const Widget& inside, const std::shared_ptr<Menu>& bar);

/// The icon of every window.
void setApplicationIcon(const Image& icon);

/// The area in which MDI children lie, as a child of `parent`.
std::unique_ptr<Widget> makeMdiArea(Widget& parent);
/// The content of the area's current child, or null.
Widget* activeMdiChild(const Widget& area);
void activateNextMdiChild(Widget& area, bool backwards);

}  // namespace gui

// Stands in for the user of a program on Qt's offscreen platform. Input is queued, so it arrives in order through
// whichever event loop runs next, as real input does.
#pragma once

#include <chrono>
#include <cstdint>
#include <functional>
#include <string>
#include <string_view>

#include "platform/gui/types.h"

class QWidget;

namespace gui {
class Widget;
class WindowShell;
}  // namespace gui

/// To the window that has the keyboard: "Tab", "Shift+Tab", "Ctrl+F4", "Return", "Down".
void pressKey(const std::string& keys);
void typeText(std::u16string_view text);
/// At a point of the widget; it reaches whatever lies on top there. `sinceLast` is the time that
/// the events name, not one that passes.
void click(gui::Widget& widget, gui::Point point, std::chrono::milliseconds sinceLast = std::chrono::seconds(1));
/// Without a button.
void moveMouse(gui::Widget& widget, gui::Point to);
/// Presses at `from`, moves in two steps and lets go at `to`.
void dragMouse(gui::Widget& widget, gui::Point from, gui::Point to);
/// In one of Qt's own dialogs.
void dragMouse(QWidget& widget, gui::Point from, gui::Point to);
void clickCloseBox(gui::WindowShell& window);
/// Runs `step` in turn with the queued input.
void thenRun(std::function<void()> step);

/// What a screen reader calls it.
std::string accessibleNameOf(const gui::Widget& widget);
/// Handles events until nothing more is pending.
void settleEvents();
/// The text of the open message box, or empty.
std::string openMessageBoxText();
/// Presses its default button.
void dismissMessageBox();

/// Writes the window as a PNG file.
bool saveScreenshot(const gui::WindowShell& window, const std::string& path);
/// The same for the whole of a real display, frames and open menus included.
bool saveScreenshot(const std::string& path);

/// Whether one of this program's windows takes the keys.
bool hasActiveWindow();

// Starts Qt when the first window or font is needed. Without a display Qt runs on its offscreen platform.
#pragma once

#include <functional>

namespace gui {

/// Makes sure that Qt is running. Any thread, but a process that shows windows must call it on its main thread first.
void ensureApplication();

/// The same for a program that is of no use without windows. False when they would reach no screen, unless Qt's
/// offscreen platform was asked for.
bool startForWindows();

/// For the end of a program that shows windows: hands what it has copied to the desktop's clipboard manager. No widget,
/// font or image may be used afterwards.
void endApplication();

bool isApplicationStarted();

/// For the last moment of a program whose display has gone, as when the user's session ends. It can save, but show and
/// ask nothing. The process ends when the callback returns. Main thread only.
void onDisplayLost(std::function<void()> callback);

/// Whether windows would reach a screen. Does not start Qt.
bool hasDisplay();

/// Whether a box or a dialog can expect an answer: there is a display, or the program has windows of its own.
bool isInteractive();

/// Sounds the desktop's bell; silent while Qt has not been started.
void beep();

}  // namespace gui

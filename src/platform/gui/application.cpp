#include "platform/gui/application.h"

#include <unistd.h>

#include <QApplication>
#include <QThread>
#include <QWindow>
#include <algorithm>
#include <atomic>
#include <clocale>
#include <cstdlib>
#include <functional>
#include <future>
#include <mutex>
#include <string>
#include <utility>

#include "platform/gui/color_change.h"
#include "platform/gui/event_loop.h"
#include "platform/gui/style.h"

namespace gui {
namespace {

const std::string kOffscreen = "offscreen";

// Destroyed only by endApplication: fonts, images and worker threads may outlive main().
std::atomic<QApplication*> gApplication = nullptr;

std::string_view environmentValue(const char* name) {
  const char* value = std::getenv(name);
  return value ? value : "";
}

/// The platforms that the environment has for windows, the best first. Whether one works is known once Qt has started.
std::string displayPlatforms() {
  if (const std::string_view chosen = environmentValue("QT_QPA_PLATFORM"); !chosen.empty()) return std::string(chosen);
  if (!environmentValue("WAYLAND_DISPLAY").empty()) return "wayland;xcb";
  return environmentValue("DISPLAY").empty() ? "" : "xcb";
}

std::string choosePlatform() {
  // A worker thread that gets here first is drawing text for a process without windows.
  const bool onMainThread = gettid() == getpid();
  const std::string platforms = onMainThread ? displayPlatforms() : "";
  return platforms.empty() ? kOffscreen : platforms + ';' + kOffscreen;
}

QtMessageHandler gDefaultMessageHandler = nullptr;

std::function<void()> gOnDisplayLost;
std::atomic<bool> gDisplayLost = false;

/// Qt ends the process right after these words, and on Wayland leaves out even what atexit() was given.
bool isLastWord(const QString& text) {
  return text.startsWith("The X11 connection broke") || text.startsWith("The Wayland connection ");
}

void tellOfLostDisplay() {
  if (const auto callback = std::exchange(gOnDisplayLost, nullptr)) callback();
}

void tellOfLostDisplayOnMainThread() {
  constexpr unsigned kLongestEndInSeconds = 30;
  alarm(kLongestEndInSeconds);  // Whatever happens, nobody is left with a program that cannot be seen.
  gDisplayLost = true;
  if (gettid() == getpid()) return tellOfLostDisplay();
  // Wayland's connection has a thread of its own, which would end the process before the main thread has heard of it.
  std::promise<void> told;
  post([&told] {
    tellOfLostDisplay();
    told.set_value();
  });
  told.get_future().wait();
}

void handleQtMessage(QtMsgType type, const QMessageLogContext& context, const QString& text) {
  // The offscreen platform remarks on every raised window and opened menu.
  if (text.startsWith("This plugin does not support")) return;
  gDefaultMessageHandler(type, context, text);
  if (isLastWord(text)) tellOfLostDisplayOnMainThread();
}

void startApplication() {
  gDefaultMessageHandler = qInstallMessageHandler(handleQtMessage);
  // Qt keeps pointing at its arguments.
  static std::string* const platform = new std::string(choosePlatform());
  static char option[] = "-platform";
  static char* arguments[] = {program_invocation_name, option, platform->data(), nullptr};
  static int count = 3;

  // Qt switches to the user's locale, which is not a side effect that asking for a font should have.
  const std::string locale = std::setlocale(LC_ALL, nullptr);
  auto* application = new QApplication(count, arguments);
  std::setlocale(LC_ALL, locale.c_str());

  QApplication::setStyle(makeStyle());
  QApplication::setQuitOnLastWindowClosed(false);
  gApplication = application;
  noteThemeColors();
}

}  // namespace

void ensureApplication() {
  static std::once_flag once;
  std::call_once(once, startApplication);
}

bool startForWindows() {
  ensureApplication();
  return hasDisplay() || displayPlatforms().find(kOffscreen) != std::string::npos;
}

void endApplication() {
  // A thread of a test may have started it.
  if (gApplication && gApplication.load()->thread() == QThread::currentThread()) delete gApplication.exchange(nullptr);
}

bool isApplicationStarted() { return gApplication != nullptr; }

void onDisplayLost(std::function<void()> callback) { gOnDisplayLost = std::move(callback); }

bool hasDisplay() {
  if (gDisplayLost) return false;
  if (isApplicationStarted()) return QApplication::platformName().toStdString() != kOffscreen;
  const std::string platforms = displayPlatforms();
  return !platforms.empty() && !platforms.starts_with(kOffscreen);
}

bool isInteractive() {
  if (hasDisplay()) return true;
  return !gDisplayLost && isApplicationStarted() &&
         std::ranges::any_of(QApplication::topLevelWindows(), &QWindow::isVisible);
}

void beep() {
  if (isApplicationStarted()) QApplication::beep();
}

}  // namespace gui

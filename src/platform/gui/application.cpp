#include "platform/gui/application.h"

#include <unistd.h>

#include <QApplication>
#include <QProxyStyle>
#include <QWindow>
#include <algorithm>
#include <atomic>
#include <clocale>
#include <cstdlib>
#include <mutex>
#include <string>

#include "platform/gui/color_change.h"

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

/// The offscreen platform remarks on every raised window and opened menu.
void dropPlatformRemarks(QtMsgType type, const QMessageLogContext& context, const QString& text) {
  if (!text.startsWith("This plugin does not support")) gDefaultMessageHandler(type, context, text);
}

/// Themes seldom name the colour of a field's prompt, for which Qt then takes black.
class Style final : public QProxyStyle {
 public:
  Style() : QProxyStyle("Fusion") {}

  using QProxyStyle::polish;
  void polish(QPalette& palette) override {
    QProxyStyle::polish(palette);
    constexpr int kHalfOpaque = 128;
    QColor prompt = palette.color(QPalette::Active, QPalette::Text);
    prompt.setAlpha(kHalfOpaque);
    palette.setColor(QPalette::PlaceholderText, prompt);
  }
};

void startApplication() {
  gDefaultMessageHandler = qInstallMessageHandler(dropPlatformRemarks);
  // Qt keeps pointing at its arguments.
  static std::string* const platform = new std::string(choosePlatform());
  static char option[] = "-platform";
  static char* arguments[] = {program_invocation_name, option, platform->data(), nullptr};
  static int count = 3;

  // Qt switches to the user's locale, which is not a side effect that asking for a font should have.
  const std::string locale = std::setlocale(LC_ALL, nullptr);
  auto* application = new QApplication(count, arguments);
  std::setlocale(LC_ALL, locale.c_str());

  QApplication::setStyle(new Style);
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

void endApplication() { delete gApplication.exchange(nullptr); }

bool isApplicationStarted() { return gApplication != nullptr; }

bool hasDisplay() {
  if (isApplicationStarted()) return QApplication::platformName().toStdString() != kOffscreen;
  const std::string platforms = displayPlatforms();
  return !platforms.empty() && !platforms.starts_with(kOffscreen);
}

bool isInteractive() {
  if (hasDisplay()) return true;
  return isApplicationStarted() && std::ranges::any_of(QApplication::topLevelWindows(), &QWindow::isVisible);
}

void beep() {
  if (isApplicationStarted()) QApplication::beep();
}

}  // namespace gui

/*
 * Turns the presses of a dead key or Compose sequence into a single press that carries the
 * finished letter, using libxkbcommon's compose tables. composesKeys() settles once per run
 * whether this job is done here. composeKey() feeds each press into one state shared by all
 * widgets, so a sequence belongs to the keyboard and not to a text, and sends the letter to the
 * widget as a press of its own.
 */
#include "platform/gui/composed_keys.h"

#include <xkbcommon/xkbcommon-compose.h>

#include <QApplication>
#include <QDir>
#include <QLibraryInfo>
#include <QWidget>
#include <string>

namespace gui {
namespace {

/// Null when the system has no table of such letters.
xkb_compose_state* newState() {
  std::string locale = "C";
  // A later name overrides an earlier one, so LC_ALL beats LC_CTYPE, which beats LANG. Empty
  // values count as unset.
  for (const char* name : {"LANG", "LC_CTYPE", "LC_ALL"}) {
    if (const QByteArray value = qgetenv(name); !value.isEmpty()) locale = value.toStdString();
  }
  xkb_context* const context = xkb_context_new(XKB_CONTEXT_NO_FLAGS);
  if (!context) return nullptr;
  xkb_compose_table* const table =
      xkb_compose_table_new_from_locale(context, locale.c_str(), XKB_COMPOSE_COMPILE_NO_FLAGS);
  return table ? xkb_compose_state_new(table, XKB_COMPOSE_STATE_NO_FLAGS) : nullptr;
}

QString takeLetter(xkb_compose_state* state) {
  // The first call only measures. Its length leaves out the terminating null, for which the second
  // call needs one more byte.
  std::string letter(xkb_compose_state_get_utf8(state, nullptr, 0), '\0');
  xkb_compose_state_get_utf8(state, letter.data(), letter.size() + 1);
  xkb_compose_state_reset(state);
  return QString::fromStdString(letter);
}

}  // namespace

bool composesKeys() {
  static const bool answer = [] {
    if (QGuiApplication::platformName() != "xcb") return false;
    const QString method = qEnvironmentVariable("QT_IM_MODULE");
    if (method.isEmpty() || method == "compose") return true;
    // Qt does without one that is not installed.
    const QDir plugins(QLibraryInfo::path(QLibraryInfo::PluginsPath) + "/platforminputcontexts");
    return method != "none" && plugins.entryList({"*" + method + "*"}).isEmpty();
  }();
  return answer;
}

bool isDeadKey(const QKeyEvent& key) {
  return (key.key() >= Qt::Key_Dead_Grave && key.key() <= Qt::Key_Dead_Longsolidusoverlay) ||
         key.key() == Qt::Key_Multi_key;
}

bool composeKey(QWidget& text, const QKeyEvent& key) {
  static xkb_compose_state* const state = composesKeys() ? newState() : nullptr;
  // The press sent below has no native key, so it stops here if the widget passes it back, and is
  // not fed a second time.
  if (!state || key.type() != QEvent::KeyPress || key.nativeVirtualKey() == 0) return false;
  // Modifiers are ignored by the state, so pressing Shift in the middle of a sequence does not end
  // it.
  if (xkb_compose_state_feed(state, key.nativeVirtualKey()) == XKB_COMPOSE_FEED_IGNORED) return false;
  const xkb_compose_status status = xkb_compose_state_get_status(state);
  // The key that broke the sequence is answered with false, so the caller treats it as an ordinary
  // key.
  if (status == XKB_COMPOSE_CANCELLED) xkb_compose_state_reset(state);
  if (status == XKB_COMPOSE_COMPOSED) {
    const QString letter = takeLetter(state);
    // For "é" the code is that of "É", 0xC9, as Qt numbers its keys. A letter of several UTF-16
    // units gets 0 and travels in the text alone.
    const int code = letter.size() == 1 ? letter.front().toUpper().unicode() : 0;
    QKeyEvent press(QEvent::KeyPress, code, key.modifiers() & Qt::ShiftModifier, letter);
    press.setTimestamp(key.timestamp());
    QCoreApplication::sendEvent(&text, &press);
  }
  return status == XKB_COMPOSE_COMPOSING || status == XKB_COMPOSE_COMPOSED;
}

}  // namespace gui

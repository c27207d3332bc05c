// The settings that an administrator edits: "client.xml", or "server.xml" for a server.
//
// `load` copies the whole file into the preferences, where everybody reads single values by their names (see
// config_keys.h). Nothing is reported into the error state. The getters are safe to call from any thread.
#pragma once

#include <cstdint>

#include "base/text/cxstring.h"

namespace config {
struct Key;
}

class CCommonPreferences {
 public:
  /// Gives every setting the file's value or else its default. False when the file is missing, damaged or empty.
  static bool load();
  /// Writes the preferences into the file, which must exist; a client's copy goes to the user's folder.
  static bool save();
  /// Writes only that setting, and leaves the others as the file has them.
  static bool save(const config::Key& setting);

  static uint16_t getServerPort();
  /// For this process, in place of the file's. 0 ends that.
  static void setServerPort(uint16_t port);
  static uint16_t getClientPort();
  static uint16_t getDefaultPort();

  /// In seconds.
  static uint32_t getSendToClientTimeout();
  static uint32_t getClientIdleTimeout();
  static uint32_t getDelayAfterDisconnectTimeout();
  static uint32_t getConnectingClientTimeout();
  static uint32_t getShutdownTimeout();

  /// 0 unless the file has set it.
  static int32_t getMaxCacheSize();
  static CXString getAdministrator();
  static CXString getGuestLoginName();
};

/// The language that the file names, found without parsing it and so usable before any component is; else English.
uint8_t prescanConfiguredLanguage();

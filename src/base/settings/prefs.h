// CPrefs: the user's preferences, typed values under the running product's key, usually named by
// GUID strings.
//
// Until the product information is set, getters give their defaults and setters fail. Nothing is
// reported into the error state. A CPrefs is made on the stack wherever it is needed, on any thread.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>

#include "base/memory/handle.h"
#include "base/text/cxstring.h"
#include "platform/system/settings_store.h"

struct IPack;

class CPrefs {
 public:
  bool prefValueExists(std::string_view name) const;
  bool prefDeleteValue(std::string_view name) const;

  CXString getPrefString(std::string_view name, const CXString& fallback = {}) const;
  uint32_t getPrefInteger(std::string_view name, uint32_t fallback) const;
  bool getPrefBool(std::string_view name, bool fallback) const;
  /// 0 when absent.
  uint32_t getPrefBinarySize(std::string_view name) const;
  /// The bytes read; 0 when the value is absent or does not fit.
  uint32_t getPrefBinary(std::string_view name, void* buffer, uint32_t size) const;
  /// A new handle, which is empty for an absent value.
  bool getPrefHdl(std::string_view name, Handle* handle) const;
  /// A new pack object; true with null for an absent or empty value.
  bool getPrefPack(std::string_view name, IPack** pack) const;

  bool setPrefString(std::string_view name, const CXString& text) const;
  bool setPrefInteger(std::string_view name, uint32_t number) const;
  bool setPrefBool(std::string_view name, bool value) const;
  bool setPrefBinary(std::string_view name, const void* bytes, uint32_t size) const;
  bool setPrefHdl(std::string_view name, Handle handle) const;
  bool setPrefPack(std::string_view name, IPack* pack) const;

  /// The value name and the defaults of a key of the configuration files. Outputs may be null.
  bool getConfigInfo(const CXString& keyName, std::string* valueName, CXString* defaultText,
                     uint32_t* defaultInteger) const;
};

/// Preferences that are stored together, in one write. Of two values under one name the later holds.
class PrefsBatch {
 public:
  void setString(std::string_view name, const CXString& text);
  void setInteger(std::string_view name, uint32_t number);
  void setBinary(std::string_view name, ByteSpan bytes);

  bool store() const;

 private:
  platform::SettingValues values_;
};

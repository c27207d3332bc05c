// What every plug-in answers. Its host creates it by class id and calls Initialize once, before anything else; after
// that it may be called on any thread. A language of 0 is the language in force.
#pragma once

#include "platform/com/unknown.h"

class CXString;
struct IOptions;

struct IPlugInModule : IUnknown {
  static constexpr IID kIID = "C0C98350-4C8D-11D2-8F08-0000C0E166DC"_guid;
  /// What every plug-in of the system answers from GetFlags.
  static constexpr uint32_t kStandardFlags = 1;

  /// The plug-in keeps both, in place of any that it had. It asks the host for the managers that it needs.
  virtual HRESULT Initialize(IUnknown* host, IOptions* options) = 0;
  virtual HRESULT GetName(uint8_t language, CXString* name) = 0;
  virtual HRESULT GetFlags(uint32_t* flags) = 0;
  /// Returns when the dialog is closed.
  virtual HRESULT ShowAbout() = 0;
  /// S_OK or S_FALSE.
  virtual HRESULT HasSetup() = 0;
  /// The host saves the options when they were changed.
  virtual HRESULT Setup(bool* optionsChanged) = 0;
};

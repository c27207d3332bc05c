// How long operations report their progress and learn that the user has cancelled. Any thread may report.
#pragma once

#include <cstdint>

#include "platform/com/unknown.h"

class CXString;

inline constexpr CLSID CLSID_ProgressDialog = "32047570-5935-11D2-AE53-008048E85C63"_guid;
inline constexpr CLSID CLSID_ProgressServer = "22216700-56ED-11D2-83EF-008048E85C63"_guid;
inline constexpr CLSID CLSID_ProgressClient = "AD8AFF50-5868-11D2-AE52-008048E85C63"_guid;

/// For `setValue`: show the dialog now instead of after the first second, and keep the value.
inline constexpr int32_t kProgressShowNow = -13;

struct IProgress : IUnknown {
  static constexpr IID kIID = "99E7A730-3DB8-11D2-8CB2-0000C000CDD3"_guid;

  /// `title` may be null.
  virtual HRESULT init(const CXString* title, bool interruptible, bool withBar) = 0;
  virtual HRESULT setMaximum(int32_t maximum) = 0;
  virtual HRESULT setText(const CXString& text) = 0;
  virtual HRESULT setValue(int32_t value) = 0;
  virtual HRESULT addValue(int32_t amount) = 0;
  virtual HRESULT isCancelled(bool* cancelled) = 0;
};

/// The same for plug-ins that do without the base library's string class.
struct IProgressSDK : IUnknown {
  static constexpr IID kIID = "55FFDCC7-0E65-4B26-AFD5-763D7E0F65E8"_guid;

  virtual HRESULT init(const char16_t* title, bool interruptible, bool withBar) = 0;
  virtual HRESULT setMaximum(int32_t maximum) = 0;
  virtual HRESULT setText(const char16_t* text) = 0;
  virtual HRESULT setValue(int32_t value) = 0;
  virtual HRESULT addValue(int32_t amount) = 0;
  virtual HRESULT isCancelled(bool* cancelled) = 0;
};

struct IProgress2 : IUnknown {
  static constexpr IID kIID = "5F804A41-580D-4984-994B-94355B4BA675"_guid;

  /// From now on `isCancelled` answers true.
  virtual HRESULT cancel() = 0;
};

/// Tells a receiver of remote progress where to replay it.
struct ISetProgress : IUnknown {
  static constexpr IID kIID = "DB0ED321-F661-11D2-A775-0000C000CDD3"_guid;

  virtual HRESULT setProgress(IProgress* progress) = 0;
};

// Errors as objects, so that they can cross components and threads.
#pragma once

#include "platform/com/unknown.h"

class CXString;

inline constexpr CLSID CLSID_OrvidError = "{F9EF69E0-27D5-11D2-B8B2-0000C05CF0F8}"_guid;
inline constexpr CLSID CLSID_OrvidErrorList = "{00A6B310-9133-11D2-8F67-0000C0E166DC}"_guid;

/// One error. Safe to call from any thread, and never reports an error itself. Texts are cut to 256 characters. The
/// getter of a field that was never set answers E_FAIL and leaves its argument alone.
struct IOrvidErrorInfo : IUnknown {
  using Base = IUnknown;
  static constexpr IID kIID = "{B163E9A0-27D8-11D2-B8B2-0000C05CF0F8}"_guid;

  /// The system error code of something that the user cancelled. Such an error is never shown.
  static constexpr int32_t kCancelledByUser = 1223;

  /// Has the main thread show the error, without waiting. E_FAIL in a program without user interface.
  virtual HRESULT show() = 0;
  virtual HRESULT setShown() = 0;

  virtual HRESULT setErrorCode(int32_t code) = 0;
  /// Takes an `errno` value, and fills in the system message unless there is one.
  virtual HRESULT setSystemErrorCode(int32_t code) = 0;
  virtual HRESULT setMessage(const CXString& text) = 0;
  virtual HRESULT setMessageParameter(const CXString& text) = 0;
  virtual HRESULT setSystemMessage(const CXString& text) = 0;
  virtual HRESULT setModuleName(const CXString& text) = 0;
  virtual HRESULT setSourceFile(const CXString& text) = 0;
  virtual HRESULT setSourceLine(int32_t line) = 0;

  virtual HRESULT getErrorCode(int32_t* code) = 0;
  virtual HRESULT getSystemErrorCode(int32_t* code) = 0;
  virtual HRESULT getMessage(CXString* text) = 0;
  virtual HRESULT getMessageParameter(CXString* text) = 0;
  virtual HRESULT getSystemMessage(CXString* text) = 0;
  virtual HRESULT getModuleName(CXString* text) = 0;
  virtual HRESULT getSourceFile(CXString* text) = 0;
  virtual HRESULT getSourceLine(int32_t* line) = 0;

  /// The message with its parameter in place of "%s", behind the context if there is one.
  virtual HRESULT getFullText(CXString* text, const CXString* context = nullptr) = 0;
};

/// The errors of a batch operation, each with a text that says what it concerns. For one thread at a time.
struct IOrvidErrorList : IUnknown {
  using Base = IUnknown;
  static constexpr IID kIID = "{DF91F870-9131-11D2-8F67-0000C0E166DC}"_guid;

  virtual HRESULT addError(const CXString& context, IOrvidErrorInfo* error) = 0;
  /// Has the main thread show a copy of the list, without waiting.
  virtual HRESULT show() = 0;
  virtual HRESULT setShown() = 0;
  virtual HRESULT getCount(int32_t* count) = 0;
  /// `context` may be null.
  virtual HRESULT getError(int32_t index, CXString* context, IOrvidErrorInfo** error) = 0;
  virtual HRESULT clear() = 0;
};

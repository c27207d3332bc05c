// The error object. Safe to call from any thread.
#pragma once

#include <atomic>
#include <mutex>
#include <optional>

#include "base/text/cxstring.h"
#include "interfaces/errors/error_info.h"
#include "platform/com/com_object.h"

class COrvidError final : public ComObject<IOrvidErrorInfo> {
 public:
  HRESULT show() override;
  HRESULT setShown() override;

  HRESULT setErrorCode(int32_t code) override { return store(errorCode_, code); }
  HRESULT setSystemErrorCode(int32_t code) override;
  HRESULT setMessage(const CXString& text) override { return store(message_, text); }
  HRESULT setMessageParameter(const CXString& text) override { return store(messageParameter_, text); }
  HRESULT setSystemMessage(const CXString& text) override { return store(systemMessage_, text); }
  HRESULT setModuleName(const CXString& text) override { return store(moduleName_, text); }
  HRESULT setSourceFile(const CXString& text) override { return store(sourceFile_, text); }
  HRESULT setSourceLine(int32_t line) override { return store(sourceLine_, line); }

  HRESULT getErrorCode(int32_t* code) override { return fetch(errorCode_, code); }
  HRESULT getSystemErrorCode(int32_t* code) override { return fetch(systemErrorCode_, code); }
  HRESULT getMessage(CXString* text) override { return fetch(message_, text); }
  HRESULT getMessageParameter(CXString* text) override { return fetch(messageParameter_, text); }
  HRESULT getSystemMessage(CXString* text) override { return fetch(systemMessage_, text); }
  HRESULT getModuleName(CXString* text) override { return fetch(moduleName_, text); }
  HRESULT getSourceFile(CXString* text) override { return fetch(sourceFile_, text); }
  HRESULT getSourceLine(int32_t* line) override { return fetch(sourceLine_, line); }

  HRESULT getFullText(CXString* text, const CXString* context) override;

 private:
  HRESULT store(std::optional<int32_t>& field, int32_t number);
  HRESULT store(std::optional<CXString>& field, const CXString& text);

  template <class T>
  HRESULT fetch(const std::optional<T>& field, T* result) {
    if (!result) return E_POINTER;
    const std::scoped_lock guard(lock_);
    if (field) *result = *field;
    return toResult(field.has_value());
  }

  std::mutex lock_;
  std::optional<CXString> message_;
  std::optional<CXString> messageParameter_;
  std::optional<CXString> systemMessage_;
  std::optional<CXString> moduleName_;
  std::optional<CXString> sourceFile_;
  std::optional<int32_t> errorCode_;
  std::optional<int32_t> systemErrorCode_;
  std::optional<int32_t> sourceLine_;
  std::atomic<bool> shown_ = false;
};

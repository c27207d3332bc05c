#include "components/errors/error.h"

#include <cstring>

#include "base/error/error.h"
#include "base/product/product_info.h"
#include "base/resources/module_resources.h"
#include "base/runtime/error_presenter.h"
#include "base/text/utf8.h"

namespace {

enum class Text { kUnknownSystemError = 10000 };

constexpr uint32_t kMaxTextLength = 256;
constexpr char16_t kPlaceholder[] = u"%s";

CXString clipped(const CXString& text) {
  if (text.length() <= kMaxTextLength) return text;
  return text.substring(0, kMaxTextLength - (text::isHighSurrogate(text[kMaxTextLength - 1]) ? 1 : 0));
}

CXString systemMessageOf(int32_t code) {
  const ErrorSilencer silent;
  const char* message = strerrordesc_np(code == IOrvidErrorInfo::kCancelledByUser ? ECANCELED : code);
  return message ? message : moduleString(Text::kUnknownSystemError);
}

bool mayShowErrors() {
  const ProductInfo* info = nullptr;
  bool isSet = false;
  updGetInfo(&info, &isSet);
  return !isSet || info->hasUI;
}

}  // namespace

HRESULT COrvidError::show() {
  if (!mayShowErrors()) return E_FAIL;
  const ErrorSilencer silent;
  int32_t cause = 0;
  getSystemErrorCode(&cause);
  if (cause != kCancelledByUser) errorPresenter().showErrorLater(this, nullptr);
  return setShown();
}

HRESULT COrvidError::setShown() {
  shown_ = true;
  return S_OK;
}

HRESULT COrvidError::setSystemErrorCode(int32_t code) {
  const CXString message = systemMessageOf(code);
  const std::scoped_lock guard(lock_);
  systemErrorCode_ = code;
  if (!systemMessage_) systemMessage_ = clipped(message);
  return S_OK;
}

HRESULT COrvidError::getFullText(CXString* text, const CXString* context) {
  if (!text) return E_POINTER;
  const std::scoped_lock guard(lock_);
  const CXString parameter = messageParameter_.value_or(CXString());
  const CXString prefix = context && !context->isEmpty() ? *context + u" : " : CXString();

  // Only the message has a placeholder: the others are often file names, which may hold "%s" too.
  std::u16string message(message_.value_or(u"???").view());
  if (const size_t at = message.find(kPlaceholder); at != std::u16string::npos) {
    *text = prefix + message.replace(at, std::size(kPlaceholder) - 1, parameter.view());
  } else {
    *text = (parameter.isEmpty() ? parameter : parameter + u": ") + prefix + message;
  }
  return S_OK;
}

HRESULT COrvidError::store(std::optional<int32_t>& field, int32_t number) {
  const std::scoped_lock guard(lock_);
  field = number;
  return S_OK;
}

HRESULT COrvidError::store(std::optional<CXString>& field, const CXString& text) {
  const std::scoped_lock guard(lock_);
  field = clipped(text);
  return S_OK;
}

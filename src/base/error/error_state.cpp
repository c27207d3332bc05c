#include "base/error/error_state.h"

#include <cerrno>

#include "base/com/orvid_com.h"
#include "base/error/pending_error.h"
#include "base/product/product_info.h"
#include "base/text/cxstring.h"
#include "base/text/iso_string.h"
#include "base/text/utf8.h"
#include "base/util/scope_guard.h"

namespace {

/// Has no destructor, so that the destructors of other statics may still fail.
struct ThreadErrors : uerLSErrorData {
  const PendingError* pending = nullptr;  ///< Owned.
  bool showErrorsActive = false;
  /// As the show mode was when collecting began. Those who call plug-ins keep errors from being shown meanwhile.
  bool listWillBeShown = false;
};
constinit thread_local ThreadErrors state;

std::unique_ptr<const PendingError> takePending() {
  return std::unique_ptr<const PendingError>(std::exchange(state.pending, nullptr));
}

bool acceptsError() { return state.mode != uerMode::kSilent && !state.pending; }

void makePending(PendingError error) {
  thread_local const ScopeGuard dropAtThreadEnd(uerIgnoreError);
  if (acceptsError()) state.pending = new PendingError(std::move(error));
}

void showOrKeep(PendingError error) {
  const ScopedValue keepErrno(errno, errno);
  const bool showNow = state.show == uerShow::kAtOnce && !state.collectedErrors && updGetProductHasUI();
  const CInterfacePtr<IOrvidErrorInfo> object = showNow ? error.toObject() : nullptr;
  if (object) {
    object->show();
  } else {
    makePending(std::move(error));
  }
}

void report(ErrorReport error, std::optional<SystemError> cause, ErrorParameter parameter) {
  if (cause) error.systemError = cause->number;
  if (error.shared && error.code == static_cast<int32_t>(Error::kUserCancel)) error.systemError = kSystemErrorCancelled;
  error.parameter = std::move(parameter.text);
  showOrKeep(PendingError(std::move(error)));
}

const char* orEmpty(const char* text) { return text ? text : ""; }

ErrorReport reportOf(const ErrorCode& code) {
  return {.code = code.number,
          .shared = code.shared,
          .module = orEmpty(code.module),
          .file = code.where.file_name(),
          .line = static_cast<int32_t>(code.where.line())};
}

bool isListed(IOrvidErrorList& errors, IOrvidErrorInfo& wanted) {
  CXString text;
  wanted.getFullText(&text);
  CInterfacePtr<IOrvidErrorInfo> error;
  for (int32_t index = 0; SUCCEEDED(errors.getError(index, nullptr, error.out())); ++index) {
    CXString listed;
    if (SUCCEEDED(error->getFullText(&listed)) && listed == text) return true;
  }
  return false;
}

}  // namespace

std::u16string ErrorParameter::fromUtf8(std::string_view utf8) { return text::fromUtf8(utf8); }

Failure fail(ErrorCode code, ErrorParameter parameter, std::optional<SystemError> cause) {
  if (code.number == 0 || !acceptsError()) return {};
  report(reportOf(code), cause, std::move(parameter));
  return {};
}

Failure fail(ErrorCode code, SystemError cause) { return fail(code, ErrorParameter(), cause); }

bool reportError(ErrorCode code, ErrorParameter parameter, std::optional<SystemError> cause) {
  return fail(code, std::move(parameter), cause);
}

bool uerNoModuleErr_func(int32_t code, const tRsrcFileRec* strings, std::optional<SystemError> cause,
                         ErrorParameter parameter, const char* module, const char* file, int32_t line) {
  if (code == 0 || !acceptsError()) return code == 0;
  ErrorReport error{.code = code, .shared = !strings, .module = orEmpty(module), .file = orEmpty(file), .line = line};
  if (strings) error.message = loadErrorMessage(*strings, code);
  report(std::move(error), cause, std::move(parameter));
  return false;
}

bool uerNoError_func(int32_t code, std::optional<SystemError> cause, ErrorParameter parameter, const char* file,
                     int32_t line) {
  return uerNoModuleErr_func(code, nullptr, cause, std::move(parameter), FOLIONIX_MODULE, file, line);
}

int32_t pendingErrorCode() { return state.pending ? state.pending->code() : 0; }
std::u16string pendingErrorParameter() { return state.pending ? state.pending->parameter() : std::u16string(); }

void uerGetError_func(int32_t* code, int32_t capacityBytes, uisString255* parameter) {
  if (code) *code = pendingErrorCode();
  if (parameter && capacityBytes > 0) uisAssign(pendingErrorParameter(), parameter, capacityBytes);
  if (state.mode == uerMode::kSilent) uerIgnoreError();
}

void uerResetError_func() {
  if (state.collectedErrors) state.collectedErrors->clear();
  uerIgnoreError();
}

void uerIgnoreError() { takePending(); }

uerMode uerGetMode() { return state.mode; }
uerShow uerGetShow() { return state.show; }

uerMode uerSetMode_func(uerMode mode) {
  return std::exchange(state.mode, mode == uerMode::kSilent ? mode : uerMode::kReport);
}

uerShow uerSetShow_func(uerShow show) {
  return std::exchange(state.show, show == uerShow::kKeepPending ? show : uerShow::kAtOnce);
}

HRESULT uerSetErrorInfoAsError(IOrvidErrorInfo* error) {
  if (!error) return S_OK;
  if (acceptsError()) showOrKeep(PendingError(error));
  return E_FAIL;
}

HRESULT setPendingErrorInfo(IOrvidErrorInfo* error) {
  if (!error) return E_POINTER;
  if (state.mode == uerMode::kSilent) return S_OK;
  if (state.pending) return E_FAIL;
  makePending(PendingError(error));
  return S_OK;
}

HRESULT takePendingErrorInfo(IOrvidErrorInfo** error) {
  const auto pending = takePending();
  return (pending ? pending->toObject() : nullptr).handOut(error);
}

CXString takePendingErrorText() { return SavedError::take().text(); }

SavedError SavedError::take() {
  SavedError saved;
  saved.error_ = takePending();
  return saved;
}

void SavedError::restore() const {
  if (error_) makePending(*error_);
}

void SavedError::report() const {
  if (error_ && acceptsError()) showOrKeep(*error_);
}

int32_t SavedError::code() const { return error_ ? error_->code() : 0; }

CXString SavedError::text() const {
  CXString text;
  if (const auto error = error_ ? error_->toObject() : nullptr) error->getFullText(&text);
  return text;
}

bool uerBeginCollectingErrors() {
  if (!state.collectedErrors) {
    state.collectedErrors = createInstance<IOrvidErrorList>(CLSID_OrvidErrorList).detach();
    state.collectingDepth = 0;
    state.listWillBeShown = state.show == uerShow::kAtOnce;
    if (!state.collectedErrors) return !comGetFramework();
  }
  ++state.collectingDepth;
  return true;
}

bool uerEndCollectingErrors() {
  if (!state.collectedErrors) return true;
  const ScopedValue showing(state.showErrorsActive, true);
  if (state.collectingDepth == 1 && state.show == uerShow::kAtOnce) state.collectedErrors->show();
  if (--state.collectingDepth == 0) std::exchange(state.collectedErrors, nullptr)->Release();
  return true;
}

bool uerIsCollectingErrors() { return state.collectedErrors != nullptr; }

bool uerCollectLastError(std::u16string_view context) {
  if (state.mode == uerMode::kSilent || !state.collectedErrors) return true;
  CInterfacePtr<IOrvidErrorInfo> error;
  if (SUCCEEDED(takePendingErrorInfo(error.out()))) state.collectedErrors->addError(context, error);
  return true;
}

void remarkOnce(ErrorCode code, ErrorParameter parameter) {
  if (state.mode == uerMode::kSilent || !state.listWillBeShown || !state.collectedErrors) return;
  ErrorReport report = reportOf(code);
  report.parameter = std::move(parameter.text);
  const auto remark = PendingError(std::move(report)).toObject();
  if (remark && !isListed(*state.collectedErrors, *remark)) state.collectedErrors->addError(CXString(), remark);
}

bool uerGetCollectedErrors(IOrvidErrorList** errors) {
  return state.collectedErrors && SUCCEEDED(CInterfacePtr(state.collectedErrors).handOut(errors));
}

bool uerGetShowErrorsActive() { return state.showErrorsActive; }

void uerGetLSErrorData(uerLSErrorData* data) { *data = state; }

void uerSetLSErrorData(const uerLSErrorData* data) {
  uerSetMode_func(data->mode);
  uerSetShow_func(data->show);
  state.collectedErrors = data->collectedErrors;
  state.collectingDepth = data->collectingDepth;
}

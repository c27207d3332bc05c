/*
 * Puts one face on two forms of an error: a report in plain data, or an object that was handed in.
 * Code and parameter are read from whichever is held, and an object is built from a report only on
 * request. Text lookup and object building run silenced, so that trouble there doesn't become an
 * error of its own.
 */
#include "base/error/pending_error.h"

#include "base/com/registry.h"
#include "base/error/error.h"
#include "base/resources/module_resources.h"

namespace {

using ErrorObject = CInterfacePtr<IOrvidErrorInfo>;

std::u16string messageOf(const ErrorReport& report) {
  if (report.message) return *report.message;
  return loadErrorMessage(*GetModuleRsrcFile(report.shared ? GetModuleName() : report.module), report.code);
}

// Null when the component can't be created. The file "base/a.cpp" becomes "a.cpp"; a name without
// a slash stays whole, since npos + 1 is 0.
ErrorObject makeErrorObject(const ErrorReport& report) {
  const ErrorSilencer silence;
  ErrorObject error = createInstance<IOrvidErrorInfo>(CLSID_OrvidError);
  if (!error) return nullptr;
  error->setErrorCode(report.code);
  if (report.parameter) error->setMessageParameter(*report.parameter);
  error->setMessage(messageOf(report));
  if (report.systemError) error->setSystemErrorCode(*report.systemError);
  if (!report.module.empty()) error->setModuleName(report.module);
  // Only the file's name: the folders that it was built in mean nothing to a user or a peer.
  if (!report.file.empty()) error->setSourceFile(report.file.substr(report.file.rfind('/') + 1));
  error->setSourceLine(report.line);
  return error;
}

}  // namespace

// The system error outranks the code: an object with code 99 and the system error of a cancel
// counts as a user cancel.
int32_t PendingError::code() const {
  int32_t code = 0;
  int32_t systemError = 0;
  if (const auto* report = std::get_if<ErrorReport>(&error_)) {
    code = report->code;
    systemError = report->systemError.value_or(0);
  } else {
    std::get<ErrorObject>(error_)->getErrorCode(&code);
    std::get<ErrorObject>(error_)->getSystemErrorCode(&systemError);
  }
  return systemError == kSystemErrorCancelled ? static_cast<int32_t>(Error::kUserCancel) : code;
}

std::u16string PendingError::parameter() const {
  if (const auto* report = std::get_if<ErrorReport>(&error_)) return report->parameter.value_or(u"");
  CXString text;
  std::get<ErrorObject>(error_)->getMessageParameter(&text);
  return text.release();
}

// A report yields a new object at each call, while an object that was handed in is itself returned
// and thus shared.
ErrorObject PendingError::toObject() const {
  const auto* report = std::get_if<ErrorReport>(&error_);
  return report ? makeErrorObject(*report) : std::get<ErrorObject>(error_);
}

std::u16string loadErrorMessage(const tRsrcFileRec& strings, int32_t code) {
  const ErrorSilencer silence;
  CXString message;
  message.loadRsrc(&strings, code);
  return message.release();
}

// How errors reach the user. The error objects only hand themselves to the presenter, which the user interface
// replaces with its dialogs. Until then errors are written to standard error.
#pragma once

class CXString;
struct IOrvidErrorInfo;
struct IOrvidErrorList;

/// Called on any thread, and must not wait for the user. It may keep references to what it is given.
class ErrorPresenter {
 public:
  /// `context` may be null.
  virtual void showErrorLater(IOrvidErrorInfo* error, const CXString* context) = 0;
  /// The list is not empty, and nobody else uses it.
  virtual void showErrorListLater(IOrvidErrorList* errors) = 0;

 protected:
  ~ErrorPresenter() = default;
};

ErrorPresenter& errorPresenter();

/// The presenter must live until it is replaced. Null brings the built-in one back.
void setErrorPresenter(ErrorPresenter* presenter);

#include "components/errors/error_output.h"

#include <algorithm>
#include <deque>
#include <functional>
#include <vector>

#include "base/error/error.h"
#include "base/product/product_info.h"
#include "base/thread/main_thread.h"
#include "base/thread/thread_action.h"
#include "base/util/scope_guard.h"
#include "components/errors/error_dialogs.h"
#include "ui/application/application.h"

namespace {

/// One error, or one list of them, on its way to the user.
struct Presentation {
  std::vector<int32_t> codes;
  /// Answers what DoModalDialog does.
  std::function<int32_t()> inDialog;
  std::function<void()> withoutDialog;
};

bool hasWindows() { return ZT_Application::Instance() && CUI_Dialog::CanAskUser(); }

void present(const Presentation& presentation) {
  CUI_Application* application = CUI_Application::Instance();
  const auto isWanted = [&](int32_t code) { return application->WantsErrorShown(code); };
  if (application && std::ranges::none_of(presentation.codes, isWanted)) return;
  const bool wasShowing = application && application->SetShowingError(true);
  if (!hasWindows() || presentation.inDialog() == kDialogNotRun) presentation.withoutDialog();
  if (application) application->SetShowingError(wasShowing);
}

/// A dialog runs the actions that are posted meanwhile, so without a queue each error would open inside the last.
void presentInTurn(Presentation presentation) {
  static std::deque<Presentation> waiting;
  waiting.push_back(std::move(presentation));
  if (waiting.size() > 1) return;
  while (!waiting.empty()) {
    const ScopeGuard next([] { waiting.pop_front(); });
    present(waiting.front());
  }
}

void presentLater(const Presentation& presentation) {
  const ErrorSilencer silent;
  const bool mayHaveWindows = isMainThread() ? hasWindows() : updGetProductHasUI();
  if (!mayHaveWindows || !postToMainThread([presentation] { presentInTurn(presentation); }))
    presentation.withoutDialog();
}

COrvidErrorOutput output;

}  // namespace

COrvidErrorOutput::COrvidErrorOutput() : fallback_(errorPresenter()) { setErrorPresenter(this); }

COrvidErrorOutput::~COrvidErrorOutput() {
  if (&errorPresenter() == this) setErrorPresenter(&fallback_);
}

void COrvidErrorOutput::showErrorLater(IOrvidErrorInfo* error, const CXString* context) {
  int32_t cause = 0;
  if (SUCCEEDED(error->getSystemErrorCode(&cause)) && cause == IOrvidErrorInfo::kCancelledByUser) return;
  const CInterfacePtr held(error);
  const CXString text = context ? *context : CXString();
  int32_t code = 0;
  error->getErrorCode(&code);
  presentLater({{code},
                [=] { return CSingleErrorDlg(held, text).DoModalDialog(); },
                [=, &fallback = fallback_] { fallback.showErrorLater(held, text.isEmpty() ? nullptr : &text); }});
}

void COrvidErrorOutput::showErrorListLater(IOrvidErrorList* errors) {
  int32_t count = 0;
  CXString context;
  CInterfacePtr<IOrvidErrorInfo> only;
  if (SUCCEEDED(errors->getCount(&count)) && count == 1 && SUCCEEDED(errors->getError(0, &context, only.out()))) {
    return showErrorLater(only, &context);
  }
  const CInterfacePtr held(errors);
  std::vector<int32_t> codes(std::max(count, 1));
  for (int32_t index = 0; index < count; ++index) {
    if (SUCCEEDED(errors->getError(index, nullptr, only.out()))) only->getErrorCode(&codes[index]);
  }
  presentLater({std::move(codes), [=] { return CErrorListOutput(held).DoModalDialog(); },
                [=, &fallback = fallback_] { fallback.showErrorListLater(held); }});
}

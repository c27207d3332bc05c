#include "base/runtime/error_presenter.h"

#include <atomic>
#include <cstdio>

#include "base/text/cxstring.h"
#include "interfaces/errors/error_info.h"
#include "platform/com/interface_ptr.h"

namespace {

class ConsolePresenter final : public ErrorPresenter {
 public:
  void showErrorLater(IOrvidErrorInfo* error, const CXString* context) override {
    CXString text;
    if (SUCCEEDED(error->getFullText(&text, context))) std::fprintf(stderr, "%s\n", text.getCharBuf());
  }

  void showErrorListLater(IOrvidErrorList* errors) override {
    CXString context;
    CInterfacePtr<IOrvidErrorInfo> error;
    for (int32_t i = 0; SUCCEEDED(errors->getError(i, &context, error.out())); ++i) {
      showErrorLater(error, context.isEmpty() ? nullptr : &context);
    }
  }
};

ConsolePresenter console;
std::atomic<ErrorPresenter*> current = &console;

}  // namespace

ErrorPresenter& errorPresenter() { return *current; }

void setErrorPresenter(ErrorPresenter* presenter) { current = presenter ? presenter : &console; }

/*
 * Checks error objects and error lists through their interfaces: how the full text is composed,
 * which field values are kept, and when showing reaches the presenter. Where showing is tested, a
 * recording presenter takes the place of dialogs for the length of the test.
 */
#include <gmock/gmock.h>

#include "base/com/registry.h"
#include "base/runtime/error_presenter.h"
#include "interfaces/errors/error_info.h"
#include "tests/support/printers.h"
#include "tests/support/test_runtime.h"

namespace {

CInterfacePtr<IOrvidErrorInfo> newError() { return createInstance<IOrvidErrorInfo>(CLSID_OrvidError); }

// Registers itself while it lives, so it has to exist before anything is shown, and withdraws at
// the end so that no pointer to it stays behind. It holds a reference to the shown list, which can
// thus be examined later.
struct Screen : ErrorPresenter {
  Screen() { setErrorPresenter(this); }
  ~Screen() { setErrorPresenter(nullptr); }
  void showErrorLater(IOrvidErrorInfo*, const CXString*) override { ++errors; }
  void showErrorListLater(IOrvidErrorList* shown) override { list = shown; }

  int errors = 0;
  CInterfacePtr<IOrvidErrorList> list;
};

TEST(ErrorObject, ComposesItsFullText) {
  // The parameter fills the first %s alone, so tea gives "No tea or %s."; a message without %s
  // gets it in front, as in "a.jpg: ". The context precedes the message, and a percent sign in it
  // is plain text.
  const struct {
    const char *message, *parameter, *context, *expected;
  } cases[] = {
      {nullptr, nullptr, nullptr, "???"},   {"No %s or %s.", "tea", "Kitchen", "Kitchen : No tea or %s."},
      {"No %s.", nullptr, nullptr, "No ."}, {"Gone.", "a.jpg", "Copy", "a.jpg: Copy : Gone."},
      {"Gone.", "", nullptr, "Gone."},      {"No %s.", "tea", "100%sure.jpg", "100%sure.jpg : No tea."},
  };
  for (const auto& [message, parameter, context, expected] : cases) {
    const auto error = newError();
    if (message) error->setMessage(message);
    if (parameter) error->setMessageParameter(parameter);
    const CXString contextText = context;
    CXString text;
    error->getFullText(&text, context ? &contextText : nullptr);
    EXPECT_EQ(text, expected);
  }
}

TEST(ErrorObject, KeepsFieldsAndDescribesSystemErrors) {
  const auto error = newError();
  CXString text = u"untouched";
  EXPECT_EQ(error->getMessage(&text), E_FAIL);
  EXPECT_EQ(text, u"untouched");
  // Longer messages are cut: 300 characters go in and 256 come out.
  error->setMessage(std::string(300, 'x'));
  error->getMessage(&text);
  EXPECT_EQ(text.length(), 256u);

  error->setSystemErrorCode(ENOENT);
  // The first code stays, so the text below is that of ENOENT.
  error->setSystemErrorCode(EIO);
  error->getSystemMessage(&text);
  EXPECT_EQ(text, u"No such file or directory");

  const auto unknown = newError();
  unknown->setSystemErrorCode(987654);
  unknown->getSystemMessage(&text);
  EXPECT_EQ(text, u"The system has no description of this error.");
}

TEST(ErrorObject, IsShownOnlyWithAUserInterfaceAndNeverForACancel) {
  Screen screen;
  const auto error = newError();
  EXPECT_EQ(error->show(), E_FAIL);

  ProductInfo info = testProductInfo();
  info.hasUI = true;
  updSetInfo(info);
  EXPECT_EQ(error->show(), S_OK);
  error->setSystemErrorCode(IOrvidErrorInfo::kCancelledByUser);
  EXPECT_EQ(error->show(), S_OK);
  // Of three calls one got here: the first failed without a user interface, and the last returned
  // S_OK for a cancel without showing anything.
  EXPECT_EQ(screen.errors, 1);
}

TEST(ErrorList, ShowsACopyThatOutlivesClearing) {
  Screen screen;
  const auto list = createInstance<IOrvidErrorList>(CLSID_OrvidErrorList);
  // An empty list does not reach the presenter.
  list->show();
  EXPECT_FALSE(screen.list);

  const auto error = newError();
  list->addError(u"a.jpg", error);
  list->show();
  list->clear();

  CXString context;
  CInterfacePtr<IOrvidErrorInfo> found;
  // The caller's list is empty by now, while the shown copy still has its entry. The copy shares
  // the error object itself, as the pointer comparison below shows.
  EXPECT_EQ(list->getError(0, nullptr, found.out()), E_FAIL);
  EXPECT_EQ(screen.list->getError(-1, nullptr, found.out()), E_FAIL);
  EXPECT_EQ(screen.list->getError(0, &context, found.out()), S_OK);
  EXPECT_EQ(context, u"a.jpg");
  EXPECT_EQ(found.get(), error.get());
}

}  // namespace

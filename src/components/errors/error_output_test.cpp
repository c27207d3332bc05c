/*
 * Drives the dialog presenter from end to end. A worker thread builds an error list and shows it,
 * then the test's own thread runs events until a dialog appears and a callback answers it. The
 * callbacks set a shared flag that ends the wait, and the tests assert that the wait ended that
 * way. The last test opens the list dialog modally and lets a timer play the user.
 */
#include "components/errors/error_output.h"

#include <thread>

#include "base/com/registry.h"
#include "base/error/error_state.h"
#include "components/component_error.h"
#include "components/errors/error_dialogs.h"
#include "platform/system/file.h"
#include "tests/support/program_with_user.h"
#include "ui/list/list_control.h"

namespace {

class ErrorOutput : public GuiTestWithUser {
 protected:
  struct Fault {
    Fault(const char* message, const char* record = "", const char* file = "")
        : message(message), record(record), file(file) {}

    CXString message;
    CXString record;
    CXString file;
  };

  // The worker is joined before this returns, so the faults can be captured by reference, and the
  // list has been handed over by the time the caller starts to wait.
  static void showFromAWorker(const std::vector<Fault>& faults) {
    std::jthread([&] {
      const auto list = createInstance<IOrvidErrorList>(CLSID_OrvidErrorList);
      for (const Fault& fault : faults) {
        const auto error = createInstance<IOrvidErrorInfo>(CLSID_OrvidError);
        error->setMessage(fault.message);
        error->setMessageParameter(fault.file);
        list->addError(fault.record, error);
      }
      list->show();
    }).join();
  }

  COrvidErrorOutput output;
  bool seen = false;
};

TEST_F(ErrorOutput, ShowsAWorkersErrorsAsAListThatCanBeSaved) {
  const TestResources folder;
  // The tab becomes a space in the saved line. The record b.png is dropped for /a/b.png, whose
  // file name it repeats, but kept for /a/web.png, which merely ends in the same letters.
  showFromAWorker({"First\tfault", {"Gone.", "b.png", "/a/b.png"}, {"Gone.", "b.png", "/a/web.png"}});
  const WhenDialogShows user([&](CUI_Dialog& dialog) {
    const auto& list = dynamic_cast<CErrorListOutput&>(dialog);
    const ErrorKeeper keepPending;
    EXPECT_TRUE(list.SaveAs(folder.pathOf("errors.txt").string()));
    // The folder does not exist, so this save has to fail and leave a pending write error, which
    // is cleared before the dialog closes.
    EXPECT_FALSE(list.SaveAs(folder.pathOf("absent/errors.txt").string()));
    EXPECT_TRUE(isPendingError(ComponentError::kFileWrite));
    uerIgnoreError();
    seen = true;
    pressKey("Escape");
  });
  ASSERT_TRUE(runUntil([&] { return seen; }));
  EXPECT_EQ(platform::readFile(folder.pathOf("errors.txt")),
            "First fault\r\n/a/b.png: Gone.\r\n/a/web.png: b.png : Gone.\r\n");
}

TEST_F(ErrorOutput, ShowsSingleErrorsOneAfterTheOther) {
  showFromAWorker({"First"});
  showFromAWorker({"Second"});
  // Declared out here so that the second watcher outlives the callback that creates it.
  std::optional<WhenDialogShows> next;
  const WhenDialogShows user([&](CUI_Dialog& first) {
    EXPECT_EQ(first.GetItemText(CSingleErrorDlg::kText), u"First");
    first.EndDialog(kDialogOK);
    next.emplace([&](CUI_Dialog& second) {
      EXPECT_EQ(second.GetItemText(CSingleErrorDlg::kText), u"Second");
      seen = true;
      second.EndDialog(kDialogOK);
    });
  });
  EXPECT_TRUE(runUntil([&] { return seen; }));
}

TEST_F(ErrorOutput, DetailsLeadFromTheListToTheSourceOfTheSelectedError) {
  const auto list = createInstance<IOrvidErrorList>(CLSID_OrvidErrorList);
  for (const int32_t line : {11, 22}) {
    const auto error = createInstance<IOrvidErrorInfo>(CLSID_OrvidError);
    error->setSourceFile(u"src/base/file.cpp");
    error->setSourceLine(line);
    list->addError({}, error);
  }
  CErrorListOutput dialog(list);
  CXString source;
  gui::Timer user([&] {
    CUI_Dialog* front = frontDialog();
    if (dynamic_cast<CErrorDetailDlg*>(front)) source = front->GetItemText(CErrorDetailDlg::kSource);
    if (!source.isEmpty()) return front->EndDialog(kDialogOK);
    dialog.GetItemPane<CUI_ListControl>(CErrorListOutput::kList)->GetListview()->SelectOne(1);
    clickItem(*front, CSingleErrorDlg::kDetailsButton);
  });
  user.start(std::chrono::milliseconds(20));
  EXPECT_EQ(dialog.DoModalDialog(), kDialogOK);
  EXPECT_EQ(source, u"file.cpp (22)");
}

}  // namespace

// The module for InDesign 2.
#include "addins/page_sentry/common/save_responder.h"

namespace {

// Lists all three kinds of save, also kDocumentSavedACopy, which CS leaves out. The snapshot has
// three numbers fewer than there.
struct Second {
  static constexpr int32_t kServices[] = {kDocumentSaved, kDocumentSavedAs, kDocumentSavedACopy};
  static constexpr double kSnapshot[] = {1, 1, 72, 72, 0, 512, 0, 0, 0};
  static constexpr NotesScope kScope{kSnapshot};
};

}  // namespace

PAGE_SENTRY_EXPORT page_host::IPlugIn* GetPlugIn() { return saveResponderPlugIn<Second>(); }

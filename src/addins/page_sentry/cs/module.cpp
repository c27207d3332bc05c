// The module for InDesign CS.
#include "addins/page_sentry/common/save_responder.h"

namespace {

// Unlike Second, this leaves kDocumentSavedACopy out of the services, and its snapshot has twelve
// numbers instead of nine.
struct CS {
  static constexpr int32_t kServices[] = {kDocumentSaved, kDocumentSavedAs};
  static constexpr double kSnapshot[] = {1, 1, 72, 72, 0, 4608, 0, 0, 0, 3, 7, 1};
  static constexpr NotesScope kScope{kSnapshot};
};

}  // namespace

PAGE_SENTRY_EXPORT page_host::IPlugIn* GetPlugIn() { return saveResponderPlugIn<CS>(); }

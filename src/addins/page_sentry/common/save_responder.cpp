#include "addins/page_sentry/common/save_responder.h"

using namespace page_host;

void handleSaveSignal(ISignalManager* signal, const NotesScope& scope) {
  constexpr int32_t kSignalData = 3614;
  auto* data = signal ? static_cast<IDocumentSignalData*>(signal->QueryInterface(kSignalData)) : nullptr;
  const UIDRef document = data ? data->GetDocument() : UIDRef();
  if (!document.database) return;
  switch (signal->GetServiceID()) {
    case kDocumentSaved:
    case kDocumentSavedAs:
      return noteDocument(hostOfModule(), scope, document, document.database->GetFilePath());
    case kDocumentSavedACopy:
      if (auto* file = query<IFilePath>(signal)) noteDocument(hostOfModule(), scope, document, file->GetPath());
      return;
    default:
      return;
  }
}

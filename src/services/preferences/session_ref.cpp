#include "services/preferences/session_ref.h"

#include "model/session/pictara_session.h"

void SessionRef::reset(CPictaraSession* session, bool child) {
  if (session) child ? session->AddChildRef() : session->AddRef();
  CPictaraSession* const previous = std::exchange(session_, session);
  const bool wasChild = std::exchange(child_, child);
  if (previous) wasChild ? previous->ReleaseChild() : previous->Release();
}

bool SessionRef::handOut(CPictaraSession** session) const {
  return SUCCEEDED(CRefPtr<CPictaraSession>(session_).handOut(session));
}

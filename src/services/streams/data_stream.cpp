/*
 * Sets up and clears the stream object, and holds the check that its operations make before they
 * touch the stream.
 */
#include "services/streams/data_stream.h"

#include "base/error/error.h"
#include "model/session/pictara_session.h"

CDataStream::CDataStream() : CObjectHeap("DataStream") {}

CDataStream::~CDataStream() = default;

void CDataStream::reset() { initialize(nullptr, nullptr); }

void CDataStream::initialize(CPictaraSession* session, IDataStream* stream) {
  session_ = session;
  stream_ = stream;
}

// On success the caller gets its own reference to the session, or null if none was set. Without a
// stream `*session` is left untouched.
bool CDataStream::getPictaraSession(CPictaraSession** session) const {
  if (!checkConsistency()) return false;
  *session = CRefPtr<CPictaraSession>(session_).detach();
  return true;
}

bool CDataStream::checkConsistency() const { return stream_ || reportError(Error::kFileAccessDenied); }

#include "access/remote/progress_link.h"

#include "access/remote/remote_error.h"
#include "base/com/registry.h"

namespace remote {

bool createProgressClient(IProgress* progress, CInterfacePtr<IMessageSink>* sink) {
  sink->release();
  if (!progress) return true;
  const auto link = createInstance<ISetProgress>(CLSID_ProgressClient);
  if (!link) return reportError(RemoteError::kComponentNotCreated, u"ProgressClient");
  if (FAILED(link->setProgress(progress))) return false;
  *sink = link.as<IMessageSink>();
  return *sink || fail(RemoteError::kMissingInterface);
}

bool createProgressServer(ITarget* caller, CInterfacePtr<IProgress>* progress) {
  progress->release();
  if (!caller) return true;
  const auto link = createInstance<IMessageClient>(CLSID_ProgressServer);
  if (!link) return reportError(RemoteError::kComponentNotCreated, u"ProgressServer");
  if (FAILED(link->attachTarget(caller))) return false;
  *progress = link.as<IProgress>();
  return *progress || fail(RemoteError::kMissingInterface);
}

}  // namespace remote

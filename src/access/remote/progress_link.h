// Carries the progress of a long request from the server to its client. See components/network/remote_progress.h.
#pragma once

#include "interfaces/network/target.h"
#include "interfaces/values/progress.h"
#include "platform/com/interface_ptr.h"

namespace remote {

/// What a proxy sends along with the request, so that the stub's reports reach `progress`. With a null progress the
/// sink is null. False on failure.
bool createProgressClient(IProgress* progress, CInterfacePtr<IMessageSink>* sink);
/// What the stub reports to. With a null caller the progress is null. False on failure.
bool createProgressServer(ITarget* caller, CInterfacePtr<IProgress>* progress);

}  // namespace remote

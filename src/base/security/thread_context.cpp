#include "base/security/thread_context.h"

#include "interfaces/network/user_info.h"
#include "interfaces/values/progress.h"
#include "platform/com/interface_ptr.h"

namespace {

thread_local CInterfacePtr<IUserInfo> currentUser;
thread_local CInterfacePtr<IProgress> currentProgress;

}  // namespace

bool uscSetCurrentUserInfo(IUserInfo* user) {
  currentUser = user;
  return true;
}

bool uscGetCurrentUserInfo(IUserInfo** user) { return SUCCEEDED(currentUser.handOut(user)); }

bool uscSetCurrentProgress(IProgress* progress) {
  currentProgress = progress;
  return true;
}

bool uscGetCurrentProgress(IProgress** progress) { return SUCCEEDED(currentProgress.handOut(progress)); }

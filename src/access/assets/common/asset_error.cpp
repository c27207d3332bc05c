#include "access/assets/common/asset_error.h"

#include "base/error/error_state.h"
#include "interfaces/errors/error_info.h"
#include "platform/com/interface_ptr.h"

void assets::raisePendingError() {
  if (uerGetShow() != uerShow::kAtOnce || uerGetMode() == uerMode::kSilent) return;
  CInterfacePtr<IOrvidErrorInfo> error;
  if (SUCCEEDED(takePendingErrorInfo(error.out()))) uerSetErrorInfoAsError(error);
}

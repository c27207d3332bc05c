// The dialogs of the copy action. Any thread may call; they run on the main one.
#pragma once

#include "platform/com/unknown.h"

class CNativeFileStore;
struct IAssetAccessCollection;
struct IPackSDK;
struct IParametersDialog;

namespace native_file {

/// Answers EditParameters. `cataloger` may be null.
HRESULT showParameters(const CNativeFileStore& action, IParametersDialog* cataloger, IPackSDK* source,
                       IPackSDK* result);
void showFileList(IAssetAccessCollection* copies);

}  // namespace native_file

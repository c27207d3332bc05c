// The dialogs of the copy action. Any thread may call; they run on the main one.
#pragma once

class CNativeFileStore;
struct IAssetAccessCollection;
struct IPack;
struct IParametersDialog;

namespace native_file {

/// After a cancel, which answers false, `parameters` is to be dropped. `cataloger` may be null.
bool editParameters(const CNativeFileStore& action, IParametersDialog* cataloger, IPack* parameters);
void showFileList(IAssetAccessCollection* copies);

}  // namespace native_file

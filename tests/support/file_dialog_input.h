// Stands in for the user in the dialog that asks for a file.
#pragma once

#include <optional>
#include <string>

/// Names that file in the next such dialog that opens, and confirms. An empty path cancels. With a `type`,
/// that entry of the list of file types is picked after the name has been typed.
void answerFileDialog(const std::string& path, std::optional<int> type = {});
/// As above, but presses the button that chooses a folder.
void chooseFolderInFileDialog(const std::string& path);
/// Confirms the name that the next such dialog proposes.
void confirmFileDialog();
/// Answers that name instead, and cancels.
void declineFileDialog(std::string* proposed);

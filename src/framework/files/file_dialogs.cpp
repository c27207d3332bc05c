/*
 * Turns the settings of a dialog into a FileRequest, asks the user, and stores the answer in the
 * dialog. Every question goes through askModally, which holds the floating windows back meanwhile.
 * Those for files pass through Ask first, which adds the file types and choices and keeps what the
 * user chose. An empty list of paths means that the user cancelled.
 */
#include "framework/files/file_dialogs.h"

#include "base/util/scope_guard.h"
#include "framework/windows/desktop.h"
#include "framework/windows/window.h"
#include "platform/system/file_system.h"

namespace {

// A separator at the end adds no empty part, but two in a row do: "a||b|" gives "a", "" and "b".
// An empty text gives no parts.
std::vector<CXString> split(const CXString& text, char16_t separator) {
  std::vector<CXString> parts;
  for (uint32_t start = 0; start < text.length();) {
    const int32_t found = text.indexOf(separator, start);
    const uint32_t end = found == CXString::kNotFound ? text.length() : found;
    parts.push_back(text.substring(start, end - start).trimmed());
    start = end + 1;
  }
  return parts;
}

std::vector<FileType> fileTypesOf(const CXString& filter) {
  const std::vector<CXString> parts = split(filter, u'|');
  std::vector<FileType> types;
  // Names and patterns alternate, so "Pictures|*.jpg;*.png|All Files|*.*|" makes two types from
  // four parts. An empty name or a name without patterns ends the list. Writing i + 1 avoids the
  // wrap of size() - 1 when there are no parts.
  for (size_t i = 0; i + 1 < parts.size() && !parts[i].isEmpty(); i += 2) {
    types.push_back({parts[i], split(parts[i + 1], u';')});
  }
  return types;
}

/// Floating windows must not come in front of the dialog.
FileAnswer askModally(FileRequest request, ZT_Window* owner) {
  ZT_Desktop& desktop = *ZT_Desktop::Instance();
  desktop.ActivateFloatingWindows(false);
  // The old setting is captured before the floaters are disabled below, so a caller that had
  // already disabled them finds them still disabled. The guard runs on every way out, and restores
  // the setting before it activates the windows again.
  const ScopeGuard restore([&desktop, wereDisabled = desktop.GetDisableFloaters()] {
    desktop.DisableFloaters(wereDisabled);
    desktop.ActivateFloatingWindows(true);
  });
  desktop.DisableFloaters(true);
  request.owner = owner ? owner->GetPlatformWindow() : nullptr;
  return askForFiles(request);
}

}  // namespace

void ZT_FileDialog::SetChoice(std::vector<CXString> labels, int32_t chosen) {
  choiceLabels_ = std::move(labels);
  choice_ = chosen;
}

std::vector<CXString> ZT_FileDialog::Ask(FileRequest request, ZT_Window* owner, const CXString& filter) {
  request.folder = defaultLocation_.GetFullPath();
  request.isNew = isNew_;
  request.types = fileTypesOf(filter);
  request.choices = choiceLabels_;
  request.choice = choice_;
  FileAnswer answer = askModally(std::move(request), owner);
  // A cancelled question brings back the choice that was sent, so choice_ keeps its value, while
  // replaces_ becomes false.
  choice_ = answer.choice;
  replaces_ = answer.replaces;
  // A member of a local is not moved on return by itself; without std::move the list would be
  // copied.
  return std::move(answer.paths);
}

bool ZT_SelectFile_Dialog::AskForFile(const CXString& prompt, ZT_Window* owner, const CXString& defaultExtension,
                                      uint32_t flags, const CXString& filter) {
  // Earlier results go even if the user then cancels, so the list belongs to the latest question.
  ClearFileSpecList();
  const auto kind = flags & kFileDialog_AllowMultiSelect ? FileRequestKind::kOpenMany : FileRequestKind::kOpen;
  for (const CXString& path :
       Ask({.kind = kind, .title = prompt, .defaultExtension = defaultExtension}, owner, filter)) {
    AddFileSpec(ZT_FileSpec(path));
  }
  return !files_.empty();
}

bool ZT_FileSaveAs_Dialog::AskForFileName(const CXString& prompt, const CXString& defaultName, int32_t,
                                          ZT_Document* document, ZT_Window* owner, const CXString& defaultExtension,
                                          uint32_t flags, const CXString& filter) {
  document_ = document;
  const std::vector<CXString> paths = Ask({.kind = FileRequestKind::kSave,
                                           .title = prompt,
                                           .name = defaultName,
                                           .defaultExtension = defaultExtension,
                                           .confirmOverwrite = (flags & kFileDialog_OverwritePrompt) != 0},
                                          owner, filter);
  // Cancelling leaves file_ and hasValidSpec_ as they were, so the return value tells whether this
  // question was answered.
  if (paths.empty()) return false;
  file_.WrapSpec(paths.front());
  hasValidSpec_ = true;
  return true;
}

bool ZT_SelectDirectory_Dialog::SelectDirectory(ZT_FileSpec& folder, const CXString& prompt, ZT_Window* owner) {
  // If the current folder cannot be found the start is empty, and askForFiles begins where its
  // last such question ended.
  const CXString start = folder.IsValid() ? folder.GetFullPath() : CXString(platform::currentFolder().value_or(""));
  const auto answer = askModally({.kind = FileRequestKind::kFolder, .title = prompt, .folder = start}, owner);
  // The caller's folder changes only when one was chosen.
  if (!answer.paths.empty()) folder.WrapSpec(answer.paths.front(), true);
  return !answer.paths.empty();
}

/*
 * Collects the settings of a file dialog, runs it and hands out the chosen paths one by one. The
 * constructor copies the texts, DoModal passes them to Ask and stores the answer, and a caller
 * then walks the paths from GetStartPosition with GetNextPathName until the position is 0.
 */
#include "ui/helpers/file_dialog.h"

namespace {

CXString orEmpty(const CXString* text) { return text ? *text : CXString(); }

}  // namespace

CFileDialogUnicode::CFileDialogUnicode(bool openDialog, const CXString* defaultExtension, const CXString* fileName,
                                       uint32_t flags, const CXString* filter, ZT_Window* parent)
    : openDialog_(openDialog),
      flags_(flags),
      parent_(parent),
      defaultExtension_(orEmpty(defaultExtension)),
      fileName_(orEmpty(fileName)),
      filter_(orEmpty(filter)) {
  if (!openDialog) SetForNewFile();
}

int32_t CFileDialogUnicode::DoModal() {
  const auto openKind = flags_ & kFileDialog_AllowMultiSelect ? FileRequestKind::kOpenMany : FileRequestKind::kOpen;
  std::vector<CXString> chosen = Ask({.kind = openDialog_ ? openKind : FileRequestKind::kSave,
                                      .title = title_,
                                      .name = fileName_,
                                      .defaultExtension = defaultExtension_,
                                      .confirmOverwrite = (flags_ & kFileDialog_OverwritePrompt) != 0},
                                     parent_, filter_);
  // Paths from an earlier confirmed run survive a cancelled one.
  if (chosen.empty()) return kCancelled;
  paths_ = std::move(chosen);
  return kConfirmed;
}

CXString CFileDialogUnicode::GetNextPathName(Position& position) const {
  // With two paths, position 1 gives the first and becomes 2, then 2 gives the second and becomes
  // 0; a position out of range gives an empty text and 0.
  const CXString path = position >= 1 && position <= paths_.size() ? paths_[position - 1] : CXString();
  position = position >= 1 && position < paths_.size() ? position + 1 : 0;
  return path;
}

// Asks for files to open, or for the name of one to save. Without a user interface it is cancelled. Main thread only.
#pragma once

#include <vector>

#include "base/text/cxstring.h"
#include "framework/files/file_dialogs.h"

class CFileDialogUnicode : public ZT_FileDialog {
 public:
  /// Of a chosen file, counted from 1; 0 after the last.
  using Position = size_t;

  static constexpr int32_t kConfirmed = 1;
  static constexpr int32_t kCancelled = 2;

  /// The filter reads "Text files|*.txt;*.text|All files|*.*||". Any of the texts may be null.
  /// A name that is proposed for saving gets a number where another file has it.
  CFileDialogUnicode(bool openDialog, const CXString* defaultExtension, const CXString* fileName, uint32_t flags,
                     const CXString* filter, ZT_Window* parent = nullptr);

  void SetWindowTitle(const CXString& title) { title_ = title; }
  void SetInitialDirectory(const CXString& folder) { SetDefaultLocation(ZT_FileSpec(folder)); }

  virtual int32_t DoModal();

  /// The first chosen file; until there is one, the proposed name.
  CXString GetPathName() const { return paths_.empty() ? fileName_ : paths_.front(); }
  Position GetStartPosition() const { return paths_.empty() ? 0 : 1; }
  CXString GetNextPathName(Position& position) const;

 private:
  bool openDialog_;
  uint32_t flags_;
  ZT_Window* parent_;
  CXString defaultExtension_;
  CXString fileName_;
  CXString filter_;
  CXString title_;
  std::vector<CXString> paths_;
};

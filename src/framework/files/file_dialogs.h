// Dialogs that ask for a file or a folder. Each is made on the stack, asked and read; without a user to ask, each is
// cancelled. A filter is a list of names and patterns: "Pictures|*.jpg;*.png|All Files|*.*|". Main thread only.
#pragma once

#include <memory>
#include <vector>

#include "framework/files/file_request.h"
#include "framework/files/file_spec.h"

class ZT_Document;
class ZT_Window;

/// Bits of a dialog's flags; the others mean nothing.
inline constexpr uint32_t kFileDialog_OverwritePrompt = 0x002;
inline constexpr uint32_t kFileDialog_HideReadOnly = 0x004;
inline constexpr uint32_t kFileDialog_AllowMultiSelect = 0x200;

/// What the dialogs for opening and for saving share.
class ZT_FileDialog {
 public:
  virtual ~ZT_FileDialog() = default;

  void SetDefaultLocation(const ZT_FileSpec& folder) { defaultLocation_ = folder; }
  /// The default name is for a new file, and gets a number where another file has it.
  void SetForNewFile() { isNew_ = true; }
  /// Adds radio buttons below the files. GetChoice counts from 0 and follows the user when the dialog is confirmed.
  void SetChoice(std::vector<CXString> labels, int32_t chosen);
  int32_t GetChoice() const { return choice_; }
  /// Whether the user has agreed to lose the file that was there.
  bool IsReplacing() const { return replaces_; }

 protected:
  std::vector<CXString> Ask(FileRequest request, ZT_Window* owner, const CXString& filter);

 private:
  ZT_FileSpec defaultLocation_;
  bool isNew_ = false;
  std::vector<CXString> choiceLabels_;
  int32_t choice_ = 0;
  bool replaces_ = false;
};

class ZT_SelectFile_Dialog : public ZT_FileDialog {
 public:
  /// Gives several files only with kFileDialog_AllowMultiSelect.
  bool AskForFile(const CXString& prompt, const int32_t* /*types*/, int16_t /*typeCount*/, bool /*multiple*/,
                  ZT_Window* owner, const CXString& defaultExtension, uint32_t flags, const CXString& filter) {
    return AskForFile(prompt, owner, defaultExtension, flags, filter);
  }
  bool AskForFile(const CXString& prompt, ZT_Window* owner, const CXString& defaultExtension, uint32_t flags,
                  const CXString& filter);

  void AddFileSpec(const ZT_FileSpec& file) { files_.push_back(file); }
  int16_t GetFileSpecCount() const { return static_cast<int16_t>(files_.size()); }
  /// Counts from 1; null outside the results, and valid until they change.
  ZT_FileSpec* GetNthFileSpec(int16_t n) { return n >= 1 && n <= GetFileSpecCount() ? &files_[n - 1] : nullptr; }
  void ClearFileSpecList() { files_.clear(); }

 private:
  std::vector<ZT_FileSpec> files_;
};

class ZT_FileSaveAs_Dialog : public ZT_FileDialog {
 public:
  bool AskForFileName(const CXString& prompt, const CXString& defaultName, int32_t, ZT_Document* document,
                      ZT_Window* owner, const CXString& defaultExtension, uint32_t flags, const CXString& filter);

  ZT_FileSpec GetFileSpec() const { return file_; }
  bool HasValidSpec() const { return hasValidSpec_; }
  void SetHasValidSpec(bool valid) { hasValidSpec_ = valid; }
  ZT_Document* GetDocument() const { return document_; }
  void SetDocument(ZT_Document* document) { document_ = document; }

 private:
  ZT_FileSpec file_;
  bool hasValidSpec_ = false;
  ZT_Document* document_ = nullptr;
};

class ZT_SelectDirectory_Dialog {
 public:
  virtual ~ZT_SelectDirectory_Dialog() = default;

  /// Starts in `folder`, or in the current folder when that is empty.
  bool SelectDirectory(ZT_FileSpec& folder, const CXString& prompt, ZT_Window* owner = nullptr);
};

// The desktop's dialog that asks for files and folders, and its icons for them. Main thread only.
#pragma once

#include <vector>

#include "base/text/cxstring.h"
#include "platform/gui/image.h"

namespace gui {
class Widget;
}

enum class FileRequestKind { kOpen, kOpenMany, kSave, kFolder };

struct FileType {
  CXString name;
  std::vector<CXString> patterns;
};

struct FileRequest {
  FileRequestKind kind = FileRequestKind::kOpen;
  CXString title{};
  CXString folder{};
  CXString name{};
  bool isNew = false;  ///< The name is proposed for a new file, and gets a number where another file has it.
  CXString defaultExtension{};
  bool confirmOverwrite = true;
  std::vector<FileType> types{};
  std::vector<CXString> choices{};  ///< Radio buttons below the files.
  int32_t choice = 0;
  gui::Widget* owner = nullptr;
  CXString folderButton{};  ///< A further button, which answers the folder that is typed, selected or else shown.
};

struct FileAnswer {
  std::vector<CXString> paths;  ///< Empty when the user cancels, or when there is no user to ask.
  int32_t choice = 0;
  bool replaces = false;  ///< The user has agreed to lose the file that is there.
};

FileAnswer askForFiles(const FileRequest& request);
gui::Image fileIcon(const CXString& path, int32_t edge);

// What another program gets when categories are dragged to it: a folder of copied assets for each. The folders are made
// when a target asks for them, and filled only once the drop has come. They lie in a private temporary folder, which
// outlives the object: the target may go on copying while other categories are dragged. Main thread only.
#pragma once

#include <optional>
#include <string>
#include <vector>

#include "apps/folionix/categories/category_outline.h"
#include "platform/system/temporary.h"

class CPictaraSession;

class DraggedFolders {
 public:
  DraggedFolders() = default;
  DraggedFolders(const DraggedFolders&) = delete;
  ~DraggedFolders();

  /// Of the outline's selection. Nothing when one of them cannot be had.
  std::optional<std::vector<std::string>> GetPaths(CPictaraSession* session, const CategoryOutline& outline);
  /// Does no work until somebody has asked for the paths.
  void NoteDrop(CPictaraSession* session, const CategoryOutline& outline);

 private:
  bool MakeFolders(const CategoryOutline& outline);
  void Fill(CPictaraSession* session, const CategoryOutline& outline);

  std::optional<platform::TemporaryFolder> parent_;
  std::vector<std::string> paths_;
  bool dropped_ = false;
};

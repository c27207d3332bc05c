#include "apps/folionix/categories/dragged_folders.h"

#include <algorithm>
#include <chrono>
#include <utility>

#include "apps/folionix/categories/category_files.h"
#include "apps/folionix/categories/texts.h"
#include "base/error/error_state.h"
#include "platform/system/file_system.h"

DraggedFolders::~DraggedFolders() {
  using Clock = std::chrono::steady_clock;
  constexpr std::chrono::hours kLongestCopying{1};
  static std::vector<std::pair<Clock::time_point, platform::TemporaryFolder>> left;
  const auto now = Clock::now();
  std::erase_if(left, [&](const auto& entry) { return now - entry.first > kLongestCopying; });
  if (parent_) left.emplace_back(now, *std::move(parent_));
}

bool DraggedFolders::MakeFolders(const CategoryOutline& outline) {
  if (!parent_.emplace()) return fail(categories::CategoryError::kNoTemporaryFolder);
  for (const auto& folder : categories::foldersOfSelection(outline)) {
    const std::string path = platform::joinPath(parent_->path(), folder.name.toUtf8());
    if (outline.GetRowOfCategory(folder.row.key) == kNoRow || !platform::createFolders(path)) return false;
    paths_.push_back(path);
  }
  return !paths_.empty();
}

void DraggedFolders::Fill(CPictaraSession* session, const CategoryOutline& outline) {
  if (dropped_ && parent_ && !categories::copySelectedAssets(session, outline, parent_->path())) parent_.reset();
  uerCollectLastError();
}

std::optional<std::vector<std::string>> DraggedFolders::GetPaths(CPictaraSession* session,
                                                                 const CategoryOutline& outline) {
  if (!parent_) {
    const ErrorCollector errors;
    paths_.clear();
    if (ErrorSilencer silence; !MakeFolders(outline)) parent_.reset();
    Fill(session, outline);
  }
  return parent_ ? std::optional(paths_) : std::nullopt;
}

void DraggedFolders::NoteDrop(CPictaraSession* session, const CategoryOutline& outline) {
  const ErrorCollector errors;
  if (!std::exchange(dropped_, true)) Fill(session, outline);
}

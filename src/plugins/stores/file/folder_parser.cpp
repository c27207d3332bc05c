#include "plugins/stores/file/folder_parser.h"

#include "platform/system/file_system.h"
#include "platform/system/mounts.h"
#include "platform/system/waste_baskets.h"
#include "plugins/stores/file/file_access.h"

namespace {

/// Whether a walk that starts at the folder comes to the path, which it does not when a name on the way is hidden.
bool leadsTo(std::string_view folder, std::string_view path) {
  const auto below = platform::pathBelow(path, folder);
  return below && below->find("/.") == below->npos;
}

/// Of a file that has gone, and of a link without a target.
bool leadsNowhere(int reason) { return reason == ENOENT || reason == ENOTDIR || reason == ELOOP; }

}  // namespace

FollowedLinks::FollowedLinks(const std::string& start) : start_(platform::realPath(start).value_or(start)) {}

std::optional<std::string> FollowedLinks::follow(const std::string& link) {
  const auto target = platform::realPath(link);
  if (!target || leadsTo(start_, *target) || platform::pathBelow(start_, *target)) return std::nullopt;

  const std::scoped_lock guard(lock_);
  if (const auto known = linkByTarget_.find(*target); known != linkByTarget_.end()) {
    return known->second == link ? target : std::nullopt;  // A folder may be listed more than once.
  }
  for (std::string above = *target; above != "/";) {
    above = platform::parentPath(above);
    if (linkByTarget_.contains(above) && leadsTo(above, *target)) return std::nullopt;
  }
  linkByTarget_.emplace(*target, link);
  return target;
}

bool FollowedLinks::wasReachedByLink(const std::string& path) {
  const std::scoped_lock guard(lock_);
  return linkByTarget_.contains(path);
}

bool CWinFileAssetParser::start(const std::string& folder) {
  const auto status = platform::fileStatus(folder);
  auto names = status ? platform::listFolder(folder) : std::nullopt;
  if (!names) return failOnPath(FileStoreError::kNotFound, folder);
  folder_ = folder;
  device_ = status->device;
  names_ = std::move(*names);
  if (!links_ && file_option::isOn(options_, option_id::kResolveLinkedAsset)) {
    links_ = std::make_shared<FollowedLinks>(folder);
  }
  return true;
}

HRESULT CWinFileAssetParser::Next(IAssetAccess** asset, GUID* type) {
  *asset = nullptr;
  if (type) *type = kFileAssetType;
  while (next_ < names_.size()) {
    const auto path = assetPath(names_[next_++]);
    if (!path) continue;
    if (const auto access = openIfReachable(*path)) return access.handOut(asset);
    if (platform::fileStatus(*path)) continue;
    const int reason = errno;
    if (!isFolderThere()) {
      names_.clear();
      return fail(FileStoreError::kNotFound, folder_, SystemError{reason});
    }
    if (!leadsNowhere(reason)) return CWinFileAssetAccess::unreachable(options_, *path).handOut(asset);
  }
  return S_FALSE;
}

CInterfacePtr<IAssetAccess> CWinFileAssetParser::openIfReachable(const std::string& path) const {
  const ErrorSilencer quiet;
  return CWinFileAssetAccess::open(options_, path, links_);
}

/// Where a disk has gone, its empty mount point may be left.
bool CWinFileAssetParser::isFolderThere() const {
  const auto status = platform::fileStatus(folder_);
  return status && status->device == device_;
}

std::optional<std::string> CWinFileAssetParser::assetPath(const std::string& name) {
  if (name.starts_with('.') || platform::isWasteBasket(name)) return std::nullopt;
  std::string path = platform::joinPath(folder_, name);
  const auto status = platform::fileStatus(path, platform::Links::kKeep);
  if (status && status->kind == platform::FileKind::kLink) {
    if (!links_) return std::nullopt;
    auto target = links_->follow(path);
    const bool isOutOfReach = !target && !platform::fileStatus(path) && !leadsNowhere(errno);
    return isOutOfReach ? path : target;
  }
  if (links_ && links_->wasReachedByLink(path)) return std::nullopt;
  return path;
}

// Lists the regular files and folders in a folder, sorted, without those whose name begins with a dot. What cannot be
// reached is listed too, and fails when it is used. The listing fails once its folder has gone.
#pragma once

#include <map>
#include <memory>
#include <mutex>
#include <vector>

#include "interfaces/assets/asset_access.h"
#include "platform/com/com_object.h"
#include "plugins/stores/file/store_context.h"

/// Where the symbolic links of one walk through a tree have led, so that it meets no file twice and always ends.
/// Safe to call from any thread.
class FollowedLinks {
 public:
  explicit FollowedLinks(const std::string& start);

  /// The link's target; nothing when it is broken or the walk gets there another way.
  std::optional<std::string> follow(const std::string& link);
  bool wasReachedByLink(const std::string& path);

 private:
  const std::string start_;
  std::mutex lock_;
  std::map<std::string, std::string> linkByTarget_;
};

class CWinFileAssetParser final : public ComObject<IAssetParser> {
 public:
  /// Without `links`, a walk starts here.
  CWinFileAssetParser(IOptions* options, std::shared_ptr<FollowedLinks> links)
      : options_(options), links_(std::move(links)) {}

  bool start(const std::string& folder);
  HRESULT Next(IAssetAccess** asset, GUID* type) override;

 private:
  std::optional<std::string> assetPath(const std::string& name);
  CInterfacePtr<IAssetAccess> openIfReachable(const std::string& path) const;
  bool isFolderThere() const;

  const CInterfacePtr<IOptions> options_;
  std::shared_ptr<FollowedLinks> links_;  ///< Null while links are not followed.
  std::string folder_;
  uint64_t device_ = 0;
  std::vector<std::string> names_;
  size_t next_ = 0;
};

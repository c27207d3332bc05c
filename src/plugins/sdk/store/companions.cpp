#include "plugins/sdk/store/companions.h"

#include <map>
#include <mutex>

#include "base/error/error.h"
#include "base/file/path.h"
#include "interfaces/assets/asset_glance.h"
#include "interfaces/assets/file_asset_access.h"
#include "platform/system/file_system.h"

namespace {

/// The names in a folder by their upper-case form.
using Listing = std::multimap<CXString, CXString>;

CXString folded(CXString name) {
  name.toUpper();
  return name;
}

std::shared_ptr<const Listing> list(const std::string& folder) {
  const auto names = platform::listFolder(folder);
  if (!names) return nullptr;
  const auto listing = std::make_shared<Listing>();
  for (const std::string& name : *names) listing->emplace(folded(name), name);
  return listing;
}

/// As it stands, or else the first that differs only in case. Empty when there is none.
CXString findName(const Listing& listing, const CXString& name) {
  const auto [first, last] = listing.equal_range(folded(name));
  CXString found;
  for (auto item = first; item != last; ++item) {
    if (item->second == name) return name;
    if (found.isEmpty() || item->second < found) found = item->second;
  }
  return found;
}

/// The listings of the folders that were last asked about, so that a large one is not read anew for each of its files,
/// also while files are copied there.
class Listings {
 public:
  struct Known {
    /// Null for a folder that may not be read.
    std::shared_ptr<const Listing> names;
    /// Whether nothing has come or gone since.
    bool isCurrent = true;
  };

  Known of(const std::string& folder) {
    const auto status = platform::fileStatus(folder);
    if (!status) return {std::make_shared<Listing>()};
    const Time now = Clock::now().time_since_epoch();
    const std::scoped_lock guard(lock_);
    if (const auto known = entries_.find(folder); known != entries_.end()) {
      const bool isCurrent = known->second.isCurrent(*status);
      if (isCurrent || known->second.isWorthKeeping(now)) return {known->second.names, isCurrent};
    }
    if (entries_.size() >= kMostFolders) entries_.clear();
    Entry& entry = entries_[folder] = {timeOf(*status), now, {}, list(folder)};
    entry.cost = Clock::now().time_since_epoch() - now;
    return {entry.names};
  }

 private:
  using Clock = std::chrono::system_clock;
  using Time = std::chrono::nanoseconds;
  static constexpr size_t kMostFolders = 16;

  struct Entry {
    Time modified;
    Time read;
    Time cost;
    std::shared_ptr<const Listing> names;

    /// A change right after the reading may have left the folder's time as it was.
    bool isCurrent(const platform::FileStatus& status) const {
      constexpr Time kClockStep = std::chrono::milliseconds(20);
      return timeOf(status) == modified && modified + kClockStep < read;
    }
    /// Reading a large folder takes a small part of the time. Meanwhile new names that differ in case are missed.
    bool isWorthKeeping(Time now) const {
      constexpr size_t kLarge = 1000;
      constexpr int kShare = 20;
      return names && names->size() >= kLarge && now >= read && now < read + kShare * cost;
    }
  };

  static Time timeOf(const platform::FileStatus& status) {
    return std::chrono::seconds(status.modified.seconds) + Time(status.modified.nanoseconds);
  }

  std::mutex lock_;
  std::map<std::string, Entry> entries_;
};

Listings& listings() {
  static Listings all;
  return all;
}

CInterfacePtr<IAssetAccess> childOf(IAssetAccess* folder, const CXString& name) {
  CInterfacePtr<IAssetAccess> child;
  return SUCCEEDED(folder->CreateChild(kFileAssetType, name, 0, child.out())) ? child : nullptr;
}

}  // namespace

CInterfacePtr<IAssetAccess> findCompanion(IAssetAccess* folder, const CXString& name) {
  const ErrorSilencer quiet;
  if (!folder || name.isEmpty()) return nullptr;
  const auto file = queryInterface<IWinFileAssetAccess>(folder);
  CXString path;
  if (!file || FAILED(file->GetPath(&path))) return childOf(folder, name);
  const auto isThere = [&](const CXString& wanted) {
    return platform::exists(platform::joinPath(nativePath(path), nativePath(wanted)));
  };
  const auto [names, isCurrent] = listings().of(nativePath(path));
  if ((!names || !isCurrent) && isThere(name)) return childOf(folder, name);
  const CXString found = names ? findName(*names, name) : CXString();
  return found.isEmpty() || (!isCurrent && !isThere(found)) ? nullptr : childOf(folder, found);
}

bool mayHaveCompanion(IAssetAccess* asset, const CXString& name) {
  const ErrorSilencer quiet;
  const auto glance = queryInterface<IAssetGlance>(asset);
  if (!glance || glance->PeekPath().empty()) return true;
  const std::string& path = glance->PeekPath();
  const auto [names, isCurrent] = listings().of(platform::parentPath(path));
  if (!names || !isCurrent || names->contains(folded(name))) return true;
  const CXString own = folded(platform::fileName(path));
  const auto behind = names->upper_bound(own);
  return behind != names->end() && behind->first.startsWith(own);
}

CInterfacePtr<IAssetAccess> folderOf(IAssetAccess* asset) {
  const ErrorSilencer quiet;
  CInterfacePtr<IAssetAccess> folder;
  return asset->GetContainer(folder.out()) == S_OK ? folder : nullptr;
}

CXString nameOf(IAssetAccess* asset) {
  const ErrorSilencer quiet;
  CXString name;
  asset->GetName(&name);
  return name;
}

bool isSameAsset(IAssetAccess* a, IAssetAccess* b) {
  const ErrorSilencer quiet;
  bool same = false;
  return a && b && SUCCEEDED(a->IsSameAsset(b, &same)) && same;
}

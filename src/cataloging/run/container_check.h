// Tells quickly that a record's asset lies in another container than the one being looked into.
//
// The archives in a folder of backups have members of the same names. To open all of them for each member of the next
// one would take longer with every archive, so each container is compared only once. Safe to call from any thread.
#pragma once

#include <map>
#include <memory>
#include <mutex>

#include "cataloging/run/asset_helpers.h"
#include "platform/system/file_system.h"

namespace cataloging {

/// The records of the assets inside a container.
using RecordsByNumber = std::multimap<uint32_t, int32_t>;

class ContainerCheck {
 public:
  explicit ContainerCheck(CAppEnv* env) : env_(env) {}

  /// Whether a stored reference may be that of the asset. Always true for an asset that lies in no other one.
  bool mayReferTo(std::span<const uint8_t> reference, IAssetAccess* asset);

  /// Those that were kept for the container; null for another one than the last.
  std::shared_ptr<const RecordsByNumber> recordsIn(IAssetAccess* container);
  void keepRecords(IAssetAccess* container, std::shared_ptr<const RecordsByNumber> records);

 private:
  struct File {
    CXString path;
    platform::FileStatus status;
  };

  static std::optional<File> fileOf(IAssetAccess* asset);
  /// Without a look at the disk.
  static bool areOther(const File& a, const File& b);

  CAppEnv* const env_;
  std::mutex lock_;
  CInterfacePtr<IAssetAccess> container_;
  /// By the references of containers: whether they are that one.
  std::map<std::vector<uint8_t>, bool> known_;
  std::optional<File> containerFile_;
  /// Where the references of containers led when they were first compared. To follow them again for each archive in a
  /// large folder would take hours.
  std::map<std::vector<uint8_t>, File> files_;
  CInterfacePtr<IAssetAccess> ofRecords_;
  std::shared_ptr<const RecordsByNumber> records_;
};

}  // namespace cataloging

// The pictures that another system keeps of the files in a folder, in a file "Thumbs.db" beside them.
#pragma once

#include <mutex>
#include <unordered_map>

#include "interfaces/pixmap/pixmap.h"
#include "plugins/sdk/compound/struct_storage.h"

/// Remembers the folder that was asked about last, until its file changes. The file is open only during a call. Safe to
/// call from any thread.
class ThumbsDb {
 public:
  /// Empty when there is no picture of the asset.
  CInterfacePtr<IPixmap> GetThumbnail(IAssetAccess* asset);

 private:
  class SharedStream;
  struct Folder;

  bool open(IAssetAccess* file, IDataStream* data);

  std::mutex lock_;
  std::shared_ptr<Folder> folder_;
};

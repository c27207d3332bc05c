// Reads a Macintosh resource fork: a small database of typed, numbered resources. Data is loaded when first asked for;
// its handle belongs to the reader until it is released or detached, or the reader closes. One thread at a time.
// Operations answer false when the reader is closed or the thing is not there.
#pragma once

#include <functional>
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "base/memory/handle.h"
#include "interfaces/assets/asset_access.h"
#include "interfaces/values/data_stream.h"
#include "platform/com/interface_ptr.h"

struct ResourceInfo {
  FourCC type = 0;
  int16_t id = 0;
  std::string name;  ///< Mac Roman; empty for none.
  uint8_t attributes = 0;
  uint32_t dataOffset = 0;  ///< From the start of the data area.
};

class CMacResFile {
 public:
  /// Only reading is possible. An asset without a fork leaves no error.
  bool Open(IAssetAccess* asset, StreamMode mode = StreamMode::kRead);
  bool OpenStream(IDataStream* fork, StreamMode mode = StreamMode::kRead);
  void Close() { *this = CMacResFile(); }
  bool IsOpen() const { return stream_ != nullptr; }

  bool CountTypes(int16_t* count) const;
  bool GetIndType(int16_t index, FourCC* type) const;
  bool CountResources(FourCC type, int16_t* count) const;
  bool GetResource(FourCC type, int16_t id, Handle* data);
  bool GetIndResource(FourCC type, int16_t index, Handle* data);
  bool GetNamedResource(FourCC type, std::string_view name, Handle* data);

  bool ReleaseResource(Handle data);
  /// The caller owns the handle from then on.
  bool DetachResource(Handle data);
  bool GetResInfo(Handle data, ResourceInfo* info) const;
  bool GetResAttrs(Handle data, int16_t* attributes) const;
  bool GetResourceSize(Handle data, int32_t* size) const;

  /// The lowest id from 128 on that the type does not use.
  bool UniqueID(FourCC type, int16_t* id) const;
  bool GetFileRefNum(int16_t* number) const;
  /// Visits the resources in the order of the map for as long as `visit` answers true.
  bool ForEachResource(const std::function<bool(const ResourceInfo&)>& visit) const;
  /// At most `limit` bytes of the first resource that matches. Empty when there is none.
  std::vector<uint8_t> ReadStart(const std::function<bool(const ResourceInfo&)>& matches, size_t limit) const;
  /// A new handle, which the caller owns.
  bool ReadResourceData(const ResourceInfo& resource, Handle* data) const;

  /// Gives the first resource of the type new data. That and a new map are appended to the fork, and only then does the
  /// header lead to them, so an interrupted write leaves the fork as it was.
  static bool ReplaceFirst(IDataStream* fork, FourCC type, ByteSpan data);

 private:
  /// Where a resource's data lie in the fork.
  struct DataRange {
    uint64_t start;
    uint32_t length;
  };
  struct Entry {
    ResourceInfo info;
    size_t placeInMap = 0;
    OwnedHandle data{};
  };

  bool loadMap(ByteSpan map);
  std::optional<DataRange> locate(const ResourceInfo& resource) const;
  bool load(const std::function<bool(const ResourceInfo&)>& matches, Handle* data);
  /// The index of the entry that owns the handle; the number of entries when none does.
  size_t ownerOf(Handle data) const;

  CInterfacePtr<IAssetAccess> asset_;
  CInterfacePtr<IDataStream> stream_;
  uint64_t forkSize_ = 0;
  uint32_t dataStart_ = 0;
  int16_t fileRefNum_ = 0;
  std::vector<uint8_t> map_;
  std::vector<FourCC> types_;
  std::vector<Entry> entries_;
};

/// Holds a plug-in's current fork, which stays when another cannot be opened. Queries go through `->`.
class CMacResMgr {
 public:
  bool OpenResFile(IAssetAccess* asset, StreamMode mode = StreamMode::kRead);
  bool OpenResStream(IDataStream* fork, StreamMode mode = StreamMode::kRead);
  void CloseResFile() { current_.Close(); }
  CMacResFile* operator->() { return &current_; }

 private:
  CMacResFile current_;
};

// A file system in memory that can fail any call and lose or tear what was not synced, and short ways to containers.
#pragma once

#include <atomic>
#include <functional>
#include <map>
#include <memory>
#include <mutex>
#include <random>

#include "base/error/error.h"
#include "engine/storage/io/storage_error.h"
#include "engine/storage/physical_file.h"

namespace storage::testing {

/// What a test does before each call of a file system. Catalogs also call from a thread of their own, and may do so
/// while the test changes its mind. Then it must not mind a last call of what it has replaced.
class CallHook {
 public:
  using Work = std::function<void(bool changes)>;

  template <typename NewWork>
  CallHook& operator=(NewWork work) {
    auto next = std::make_shared<Work>(std::move(work));
    const std::scoped_lock guard(lock_);
    work_.swap(next);
    return *this;
  }

  void operator()(bool changes) {
    std::unique_lock guard(lock_);
    const std::shared_ptr<Work> work = work_;
    guard.unlock();  // it may wait for others
    if (work) (*work)(changes);
  }

 private:
  std::mutex lock_;
  std::shared_ptr<Work> work_;
};

class MemoryFileSystem final : public FileSystem {
 public:
  using Content = std::vector<uint8_t>;
  /// What a power cut does to the writes that were not synced.
  enum class Loss { kAll, kNone, kSomeSectors };

  /// Runs before every call and may throw. `changes` is false for a read.
  CallHook beforeCall;
  std::atomic<bool> readOnly = false;
  std::string readOnlyPath;  ///< Of a file that belongs to another user.
  /// Only `cutPower` needs the copies that this costs.
  std::atomic<bool> tracksSyncs = true;
  /// The number of the sync that fails, and loses what it was to save.
  std::atomic<int> failingSync = 0;
  /// Until the next power cut it can still be read, as most systems keep it in memory.
  std::atomic<bool> remembersFailedSync = false;
  std::atomic<uint64_t> bytesWritten = 0;
  /// What the volume claims to have left. Nothing enforces it.
  std::atomic<uint64_t> room = UINT64_MAX;
  /// For a drive that gives its files other numbers each time that it is connected.
  std::atomic<uint32_t> connections = 0;

  Content& content(const std::string& path) { return nodeAt(path)->current; }

  /// Gives `survivor` what the disk would hold after a power cut now.
  void cutPower(Loss loss, std::mt19937& random, MemoryFileSystem& survivor) {
    const Lock lock(mutex_);
    for (const auto& [path, node] : nodes_) {
      Content& content = survivor.content(path) = node->synced;
      survivor.nodeAt(path)->identity = node->identity;
      for (const Change& change : node->unsynced) {
        const auto survives = [&] { return loss == Loss::kNone || (loss == Loss::kSomeSectors && random() % 4 != 0); };
        if (change.bytes.empty() && survives()) content.resize(change.offset);
        forEachPiece(change.offset, Bytes(change.bytes), kSector, [&](uint32_t sector, uint32_t inner, Bytes piece) {
          if (survives()) put(content, uint64_t{sector} * kSector + inner, piece);
        });
      }
    }
  }

  std::unique_ptr<File> open(const std::string& path, OpenMode mode) override {
    beforeCall(true);
    const Lock lock(mutex_);
    require(mode == OpenMode::kCreate || exists(path), Fault::kFileNotFound);
    if (mode == OpenMode::kCreate) nodes_.erase(path);
    return std::make_unique<MemoryFile>(*this, nodeAt(path));
  }
  std::unique_ptr<File> peek(const std::string& path) override {
    beforeCall(false);
    const Lock lock(mutex_);
    require(exists(path), Fault::kFileNotFound);
    return std::make_unique<MemoryFile>(*this, nodeAt(path));
  }
  std::unique_ptr<File> createTemporary(std::string&) override {
    return std::make_unique<MemoryFile>(*this, std::make_shared<Node>());
  }
  bool exists(const std::string& path) override {
    const Lock lock(mutex_);
    return nodes_.contains(path);
  }
  void remove(const std::string& path) override {
    beforeCall(true);
    const Lock lock(mutex_);
    nodes_.erase(path);
  }
  void rename(const std::string& from, const std::string& to) override {
    beforeCall(true);
    const Lock lock(mutex_);
    nodes_[to] = nodes_.extract(from).mapped();
  }
  std::vector<Entry> listFolderOf(const std::string&) override {
    const Lock lock(mutex_);
    std::vector<Entry> entries;
    for (const auto& [path, node] : nodes_) entries.push_back({path, static_cast<uint32_t>(identityOf(*node))});
    return entries;
  }

 private:
  using Lock = std::lock_guard<std::recursive_mutex>;

  static constexpr uint32_t kSector = 512;

  /// Without bytes, a change of the size.
  struct Change {
    uint64_t offset;
    Content bytes;
  };
  struct Node {
    Content current;
    Content synced;
    std::vector<Change> unsynced;
    uint64_t identity = ++lastIdentity * 0x1'0000'0001;  // the same in both halves
    static inline std::atomic<uint64_t> lastIdentity;
  };

  uint64_t identityOf(const Node& node) const { return node.identity + 1000 * connections; }

  static void put(Content& content, uint64_t offset, Bytes bytes) {
    content.resize(std::max<size_t>(content.size(), offset + bytes.size()));
    std::memcpy(content.data() + offset, bytes.data(), bytes.size());
  }

  class MemoryFile final : public File {
   public:
    MemoryFile(MemoryFileSystem& system, std::shared_ptr<Node> node) : system_(system), node_(std::move(node)) {}

    bool isWritable() const override { return !system_.readOnly && !isOthers(); }
    uint64_t size() override {
      const Lock lock(system_.mutex_);
      return node_->current.size();
    }
    void read(uint64_t offset, MutableBytes bytes) override {
      system_.beforeCall(false);
      const Lock lock(system_.mutex_);
      std::ranges::fill(bytes, uint8_t{0});
      if (offset < size()) std::memcpy(bytes.data(), &node_->current[offset], std::min(bytes.size(), size() - offset));
    }
    void write(uint64_t offset, Bytes bytes) override {
      system_.beforeCall(true);
      const Lock lock(system_.mutex_);
      require(!isOthers(), Fault::kWriteFailed);
      system_.bytesWritten += bytes.size();
      put(node_->current, offset, bytes);
      if (system_.tracksSyncs) node_->unsynced.push_back({offset, {bytes.begin(), bytes.end()}});
    }
    void resize(uint64_t newSize) override {
      constexpr uint64_t kCapacity = uint64_t{1} << 30;
      system_.beforeCall(true);
      const Lock lock(system_.mutex_);
      require(!isOthers(), Fault::kWriteFailed);
      require(newSize <= kCapacity, Fault::kDiskFull);
      node_->current.resize(newSize);
      node_->unsynced.push_back({newSize, {}});
    }
    void sync() override {
      system_.beforeCall(true);
      const Lock lock(system_.mutex_);
      if (system_.failingSync > 0 && --system_.failingSync == 0) {
        if (!system_.remembersFailedSync) node_->current = node_->synced;
        node_->unsynced.clear();
        throw StorageError(Fault::kWriteFailed);
      }
      if (system_.tracksSyncs) node_->synced = node_->current;
      node_->unsynced.clear();
    }
    uint64_t identity() override { return system_.identityOf(*node_); }
    std::string path() override {
      const Lock lock(system_.mutex_);
      const auto found = std::ranges::find(system_.nodes_, node_, [](const auto& entry) { return entry.second; });
      return found == system_.nodes_.end() ? "" : found->first;
    }
    uint64_t freeSpace() override { return system_.room; }

   private:
    bool isOthers() const { return !system_.readOnlyPath.empty() && system_.nodeAt(system_.readOnlyPath) == node_; }

    MemoryFileSystem& system_;
    std::shared_ptr<Node> node_;
  };

  std::shared_ptr<Node> nodeAt(const std::string& path) {
    const Lock lock(mutex_);
    std::shared_ptr<Node>& node = nodes_[path];
    if (!node) node = std::make_shared<Node>();
    return node;
  }

  std::map<std::string, std::shared_ptr<Node>> nodes_;
  /// Catalogs also write from a thread of their own. Not held during `beforeCall`, which may wait for others.
  std::recursive_mutex mutex_;
};

inline constexpr size_t kTinyCache = 128 << 10;

/// An unopened catalog container that commits at every unlock, with a cache of its own.
inline CInterfacePtr<CPhysicalFile> newContainer(FileSystem& system, size_t cacheBytes = kTinyCache) {
  auto file = makeObject<CPhysicalFile>(ContainerKind::kCatalog,
                                        Environment{&system, std::make_shared<CGlobalCache>(cacheBytes)});
  file->setSaveMode(SaveMode::kAtOnce);
  return file;
}

/// The number of the pending error, which is dropped; 0 when the call succeeded.
inline int32_t errorOf(bool succeeded) {
  const int32_t code = succeeded ? 0 : pendingErrorCode();
  uerResetError_func();
  return code;
}
inline int32_t errorOf(HRESULT result) { return errorOf(SUCCEEDED(result)); }

/// What the work throws; `kAlreadyReported` when it succeeds.
template <typename Work>
Fault faultOf(Work work) {
  try {
    work();
  } catch (const StorageError& error) {
    return error.fault();
  }
  return Fault::kAlreadyReported;
}

}  // namespace storage::testing

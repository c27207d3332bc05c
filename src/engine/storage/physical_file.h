// A container file as a component: its life, its read/write lock and the moments at which it commits.
// Safe to call from any thread, except that opening and creating come before any other use of the file.
#pragma once

#include "base/thread/locks.h"
#include "engine/storage/container/commit_timer.h"
#include "engine/storage/container/container.h"
#include "engine/storage/container_interfaces.h"
#include "platform/com/com_object.h"

class CPhysicalFile final : public ComObject<IPhysicalFile, ILogicalFileMgr, IInterrupt> {
 public:
  explicit CPhysicalFile(ContainerKind kind = ContainerKind::kCatalog, storage::Environment environment = {});

  HRESULT open(IFileRef* file, bool* damaged) override;
  HRESULT create(IFileRef* file, const ContainerFormat& format = {}) override;
  HRESULT openPath(const std::string& path, bool* damaged);
  HRESULT createPath(const std::string& path, const ContainerFormat& format = {});
  HRESULT createTemporary() override;
  HRESULT close(bool damaged) override;
  /// To be called before the objects of its logical files go.
  HRESULT prepareClosing();
  HRESULT setDamageHandler(std::function<void()> handler) override;

  HRESULT isReadOnly(bool* readOnly) override;
  HRESULT getMarkFlag(bool* marked) override;
  HRESULT hasForeignByteOrder(bool* foreign) override;
  HRESULT isBackup(bool* backup) override;
  HRESULT getFileRef(IFileRef** file) override;
  HRESULT getFileSize(int64_t* bytes) override;
  HRESULT getFreeSpace(int32_t* kilobytes) override;
  HRESULT getSpareVolumeSpace(int64_t* bytes) override;
  HRESULT getMemoryFigures(MemoryFigures* figures) override;

  HRESULT beginRead() override;
  HRESULT tryBeginRead() override;
  HRESULT endRead() override;
  bool isWriterWaiting() const override { return accessLock_.isWriterWaiting(); }
  HRESULT letWriterIn(int32_t accesses) override;
  HRESULT beginWrite() override;
  HRESULT endWrite() override;
  HRESULT suspendCommit() override;
  HRESULT resumeCommit() override;
  HRESULT commit() override;
  bool hasTroubleSaving() const override;
  HRESULT idle() override;

  HRESULT beginRepair() override;
  HRESULT checkAndRepair() override;
  HRESULT endRepair() override;
  HRESULT compact() override;
  HRESULT writeFullBackup(IFileRef* target, IProgress* progress) override;

  HRESULT openLogicalFile(int32_t number, ILogicalFile** file) override;
  HRESULT createLogicalFile(int32_t* number, ILogicalFile** file) override;
  HRESULT deleteLogicalFile(int32_t number) override;
  HRESULT deleteAllLogicalFiles() override;
  HRESULT getLogicalFileCount(int32_t* count) override;
  HRESULT newIDList(IIDList** list) override;
  HRESULT getPageSize(int32_t* bytes) override;
  HRESULT getFormatVersion(int32_t* version, int32_t* minorVersion) override;
  HRESULT setSaveMode(SaveMode mode) override;
  CPhysicalFile& physicalFile() override { return *this; }

  HRESULT checkInterrupt() override;
  HRESULT requestInterrupt(bool requested) override;

  HRESULT copyFileTo(const std::string& target);
  /// Throws when no file has been opened.
  storage::Container& container() const;
  /// Marks the container for repair and tells the damage handler. The caller holds no lock of a structure.
  void handleDamage();
  /// Has deferred work done though others go on writing, who are slowed down by it.
  void doDeferredSoon();
  /// Has it done when others rest.
  void workWhenQuiet();

 private:
  void finalRelease() override;
  bool commitsAtLastUnlock();
  void doWritersShare();
  HRESULT commitHolding(bool holdsWriters);
  HRESULT commitChange(uint64_t change, std::unique_lock<std::mutex> turn, bool holdsWriters);
  using Checkpoint = storage::Container::Checkpoint;
  void save(bool holdsWriters, Checkpoint checkpoint = Checkpoint::kWhenDue);
  void tryAgainLater();
  void copyAhead(std::chrono::milliseconds time);
  void saveUnlessWriting(std::chrono::milliseconds patience, Checkpoint checkpoint = Checkpoint::kWhenDue);
  bool doSomeDeferred();
  void workWhileQuiet();
  void doDeferredWhileQuiet(std::chrono::steady_clock::time_point lastWrite, bool isUrgent);
  void completeFileWhileQuiet(std::chrono::steady_clock::time_point lastWrite);

  const ContainerKind kind_;
  const storage::Environment environment_;
  std::unique_ptr<storage::Container> container_;
  std::function<void()> damageHandler_;
  CZthReadWriteLock accessLock_;
  std::atomic<int32_t> writeDepth_ = 0;
  std::atomic<uint64_t> lastChange_ = 0;  ///< Of those that are saved before their call returns.
  std::mutex commitTurn_;
  uint64_t savedChange_ = 0;  ///< For who has the turn.
  std::atomic<int32_t> suspensions_ = 0;
  std::atomic<SaveMode> saveMode_ = SaveMode::kLater;
  std::atomic<bool> damageFound_ = false;
  std::atomic<bool> backupRunning_ = false;
  std::atomic<bool> interrupted_ = false;
  std::atomic<bool> writersMustHelp_ = false;
  std::atomic<std::chrono::steady_clock::time_point> lastWrite_{};
  static constexpr std::chrono::steady_clock::time_point kNever = std::chrono::steady_clock::time_point::max();
  std::atomic<std::chrono::steady_clock::time_point> commitDue_ = kNever;  ///< For the changes that are not saved yet.
  std::atomic<std::chrono::steady_clock::time_point> failingSince_ = kNever;
  storage::CommitTimer timer_;
};

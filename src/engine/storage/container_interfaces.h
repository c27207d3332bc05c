// How the rest of the engine sees a container and its logical files. All of these are safe from any thread.
#pragma once

#include <functional>

#include "engine/storage/container/container_kind.h"
#include "platform/com/unknown.h"

class CPhysicalFile;
struct IFileRef;
struct IIDList;
struct IProgress;

inline constexpr CLSID CLSID_PhysicalFile = "3E8B6C14-52A7-4D90-B1F3-7A0C95D2E648"_guid;

/// A logical file as a stream of bytes. Its user keeps readers and writers of the same bytes apart.
struct ILogicalFile : IUnknown {
  static constexpr IID kIID = "48EC782B-31F1-11D2-8CB0-0000C000CDD3"_guid;

  virtual HRESULT read(void* buffer, int64_t offset, int32_t length) = 0;
  /// Writing and moving grow the file to the pages needed.
  virtual HRESULT write(const void* buffer, int64_t offset, int32_t length) = 0;
  virtual HRESULT move(int64_t offset, int64_t length, int64_t distance) = 0;
  virtual HRESULT getPageCount(int32_t* pages) = 0;
  virtual HRESULT setPageCount(int32_t pages) = 0;
  virtual HRESULT getPageSize(int32_t* bytes) = 0;
};

struct ILogicalFileMgr : IUnknown {
  static constexpr IID kIID = "48EC782A-31F1-11D2-8CB0-0000C000CDD3"_guid;

  virtual HRESULT openLogicalFile(int32_t number, ILogicalFile** file) = 0;
  /// `file` may be null.
  virtual HRESULT createLogicalFile(int32_t* number, ILogicalFile** file) = 0;
  virtual HRESULT deleteLogicalFile(int32_t number) = 0;
  /// Leaves only the free-page list, as in a new container.
  virtual HRESULT deleteAllLogicalFiles() = 0;
  /// The free-page list counts too.
  virtual HRESULT getLogicalFileCount(int32_t* count) = 0;
  /// An empty list that also offers IIDListExtension and deletes its logical file at its last release.
  virtual HRESULT newIDList(IIDList** list) = 0;
  virtual HRESULT getPageSize(int32_t* bytes) = 0;
  /// `minorVersion` may be null.
  virtual HRESULT getFormatVersion(int32_t* version, int32_t* minorVersion) = 0;
  virtual HRESULT setSaveMode(SaveMode mode) = 0;

  /// For the files of the storage layer, which work on the pages directly.
  virtual CPhysicalFile& physicalFile() = 0;
};

/// In kilobytes.
struct MemoryFigures {
  int32_t usedInTotal = 0;
  int32_t usedByContainer = 0;
  int32_t recommended = 0;
  int32_t required = 0;
};

struct IPhysicalFile : IUnknown {
  static constexpr IID kIID = "F0E1F5C0-27B3-11D2-8CAD-0000C000CDD3"_guid;

  /// A container that can be repaired opens and sets `*damaged`; the flag is never cleared.
  virtual HRESULT open(IFileRef* file, bool* damaged) = 0;
  /// Replaces the content of an existing file, unless that is open.
  virtual HRESULT create(IFileRef* file, const ContainerFormat& format = {}) = 0;
  virtual HRESULT createTemporary() = 0;
  /// Commits; `damaged` marks the container for repair.
  virtual HRESULT close(bool damaged) = 0;
  /// Called once, on the thread that finds it, when damage turns up in an open container.
  virtual HRESULT setDamageHandler(std::function<void()> handler) = 0;

  virtual HRESULT isReadOnly(bool* readOnly) = 0;
  /// Whether the container is marked as needing repair.
  virtual HRESULT getMarkFlag(bool* marked) = 0;
  virtual HRESULT hasForeignByteOrder(bool* foreign) = 0;
  virtual HRESULT isBackup(bool* backup) = 0;
  virtual HRESULT getFileRef(IFileRef** file) = 0;
  virtual HRESULT getFileSize(int64_t* bytes) = 0;
  /// The free pages inside the container.
  virtual HRESULT getFreeSpace(int32_t* kilobytes) = 0;
  /// The free space of the volume, less what the next commit will need of it.
  virtual HRESULT getSpareVolumeSpace(int64_t* bytes) = 0;
  virtual HRESULT getMemoryFigures(MemoryFigures* figures) = 0;

  /// Many readers or one writer, re-entrant, usable before the file is open. The writer may also read.
  virtual HRESULT beginRead() = 0;
  /// Fails without an error when it would have to wait.
  virtual HRESULT tryBeginRead() = 0;
  virtual HRESULT endRead() = 0;
  virtual bool isWriterWaiting() const = 0;
  /// Lets go of the thread's accesses for reading, if it has that many, and takes them again behind the next writer.
  virtual HRESULT letWriterIn(int32_t accesses) = 0;
  virtual HRESULT beginWrite() = 0;
  /// The outermost one commits, at once or soon as the save mode says. The lock is released even when that fails.
  virtual HRESULT endWrite() = 0;
  /// These two nest.
  virtual HRESULT suspendCommit() = 0;
  virtual HRESULT resumeCommit() = 0;
  /// Makes everything so far durable, whatever the save mode and the locks.
  virtual HRESULT commit() = 0;
  /// Whether saving has failed for some seconds. It is tried again and again.
  virtual bool hasTroubleSaving() const = 0;
  /// Commits what was written outside a write access.
  virtual HRESULT idle() = 0;

  /// The container is marked for repair from the beginning of a repair until its successful end.
  virtual HRESULT beginRepair() = 0;
  virtual HRESULT checkAndRepair() = 0;
  virtual HRESULT endRepair() = 0;
  virtual HRESULT compact() = 0;
  /// A complete copy. `progress` may be null. A cancel is a failure, and leaves the target as it was.
  virtual HRESULT writeFullBackup(IFileRef* target, IProgress* progress) = 0;
};

struct IInterrupt : IUnknown {
  static constexpr IID kIID = "4AF746D1-9F3E-11D3-9AB7-0080C78984A7"_guid;

  /// Fails with error 8068 while an interruption of the long operations is requested.
  virtual HRESULT checkInterrupt() = 0;
  virtual HRESULT requestInterrupt(bool requested) = 0;
};

/// The life of an ID list that is kept in a logical file.
struct ILFileBase : IUnknown {
  static constexpr IID kIID = "48EC782C-31F1-11D2-8CB0-0000C000CDD3"_guid;

  virtual HRESULT open(ILogicalFileMgr* container, int32_t number) = 0;
  virtual HRESULT create(ILogicalFileMgr* container, int32_t* number) = 0;
  virtual HRESULT makeEmpty() = 0;
  virtual HRESULT deleteFile() = 0;
  /// The logical file goes with the last reference.
  virtual HRESULT markForDeletion() = 0;
};

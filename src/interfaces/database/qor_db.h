// The engine's catalog object as a file: opening, creating, copying and backing it up. A `progress` may be null.
//
//   auto file = createInstance<IQorDB>(CLSID_QorDatabase);
//   file->open(reference);
//   auto catalog = file.as<IDatabase>();
//
// An object opens or creates one catalog in its life, before other threads use it.
#pragma once

#include <cstdint>
#include <vector>

#include "platform/com/unknown.h"

class CXString;
struct IDatabase;
struct IDatabasePrivate;
struct IFileRef;
struct IProgress;

inline constexpr CLSID CLSID_QorDatabase = "21AD9893-48CA-11D2-A7EF-0000C000CDD3"_guid;
/// The layout that the program comes with, whatever the user has made the default one. Answers IDatabasePrivate.
inline constexpr CLSID CLSID_BuiltInLayout = "77DB4A9C-F694-4518-9FFA-9725A1EB7D46"_guid;
inline constexpr CLSID CLSID_DBSelector = "3AB9CAD0-430A-11D2-8CB2-0000C000CDD3"_guid;
inline constexpr CLSID CLSID_QorDBPropDlgClient = "13943161-3F74-11D3-A798-0080AD783086"_guid;
inline constexpr CLSID CLSID_QorDBPropDlgServer = "13943162-3F74-11D3-A798-0080AD783086"_guid;

inline constexpr char16_t kCatalogExtension[] = u".kcf";

enum class CatalogFileKind : int32_t { kCatalog = 0, kBackup = 1, kOther = 4 };

struct IQorDB : IUnknown {
  static constexpr IID kIID = "8E2FB540-4173-11D2-8CB2-0000C000CDD3"_guid;

  /// A damaged catalog opens, and says so through `IDatabase::queryDamaged`.
  virtual HRESULT open(IFileRef* file) = 0;

  /// These three make a new catalog and leave it open. An existing target is replaced only by a complete catalog, and
  /// never while it is open. A cancel is no failure, but leaves this object closed; `cancelled` may be null.
  virtual HRESULT convert(IFileRef* backup, IFileRef* target, IProgress* progress, bool* cancelled) = 0;
  /// A null `layout` is the user's default layout.
  virtual HRESULT createWithLayout(IDatabasePrivate* layout, IFileRef* target) = 0;
  virtual HRESULT copyFrom(IDatabase* source, IFileRef* target, IProgress* progress, bool* cancelled) = 0;

  /// This engine makes full backups only: error 8033.
  virtual HRESULT writeMinimalBackup(IFileRef* target, IProgress* progress) = 0;
  /// A cancel is a failure. Either leaves the target as it was.
  virtual HRESULT writeFullBackup(IFileRef* target, IProgress* progress) = 0;

  virtual HRESULT getFileRef(IFileRef** file) = 0;
  /// Needs no open catalog.
  virtual HRESULT getFileKind(IFileRef* file, CatalogFileKind* kind) = 0;
  /// For the rest of the object's life.
  virtual HRESULT setReadOnly() = 0;
  /// The same: every change is saved before its call returns, whatever the catalog's own setting says.
  virtual HRESULT saveAtOnce() = 0;
  /// The same: changes are saved only when the catalog is closed. For a catalog that is worth nothing until then.
  virtual HRESULT saveWhenClosed() = 0;
  /// Waits for the writers and makes their changes durable.
  virtual HRESULT commitForShutdown() = 0;
  /// Whether saving has failed for some seconds. The catalog goes on trying.
  virtual HRESULT hasTroubleSaving(bool* trouble) = 0;
  /// 0 without an open catalog. `minorVersion` may be null.
  virtual HRESULT getFormatVersion(int32_t* version, int32_t* minorVersion) = 0;
  /// The languages that have a sort order of their own.
  virtual HRESULT getSortLanguages(std::vector<uint8_t>* languages) = 0;
  /// The open file byte by byte, however damaged it is. On some drives nobody else can read it meanwhile. Nothing may
  /// have the path yet.
  virtual HRESULT copyFileTo(const CXString& path) = 0;
};

struct IDBMisc : IUnknown {
  static constexpr IID kIID = "498FEF41-F33F-11D2-A773-0000C000CDD3"_guid;

  virtual HRESULT markDamagedFromContainer() = 0;
  /// Opens a backup container, without mirroring.
  virtual HRESULT openKindOne(IFileRef* file) = 0;
  /// Takes the write access password as another catalog stores it.
  virtual HRESULT takeOverPassword(const CXString& stored) = 0;
};

/// What the properties dialog shows. Sizes are in kilobytes.
struct IQorDBSettings : IUnknown {
  static constexpr IID kIID = "585A92C1-3B80-11D3-A796-0080AD783086"_guid;

  virtual HRESULT getMemoryFigures(int32_t* usedInTotal, int32_t* usedByCatalog, int32_t* recommended,
                                   int32_t* required) = 0;
  virtual HRESULT getDiskFigures(int32_t* reclaimable, int32_t* freeOnDisk) = 0;
  /// Whether every change is saved before its call returns, or within about a second.
  virtual HRESULT getSaveMode(bool* atOnce) = 0;
  virtual HRESULT setSaveMode(bool atOnce) = 0;
  virtual HRESULT getDeletedRecordCount(int32_t* count) = 0;
  virtual HRESULT isReadOnly(bool* readOnly) = 0;
};

/// Offered by `CLSID_QorDBPropDlgClient`, to show its dialog over a local catalog. Main thread only.
struct IQorPropertiesDialog : IUnknown {
  static constexpr IID kIID = "7C1E5A42-93D6-4B0F-A8E1-2F64C9B3D715"_guid;

  virtual HRESULT show(IQorDBSettings* settings, intptr_t owner) = 0;
};

/// Offered by the layout for new catalogs.
struct IDefaultLayoutSetup : IUnknown {
  static constexpr IID kIID = "14EEA5D1-FBEB-11D2-A776-0000C000CDD3"_guid;

  virtual HRESULT resetToBuiltIn() = 0;
  virtual HRESULT saveLayoutOf(IDatabasePrivate* source) = 0;
  virtual HRESULT isUserDefined(bool* userDefined) = 0;
};

// The commands that create, open, copy and back up catalog files. Each database engine offers them, and the local
// database manager passes them on to the right engine. An out catalog is null on failure. Whatever asks the user runs
// on the main thread; a cancelled file dialog is a failure without an error. A `progress` may be null.
#pragma once

#include <cstdint>

#include "platform/com/unknown.h"

class CXString;
struct IDatabase;
struct IDatabasePrivate;
struct IFileRef;
struct IProgress;
struct ISuperCollection;

inline constexpr CLSID CLSID_DBManagerLocal = "55156D01-9049-11D2-A74B-0000C000CDD3"_guid;
inline constexpr GUID CATID_DatabaseEngine = "0911F461-F898-11D2-A775-0000C000CDD3"_guid;

/// Where the user wants to see a catalog.
enum class WindowChoice : int32_t { kNewWindow = 0, kCurrentWindow = 1 };

struct IDBSelector : IUnknown {
  static constexpr IID kIID = "AE43E8E0-4260-11D2-8CB2-0000C000CDD3"_guid;

  virtual HRESULT getSelectorCLSID(CLSID* id) = 0;
  virtual HRESULT getSelectorName(CXString* name) = 0;
  /// The layout that new catalogs start with.
  virtual HRESULT getDefaultLayout(IDatabasePrivate** layout) = 0;
  virtual HRESULT setDefaultLayout(IDatabasePrivate* layout) = 0;
  virtual HRESULT resetDefaultLayout() = 0;
  virtual HRESULT isDefaultLayoutUserDefined(bool* userDefined) = 0;
};

/// Dialogs that only ask for a path, as for a catalog on a server. A cancel is error 1. Where a catalog is copied,
/// cloned or backed up, `*path` may hold its location before. What was entered for that one is then proposed again.
struct IDBSelectorDialogs : IUnknown {
  static constexpr IID kIID = "9AA82890-9045-11D3-BC16-0080AD78309B"_guid;

  virtual HRESULT askNewPath(CXString* path) = 0;
  virtual HRESULT askOpenPath(CXString* path) = 0;
  virtual HRESULT askCopyPath(CXString* path) = 0;
  virtual HRESULT askClonePath(CXString* path) = 0;
  /// The built-in engine has no such dialog, and fails without an error.
  virtual HRESULT askRestorePaths(CXString* backupPath, CXString* path) = 0;
  /// `options` is the text for `backupCatalogSilent`.
  virtual HRESULT askBackupPath(CXString* path, CXString* options, bool* minimal) = 0;
};

/// The same with a button that browses the disks of the server whose remote file manager is `owner`.
struct IDBSelectorDialogs2 : IUnknown {
  static constexpr IID kIID = "58949120-8C05-4992-BB1B-32E85FA8BC77"_guid;

  virtual HRESULT askNewPath(IUnknown* owner, CXString* path) = 0;
  virtual HRESULT askOpenPath(IUnknown* owner, CXString* path) = 0;
  virtual HRESULT askCopyPath(IUnknown* owner, CXString* path) = 0;
  virtual HRESULT askClonePath(IUnknown* owner, CXString* path) = 0;
  virtual HRESULT askBackupPath(IUnknown* owner, CXString* path, CXString* options, bool* minimal) = 0;
};

struct IDBCommands : IUnknown {
  static constexpr IID kIID = "B08AD980-425A-11D2-8CB2-0000C000CDD3"_guid;

  virtual HRESULT newCatalog(IDatabase** catalog) = 0;
  virtual HRESULT openCatalog(IDatabase** catalog) = 0;
  /// The built-in engine opens a backup like any catalog, and fails here without an error.
  virtual HRESULT restoreCatalog(IDatabase** catalog) = 0;
  /// A new, empty catalog with the tables and fields of `source`.
  virtual HRESULT cloneCatalog(IDatabase* source, IDatabase** catalog) = 0;
  virtual HRESULT backupCatalog(IDatabase* source) = 0;
  virtual HRESULT copyCatalog(IDatabase* source) = 0;
  /// Offers to convert a file that needs it.
  virtual HRESULT openCatalogFile(IFileRef* file, IDatabase** catalog) = 0;
  virtual HRESULT checkCatalogFile(IFileRef* file, bool* canOpen) = 0;
};

struct IDBCommands2 : IUnknown {
  static constexpr IID kIID = "589BC719-27A3-46B5-8E08-37B9093A346C"_guid;

  /// With a null `window` the user is not asked for one.
  virtual HRESULT newCatalog(IDatabase** catalog, WindowChoice* window) = 0;
  virtual HRESULT openCatalog(IDatabase** catalog, WindowChoice* window) = 0;
};

struct IDBCommands3 : IUnknown {
  static constexpr IID kIID = "EE316316-EC25-43A5-930F-30AC5955A094"_guid;

  /// Asks the persistence manager for the catalog that could last not be opened, as when it is open already.
  virtual HRESULT reopenFailedCatalog(IDatabase** catalog) = 0;
};

/// An engine's commands without dialogs.
struct IDBCmdsSilentSpecific : IUnknown {
  static constexpr IID kIID = "84636341-D2E0-11D2-A76A-0000C000CDD3"_guid;

  /// With an empty `templatePath` the catalog gets the default layout.
  virtual HRESULT newCatalogSilent(const CXString& templatePath, const CXString& path, IDatabase** catalog) = 0;
  virtual HRESULT openCatalogSilent(const CXString& path, IDatabase** catalog) = 0;
  virtual HRESULT convertCatalogSilent(const CXString& sourcePath, const CXString& path, IDatabase** catalog) = 0;
  virtual HRESULT cloneCatalogSilent(IDatabase* source, const CXString& path, IDatabase** catalog) = 0;
  /// `options` holds the word "full" or "minimal".
  virtual HRESULT backupCatalogSilent(IDatabase* source, const CXString& path, const CXString& options) = 0;
  virtual HRESULT copyCatalogSilent(IDatabase* source, const CXString& path, IProgress* progress) = 0;
};

/// The same of the built-in engine, by file reference.
struct IQorDBCommandsSilent : IUnknown {
  static constexpr IID kIID = "DE25AD50-4323-11D2-8CB2-0000C000CDD3"_guid;

  /// `templateFile` may be null.
  virtual HRESULT createCatalog(IFileRef* templateFile, IFileRef* file, IDatabase** catalog) = 0;
  virtual HRESULT openCatalogRef(IFileRef* file, IDatabase** catalog) = 0;
  /// A cancel succeeds with a null catalog.
  virtual HRESULT convertCatalog(IFileRef* source, IFileRef* file, IProgress* progress, IDatabase** catalog) = 0;
  virtual HRESULT cloneCatalogRef(IDatabase* source, IFileRef* file, IDatabase** catalog) = 0;
  virtual HRESULT minimalBackup(IDatabase* source, IFileRef* file, IProgress* progress) = 0;
  virtual HRESULT fullBackup(IDatabase* source, IFileRef* file, IProgress* progress) = 0;
  virtual HRESULT copyCatalogRef(IDatabase* source, IFileRef* file, IProgress* progress) = 0;
};

/// The local database manager's silent commands. `engine` is a display name; empty for the default engine. Catalogs
/// come as the engine made them, neither prepared nor migrated.
struct IDBCommandsSilent : IUnknown {
  static constexpr IID kIID = "B0CACA41-E120-11D2-A76E-0000C000CDD3"_guid;

  virtual HRESULT newCatalogSilent(const CXString& engine, const CXString& templatePath, const CXString& path,
                                   IDatabase** catalog) = 0;
  virtual HRESULT openCatalogSilent(const CXString& engine, const CXString& path, IDatabase** catalog) = 0;
  virtual HRESULT convertCatalogSilent(const CXString& engine, const CXString& sourcePath, const CXString& path,
                                       IDatabase** catalog) = 0;
  virtual HRESULT cloneCatalogSilent(const CXString& engine, IDatabase* source, const CXString& path,
                                     IDatabase** catalog) = 0;
  virtual HRESULT backupCatalogSilent(const CXString& engine, IDatabase* source, const CXString& path,
                                      const CXString& options) = 0;
  virtual HRESULT copyCatalogSilent(const CXString& engine, IDatabase* source, const CXString& path) = 0;
  /// Error 67 when no such engine is installed.
  virtual HRESULT getSelectorName(const CLSID& engine, CXString* name) = 0;
  virtual HRESULT resetDefaultLayout() = 0;
  virtual HRESULT isDefaultLayoutUserDefined(bool* userDefined) = 0;
};

struct IDBSuperCollection : IUnknown {
  static constexpr IID kIID = "556A4668-C499-4C4F-A36D-467CBB7D48B6"_guid;

  /// An empty collection for several catalogs.
  virtual HRESULT newSuperCollection(ISuperCollection** collection) = 0;
};

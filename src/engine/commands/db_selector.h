// The engine's catalog commands. It gathers file names and shows dialogs; the work is done by a catalog object, which
// replaces an existing file only with a complete one, and never while it is open. The silent commands are safe to call
// from any thread.
#pragma once

#include "engine/layout/default_layout_link.h"
#include "interfaces/database/db_commands.h"
#include "platform/com/com_object.h"

// The commands come in layers: the ask methods only return a path the user typed, the interactive
// commands show a file dialog, the silent ones take paths as text, and the rest take a file
// reference. An interactive command ends in one of the last kind: newCatalog asks for a file and
// hands it to createCatalog, and backupCatalog hands its file to fullBackup.
class CDBSelector final : public ComObject<IDBSelector, IDBSelectorDialogs, IDBCommands, IDBCmdsSilentSpecific,
                                           IDBCommands2, IDBSelectorDialogs2, IDBCommands3, IQorDBCommandsSilent> {
 public:
  HRESULT getSelectorCLSID(CLSID* id) override;
  HRESULT getSelectorName(CXString* name) override;
  // The leading :: matters in these four methods. Without it the name would be looked up in the
  // class first and find the member itself instead of the free function.
  HRESULT getDefaultLayout(IDatabasePrivate** layout) override { return toResult(::getDefaultLayout(layout)); }
  HRESULT setDefaultLayout(IDatabasePrivate* layout) override { return toResult(::setDefaultLayout(layout)); }
  HRESULT resetDefaultLayout() override { return toResult(::resetDefaultLayout()); }
  HRESULT isDefaultLayoutUserDefined(bool* userDefined) override {
    return toResult(::isDefaultLayoutUserDefined(userDefined));
  }

  // Without an owner the path dialog has no file manager, so its Browse button stays hidden and
  // the user can only type the path.
  HRESULT askNewPath(CXString* path) override { return askNewPath(nullptr, path); }
  HRESULT askOpenPath(CXString* path) override { return askOpenPath(nullptr, path); }
  HRESULT askCopyPath(CXString* path) override { return askCopyPath(nullptr, path); }
  HRESULT askClonePath(CXString* path) override { return askClonePath(nullptr, path); }
  // Fails without touching either string and without reporting an error, in line with
  // restoreCatalog.
  HRESULT askRestorePaths(CXString*, CXString*) override { return E_FAIL; }
  HRESULT askBackupPath(CXString* path, CXString* options, bool* minimal) override {
    return askBackupPath(nullptr, path, options, minimal);
  }
  HRESULT askNewPath(IUnknown* owner, CXString* path) override;
  HRESULT askOpenPath(IUnknown* owner, CXString* path) override;
  HRESULT askCopyPath(IUnknown* owner, CXString* path) override;
  HRESULT askClonePath(IUnknown* owner, CXString* path) override;
  HRESULT askBackupPath(IUnknown* owner, CXString* path, CXString* options, bool* minimal) override;

  // A null window means that the file dialog offers no choice of window, and that the remembered
  // choice is neither read nor changed.
  HRESULT newCatalog(IDatabase** catalog) override { return newCatalog(catalog, nullptr); }
  HRESULT openCatalog(IDatabase** catalog) override { return openCatalog(catalog, nullptr); }
  HRESULT newCatalog(IDatabase** catalog, WindowChoice* window) override;
  HRESULT openCatalog(IDatabase** catalog, WindowChoice* window) override;
  // Sets the result to null and fails. No dialog is shown.
  HRESULT restoreCatalog(IDatabase** catalog) override;
  HRESULT cloneCatalog(IDatabase* source, IDatabase** catalog) override;
  HRESULT backupCatalog(IDatabase* source) override;
  HRESULT copyCatalog(IDatabase* source) override;
  HRESULT openCatalogFile(IFileRef* file, IDatabase** catalog) override;
  HRESULT checkCatalogFile(IFileRef* file, bool* canOpen) override;
  HRESULT reopenFailedCatalog(IDatabase** catalog) override;

  HRESULT newCatalogSilent(const CXString& templatePath, const CXString& path, IDatabase** catalog) override;
  HRESULT openCatalogSilent(const CXString& path, IDatabase** catalog) override;
  HRESULT convertCatalogSilent(const CXString& sourcePath, const CXString& path, IDatabase** catalog) override;
  HRESULT cloneCatalogSilent(IDatabase* source, const CXString& path, IDatabase** catalog) override;
  HRESULT backupCatalogSilent(IDatabase* source, const CXString& path, const CXString& options) override;
  HRESULT copyCatalogSilent(IDatabase* source, const CXString& path, IProgress* progress) override;

  // A null template is allowed here: the interactive newCatalog passes one.
  HRESULT createCatalog(IFileRef* templateFile, IFileRef* file, IDatabase** catalog) override;
  HRESULT openCatalogRef(IFileRef* file, IDatabase** catalog) override;
  HRESULT convertCatalog(IFileRef* source, IFileRef* file, IProgress* progress, IDatabase** catalog) override;
  HRESULT cloneCatalogRef(IDatabase* source, IFileRef* file, IDatabase** catalog) override;
  HRESULT minimalBackup(IDatabase* source, IFileRef* file, IProgress* progress) override;
  HRESULT fullBackup(IDatabase* source, IFileRef* file, IProgress* progress) override;
  HRESULT copyCatalogRef(IDatabase* source, IFileRef* file, IProgress* progress) override;

 private:
  // Asks whether to convert the file, then where to put the new catalog, and converts it. It shows
  // dialogs, so a silent command must not call it. On a cancel it fails and leaves the catalog
  // pointer as the caller set it.
  HRESULT offerConversion(IFileRef* file, IDatabase** catalog);

  CDefaultLayoutLink defaultLayout_;
};

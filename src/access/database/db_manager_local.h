// The workstation's catalog commands. Each goes to the right database engine, and a catalog that an interactive one
// gives is prepared or migrated and wrapped. The silent commands are safe to call from any thread.
#pragma once

#include <functional>
#include <mutex>

#include "access/database/installed_selectors.h"
#include "platform/com/com_object.h"

class CDBManagerLocal final
    : public ComObject<IDBCommands, IDBCommandsSilent, IDBSuperCollection, IDBCommands2, IDBCommands3> {
 public:
  HRESULT newCatalog(IDatabase** catalog) override;
  HRESULT openCatalog(IDatabase** catalog) override;
  HRESULT restoreCatalog(IDatabase** catalog) override;
  HRESULT cloneCatalog(IDatabase* source, IDatabase** catalog) override;
  HRESULT backupCatalog(IDatabase* source) override;
  HRESULT copyCatalog(IDatabase* source) override;
  HRESULT openCatalogFile(IFileRef* file, IDatabase** catalog) override;
  HRESULT checkCatalogFile(IFileRef* file, bool* canOpen) override;

  HRESULT newCatalog(IDatabase** catalog, WindowChoice* window) override;
  HRESULT openCatalog(IDatabase** catalog, WindowChoice* window) override;
  HRESULT reopenFailedCatalog(IDatabase** catalog) override;

  HRESULT newCatalogSilent(const CXString& engine, const CXString& templatePath, const CXString& path,
                           IDatabase** catalog) override;
  HRESULT openCatalogSilent(const CXString& engine, const CXString& path, IDatabase** catalog) override;
  HRESULT convertCatalogSilent(const CXString& engine, const CXString& sourcePath, const CXString& path,
                               IDatabase** catalog) override;
  HRESULT cloneCatalogSilent(const CXString& engine, IDatabase* source, const CXString& path,
                             IDatabase** catalog) override;
  HRESULT backupCatalogSilent(const CXString& engine, IDatabase* source, const CXString& path,
                              const CXString& options) override;
  HRESULT copyCatalogSilent(const CXString& engine, IDatabase* source, const CXString& path) override;
  HRESULT getSelectorName(const CLSID& engine, CXString* name) override;
  HRESULT resetDefaultLayout() override;
  HRESULT isDefaultLayoutUserDefined(bool* userDefined) override;

  HRESULT newSuperCollection(ISuperCollection** collection) override;

 private:
  enum class Outcome { kNewCatalog, kOpenedCatalog };
  template <class Commands>
  using Command = std::function<HRESULT(Commands* commands, IDatabase** catalog)>;

  /// Asks the user when more than one engine is usable.
  std::optional<CLSID> chooseEngine();
  /// Leaves `*engine` alone when none recognises the file.
  bool findEngineFor(IFileRef* file, std::optional<CLSID>* engine);
  template <class Commands>
  CInterfacePtr<Commands> commandsOf(std::optional<CLSID> engine);
  CInterfacePtr<IDBCmdsSilentSpecific> silentCommands(const CXString& engine, CLSID* id = nullptr);
  template <class Commands>
  HRESULT obtainCatalog(std::optional<CLSID> engine, Outcome outcome, IDatabase** catalog, Command<Commands> command);
  void rememberFailedEngine(const CLSID& engine);

  CInstalledSelectors selectors_;
  std::mutex lock_;
  CLSID failedEngine_;
};

// The start and end of the application classes, and the components that all of them share.
//
// The host calls `initModule` and `exitModule` on its main thread, while no other thread uses the library. In between,
// any thread may read the members.
#pragma once

#include <cstdint>

#include "base/text/cxstring.h"
#include "interfaces/database/db_commands.h"
#include "interfaces/database/db_persistence_mgr.h"
#include "interfaces/network/connection_manager.h"
#include "interfaces/options/options_mgr.h"
#include "interfaces/values/components_factory.h"
#include "platform/com/interface_ptr.h"

class CCatalogerManager;
class CPictaraSession;

class CPictara {
 public:
  static bool initModule();
  static bool exitModule();
  /// For a host that runs a connection manager of its own. It gets no cataloger, persistence or database manager.
  static bool initModuleFromServer(IConnectionManager* connections);
  static bool exitModuleFromServer();

  /// Neither takes a reference. Both make their object when first asked.
  static IComponentsFactory* peekIComponentsFactory();
  static CPictaraSession* peekLocalPictaraSession();
  static const osFileSpec* GetModuleSpec() { return &g_moduleSpec; }

  /// Blocks of the C heap. A failure leaves `*block` alone.
  static bool PictaraAlloc(void** block, uint32_t size);
  static bool PictaraFree(void* block);

  /// The word of the query language for a kind of token, in the language in force; false for an unknown kind.
  static bool findToken(int32_t kind, CXString& text);

  static bool g_bInited;
  static CInterfacePtr<IComponentsFactory> g_pIComFac;
  static CInterfacePtr<IConnectionManager> g_pIConnectionManager;
  static CInterfacePtr<IDBPersistenceMgr> g_pIDBPersistenceMgr;
  static CInterfacePtr<IDBCommands> g_pILocalDBMgrCommands;
  static CInterfacePtr<IDBCommands2> g_pILocalDBMgrCommands2;
  /// Made by the first local session.
  static CInterfacePtr<IOptionsMgr> g_pIOptionsMgr;
  static CCatalogerManager g_catalogerManager;
  static osFileSpec g_moduleSpec;
  static uint8_t g_LanguageID;
};

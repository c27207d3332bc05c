// What the application gives the database engine, which lies below it. The application sets these
// while it starts and clears them when it ends. Safe to call from any thread.
#pragma once

#include "base/text/cxstring.h"
#include "interfaces/database/db_persistence_mgr.h"
#include "platform/com/interface_ptr.h"

/// Lets the user choose a file on a server, starting at `*path`. False for a cancel.
using ServerFileChooser = bool (*)(IUnknown* remoteFileManager, const CXString& title, CXString* path);

void setServerFileChooser(ServerFileChooser chooser);
ServerFileChooser serverFileChooser();

void setPersistenceManager(IDBPersistenceMgr* manager);
CInterfacePtr<IDBPersistenceMgr> persistenceManager();

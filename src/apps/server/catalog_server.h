// The life of a serving process: everything that clients reach, from the open port to the last catalog. Main thread
// only.
#pragma once

#include "interfaces/database/db_manager_server.h"
#include "interfaces/network/connection_manager.h"
#include "platform/com/interface_ptr.h"

class CatalogServer {
 public:
  CatalogServer() = default;
  CatalogServer(const CatalogServer&) = delete;
  CatalogServer& operator=(const CatalogServer&) = delete;
  /// Closes what is still open.
  ~CatalogServer();

  bool start();

  /// To be called now and then: who knows only a former password of the administrator must not go on as him.
  void followAdministratorsPassword();

  void stop(ServerStop mode) { databases_->stop(mode); }
  bool hasOpenCatalogs() const;

 private:
  bool connect();
  bool openCatalogs();
  bool letClientsIn();

  CInterfacePtr<IConnectionManager> connections_;
  CInterfacePtr<IDBManagerServer> databases_;
  CXString administratorsPassword_;  ///< As it is stored.
};

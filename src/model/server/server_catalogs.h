// The catalogs that a server offers. It keeps no copy: every question goes to the server. Safe to call from any thread.
#pragma once

#include "base/text/cxstring.h"
#include "model/server/server_child.h"

class COrvidPackage;
class CServerCatalog;

class CServerCatalogs final : public ServerChild {
 public:
  CServerCatalogs() : ServerChild("ServerCatalogs") {}

  bool initialize(IRef* parent, CPictaraSession* session, CServer* server);
  uint32_t hashCode() const;
  bool equals(const CServerCatalogs* other) const { return other && other->peekCServer() == peekCServer(); }

  bool countServerCatalog(int32_t* count);
  bool getServerCatalog(int32_t index, CServerCatalog** catalog);
  bool getServerCatalog(const CXString& name, CServerCatalog** catalog);
  bool getServerCatalog(COrvidPackage* reference, CServerCatalog** catalog);
  /// The first does not ask whether there is such a catalog; the second does.
  bool getServerCatalogByID(int32_t id, CServerCatalog** catalog);
  bool getServerCatalogByID1(int32_t id, CServerCatalog** catalog);

  // ---- For the server's administrator

  bool addServerCatalog(const CXString& specification, const GUID& engine, CServerCatalog** catalog);
  /// `name` may be empty.
  bool newServerCatalog(const CXString& specification, const CXString& name, const GUID& engine,
                        CServerCatalog** catalog);
  bool restoreServerCatalog(const CXString& specification, const CXString& backup, const GUID& engine,
                            CServerCatalog** catalog);
  /// These three close the catalog at once, for every user.
  bool removeServerCatalog(int32_t index);
  bool removeServerCatalog1(const CXString& name);
  bool removeServerCatalogByID(int32_t id);

 private:
  /// Empty, with the reason reported, unless the user is its administrator.
  CRefPtr<CServer> administeredServer() const;
  bool checkForCatalogByID(int32_t id);
  bool getIDFromIndex(int32_t index, int32_t* id);
  bool getIDFromName(const CXString& name, int32_t* id);
  bool getIDFromPack(COrvidPackage* reference, int32_t* id);
};

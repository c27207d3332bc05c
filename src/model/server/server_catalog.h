// One catalog of a server, known by its ID there. Every question goes to the server. Safe to call from any thread.
#pragma once

#include "base/text/cxstring.h"
#include "model/server/server_child.h"

class CCatalogCollection;

class CServerCatalog final : public ServerChild {
 public:
  CServerCatalog() : ServerChild("ServerCatalog") {}

  bool initialize(IRef* parent, CPictaraSession* session, CServer* server, int32_t id);
  bool getID(int32_t* id) const;
  uint32_t hashCode() const;
  bool equals(const CServerCatalog* other) const;

  /// `writePassword` may be null.
  bool open(const CXString* writePassword, CCatalogCollection** collection);
  /// Both fail without an error when the server no longer has the catalog.
  bool getName(CXString* name);
  bool getIsDamaged(bool* damaged);
  bool getIsShared(bool* shared);
  bool setIsShared(bool shared);
  bool getIsPublishedToInternet(bool* published);
  bool setIsPublishedToInternet(bool published);

 private:
  bool findEntry(CXString* name, bool* damaged);
  /// Empty, with the reason reported, unless the user may change the catalog's settings.
  CRefPtr<CServer> serverToModify();

  int32_t id_ = -1;
};

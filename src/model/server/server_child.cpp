#include "model/server/server_child.h"

#include "base/error/error.h"
#include "model/server/server.h"
#include "model/session/pictara_session.h"
#include "services/classes_error.h"

ServerChild::ServerChild(const char* className) : CObjectHeap(className) {}

ServerChild::~ServerChild() = default;

void ServerChild::reset() { attach(nullptr, nullptr, nullptr); }

void ServerChild::attach(IRef* parent, CPictaraSession* session, CServer* server) {
  parent_.set(parent);
  server_.set(server);
  session_.set(session);
}

bool ServerChild::getPictaraSession(CPictaraSession** session) const {
  return server() && giveRef(session_.get(), session);
}

bool ServerChild::getParent(IRef** parent) const {
  giveRef(parent_.get(), parent);
  return true;
}

CServer* ServerChild::peekCServer() const { return server_.peek(); }

CRefPtr<CServer> ServerChild::server() const {
  auto server = server_.get();
  if (!server) reportError(ClassesError::kNotOpen);
  return server;
}

uint32_t ServerChild::serverSerial() const {
  const auto server = server_.get();
  return server ? server->getSerial() : 0;
}

// What the objects that stand for a part of a server have in common. Safe to call from any thread. After `reset`,
// operations fail with error 3003.
#pragma once

#include "platform/com/shared_ref.h"
#include "services/heap/object_heap.h"

class CPictaraSession;
class CServer;

class ServerChild : public CObjectHeap {
 public:
  void reset() override;

  bool getPictaraSession(CPictaraSession** session) const;
  bool getParent(IRef** parent) const;
  CServer* peekCServer() const;

 protected:
  explicit ServerChild(const char* className);
  ~ServerChild() override;

  void attach(IRef* parent, CPictaraSession* session, CServer* server);
  /// Empty, with the error reported, when there is none.
  CRefPtr<CServer> server() const;
  /// 0 when there is none.
  uint32_t serverSerial() const;

 private:
  SharedRef<CPictaraSession> session_;
  SharedRef<CServer> server_;
  SharedRef<IRef> parent_;
};

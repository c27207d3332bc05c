// Watches how busy a server is, over a connection of its own. One thread at a time; the listener is called on the
// thread that brings the news.
#pragma once

#include "platform/com/shared_ref.h"
#include "services/heap/object_heap.h"
#include "services/heap/weak_ref.h"
#include "services/sinks/server_sinks.h"

class CServer;
struct IServerDatabases;

class CActivityMonitor final : public CObjectHeap {
 public:
  CActivityMonitor();
  ~CActivityMonitor() override;

  bool initialize(CServer* server);
  void reset() override;
  /// Fails when there is none.
  bool getServer(CServer** server) const { return SUCCEEDED(server_.handOut(server)); }
  /// Whether the user may monitor the catalog. A refusal is reported.
  bool hasPermission(const CXString& catalogName);
  /// In place of the previous one; null removes it.
  bool registerActivityListener(INotifyActivity* listener);

 private:
  static void activityChanged(void* context, double activity);

  CRefPtr<CServer> server_;
  CInterfacePtr<IServerDatabases> connection_;
  SharedRef<INotifyActivity> listener_;
  SinkRegistration<CNotifyActivity> sink_;
  WeakSelf<CActivityMonitor> self_{this};
};

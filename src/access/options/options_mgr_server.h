// One connection's way to the server's options manager. Messages come on several threads at once.
#pragma once

#include <mutex>
#include <set>

#include "access/remote/server_target_list.h"
#include "interfaces/options/options_mgr.h"
#include "platform/com/com_object.h"
#include "platform/com/shared_ref.h"

class COptionsMgrServer final : public ComObject<IMessageSink, ISetBaseObject, INotifyPrefsChanged> {
 public:
  HRESULT setBaseObject(IUnknown* object) override;

  HRESULT handleMessage(IUserInfo* user, int32_t code, IPack* request, ITarget* sender, IPack** reply,
                        IMessageSink** newSink) override;
  HRESULT setConnectionManager(IUnknown*) override { return S_OK; }

  /// Never tells a client about the options of another user.
  HRESULT prefsChanged(const CXString& changedPath, const CXString& registeredPath) override;

 private:
  HRESULT close();
  /// Only short paths, and not too many of them, as the server keeps them in memory.
  bool noteFollowed(const CXString& path);
  void noteLeft(const CXString& path);

  SharedRef<IOptionsMgr> options_;
  CServerTargetList clients_;
  std::mutex followedLock_;
  std::set<CXString> followed_;
};

// The options that a server keeps for its user, and the sets that it shares. Safe to call from any thread; a call waits
// for the server. Listeners are called on the thread that reads the connection.
#pragma once

#include <set>

#include "access/options/notify_options_mgr.h"
#include "access/remote/client_target_list.h"

class COptionsMgrClient final : public ComObject<IOptionsMgr, IOptionsMgr2, IOptionsMgr3, INotifyOptionsMgr,
                                                 IMessageSink, IOptionsMgrClient, IMessageClient>,
                                private CClientTargetList {
 public:
  COptionsMgrClient() : CGDBObject("OptionsManagerClient") {}

  HRESULT attachTarget(ITarget* target) override;

  HRESULT getOptions(const CXString& userName, IPack** options, uint32_t* changeCounter) override;
  HRESULT putOptions(const CXString& userName, IPack* options) override;
  HRESULT setLRU(const CXString& userName, IPack* recentValues) override;
  HRESULT removeUser(const CXString&) override { return E_NOTIMPL; }
  HRESULT copySet(const CXString& userName, FourCC kind, const CXString& source, const CXString& newName,
                  bool shared) override;
  HRESULT renameSet(const CXString& userName, FourCC kind, const CXString& oldName, const CXString& newName) override;
  HRESULT deleteSet(const CXString& userName, FourCC kind, const CXString& name) override;
  HRESULT newSet(const CXString& userName, FourCC kind, const CXString& name, bool shared, IPack* set) override;
  /// Answers from what it knows for 15 seconds, unless it has heard of a change.
  HRESULT hasChangedSince(const CXString& userName, uint32_t changeCounter, bool* changed) override;

  HRESULT getOptionAtPath(const CXString& path, IPack** value) override { return getUserOptionAtPath({}, path, value); }
  HRESULT setOptionAtPath(const CXString& path, IPack* value) override { return setUserOptionAtPath({}, path, value); }
  HRESULT getUserOptionAtPath(const CXString& userName, const CXString& path, IPack** value) override;
  HRESULT setUserOptionAtPath(const CXString& userName, const CXString& path, IPack* value) override;

  HRESULT addListener(const CXString& path, INotifyPrefsChanged* listener) override;
  HRESULT removeListener(const CXString& path, INotifyPrefsChanged* listener) override;
  HRESULT removeListenerEverywhere(INotifyPrefsChanged* listener) override;

  HRESULT importOptionsPack(IPack* options) override;
  HRESULT setLanguage(uint8_t language) override;

  HRESULT handleMessage(IUserInfo* user, int32_t code, IPack* pack, ITarget* sender, IPack** reply,
                        IMessageSink** newSink) override;
  HRESULT setConnectionManager(IUnknown*) override { return S_OK; }

 private:
  using Clock = std::chrono::steady_clock;

  CInterfacePtr<ITarget> connectedTarget() const;
  /// With `reply`, the server must answer with a pack.
  bool send(int32_t code, IPack* request, CInterfacePtr<IPack>* reply = nullptr) const;
  bool learnCounter(IPack* reply, uint32_t* counter);
  /// The next `hasChangedSince` asks the server.
  void expectChange();
  void leaveUnusedPaths();

  mutable std::mutex lock_;
  uint32_t lastCounter_ = kOptionsNeverRead;
  std::optional<Clock::time_point> lastCheck_;
  CNotifyOptionsMgr listeners_;
  std::set<CXString> watchedPaths_;  ///< For which the stub listens.
};

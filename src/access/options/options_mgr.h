// The options store as a component: for the process's own user through its interfaces, and for remote users, within
// their rights, as a message sink. Safe to call from any thread. Listeners and the host are called with no lock held.
#pragma once

#include <atomic>
#include <chrono>

#include "access/options/notify_options_mgr.h"
#include "access/options/option_store.h"
#include "access/options/options_protocol.h"
#include "interfaces/network/target.h"
#include "interfaces/network/user_info.h"
#include "interfaces/notify/update_source.h"
#include "platform/com/com_object.h"
#include "platform/com/shared_ref.h"

class COptionsMgr final
    : public ComObject<IOptionsMgr, IOptionsMgr2, IOptionsMgr3, IOptionsMgr4, IOptionsMgr5, INotifyOptionsMgr,
                       IHostedOptionsMgr, IMessageSink, INotifyIdle, IUserAuthentication> {
 public:
  COptionsMgr();

  /// Keeps a copy of the options that a server has sent, as those of the machine's user.
  static bool storeFetchedOptions(IPack* options);

  HRESULT getOptions(const CXString& userName, IPack** options, uint32_t* changeCounter) override;
  HRESULT putOptions(const CXString& userName, IPack* options) override;
  HRESULT setLRU(const CXString& userName, IPack* recentValues) override;
  HRESULT removeUser(const CXString& userName) override;
  HRESULT copySet(const CXString& userName, FourCC kind, const CXString& source, const CXString& newName,
                  bool shared) override;
  HRESULT renameSet(const CXString& userName, FourCC kind, const CXString& oldName, const CXString& newName) override;
  HRESULT deleteSet(const CXString& userName, FourCC kind, const CXString& name) override;
  HRESULT newSet(const CXString& userName, FourCC kind, const CXString& name, bool shared, IPack* set) override;
  HRESULT hasChangedSince(const CXString& userName, uint32_t changeCounter, bool* changed) override;

  HRESULT getOptionAtPath(const CXString& path, IPack** value) override;
  HRESULT setOptionAtPath(const CXString& path, IPack* value) override;

  HRESULT getUserOptionAtPath(const CXString& userName, const CXString& path, IPack** value) override;
  HRESULT setUserOptionAtPath(const CXString& userName, const CXString& path, IPack* value) override;

  HRESULT flush() override;
  HRESULT getOptionsFileRef(const CXString& userKey, const CXString& fileName, bool shared, IFileRef** file) override;

  HRESULT importSettingsSetsFromFolder(const CXString& folder, SetMergeMode mode) override;
  HRESULT importSettingsSets(IPack* sets, SetMergeMode mode) override;
  HRESULT copyUserOptions(const CXString& sourceKey, const CXString& newKey) override;
  HRESULT createRoleFolder(const CXString& roleKey) override;
  HRESULT deleteRoleFolder(const CXString& roleKey) override;
  HRESULT renameRoleFolder(const CXString& oldKey, const CXString& newKey) override;

  HRESULT addListener(const CXString& path, INotifyPrefsChanged* listener) override;
  HRESULT removeListener(const CXString& path, INotifyPrefsChanged* listener) override;
  HRESULT removeListenerEverywhere(INotifyPrefsChanged* listener) override;

  HRESULT setHost(IOptionsHost* host) override;

  HRESULT onIdle(bool* moreWork) override;
  HRESULT logIn(const CXString& userName, const CXString& password, bool* administrator) override;

  // Remote requests: options_requests.cpp
  HRESULT handleMessage(IUserInfo* user, int32_t code, IPack* request, ITarget* sender, IPack** reply,
                        IMessageSink** newSink) override;
  HRESULT setConnectionManager(IUnknown* /*manager*/) override { return S_OK; }

 private:
  using Caller = options::Caller;
  using Scope = options::Scope;
  using Clock = std::chrono::steady_clock;

  void finalRelease() override;

  // Changes, with their announcements.
  bool putOptionsFor(const Caller& caller, IPack* options);
  bool setAtPathFor(const Caller& caller, const CXString& path, IPack* value);
  bool importFor(const Caller& caller, PackView sets, SetMergeMode mode);
  bool copySetFor(const Caller& caller, FourCC kind, const CXString& source, const CXString& name, bool shared);
  bool newSetFor(const Caller& caller, FourCC kind, const CXString& name, bool shared, IPack* set);
  bool renameSetFor(const Caller& caller, FourCC kind, const CXString& oldName, const CXString& name);
  bool deleteSetFor(const Caller& caller, FourCC kind, const CXString& name);
  void announceSets(const Caller& caller, FourCC kind, Scope scope);

  bool serve(const Caller& caller, OptionsRequest code, IPack* request, IPack* reply);
  bool serveSetRequest(const Caller& caller, OptionsRequest code, IPack* request);
  bool unloadDisconnectedUsers();

  options::OptionStore store_;
  CNotifyOptionsMgr listeners_;
  SharedRef<IOptionsHost> host_;
  std::atomic<Clock::time_point> nextIdleSave_{};
  const bool writeThrough_;
};

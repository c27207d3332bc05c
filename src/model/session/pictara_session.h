// One user's working context: who the user is, the user's options, and an environment for each asset handling set.
// The process has one local session, and one for each log-on to a server. Safe to call from any thread. A closed
// session fails without an error. Objects that are handed out carry a reference, except for environments.
#pragma once

#include <atomic>
#include <functional>
#include <memory>
#include <vector>

#include "base/containers/sparse_array.h"
#include "base/memory/handle.h"
#include "base/text/cxstring.h"
#include "base/thread/locks.h"
#include "platform/com/shared_ref.h"
#include "services/heap/object_heap.h"
#include "services/heap/weak_ref.h"

class CCatalogCollection;
class CCatalogingOptions;
class CMultiCatalogCollection;
class CNotifyPrefs;
class CPreferences;
class CUserContext;
struct CAppEnv;
struct ICatalog;
struct INotifyPrefsChanged;
struct IOptionsMgr;
struct IPack;
struct IRecordCache;
struct IServerDatabases;
struct IUserContext;
struct IUserInfo;

/// Of the user's two default asset handling sets, the one for bringing assets and records into a catalog.
inline constexpr int32_t kCatalogingSetKind = 1;

class CPictaraSession final : public CObjectHeap {
 public:
  /// Made when first asked for; null when that fails. No reference is taken.
  static CPictaraSession* peekLocalPictaraSession();
  static void releaseLocalPictaraSession();

  CPictaraSession();
  ~CPictaraSession() override;

  /// Once. Without `user` it is a session of the machine's user. `server` may be null.
  bool initialize(int32_t kind, IUserInfo* user, IServerDatabases* server);
  void reset() override;
  void ClearChilds() override;
  /// Whether the session is open.
  bool checkConsistency() const { return open_; }

  // ---- The user. What is peeked at has no reference taken, and is null once the session has closed.

  int32_t getKind() const { return kind_; }
  CUserContext* peekUserContext() const;
  IUserInfo* peekIUserInfo() const;
  /// Null for the local session.
  IUserContext* peekIUserContext() const;
  IOptionsMgr* peekIOptionsMgr() const;
  /// Null unless the host has set one.
  IRecordCache* peekIRecordCache() const;
  void setRecordCache(IRecordCache* cache);

  bool getLoginName(CXString* name);
  bool getUserUID(CXString* id);
  bool setDefaultLanguage(uint8_t language);
  bool getCatalogingOptions(CCatalogingOptions** options);

  // ---- Collections

  bool newMultiCatalogCollection(CMultiCatalogCollection** collection);
  /// Creates a local catalog file, where there must be none.
  bool newCatalogCollection(const CXString& path, CCatalogCollection** collection);
  bool openCollection(const CXString& path, CMultiCatalogCollection** collection);

  // ---- Options

  bool getPreferences(CPreferences** preferences);
  /// The part of the session's copy of the options at that path: changing it changes the copy.
  bool getOptionsPack(const CXString& path, IPack** pack);
  /// The session's copy follows through the options manager's notification.
  bool saveOptionsPack(const CXString& path, IPack* pack);
  /// The pack stands in for the user's options until `resetOptionsPack`. False while another does.
  bool setTempOptionsPack(IPack* pack);
  bool resetOptionsPack();
  bool isTempOptionsPackSet();
  /// Whether the options have changed since the caller's count, which is brought up to date.
  bool preferencesHaveChanged(uint32_t& changeCount);
  bool wasUserOptionsChanged(uint32_t changeCount);
  bool updatePreferences() { return true; }
  bool addPreferencesListener(const CXString& path, INotifyPrefsChanged* listener);
  bool removePreferencesListener(const CXString& path, INotifyPrefsChanged* listener);
  bool removeAllPreferencesListenerEntries(INotifyPrefsChanged* listener);

  // ---- Asset handling sets. An empty set name stands for the catalog's default set, and `defaultKind` says which of
  // the user's two defaults that is. A `catalog` may be null.

  bool getAppEnv(const CXString& setName, CAppEnv** env, bool optionsOnly = false);
  /// `resolvedName` and `env` may be null.
  bool getAppEnv(const CXString& setName, const CXString& catalogName, CXString* resolvedName, CAppEnv** env,
                 bool optionsOnly = false, int32_t defaultKind = 0);
  /// Also checks that the user may use the set with the catalog.
  bool getAppEnv(const CXString& setName, ICatalog* catalog, CXString* resolvedName, CAppEnv** env,
                 bool optionsOnly = false, int32_t defaultKind = 0);
  bool getDefaultAppEnvByCatalogName(const CXString& catalogName, CAppEnv** env, bool optionsOnly = false,
                                     int32_t defaultKind = 0);
  bool getDefaultAppEnvByICatalog(ICatalog* catalog, CAppEnv** env, bool optionsOnly = false, int32_t defaultKind = 0);
  bool getDefaultAssetHandlingSetForCatalogName(const CXString& catalogName, CXString* setName,
                                                int32_t defaultKind = 0);
  /// The first permitted set when the default one is not permitted.
  bool getDefaultAssetHandlingSetForCatalog(ICatalog* catalog, CXString* setName, int32_t defaultKind = 0);
  bool checkAssetHandlingSetForCatalog(const CXString& setName, ICatalog* catalog, CXString* resolvedName,
                                       int32_t defaultKind = 0);
  /// Has `work` use the modules of a set that is stored nowhere. Nobody else's options change meanwhile.
  bool withHandlingSet(IPack* set, const std::function<bool(CAppEnv& env)>& work);
  /// A pack's binary form, which the caller disposes of; null when the manager keeps no such list.
  bool getRemoteAssetStoreList(Handle* list);

  // ---- The dialogs of plug-ins, which work on a throwaway set with the given options. Main thread only.

  /// `*changedOptions` stays null unless the user has changed something.
  bool showModuleSetupDlg(IPack* moduleOptions, const CLSID& module, IPack** changedOptions);
  bool hasFileFormatSetupDlg(IPack* moduleOptions, const CLSID& module, int32_t format, bool* hasDialog);
  bool showFileFormatSetupDlg(IPack* moduleOptions, const CLSID& module, int32_t format, IPack** changedOptions);
  bool showModuleAboutDlg(const CLSID& module);

 private:
  bool logOnLocally();
  bool logOnRemotely(IUserInfo* user, IServerDatabases* server);
  bool listenToOptions();
  void stopListening();
  bool createUserContext();

  bool getPreferences(CPreferences** preferences, bool childReference);
  /// The pack in force, brought up to date; empty when it cannot be loaded.
  CInterfacePtr<IPack> currentOptions_locked();
  bool loadOptionsPack_locked();
  void preferencesChangedProc(const CXString& path);
  void applyPreferenceUpdates_locked();
  bool reloadPrefsPath_locked(const CXString& path);
  void mirrorGeneralSettings_locked(const CXString& changedPath);

  bool completeAppEnv(const CXString& setName, bool optionsOnly, CAppEnv* env);
  static void reloadModules(const CAppEnv& env);
  void clearAllAppEnvs();
  bool findDefaultSet(const CXString* catalogName, int32_t defaultKind, CXString* setName);
  bool withThrowawaySet(IPack* moduleOptions, const CLSID& module,
                        const std::function<bool(const CXString& setName, CAppEnv& env)>& work);

  std::atomic<bool> open_ = false;
  int32_t kind_ = 0;
  bool deliversOnMainThread_ = false;
  SharedRef<IRecordCache> recordCache_;
  SharedRef<IOptionsMgr> optionsMgr_;
  SharedRef<IUserInfo> userInfo_;
  SharedRef<IUserContext> serverUser_;
  SharedRef<CUserContext> userContext_;
  SharedRef<CNotifyPrefs> sink_;

  /// Taken with no other lock, so that whoever changes the options never waits for the session.
  std::mutex pendingLock_;
  std::vector<CXString> pendingPaths_;

  CZthRecursiveLock lock_;
  CStringIndexedArray_CS<std::unique_ptr<CAppEnv>> environments_;  ///< Names of sets may differ by case alone.
  CInterfacePtr<IPack> options_;
  CInterfacePtr<IPack> temporaryOptions_;
  uint32_t changeCount_ = 0;
  WeakSelf<CPictaraSession> self_{this};
};

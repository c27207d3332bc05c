// The keeper of every user's options and of the shared sets (see option_keys.h). Safe to call from any thread.
// Packs are copied in and out. The local manager ignores `userName` and works for the current user, but in
// `removeUser`.
#pragma once

#include "interfaces/options/option_keys.h"
#include "platform/com/unknown.h"

class CXString;
struct IFileRef;
struct IPack;

/// The object also answers IMessageSink, INotifyIdle and IUserAuthentication.
inline constexpr CLSID CLSID_OptionsMgr = "5DE39344-9027-40B0-815E-2A02C9948331"_guid;
inline constexpr CLSID CLSID_OptionsMgrClient = "69F7ABFB-59CB-42C9-9D35-EA59F495AF55"_guid;

/// What becomes of an imported set whose name is taken.
enum class SetMergeMode : int32_t { kKeep = 0, kReplace = 1, kAddAsCopy = 2 };

/// The counter of a caller that has never read the options.
inline constexpr uint32_t kOptionsNeverRead = 0xFFFFFFFF;

struct IOptionsMgr : IUnknown {
  static constexpr IID kIID = "3E991987-3B7A-40D1-BF0B-16EE9DDD04B3"_guid;

  /// The shared sets and the user's own pack. The other operations fail until this one has loaded the store.
  virtual HRESULT getOptions(const CXString& userName, IPack** options, uint32_t* changeCounter) = 0;
  virtual HRESULT putOptions(const CXString& userName, IPack* options) = 0;
  virtual HRESULT setLRU(const CXString& userName, IPack* recentValues) = 0;
  /// Also deletes the user's files.
  virtual HRESULT removeUser(const CXString& userName) = 0;

  virtual HRESULT copySet(const CXString& userName, FourCC kind, const CXString& source, const CXString& newName,
                          bool shared) = 0;
  /// These two take the user's own set of that name, else the shared one.
  virtual HRESULT renameSet(const CXString& userName, FourCC kind, const CXString& oldName,
                            const CXString& newName) = 0;
  virtual HRESULT deleteSet(const CXString& userName, FourCC kind, const CXString& name) = 0;
  virtual HRESULT newSet(const CXString& userName, FourCC kind, const CXString& name, bool shared, IPack* set) = 0;

  virtual HRESULT hasChangedSince(const CXString& userName, uint32_t changeCounter, bool* changed) = 0;
};

struct IOptionsMgr2 : IUnknown {
  static constexpr IID kIID = "9E2C7DF4-3D0C-4E7C-9103-7C1019CA1253"_guid;

  virtual HRESULT getOptionAtPath(const CXString& path, IPack** value) = 0;
  /// Stored in idle time, by `flush`, or when the manager is released.
  virtual HRESULT setOptionAtPath(const CXString& path, IPack* value) = 0;
};

struct IOptionsMgr3 : IUnknown {
  static constexpr IID kIID = "D0047596-34F8-4C8D-B9AC-B15AEB7EEB1F"_guid;

  virtual HRESULT getUserOptionAtPath(const CXString& userName, const CXString& path, IPack** value) = 0;
  virtual HRESULT setUserOptionAtPath(const CXString& userName, const CXString& path, IPack* value) = 0;
};

struct IOptionsMgr4 : IUnknown {
  static constexpr IID kIID = "943B3801-3299-49DC-9443-4C4849C2AF6C"_guid;

  virtual HRESULT flush() = 0;
  /// A file in the shared folder or in the user's, which is created. An empty name gives the folder itself.
  virtual HRESULT getOptionsFileRef(const CXString& userKey, const CXString& fileName, bool shared,
                                    IFileRef** file) = 0;
};

struct IOptionsMgr5 : IUnknown {
  static constexpr IID kIID = "BC338D00-C0B0-40A5-9E43-91EBB7BC4CB1"_guid;

  /// A missing folder changes nothing.
  virtual HRESULT importSettingsSetsFromFolder(const CXString& folder, SetMergeMode mode) = 0;
  virtual HRESULT importSettingsSets(IPack* sets, SetMergeMode mode) = 0;
  /// Collections are not carried over.
  virtual HRESULT copyUserOptions(const CXString& sourceKey, const CXString& newKey) = 0;

  /// A role's folder holds the options that its new users start with. One that holds options is not deleted.
  virtual HRESULT createRoleFolder(const CXString& roleKey) = 0;
  virtual HRESULT deleteRoleFolder(const CXString& roleKey) = 0;
  virtual HRESULT renameRoleFolder(const CXString& oldKey, const CXString& newKey) = 0;
};

struct INotifyPrefsChanged : IUnknown {
  static constexpr IID kIID = "A12709D2-DA12-42D2-A9C8-7A1388D222B6"_guid;

  /// Called on the changing thread, with no lock held.
  virtual HRESULT prefsChanged(const CXString& changedPath, const CXString& registeredPath) = 0;
};

/// A listener hears of changes at or below its path, and is kept alive while it is registered.
struct INotifyOptionsMgr : IUnknown {
  static constexpr IID kIID = "33AD9F69-2A8E-4BB0-B82D-C1CE2D9880FC"_guid;

  virtual HRESULT addListener(const CXString& path, INotifyPrefsChanged* listener) = 0;
  virtual HRESULT removeListener(const CXString& path, INotifyPrefsChanged* listener) = 0;
  virtual HRESULT removeListenerEverywhere(INotifyPrefsChanged* listener) = 0;
};

/// Another set has the name, which may be one that only a colleague sees.
enum class OptionsError : int32_t { kSetNameInUse = 504 };

/// What an options manager needs of the catalog server that it runs in.
struct IOptionsHost : IUnknown {
  static constexpr IID kIID = "5C1D7E0A-93B4-4F62-8A17-D2E6B0F4C935"_guid;

  virtual HRESULT isUserConnected(const CXString& userKey, bool* connected) = 0;
  /// So that the roles which list a shared set follow it.
  virtual HRESULT renameSettingsSetName(FourCC kind, const CXString& oldName, const CXString& newName) = 0;
  virtual HRESULT removeSettingsSetName(FourCC kind, const CXString& name) = 0;
};

struct IHostedOptionsMgr : IUnknown {
  static constexpr IID kIID = "5C1D7E0B-93B4-4F62-8A17-D2E6B0F4C935"_guid;

  /// Held until it is replaced: a host that owns the manager passes null when it shuts down.
  virtual HRESULT setHost(IOptionsHost* host) = 0;
};

/// Offered by the proxy of a server's options manager.
struct IOptionsMgrClient : IUnknown {
  static constexpr IID kIID = "1EEAB197-43A6-4E16-9CE1-92D09FF4B3DE"_guid;

  /// Keeps what `getOptions` has answered as the options of the machine's user.
  virtual HRESULT importOptionsPack(IPack* options) = 0;
  /// In which the server writes to this client. Never fails.
  virtual HRESULT setLanguage(uint8_t language) = 0;
};

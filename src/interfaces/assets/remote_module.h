// How the asset-store manager reaches the modules and assets of catalog servers. An address is "host" or "host:port".
// Calls block until the server has answered.
#pragma once

#include <span>

#include "interfaces/values/file_ref.h"
#include "platform/system/file_system.h"

struct IAssetAccess;
struct IPack;

/// Shares its id with IRemoteHandler: ask only a manager for this one, and only a module for the other.
struct IRemoteModule : IUnknown {
  static constexpr IID kIID = "9C537740-4FFA-11D3-9F0D-0080AD783050"_guid;

  /// Asks the user, also for those of the two further texts that are not null.
  virtual HRESULT ChooseRemoteServer(const CLSID& module, CXString* address, CXString* firstText,
                                     CXString* secondText) = 0;
  virtual HRESULT SendStoreRequest(const CXString& address, const CLSID& module, IDataStream* request,
                                   IDataStream** reply) = 0;
  virtual HRESULT IsModuleOnServer(const CXString& address, const CLSID& module, bool* present) = 0;
  /// The first known server behind `after`, which may be empty. Empty when there is none.
  virtual HRESULT FindServerWithModule(const CLSID& module, const CXString& after, CXString* address) = 0;
};

struct IRemoteModule2 : IUnknown {
  static constexpr IID kIID = "445F833E-6221-11D4-B80A-000502BBDBCD"_guid;

  /// The other form of the address, or the address itself.
  virtual HRESULT ResolveServerAddress(const CXString& name, CXString* address) = 0;
};

struct IRemoteModule3 : IUnknown {
  static constexpr IID kIID = "297ACE04-A43C-11D4-8307-000502BBDBCD"_guid;

  virtual HRESULT IsLocalAddress(const CXString& address, bool* local) = 0;
};

struct IRemoteModule4 : IUnknown {
  static constexpr IID kIID = "4C9A56C0-F8E4-11D4-8915-0060978E387A"_guid;

  virtual HRESULT OpenRemoteStream(const CXString& address, const CLSID& module, IDataStream* request, StreamMode mode,
                                   IDataStream** stream) = 0;
};

/// This and the next ask the known servers in turn. `reference` is an asset's pack in this machine's byte order.
struct IRemoteModule5 : IUnknown {
  static constexpr IID kIID = "EDC45CC3-75B0-4BF2-9E8F-123421C59DBA"_guid;

  virtual HRESULT GetRemoteAssetAccess(IPack* reference, IAssetAccess** asset) = 0;
};

struct IRemoteModule6 : IUnknown {
  static constexpr IID kIID = "8681E971-0E70-11D7-B6F4-0050BAEBA6C7"_guid;

  /// Only IPixmap is served.
  virtual HRESULT GetRemotePreview(IPack* reference, const IID& iid, void** object) = 0;
};

struct IRemoteModule7 : IUnknown {
  static constexpr IID kIID = "399AA424-40E8-4E8A-B8AB-5AA4B060F593"_guid;

  /// Without a catalog it concerns a server permission.
  virtual HRESULT CheckServerPermission(const CXString& address, const CXString& catalog, const CXString& user,
                                        const CXString& permission, bool* granted) = 0;
};

/// Answered by an asset that lies on a server.
struct IRemoteAssetAccess : IUnknown {
  static constexpr IID kIID = "04D70DE2-C537-4E28-B302-EA41C8ED5C64"_guid;

  /// Made by the server's filters. Only IPixmap is served.
  virtual HRESULT GetRemotePreview(const IID& iid, void** object) = 0;
};

struct ServedFileState {
  uint64_t size = 0;
  platform::Timestamp modified{};
  int64_t placeMark = 0;  ///< No other file of any server has it.
};

/// Answered by an asset that is a file on a server, unless that is too old to say more of it.
struct IServedFile : IUnknown {
  static constexpr IID kIID = "D2B7409E-6C35-4A1F-8E90-1F5B63C8A7D4"_guid;

  /// As it was when the server opened it, or when its contents were replaced here.
  virtual HRESULT GetState(ServedFileState* state) = 0;
  /// The file has the old contents until it has all the new ones. Fails when somebody has changed it since it was read
  /// here.
  virtual HRESULT ReplaceContents(std::span<const uint8_t> bytes) = 0;
};

/// Answered by a pixmap that lies on a server.
struct IPixmapClient : IUnknown {
  static constexpr IID kIID = "E19F6771-0B80-11D7-B6F0-0050BAEBA6C7"_guid;

  /// The block's bytes are described anew by `depth`, `width` and `height`, not resampled, and then turned.
  virtual HRESULT GetPixels(uint32_t left, uint32_t top, uint32_t right, uint32_t bottom, uint32_t depth,
                            uint32_t width, uint32_t height, int32_t quarterTurns, uint32_t bufferSize,
                            void* buffer) = 0;
};

// ---- The proxy of one server's manager

struct IRemoteASM : IUnknown {
  static constexpr IID kIID = "05AA89AE-99F4-11D3-BE6A-000502BBDBCD"_guid;

  /// Stays true once a request has failed.
  virtual HRESULT IsDisconnected(bool* disconnected) = 0;
  virtual HRESULT TestModule(const CLSID& module, bool* present) = 0;
  virtual HRESULT SendModuleMessage(const CLSID& module, IPack* message, IPack** reply) = 0;
};

struct IRemoteASM2 : IUnknown {
  static constexpr IID kIID = "7EF0DDF0-F8E6-11D4-8915-0060978E387A"_guid;

  virtual HRESULT OpenStream(const CXString& address, const CLSID& module, IPack* message, bool writable,
                             IDataStream** stream) = 0;
};

struct IRemoteASM3 : IUnknown {
  static constexpr IID kIID = "2B8D366C-2A1D-49AD-B5E8-21FE2A480702"_guid;

  virtual HRESULT OpenAssetAccess(IPack* reference, IAssetAccess** asset) = 0;
};

struct IRemoteFilterMgr : IUnknown {
  static constexpr IID kIID = "87C934F1-0C29-11D7-B6F1-0050BAEBA6C7"_guid;

  virtual HRESULT GetPreview(IPack* reference, const IID& iid, void** object) = 0;
};

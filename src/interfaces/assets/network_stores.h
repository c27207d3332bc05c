// What stores of other makers answer whose assets lie on the network or in a repository of their own.
#pragma once

#include "interfaces/assets/asset_access.h"

struct IAssetTag;

inline constexpr CLSID CLSID_URLAssetStore = "117F9D51-F36C-11D3-9ADC-0080AD783086"_guid;

/// Marks an asset that is reached by a URL.
struct IURLAssetAccess : IUnknown {
  static constexpr IID kIID = "AC9280A1-1DB5-11D3-A78B-0000C000CDD3"_guid;
};

struct IURLAssetAccess2 : IUnknown {
  static constexpr IID kIID = "363A86F6-B853-4C18-82F9-4179598F1545"_guid;

  virtual HRESULT SetURL(const CXString& url) = 0;
};

struct IAssetStore4 : IUnknown {
  static constexpr IID kIID = "F55C5D0D-7EF7-4271-ADF2-7507649D47CB"_guid;

  virtual HRESULT ChooseAssetWithPrompt(uint32_t flags, const CXString& title, const CXString& prompt,
                                        IAssetAccess** asset) = 0;
  /// Whether the saved reference names a place that a catalog can have to itself, and whether this one may.
  virtual HRESULT ValidateExclusiveAssetReference(const CXString& catalog, IDataStream* reference, bool* exclusive,
                                                  bool* valid) = 0;
};

struct IMPEGAssetStore : IUnknown {
  static constexpr IID kIID = "7F4979C7-E593-4657-A734-5E487A398615"_guid;

  virtual HRESULT GetStreamingServerURL(IAssetTag* record, const CXString& server, int32_t port, const CXString& format,
                                        int32_t quality, CXString* url) = 0;
};

// How a cataloging run tells the views of a collection what it is doing.
#pragma once

#include "platform/com/unknown.h"

class CXString;

struct ICatalogingProgress : IUnknown {
  static constexpr IID kIID = "315D42AD-9452-45C9-A3E2-C8AFAA7E8B47"_guid;

  virtual HRESULT assetAdded(const CXString& assetName, int32_t recordID) = 0;
  virtual HRESULT assetUpdated(const CXString& assetName, int32_t recordID) = 0;
  virtual HRESULT assetIgnored(const CXString& assetName) = 0;
  virtual HRESULT assetFailed(const CXString& assetName, const CXString& message) = 0;
};

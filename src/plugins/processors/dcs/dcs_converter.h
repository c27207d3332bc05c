// Leads between the files of a picture that was saved in colour plates: a main EPS file, which names them, and one file
// for each ink. The plates are not cataloged. Any number of threads may use it.
#pragma once

#include <span>

#include "interfaces/assets/metadata_bridge.h"
#include "plugins/processors/dcs/dcs_comments.h"
#include "plugins/sdk/store/store_module.h"

class CDcsConverter final : public ComDerived<CStoreModule, IAssetConvert> {
 public:
  /// Fails for a plate.
  HRESULT GetAssetInformation(IAssetAccess* asset, IAssetInformation* record) override;

  HRESULT GetConversionName(IAssetAccess*, CXString*) override { return E_NOTIMPL; }
  /// "GetMain" leads from a plate to the main file; "GetCyan", "GetMagenta", "GetYellow" and "GetBlack" lead back.
  HRESULT Convert(IAssetAccess* asset, uint32_t flags, const CXString& conversion, IAssetAccess** result) override;
};

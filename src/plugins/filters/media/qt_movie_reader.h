// The filter for every picture, movie and sound format of the media layer. Any number of threads may use it at once.
#pragma once

#include "interfaces/plugins/read_ahead.h"
#include "plugins/sdk/filter/filter_module.h"

class CQtMovieReader final : public ComDerived<CFilterModule, IFilterReadAhead> {
 public:
  CQtMovieReader();

  HRESULT GetFormatCount(int32_t* count) override;
  HRESULT GetFormatName(int32_t format, uint8_t language, CXString* name) override;
  HRESULT GetFormatExtension(int32_t format, CXString* extension) override;
  HRESULT GetFormatMacType(int32_t format, CXString* type) override;
  HRESULT GetFormatMacCreator(int32_t format, CXString* creator) override;
  HRESULT GetAssetInformation(IAssetAccess* asset, int32_t format, IAssetInformation* record) override;
  HRESULT GetAssetObject(IAssetAccess* asset, int32_t format, const IID& iid, int32_t width, int32_t height,
                         void** object) override;
  HRESULT NewReadAhead(IAssetAccess* asset, int32_t format, IReadAhead** work) override;
};

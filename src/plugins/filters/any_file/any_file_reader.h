// The filter of last resort, which takes any file when called with kNoFormat, and the filter of the formats that the
// user defines. It gives a type description and an icon, and what a Macintosh resource fork tells. Any number of
// threads may use it.
#pragma once

#include <mutex>

#include "plugins/filters/any_file/generic_format.h"
#include "plugins/sdk/filter/filter_module.h"

class CMacResFile;

class CAnyFileReader final : public CFilterModule {
 public:
  CAnyFileReader();

  HRESULT Initialize(IUnknown* host, IOptions* options) override;
  HRESULT HasSetup() override { return ProductHasUI() ? S_OK : S_FALSE; }
  /// Adds a format.
  HRESULT Setup(bool* optionsChanged) override { return FormatSetup(kNoFormat, optionsChanged); }
  HRESULT HasFormatSetup(int32_t format) override { return formatAt(format) ? HasSetup() : S_FALSE; }
  HRESULT FormatSetup(int32_t format, bool* optionsChanged) override;

  HRESULT GetFormatCount(int32_t* count) override;
  HRESULT GetFormatName(int32_t format, uint8_t language, CXString* name) override;
  HRESULT GetFormatExtension(int32_t format, CXString* extension) override;
  HRESULT GetFormatMacType(int32_t format, CXString* type) override;
  HRESULT GetFormatMacCreator(int32_t format, CXString* creator) override;
  HRESULT GetFieldString(CXString* text) override;
  HRESULT GetAssetInformation(IAssetAccess* asset, int32_t format, IAssetInformation* record) override;
  HRESULT GetAssetObject(IAssetAccess* asset, int32_t format, const IID& iid, int32_t width, int32_t height,
                         void** object) override;

 private:
  /// Nothing outside the list.
  std::optional<CGenericFormat> formatAt(int32_t index);
  HRESULT formatText(int32_t format, CXString CGenericFormat::*member, CXString* text);
  CInterfacePtr<IPixmap> thumbnail(IAssetAccess* asset, const CGenericFormat* format, const CMacResFile& fork,
                                   bool mayBeIcon);

  std::mutex lock_;
  GenericFormatList list_;
};

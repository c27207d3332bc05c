// The base of every format filter. A filter supplies its tables, which must outlive it, and overrides the operations
// that do its work. The services keep no state, so a filter may serve several threads unless it adds state of its own.
#pragma once

#include <span>
#include <string_view>

#include "base/memory/handle.h"
#include "interfaces/assets/asset_access.h"
#include "interfaces/catalog/asset_information.h"
#include "interfaces/pixmap/pixmap.h"
#include "interfaces/plugins/filter.h"
#include "interfaces/values/data_stream.h"
#include "plugins/sdk/module/plug_in_module.h"
#include "plugins/sdk/store/asset_file.h"

struct IComponentsFactory;

struct tFormatInfoRec {
  std::string_view extension;
  int32_t name;  ///< A number in the plug-in's string list.
  std::string_view macType{};
  std::string_view macCreator{};
};

using FormatTable = std::span<const tFormatInfoRec>;

enum class FilterDirection { kRead, kWrite };

/// What is known of a file's type when there is no asset to ask.
struct FileTypeHint {
  CXString extension{};
  CXString macType{};
  CXString macCreator{};
};

class CFilterModule : public ComDerived<CPlugInModule, IFilter, IFilter2, IFilter3> {
 public:
  explicit CFilterModule(FieldTable fields = {}, FormatTable formats = {}, FieldTable categoryFields = {},
                         PlugInTexts texts = {})
      : ComDerived(fields, categoryFields, texts), formats_(formats) {}

  HRESULT GetFormatCount(int32_t* count) override;
  HRESULT GetFormatName(int32_t format, uint8_t language, CXString* name) override;
  HRESULT GetFormatExtension(int32_t format, CXString* extension) override;
  HRESULT GetFormatMacType(int32_t format, CXString* type) override;
  HRESULT GetFormatMacCreator(int32_t format, CXString* creator) override;
  HRESULT IsPreferredFormat(int32_t format, bool* preferred) override;
  HRESULT HasFormatSetup(int32_t) override { return HasSetup(); }
  HRESULT FormatSetup(int32_t, bool* optionsChanged) override { return Setup(optionsChanged); }

  HRESULT GetAssetInformation(IAssetAccess*, int32_t, IAssetInformation*) override { return E_NOTIMPL; }
  HRESULT GetAssetObject(IAssetAccess*, int32_t, const IID&, int32_t, int32_t, void**) override { return E_NOTIMPL; }
  HRESULT WriteAssetInformation(IAssetInformation*, int32_t, IAssetAccess*) override { return E_NOTIMPL; }
  HRESULT PutAssetInformation(IAssetInformation*, IAssetAccess*) override { return E_NOTIMPL; }

  // ---- Filling the record. Both succeed when the record does not take the field.
  /// Stores nothing for an empty text.
  static HRESULT SetStringField(IAssetInformation* record, const GUID& field, const CXString& value);
  HRESULT SetFileFormatField(IAssetInformation* record, int32_t format);

  // ---- Other filters. Their errors are not reported.
  HRESULT CallAllFilters(IAssetAccess* asset, FilterDirection direction, IAssetInformation* record);
  /// Calls the filter once for each of its active formats; S_OK also when it has none.
  HRESULT CallFilter(const CLSID& filter, IAssetAccess* asset, FilterDirection direction, IAssetInformation* record);
  HRESULT CallIptcReader(IAssetAccess* asset, FilterDirection direction, IAssetInformation* record);
  HRESULT CallCompoundDocumentFilter(IAssetAccess* asset, IPixmap** thumbnail);

  // ---- Assets to hand to other filters. `fork` may be null.
  HRESULT CreateMemoryAsset(ByteSpan bytes, IDataStream* fork, IAssetAccess** asset);
  HRESULT CreateAssetFromHandle(ConstHandle bytes, IDataStream* fork, IAssetAccess** asset);
  HRESULT CreateStreamAsset(IDataStream* data, IDataStream* fork, IAssetAccess** asset);

  // ---- Files and icons
  /// With `mayCopy`, the asset's own file or else a temporary copy; without, only the file that a multi-type asset
  /// wraps.
  HRESULT GetAssetFilePath(IAssetAccess* asset, bool mayCopy, AssetFile* file);
  /// The asset's file, else an empty temporary one of the same type. `asset` may be null.
  HRESULT GetTypeFilePath(IAssetAccess* asset, const FileTypeHint& hint, AssetFile* file);
  /// The thumbnail that is stored in the asset's folder, else the desktop's icon for its type. `asset` may be null.
  HRESULT GetTypeIconPixmap(IAssetAccess* asset, const FileTypeHint& hint, IPixmap** icon);

  // ---- Resource forks
  static HRESULT GetForkStream(IAssetAccess* asset, StreamMode mode, bool muteErrors, IDataStream** fork);
  /// The IPTC data of the fork, if wanted behind the marker that the IPTC filter knows.
  static HRESULT GetANPAResource(IAssetAccess* asset, bool withMarker, Handle* data);
  /// Updates that data from the record; fails for a fork that has none.
  HRESULT WriteIPTCToResourceFork(IAssetInformation* record, IAssetAccess* asset);

  static HRESULT GetComponentsFactory(IComponentsFactory** factory);

 private:
  HRESULT formatText(int32_t format, std::string_view tFormatInfoRec::*column, CXString* text) const;
  HRESULT createAsset(const CXString& name, IDataStream* data, IDataStream* fork, IAssetAccess** asset);

  const FormatTable formats_;
};

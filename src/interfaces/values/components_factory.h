// Makes the value objects. It has no state, so any number of threads may share one.
// base/values/value_objects.h has short forms of these operations.
#pragma once

#include <cstdint>

#include "platform/com/unknown.h"

class CXString;
class osFileSpec;
struct IDataStream;
struct IFileRef;
struct IIDList;
struct IPack;
struct IPixmap;
struct IQuery;
struct IRecord;
struct IUnsortedIDList;

inline constexpr CLSID CLSID_ComponentsFactory = "CD9AF710-634E-11D2-A72F-0000C000CDD3"_guid;

struct IComponentsFactory : IUnknown {
  static constexpr IID kIID = "77AE2D80-634D-11D2-A72F-0000C000CDD3"_guid;

  /// The type code `kind` followed by `body`, unchecked.
  virtual HRESULT newPackFromData(FourCC kind, const void* body, int32_t length, IPack** pack) = 0;
  virtual HRESULT newRecordPack(IPack** pack) = 0;
  virtual HRESULT newListPack(IPack** pack) = 0;
  /// A pack without data.
  virtual HRESULT newPack(IPack** pack) = 0;
  virtual HRESULT newRecord(IRecord** record) = 0;
  virtual HRESULT newFileRef(IFileRef** file) = 0;
  virtual HRESULT newIDList(IIDList** list) = 0;
  virtual HRESULT newUnsortedIDList(IUnsortedIDList** list) = 0;
  virtual HRESULT newQuery(IQuery** query) = 0;

  virtual HRESULT newMemoryStream(IDataStream** stream) = 0;
  /// A window on `parent`. Using it moves the parent's position.
  virtual HRESULT newSubStream(IDataStream* parent, uint64_t start, uint64_t length, IDataStream** stream) = 0;
  /// The file must exist, also for writing.
  virtual HRESULT openFileStream(const osFileSpec& file, bool forWriting, IDataStream** stream) = 0;

  virtual HRESULT newPixmap(IPixmap** pixmap) = 0;
  virtual HRESULT newPixmapFromThumbnail(IPack* thumbnail, IPixmap** pixmap) = 0;
  virtual HRESULT newPixmapFromJPEG(const void* data, int32_t length, IPixmap** pixmap) = 0;
};

struct IComponentsFactory2 : IUnknown {
  static constexpr IID kIID = "21873D99-1B8F-4A94-A527-7F30C775BBF6"_guid;

  virtual HRESULT openFileStream(const CXString& path, bool forWriting, IDataStream** stream) = 0;
};

struct IComponentsFactory3 : IUnknown {
  static constexpr IID kIID = "06B90268-6A07-44CC-B4E8-A19DF6717960"_guid;

  virtual HRESULT openFileStream(const CXString& path, bool forWriting, IDataStream** stream) = 0;
};

/// Decodes scaled down towards a wanted size, in which 0 means no limit.
struct IComponentsFactory4 : IUnknown {
  static constexpr IID kIID = "221A0462-C96D-4CAB-9B61-68F054A6A3C9"_guid;

  virtual HRESULT newPixmapFromJPEGScaled(const void* data, int32_t length, int32_t width, int32_t height,
                                          IPixmap** pixmap) = 0;
  virtual HRESULT newPixmapFromThumbnailScaled(IPack* thumbnail, int32_t width, int32_t height, IPixmap** pixmap) = 0;
};

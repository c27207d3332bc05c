// The public entry to the value objects, most of which have no class id of their own. It has no state.
#pragma once

#include "interfaces/values/components_factory.h"
#include "platform/com/com_object.h"

// One object serves four interfaces, so a caller can use whichever of them it knows. The methods
// write the new object to their last parameter and return whether that worked.
class CComponentsFactory final
    : public ComObject<IComponentsFactory, IComponentsFactory2, IComponentsFactory3, IComponentsFactory4> {
 public:
  // Reads length bytes at body. If the pack refuses them, the call fails and hands out no pack.
  HRESULT newPackFromData(FourCC kind, const void* body, int32_t length, IPack** pack) override;
  HRESULT newRecordPack(IPack** pack) override;
  HRESULT newListPack(IPack** pack) override;
  HRESULT newPack(IPack** pack) override;
  HRESULT newRecord(IRecord** record) override;
  HRESULT newFileRef(IFileRef** file) override;
  HRESULT newIDList(IIDList** list) override;
  HRESULT newUnsortedIDList(IUnsortedIDList** list) override;
  HRESULT newQuery(IQuery** query) override;

  HRESULT newMemoryStream(IDataStream** stream) override;
  HRESULT newSubStream(IDataStream* parent, uint64_t start, uint64_t length, IDataStream** stream) override;
  // Both overloads end in the same opening code and differ in the type of the path alone.
  HRESULT openFileStream(const osFileSpec& file, bool forWriting, IDataStream** stream) override;
  HRESULT openFileStream(const CXString& path, bool forWriting, IDataStream** stream) override;

  HRESULT newPixmap(IPixmap** pixmap) override;
  HRESULT newPixmapFromThumbnail(IPack* thumbnail, IPixmap** pixmap) override;
  // A width and height of 0 give the same picture as newPixmapFromThumbnail, which calls this with
  // those values.
  HRESULT newPixmapFromThumbnailScaled(IPack* thumbnail, int32_t width, int32_t height, IPixmap** pixmap) override;
  HRESULT newPixmapFromJPEG(const void* data, int32_t length, IPixmap** pixmap) override;
  HRESULT newPixmapFromJPEGScaled(const void* data, int32_t length, int32_t width, int32_t height,
                                  IPixmap** pixmap) override;
};

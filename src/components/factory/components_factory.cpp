/*
 * Creates value objects, streams and pixmaps and passes them to the caller through an out pointer.
 * The methods share one path: make or open the object under a smart pointer, then let handOut
 * write it to the caller and supply the result. Where making it fails, the pointer is empty by
 * then and the caller gets a failure. Methods without a size or with another kind of path forward
 * to a fuller one.
 */
#include "components/factory/components_factory.h"

#include "components/file_ref/file_ref.h"
#include "components/id_list/mem_id_list.h"
#include "components/id_list/mem_unsorted_id_list.h"
#include "components/pack/pack.h"
#include "components/pixmap/pixmap_factory.h"
#include "components/query/query.h"
#include "components/record/record_obj.h"
#include "components/streams/file_stream.h"
#include "components/streams/memory_stream.h"
#include "components/streams/sub_stream.h"

namespace {

// Passed as both width and height by the methods that take no size.
constexpr int32_t kFullSize = 0;

// Runs one initializer on a new pack and empties the pointer if that fails, so the caller does not
// get a half-made pack. The argument types are deduced both from the initializer and from the
// call, and the two must agree exactly: a size_t passed for an int32_t length would not compile.
template <class... Arguments>
HRESULT newInitializedPack(IPack** result, HRESULT (CPack::*initialize)(Arguments...), Arguments... arguments) {
  auto pack = makeObject<CPack>();
  if (FAILED((pack.get()->*initialize)(arguments...))) pack.release();
  return pack.handOut(result);
}

}  // namespace

HRESULT CComponentsFactory::newPackFromData(FourCC kind, const void* body, int32_t length, IPack** pack) {
  return newInitializedPack(pack, &CPack::setFromData, kind, body, length);
}

HRESULT CComponentsFactory::newRecordPack(IPack** pack) { return newInitializedPack(pack, &CPack::initRecord); }

HRESULT CComponentsFactory::newListPack(IPack** pack) { return newInitializedPack(pack, &CPack::initList); }

// Runs no initializer, so the caller gets the pack as its constructor leaves it.
HRESULT CComponentsFactory::newPack(IPack** pack) { return makeObject<CPack>().handOut(pack); }

HRESULT CComponentsFactory::newRecord(IRecord** record) { return makeObject<CRecordObj>().handOut(record); }

HRESULT CComponentsFactory::newFileRef(IFileRef** file) { return makeObject<CFileRef>().handOut(file); }

HRESULT CComponentsFactory::newIDList(IIDList** list) { return makeObject<CMemIDList>().handOut(list); }

HRESULT CComponentsFactory::newUnsortedIDList(IUnsortedIDList** list) {
  return makeObject<CMemUnsortedIDList>().handOut(list);
}

HRESULT CComponentsFactory::newQuery(IQuery** query) { return makeObject<CQuery>().handOut(query); }

HRESULT CComponentsFactory::newMemoryStream(IDataStream** stream) {
  return makeObject<CMemoryStream>().handOut(stream);
}

HRESULT CComponentsFactory::newSubStream(IDataStream* parent, uint64_t start, uint64_t length, IDataStream** stream) {
  return makeObject<CSubStream>(parent, start, length).handOut(stream);
}

HRESULT CComponentsFactory::openFileStream(const osFileSpec& file, bool forWriting, IDataStream** stream) {
  // The cast selects the overload for strings. Without it the call would match this very method
  // and recurse without end.
  return openFileStream(static_cast<const CXString&>(file), forWriting, stream);
}

HRESULT CComponentsFactory::openFileStream(const CXString& path, bool forWriting, IDataStream** stream) {
  // The file stays when the stream is released. Streams that delete their file come from
  // CFileRef::openStream, for files marked as temporary.
  return CWinFileStream::open(path, forWriting, CWinFileStream::OnRelease::kKeepFile).handOut(stream);
}

HRESULT CComponentsFactory::newPixmap(IPixmap** pixmap) { return newMemoryPixmap().handOut(pixmap); }

HRESULT CComponentsFactory::newPixmapFromThumbnail(IPack* thumbnail, IPixmap** pixmap) {
  return newPixmapFromThumbnailScaled(thumbnail, kFullSize, kFullSize, pixmap);
}

HRESULT CComponentsFactory::newPixmapFromThumbnailScaled(IPack* thumbnail, int32_t width, int32_t height,
                                                         IPixmap** pixmap) {
  return newMemoryPixmapFromThumbnail(thumbnail, width, height).handOut(pixmap);
}

HRESULT CComponentsFactory::newPixmapFromJPEG(const void* data, int32_t length, IPixmap** pixmap) {
  return newPixmapFromJPEGScaled(data, length, kFullSize, kFullSize, pixmap);
}

HRESULT CComponentsFactory::newPixmapFromJPEGScaled(const void* data, int32_t length, int32_t width, int32_t height,
                                                    IPixmap** pixmap) {
  // A negative length counts as 0, so -1 gives an empty span instead of being taken for a huge
  // unsigned size.
  const ByteSpan jpeg(static_cast<const uint8_t*>(data), std::max(length, 0));
  return newMemoryPixmapFromJPEG(jpeg, width, height).handOut(pixmap);
}

#include "access/assets/asset/single_type_asset.h"

#include "access/assets/asset/head_cached_stream.h"
#include "base/values/stream_access.h"
#include "base/values/value_objects.h"

HRESULT CSingleTypeAsset::OpenDataStream(StreamMode mode, IDataStream** stream) {
  if (mode != StreamMode::kRead) {
    // A window would keep a writer from shortening the file.
    shared_.release();
    return inner_->OpenDataStream(mode, stream);
  }
  if (!shared_) {
    CInterfacePtr<IDataStream> opened;
    const HRESULT result = inner_->OpenDataStream(mode, opened.out());
    if (FAILED(result)) return result;
    shared_ = assets::newHeadCachedStream(opened);
  }
  const auto size = shared_ ? streams::size(shared_) : std::nullopt;
  return size ? newSubStream(shared_, 0, *size).handOut(stream) : E_FAIL;
}

#include "access/assets/asset/single_type_asset.h"

#include "base/error/error.h"
#include "base/file/path.h"
#include "base/text/cxstring.h"
#include "base/values/stream_access.h"
#include "interfaces/assets/descriptive_data.h"
#include "interfaces/assets/file_asset_access.h"

HRESULT CSingleTypeAsset::openInner(IDataStream** stream) const {
  // Another wrapper has seen to it already, and might make a copy to answer.
  const auto described = inner_.as<IAssetGlance>() ? nullptr : inner_.as<IDescriptiveData>();
  return described ? described->OpenDescriptiveData(stream) : inner_->OpenDataStream(StreamMode::kRead, stream);
}

HRESULT CSingleTypeAsset::openShared() {
  if (shared_) return S_OK;
  CInterfacePtr<IDataStream> opened;
  const HRESULT result = openInner(opened.out());
  if (FAILED(result)) return result;
  const auto size = opened ? streams::size(opened) : std::nullopt;
  if (!size) return E_FAIL;
  shared_ = std::make_shared<SharedData>(opened, *size);
  return S_OK;
}

HRESULT CSingleTypeAsset::OpenDataStream(StreamMode mode, IDataStream** stream) {
  if (mode != StreamMode::kRead) {
    // A window would keep a writer from shortening the file.
    shared_.reset();
    return inner_->OpenDataStream(mode, stream);
  }
  const HRESULT result = openShared();
  return FAILED(result) ? result : shared_->newWindow().handOut(stream);
}

std::optional<std::u16string_view> CSingleTypeAsset::PeekExtension() {
  if (!askedExtension_) {
    const ErrorSilencer silence;
    CXString extension;
    askedExtension_ = true;
    if (SUCCEEDED(inner_->GetExtension(&extension))) extension_ = inSmallLetters(extension.view());
  }
  return extension_;
}

std::span<const uint8_t> CSingleTypeAsset::PeekHead() {
  if (shared_) return shared_->head();
  const ErrorSilencer silence;
  return SUCCEEDED(openShared()) ? shared_->head() : std::span<const uint8_t>();
}

const std::string& CSingleTypeAsset::PeekPath() {
  if (!path_) {
    const ErrorSilencer silence;
    const auto file = queryInterface<IWinFileAssetAccess>(behind());
    CXString path;
    path_ = file && SUCCEEDED(file->GetPath(&path)) ? nativePath(path) : std::string();
  }
  return *path_;
}

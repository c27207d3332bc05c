/*
 * Lets a located file stand in for an asset and ties its life to its users. The wrapper passes
 * calls on to the file and deletes it at its own final release; the streams it opens hold the
 * wrapper, so an open stream puts the deletion off. GetVideoFilePath wraps the temporary copies
 * that it orders, while an asset that has a file of its own comes back unwrapped and is not
 * deleted. An explicit Delete cancels the later one.
 */
#include "plugins/sdk/video/file_access_wrapper.h"

#include "base/error/error.h"
#include "interfaces/assets/asset_store_mgr.h"
#include "interfaces/values/data_stream.h"
#include "platform/com/com_object.h"

namespace {

/// Keeps the file for as long as its data are read.
class CDataStreamWrapper final : public ComObject<IDataStream> {
 public:
  CDataStreamWrapper(IAssetAccess* holder, IDataStream* stream) : holder_(holder), stream_(stream) {}

  HRESULT getSize(uint64_t* size) override { return stream_->getSize(size); }
  HRESULT setSize(uint64_t size) override { return stream_->setSize(size); }
  HRESULT getPosition(uint64_t* position) override { return stream_->getPosition(position); }
  HRESULT setPosition(uint64_t position) override { return stream_->setPosition(position); }
  HRESULT move(int64_t distance) override { return stream_->move(distance); }
  HRESULT read(void* buffer, uint64_t count) override { return stream_->read(buffer, count); }
  HRESULT write(const void* data, uint64_t count) override { return stream_->write(data, count); }
  HRESULT flush() override { return stream_->flush(); }

 private:
  // Members are destroyed in reverse order of declaration, so stream_ is released first. In the
  // other order the file could be deleted while its stream is still open.
  const CInterfacePtr<IAssetAccess> holder_;  ///< Goes last.
  const CInterfacePtr<IDataStream> stream_;
};

class CFileAccessWrapper final : public ComObject<IAssetAccess, IWinFileAssetAccess> {
 public:
  CFileAccessWrapper(IAssetAccess* file, IWinFileAssetAccess* located) : file_(file), located_(located) {}

  HRESULT GetPath(CXString* path) override { return located_->GetPath(path); }
  HRESULT SetPath(const CXString& path) override { return located_->SetPath(path); }

  HRESULT Delete() override {
    // Cleared before the call, so the final release makes no second attempt, even if this one
    // fails.
    deleteOnRelease_ = false;
    return file_->Delete();
  }
  HRESULT OpenDataStream(StreamMode mode, IDataStream** stream) override {
    return open(&IAssetAccess::OpenDataStream, mode, stream);
  }
  HRESULT OpenForkStream(StreamMode mode, IDataStream** stream) override {
    return open(&IAssetAccess::OpenForkStream, mode, stream);
  }

  HRESULT GetName(CXString* name) override { return file_->GetName(name); }
  HRESULT GetMacTypeCreator(CXString* type, CXString* creator) override {
    return file_->GetMacTypeCreator(type, creator);
  }
  HRESULT GetExtension(CXString* extension) override { return file_->GetExtension(extension); }
  HRESULT GetContainer(IAssetAccess** container) override { return file_->GetContainer(container); }
  bool IsContainer() override { return file_->IsContainer(); }
  HRESULT GetAssetParser(IAssetParser** parser) override { return file_->GetAssetParser(parser); }
  HRESULT CopyInto(const GUID& type, int32_t reserved, IAssetAccess* source, IAssetAccess** copy) override {
    return file_->CopyInto(type, reserved, source, copy);
  }
  HRESULT IsSameAsset(IAssetAccess* other, bool* same) override { return file_->IsSameAsset(other, same); }
  HRESULT CopyFrom(IAssetAccess* source) override { return file_->CopyFrom(source); }
  HRESULT GetDates(uint32_t* created, uint32_t* modified) override { return file_->GetDates(created, modified); }
  HRESULT Reveal() override { return file_->Reveal(); }
  HRESULT CreateChild(const GUID& type, const CXString& name, int32_t reserved, IAssetAccess** child) override {
    return file_->CreateChild(type, name, reserved, child);
  }

 private:
  using Opener = HRESULT (IAssetAccess::*)(StreamMode, IDataStream**);

  // Serves both kinds of stream through a pointer to the method. The new stream gets `this` as its
  // holder, not file_, since it is the wrapper whose release deletes the file.
  HRESULT open(Opener opener, StreamMode mode, IDataStream** stream) {
    CInterfacePtr<IDataStream> opened;
    const HRESULT result = (file_->*opener)(mode, opened.out());
    // A failure, or a success that brought no stream, is passed on as it is, and `stream` is not
    // written.
    return FAILED(result) || !opened ? result : makeObject<CDataStreamWrapper>(this, opened).handOut(stream);
  }

  void finalRelease() override {
    if (!deleteOnRelease_) return;
    // Nobody is left to be told of a failure here, so the result is dropped and errors are kept
    // quiet.
    const ErrorSilencer silence;
    file_->Delete();
  }

  const CInterfacePtr<IAssetAccess> file_;
  const CInterfacePtr<IWinFileAssetAccess> located_;
  bool deleteOnRelease_ = true;
};

}  // namespace

// On null nothing has taken charge of the file, and deleting it remains the caller's task.
CInterfacePtr<IAssetAccess> CreateFileAccessWrapper(IAssetAccess* file) {
  const auto located = queryInterface<IWinFileAssetAccess>(file);
  return located ? makeObject<CFileAccessWrapper>(file, located) : nullptr;
}

CInterfacePtr<IAssetAccess> GetVideoFilePath(IAssetAccess* asset, IAssetStoreMgr* stores, CXString* path) {
  CInterfacePtr<IAssetAccess> file = asset;
  // An asset of several types may have a source that is a file; that one is then used in its
  // place.
  if (const auto wrapper = queryInterface<IMultiTypeAsset>(asset)) wrapper->GetSourceAccess(file.out());
  if (!file.as<IWinFileAssetAccess>()) {
    CInterfacePtr<IAssetAccess> copy;
    if (!stores || FAILED(stores->CreateTemporaryCopy(asset, IWinFileAssetAccess::kIID, copy.out()))) return nullptr;
    file = CreateFileAccessWrapper(copy);
    // Without a wrapper nothing would ever delete the copy, so it is done by hand.
    if (!file) copy->Delete();
  }
  const auto located = file.as<IWinFileAssetAccess>();
  // If the path can't be had, `file` is let go on return, and a wrapped copy is deleted with it.
  return located && SUCCEEDED(located->GetPath(path)) ? file : nullptr;
}

// New contents for a file of the server, which lie beside it until the client says that they are whole. Whoever has the
// file open goes on reading the old ones.
#pragma once

#include "interfaces/assets/asset_access.h"
#include "interfaces/values/data_stream.h"
#include "interfaces/values/open_file.h"
#include "interfaces/values/pack.h"
#include "platform/com/com_object.h"
#include "platform/system/atomic_file.h"
#include "platform/system/file_system.h"

struct IFileDraft : IUnknown {
  static constexpr IID kIID = "6A0F3C52-9D17-4E8B-B2C6-58E1D7A4903F"_guid;

  /// Fails when the file has changed since the client read it. `answer` receives the file's new state.
  virtual HRESULT PutInPlace(IPack* answer) = 0;
};

namespace assets {

/// A file of the file system.
struct ServerFile {
  static std::optional<ServerFile> of(IAssetAccess* access);
  /// Adds what tells the client this state of the file from others, and the file from others of this server.
  bool describe(IPack* pack) const;

  std::string path;
  platform::FileStatus status;
};

}  // namespace assets

class CFileDraft final : public ComObject<IDataStream, IOpenFile, IFileDraft> {
 public:
  /// `file` in the state that the client knows. Empty, with the reason reported, when there can be no draft.
  static CInterfacePtr<IDataStream> open(const assets::ServerFile& file);

  explicit CFileDraft(const assets::ServerFile& file);

  HRESULT getSize(uint64_t* size) override;
  HRESULT setSize(uint64_t size) override;
  HRESULT getPosition(uint64_t* position) override;
  HRESULT setPosition(uint64_t position) override;
  HRESULT move(int64_t distance) override { return setPosition(position_ + static_cast<uint64_t>(distance)); }
  HRESULT read(void* buffer, uint64_t count) override;
  HRESULT write(const void* data, uint64_t count) override;
  HRESULT flush() override { return S_OK; }

  /// Where the contents will lie.
  HRESULT getOpenPath(CXString* path) override;
  HRESULT PutInPlace(IPack* answer) override;

 private:
  const assets::ServerFile known_;
  platform::AtomicFile file_;
  uint64_t position_ = 0;
};

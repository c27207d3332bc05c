// The file reference component: a file reference record and a temporary mark. Releasing it never deletes the file.
#pragma once

#include "base/memory/handle.h"
#include "interfaces/values/file_ref.h"
#include "interfaces/values/object_pack.h"
#include "platform/com/com_object.h"

// Starts without a record. Call setFromFullPath, makeTemporary or loadFromPack before the methods
// that work on a file, which otherwise fail with a bad argument.
class CFileRef final : public ComObject<IFileRef, IObjectPack> {
 public:
  HRESULT setFromFullPath(const CXString& path) override;
  HRESULT getPath(CXString* path) override;
  HRESULT resolve(CXString* path) override;
  HRESULT getFileName(CXString* name) override;
  HRESULT getVolumeFreeSpace(uint32_t* bytes) override;
  HRESULT create() override;
  HRESULT createFolder() override;
  HRESULT deleteFile() override;
  // For a temporary file it is the stream that deletes the file, when it is released.
  HRESULT openStream(StreamMode mode, IDataStream** stream) override;
  HRESULT exists(bool* exists) override;
  HRESULT isOpen(bool* open) override;
  HRESULT canOpen(bool* possible) override;
  HRESULT makeTemporary(const CXString* name) override;
  HRESULT getFileInfo(uint32_t* created, uint32_t* modified, FourCC* type, FourCC* creator) override;
  HRESULT setFileInfo(uint32_t created, uint32_t modified, FourCC type, FourCC creator) override;
  HRESULT getParent(IFileRef** parent) override;
  HRESULT moveToChild(const CXString& name) override;

  HRESULT saveToPack(IPack** pack) override;
  HRESULT loadFromPack(IPack* pack) override;

 private:
  /// Both report an error when they answer false.
  bool requireReference() const;
  // Refuses temporary files too; exists and isOpen depend on it.
  bool requireLastingFile() const;

  // Null until a record is set, and again after loading a pack without a file.
  OwnedHandle reference_;
  // Set by makeTemporary alone. It is saved to packs but not restored from them.
  bool temporary_ = false;
};

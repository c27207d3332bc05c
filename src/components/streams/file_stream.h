// A stream over an existing file, which stays open, without a lock, until the stream is released.
#pragma once

#include "base/text/cxstring.h"
#include "interfaces/values/data_stream.h"
#include "interfaces/values/open_file.h"
#include "platform/com/com_object.h"
#include "platform/system/file.h"

class CWinFileStream final : public ComObject<IDataStream, IOpenFile> {
 public:
  enum class OnRelease { kKeepFile, kDeleteFile };

  /// Empty when the file cannot be opened.
  static CInterfacePtr<IDataStream> open(const CXString& path, bool writable, OnRelease onRelease);

  HRESULT getSize(uint64_t* size) override;
  HRESULT setSize(uint64_t size) override;
  HRESULT getPosition(uint64_t* position) override;
  HRESULT setPosition(uint64_t position) override;
  HRESULT move(int64_t distance) override;
  /// A read that meets the end of the file fails after delivering what was there.
  HRESULT read(void* buffer, uint64_t count) override;
  HRESULT write(const void* data, uint64_t count) override;
  HRESULT flush() override;

  HRESULT getOpenPath(CXString* path) override;

 private:
  CWinFileStream(CXString path, platform::File file, bool writable, OnRelease onRelease);
  ~CWinFileStream() override;

  const CXString path_;
  platform::File file_;
  const bool writable_;
  const OnRelease onRelease_;
  /// Kept here, so that moving about in a file costs no system call.
  uint64_t position_ = 0;
};

/*
 * Keeps one file reference record and passes requests on to the file functions, turning their true
 * or false into a result code. Methods that work on the file first check that there is a record
 * and report a bad argument if not. A separate mark says that the file is temporary: makeTemporary
 * sets it once the file is created, openStream reads it to choose whether the stream deletes the
 * file on release, and setting a new path or loading a pack clears it.
 */
#include "components/file_ref/file_ref.h"

#include "base/file/file_error.h"
#include "base/file/file_ref.h"
#include "base/file/path.h"
#include "base/references/portable_file_ref.h"
#include "base/values/pack_access.h"
#include "components/component_error.h"
#include "components/pack/pack.h"
#include "components/streams/file_stream.h"
#include "platform/system/file_system.h"

namespace {

constexpr FourCC kTemporaryKey = "Temp"_fcc;
constexpr FourCC kFileKey = "File"_fcc;
// Stands for the type and the creator in getFileInfo, which has no values for them; setFileInfo
// ignores both.
constexpr FourCC kNoFinderCode = 0xFFFFFFFF;

CXString defaultTemporaryName() {
  CXString name(u"__COMPANY__");
  name.AdaptToProduct();
  return name;
}

}  // namespace

HRESULT CFileRef::setFromFullPath(const CXString& path) {
  // The mark belonged to the earlier file. If it stayed, releasing a stream on the new one would
  // delete that file.
  temporary_ = false;
  return toResult(ufiMakeFileRefFromFullPath(path, reference_.out()));
}

HRESULT CFileRef::getPath(CXString* path) {
  // The short circuit keeps the file function from running without a record, here and in the
  // methods below.
  return toResult(requireReference() && ofiGetPathFromWinFileRef(reference_, path));
}

HRESULT CFileRef::resolve(CXString* path) {
  return toResult(requireReference() && ofiResolveWinFileRef(reference_, path));
}

HRESULT CFileRef::getFileName(CXString* name) {
  return toResult(requireReference() && ufiGetFileName(reference_, name));
}

HRESULT CFileRef::getVolumeFreeSpace(uint32_t* bytes) {
  return toResult(requireReference() && ofiGetFileVolSpace(reference_, bytes));
}

HRESULT CFileRef::create() { return toResult(requireReference() && ofiCreate(reference_)); }

HRESULT CFileRef::createFolder() { return toResult(requireReference() && ofiCreateDir(reference_)); }

HRESULT CFileRef::deleteFile() { return toResult(requireReference() && ofiDelete(reference_)); }

HRESULT CFileRef::openStream(StreamMode mode, IDataStream** stream) {
  if (!requireReference()) return E_FAIL;
  CXString path;
  if (!ofiResolveWinFileRef(reference_, &path)) return fail(ComponentError::kNoMemory);

  const bool writable = mode == StreamMode::kWrite || mode == StreamMode::kReadWrite;
  // Decided at opening: a stream that exists already is not told when the mark changes later.
  const auto onRelease = temporary_ ? CWinFileStream::OnRelease::kDeleteFile : CWinFileStream::OnRelease::kKeepFile;
  return CWinFileStream::open(path, writable, onRelease).handOut(stream);
}

// Tells a missing file from one that cannot be looked up. Missing gives false with S_OK; another
// reason, such as a folder that may not be searched, gives an error that names the path. A
// temporary file is refused.
HRESULT CFileRef::exists(bool* exists) {
  *exists = false;
  if (!requireLastingFile()) return E_FAIL;
  *exists = ofiFileExists(reference_);
  if (*exists || platform::meansMissing(errno)) return S_OK;
  // Fetching the path may overwrite errno, so the reason of the failed lookup is put back before
  // the error is made from it.
  const int reason = errno;
  CXString path;
  ofiGetPathFromWinFileRef(reference_, &path);
  errno = reason;
  return toResult(failFileOperation(Error::kFileError, path));
}

HRESULT CFileRef::isOpen(bool* open) {
  *open = false;
  return toResult(requireLastingFile() && ofiFileIsOpen(reference_, open));
}

HRESULT CFileRef::canOpen(bool* possible) {
  *possible = temporary_;
  if (temporary_) return S_OK;
  if (!requireReference()) return E_FAIL;

  // A file that cannot be opened is an answer here and must leave no pending error. The silencer
  // starts after requireReference, whose error the caller is meant to see.
  const ErrorSilencer silencer;
  platform::File file;
  *possible = ofiOpen(reference_, platform::FileAccess::kRead, &file);
  return S_OK;
}

HRESULT CFileRef::makeTemporary(const CXString* name) {
  // If there is a record already, the file is created at its place and the name is ignored.
  if (!reference_ && !ofiMakeTempFileRef(name ? *name : defaultTemporaryName(), reference_.out())) return E_FAIL;
  // An existing file makes this fail before the mark is set, so a user's file does not become
  // temporary.
  if (!ofiCreate(reference_)) return E_FAIL;
  // Only a file that was made here may be deleted by a stream.
  temporary_ = true;
  return S_OK;
}

// Null outputs are skipped, and on failure none is written.
HRESULT CFileRef::getFileInfo(uint32_t* created, uint32_t* modified, FourCC* type, FourCC* creator) {
  FileTimePair times;
  if (!requireReference() || !ofiGetFileInfo(reference_, &times)) return E_FAIL;
  if (created) *created = times.created;
  if (modified) *modified = times.modified;
  if (type) *type = kNoFinderCode;
  if (creator) *creator = kNoFinderCode;
  return S_OK;
}

HRESULT CFileRef::setFileInfo(uint32_t created, uint32_t modified, FourCC /*type*/, FourCC /*creator*/) {
  const FileTimePair times{created, modified};
  return toResult(requireReference() && ofiSetFileInfo(reference_, &times));
}

HRESULT CFileRef::getParent(IFileRef** parent) {
  CXString path;
  if (!requireReference() || !ufiGetFullPath(reference_, &path)) return E_FAIL;
  auto folder = makeObject<CFileRef>();
  if (!ofiMakeMinimalFileRef(ofiGetDirName(path), folder->reference_.out())) return E_FAIL;
  return folder.handOut(parent);
}

HRESULT CFileRef::moveToChild(const CXString& name) {
  CXString path;
  if (!requireReference() || !ufiGetFullPath(reference_, &path)) return E_FAIL;
  return toResult(ufiMakeFileRefFromFullPath(ofiAppendFileOrFolder(path, name), reference_.out()));
}

HRESULT CFileRef::saveToPack(IPack** pack) {
  *pack = nullptr;
  auto saved = makeObject<CPack>();
  // The mark is written even without a record, since loading insists on it.
  if (!packs::put(saved, kTemporaryKey, temporary_)) return E_FAIL;
  if (reference_ && !packs::put(saved, kFileKey, CPack::copyOf(reference_.bytes()))) return E_FAIL;
  return saved.handOut(pack);
}

HRESULT CFileRef::loadFromPack(IPack* pack) {
  reference_.reset();
  // Whoever wrote the pack could otherwise name any file to be deleted.
  temporary_ = false;
  // The value is ignored, but a pack without the entry is refused.
  if (bool ignored = false; !packs::read(pack, kTemporaryKey, &ignored)) return E_FAIL;

  const packs::LockedBytes source(pack);
  const PackView file = source.view()[kFileKey];
  // A reference without a record saves no file entry, so its absence is valid and leaves this
  // object empty.
  if (!file) return S_OK;
  // The view borrows the bytes of the locked pack, so this object needs a copy of its own.
  reference_ = OwnedHandle::copyOf(file.bytes());
  return toResult(reference_ != nullptr);
}

bool CFileRef::requireReference() const { return reference_ || reportError(Error::kBadArgument); }

bool CFileRef::requireLastingFile() const { return (reference_ && !temporary_) || reportError(Error::kBadArgument); }

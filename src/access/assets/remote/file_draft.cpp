#include "access/assets/remote/file_draft.h"

#include <random>

#include "access/assets/remote/protocol.h"
#include "base/file/file_error.h"
#include "base/file/path.h"
#include "interfaces/assets/file_asset_access.h"
#include "platform/com/answer.h"

using namespace assets;

namespace {

HRESULT resultOf(bool succeeded) { return toResult(succeeded || failFileOperation(Error::kCannotChangeFile)); }

/// The same as long as the server runs, and of no use to whoever does not know the path.
int64_t placeMarkOf(const std::string& path) {
  static const std::string salt = [] {
    std::random_device random;
    return std::to_string(random()) + std::to_string(random());
  }();
  return static_cast<int64_t>(std::hash<std::string>()(salt + platform::realPath(path).value_or(path)));
}

}  // namespace

std::optional<ServerFile> ServerFile::of(IAssetAccess* access) {
  const auto file = queryInterface<IWinFileAssetAccess>(access);
  CXString path;
  if (!file || FAILED(file->GetPath(&path))) return std::nullopt;
  const auto status = platform::fileStatus(nativePath(path));
  if (!status || status->kind != platform::FileKind::kRegular) return std::nullopt;
  return ServerFile{nativePath(path), *status};
}

bool ServerFile::describe(IPack* pack) const {
  return packs::put(pack, key::kSize, status.size, key::kModifiedSeconds, status.modified.seconds,
                    key::kModifiedFraction, status.modified.nanoseconds, key::kPlaceMark, placeMarkOf(path));
}

CInterfacePtr<IDataStream> CFileDraft::open(const ServerFile& file) {
  const auto draft = makeObject<CFileDraft>(file);
  if (draft->file_) return draft;
  failFileOperation(Error::kCannotChangeFile);
  return nullptr;
}

CFileDraft::CFileDraft(const ServerFile& file)
    : known_(file), file_(file.path, platform::FilePrivacy::kByUmask, platform::CopyDraft(file.path)) {}

HRESULT CFileDraft::getSize(uint64_t* size) {
  const auto present = file_.file().size();
  return present ? answer(size, *present) : resultOf(false);
}

HRESULT CFileDraft::setSize(uint64_t size) {
  position_ = std::min(position_, size);
  return resultOf(file_.file().resize(size));
}

HRESULT CFileDraft::getPosition(uint64_t* position) { return answer(position, position_); }

HRESULT CFileDraft::setPosition(uint64_t position) { return answer(&position_, position); }

HRESULT CFileDraft::read(void* buffer, uint64_t count) {
  const auto length = file_.file().readAt(position_, buffer, count);
  position_ += length.value_or(0);
  return resultOf(length == count);
}

HRESULT CFileDraft::write(const void* data, uint64_t count) {
  if (!file_.file().writeAt(position_, data, count)) return resultOf(false);
  position_ += count;
  return S_OK;
}

HRESULT CFileDraft::getOpenPath(CXString* path) {
  const auto draft = platform::realPath(file_.file().lastingPath());
  const auto place = platform::realPath(known_.path);
  if (!draft || !place) return resultOf(false);
  return answer(path, CXString(platform::joinPath(platform::parentPath(*draft), platform::fileName(*place))));
}

HRESULT CFileDraft::PutInPlace(IPack* answer) {
  if (!file_.commitOver(known_.status)) return resultOf(false);
  const auto status = platform::fileStatus(known_.path);
  return status ? toResult(ServerFile{known_.path, *status}.describe(answer)) : resultOf(false);
}

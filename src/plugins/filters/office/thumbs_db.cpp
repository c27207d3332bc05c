#include "plugins/filters/office/thumbs_db.h"

#include "base/bytes/byte_reader.h"
#include "base/error/error.h"
#include "base/util/scope_guard.h"
#include "base/values/stream_access.h"
#include "interfaces/assets/file_asset_access.h"
#include "plugins/sdk/filter/filter_helpers.h"

namespace {

constexpr uint64_t kMostThumbnailBytes = 16 << 20;

/// The number's digits from the last to the first.
CXString ThumbsDbStreamName(uint32_t index) {
  const CXString digits = CXString::fromNumber(index);
  return std::u16string(digits.view().rbegin(), digits.view().rend());
}

std::unordered_map<CXString, uint32_t> readCatalog(IDataStream* stream) {
  constexpr uint32_t kNamelessSize = 18;
  std::unordered_map<CXString, uint32_t> entries;
  const auto bytes = stream ? streams::readAll(stream) : std::nullopt;
  if (!bytes) return entries;
  ByteReader reader(*bytes);
  reader.skip(4);
  const uint32_t count = reader.u32();
  reader.skip(8);
  for (uint32_t i = 0; i < count && reader.ok(); ++i) {
    const uint32_t size = reader.peek<uint32_t>();
    if (size < sizeof size) break;
    ByteReader entry = reader.subReader(size);
    entry.skip(sizeof size);
    if (!entry.ok() || size <= kNamelessSize) continue;
    const uint32_t index = entry.u32();
    entry.skip(8);
    const std::u16string name = entry.utf16((size - kNamelessSize) / sizeof(char16_t));
    entries.try_emplace(name.substr(0, name.find(u'\0')), index);
  }
  return entries;
}

}  // namespace

/// Stands for the file's data in a storage that outlives it.
class ThumbsDb::SharedStream final : public ComObject<IDataStream> {
 public:
  void attach(IDataStream* data) { data_ = data; }

  HRESULT getSize(uint64_t* size) override { return data_ ? data_->getSize(size) : E_FAIL; }
  HRESULT getPosition(uint64_t* position) override { return data_ ? data_->getPosition(position) : E_FAIL; }
  HRESULT setPosition(uint64_t position) override { return data_ ? data_->setPosition(position) : E_FAIL; }
  HRESULT move(int64_t distance) override { return data_ ? data_->move(distance) : E_FAIL; }
  HRESULT read(void* buffer, uint64_t count) override { return data_ ? data_->read(buffer, count) : E_FAIL; }
  HRESULT setSize(uint64_t) override { return E_FAIL; }
  HRESULT write(const void*, uint64_t) override { return E_FAIL; }
  HRESULT flush() override { return S_OK; }

 private:
  CInterfacePtr<IDataStream> data_;
};

struct ThumbsDb::Folder {
  CInterfacePtr<IAssetAccess> file;
  uint64_t size = 0;
  uint32_t modified = 0;
  CInterfacePtr<SharedStream> stream = makeObject<SharedStream>();
  std::optional<CStructStorage> storage{};  ///< Nothing when the file is no compound file.
  std::unordered_map<CXString, uint32_t> entries{};
};

bool ThumbsDb::open(IAssetAccess* file, IDataStream* data) {
  uint32_t created = 0;
  uint32_t modified = 0;
  const auto size = streams::size(data);
  if (!size || FAILED(file->GetDates(&created, &modified))) return false;
  bool isSame = false;
  if (folder_ && folder_->size == *size && folder_->modified == modified) file->IsSameAsset(folder_->file, &isSame);
  if (!isSame) {
    folder_ = std::make_shared<Folder>(Folder{file, *size, modified});
    folder_->stream->attach(data);
    if (StructStgIsStorage(folder_->stream)) folder_->storage = CStructStorage::Open(folder_->stream);
    if (folder_->storage) folder_->entries = readCatalog(folder_->storage->OpenStream(u"Catalog"));
  }
  folder_->stream->attach(data);
  return folder_->storage.has_value();
}

CInterfacePtr<IPixmap> ThumbsDb::GetThumbnail(IAssetAccess* asset) {
  constexpr uint64_t kHeaderSize = 12;
  const ErrorSilencer silence;
  CXString name;
  CInterfacePtr<IAssetAccess> folder;
  CInterfacePtr<IAssetAccess> file;
  if (!asset || asset->GetContainer(folder.out()) != S_OK || FAILED(asset->GetName(&name)) ||
      FAILED(folder->CreateChild(kFileAssetType, u"Thumbs.db", 0, file.out()))) {
    return nullptr;
  }
  const auto data = filter::openData(file);
  if (!data) return nullptr;

  const std::scoped_lock guard(lock_);
  const ScopeGuard close([&] {
    if (folder_) folder_->stream->attach(nullptr);
  });
  if (!open(file, data)) return nullptr;
  const auto entry = folder_->entries.find(name);
  if (entry == folder_->entries.end()) return nullptr;
  const auto picture = folder_->storage->OpenStream(ThumbsDbStreamName(entry->second));
  const auto bytes = picture ? streams::readAll(picture, kMostThumbnailBytes) : std::nullopt;
  return bytes && bytes->size() > kHeaderSize ? filter::pixmapFromJpeg(ByteSpan(*bytes).subspan(kHeaderSize)) : nullptr;
}

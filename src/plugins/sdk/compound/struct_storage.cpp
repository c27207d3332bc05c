#include "plugins/sdk/compound/struct_storage.h"

#include "base/error/error.h"

struct CStructStorage::File {
  std::shared_ptr<const CBAT> tableFor(uint32_t size) const { return size < miniStreamCutoff ? mini : big; }

  bool open(CInterfacePtr<IDataStream> stream, const tStructHeader& header, bool writable) {
    miniStreamCutoff = header.miniStreamCutoff;
    big = CBAT::InitBig(std::move(stream), header);
    if (!big || !directory.Init(big, header, writable)) return false;
    const auto root = directory.ReadEntry(0);
    if (!root) return false;
    // A file whose small streams are lost still has its large ones.
    if (root->size > 0) {
      mini = CBAT::InitMini(CStructStream::Create(big, root->startSector, root->size, writable), header, *big);
    }
    return true;
  }

  std::shared_ptr<const CBAT> big;
  std::shared_ptr<const CBAT> mini;
  CStructDirectory directory;
  uint32_t miniStreamCutoff = 0;
};

std::optional<CStructStorage> CStructStorage::Open(IUnknown* asset, StructMode mode) {
  const ErrorSilencer silence;
  const bool writable = mode != StructMode::kRead;
  const auto stream = GetAssetDataStream(asset, writable);
  tStructHeader header;
  if (!stream) return std::nullopt;
  const bool ready =
      mode == StructMode::kCreate ? StructStgWriteEmptyFile(stream, &header) : StructStgReadHeader(stream, &header);
  CStructStorage storage(std::make_shared<File>());
  if (!ready || !storage.file_->open(stream, header, writable)) return std::nullopt;
  storage.asset_ = queryInterface<IAssetAccess>(asset);
  return storage;
}

std::optional<tStructEntry> CStructStorage::find(const CXString& name) const {
  const auto index = file_->directory.FindChild(entry_, name);
  return index ? file_->directory.ReadEntry(*index) : std::nullopt;
}

CInterfacePtr<IDataStream> CStructStorage::openEntry(const tStructEntry& entry, bool writable) const {
  if (entry.type != StructEntryType::kStream) return nullptr;
  return CStructStream::Create(file_->tableFor(entry.size), entry.startSector, entry.size, writable);
}

CInterfacePtr<IDataStream> CStructStorage::OpenStream(const CXString& name, bool writable) const {
  const auto entry = find(name);
  return entry ? openEntry(*entry, writable) : nullptr;
}

std::optional<CStructStorage> CStructStorage::OpenStorage(const CXString& name) const {
  const auto index = file_->directory.FindChild(entry_, name);
  const auto entry = index ? file_->directory.ReadEntry(*index) : std::nullopt;
  if (!entry || entry->type != StructEntryType::kStorage) return std::nullopt;
  return CStructStorage(file_, *index);
}

std::optional<CStatStg> CStructStorage::Stat() const {
  const auto entry = file_->directory.ReadEntry(entry_);
  if (!entry) return std::nullopt;
  return CStatStg{entry->name, entry->type, entry->size, entry->modified, entry->created, entry->classID};
}

bool CStructStorage::SetClass(const CLSID& classID) {
  const auto entry = file_->directory.ReadEntry(entry_);
  return entry && (entry->classID == classID || file_->directory.WriteClass(entry_, classID));
}

std::optional<CStructPropertyStorage> CStructStorage::OpenPropertySet(const GUID& format) const {
  const ErrorSilencer silence;
  const auto name = FmtidToStreamName(format);
  const auto stream = name ? OpenStream(*name) : nullptr;
  return stream ? CStructPropertyStorage::Open(stream, format) : std::nullopt;
}

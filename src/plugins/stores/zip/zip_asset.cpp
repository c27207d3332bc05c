#include "plugins/stores/zip/zip_asset.h"

#include "base/error/error_state.h"
#include "base/text/encoding.h"
#include "interfaces/assets/file_asset_access.h"
#include "plugins/stores/zip/zip_error.h"
#include "plugins/stores/zip/zipit_info.h"

namespace {

AssetDescription describe(const CZipArchive& archive, size_t index) {
  const tZipEntry& entry = archive.members()[index];
  const uint32_t time = zip::fromDosTime({entry.time, entry.date});
  return {zip::decodeName(archive.context().options.nameEncoding, zip::lastComponent(entry.name)), time, time};
}

/// Line breaks are the least likely characters of a name.
CXString keyOf(const CZipEntryList& members, size_t index) {
  const size_t repetition = members.repetitionOf(index);
  return repetition == 0 ? members[index].name : members[index].name + '\n' + std::to_string(repetition);
}

}  // namespace

CInterfacePtr<IAssetAccess> memberAt(const std::shared_ptr<const CZipArchive>& archive, size_t index,
                                     PasswordQuestion question) {
  std::optional<MemberKey> key;
  if (archive->members()[index].takesPassword()) {
    key = archive->findKey(index, question);
    if (!key && isPendingError(Error::kUserCancel)) return nullptr;
  }
  return makeObject<CZipAssetAccess>(archive, index, key);
}

CInterfacePtr<IAssetAccess> memberNamed(const std::shared_ptr<const CZipArchive>& archive, std::string_view name,
                                        PasswordQuestion question) {
  const auto index = archive->members().find(name);
  return index && !archive->members()[*index].isFolder() ? memberAt(archive, *index, question) : nullptr;
}

CZipAssetAccess::CZipAssetAccess(std::shared_ptr<const CZipArchive> archive, size_t index, std::optional<MemberKey> key)
    : ComDerived(CLSID_ZipArchiveStore, archive->file(), keyOf(archive->members(), index), describe(*archive, index)),
      archive_(std::move(archive)),
      index_(index),
      key_(key) {}

std::shared_ptr<ByteSource> CZipAssetAccess::data() {
  const std::scoped_lock guard(lock_);
  if (data_) return data_;
  if (const auto stored = archive_->openStored(index_, damage_)) {
    data_ = newStreamSource(stored);
  } else {
    // The password may have become known since.
    const bool isLocked = entry().isEncrypted() && !key_;
    data_ = archive_->openPacked(index_, isLocked ? archive_->findKey(index_, PasswordQuestion::kNone) : key_, damage_);
  }
  return data_;
}

void CZipAssetAccess::reportDamage() {
  if (*damage_) fail(ZipError::kDamaged, archive_->nameOf(index_));
}

void CZipAssetAccess::remarkUnsupported() {
  if (!archive_->supports(index_)) remarkOnce(ZipError::kHoldsUnsupported, archive_->location());
}

CInterfacePtr<IDataStream> CZipAssetAccess::openData() {
  if (const auto stored = archive_->openStored(index_, damage_)) return stored;
  const auto made = data();
  return made ? newSourceStream(made, 0, made->size()) : nullptr;
}

CInterfacePtr<IDataStream> CZipAssetAccess::openFork() {
  IDataStream* const other = companion();
  return other ? apple_double::openEntry(other, apple_double::EntryID::kResourceFork) : nullptr;
}

IDataStream* CZipAssetAccess::companion() {
  const std::scoped_lock guard(lock_);
  if (companion_) return companion_;
  const ErrorSilencer quiet;
  const std::string_view name = zip::lastComponent(entry().name);
  const std::string folder = entry().name.substr(0, entry().name.size() - name.size());
  for (const char* root : {"__MACOSX/", "__macosx/"}) {
    const auto member = memberNamed(archive_, root + folder + "._" + std::string(name), PasswordQuestion::kNone);
    if (member && SUCCEEDED(member->OpenDataStream(StreamMode::kRead, companion_.out()))) break;
  }
  return companion_;
}

HRESULT CZipAssetAccess::GetMacTypeCreator(CXString* type, CXString* creator) {
  auto info = zip::readZipItInfo(archive_->extraOf(index_));
  if (!info) {
    IDataStream* const other = companion();
    info = other ? apple_double::readFinderInfo(other) : std::nullopt;
  }
  const bool isKnown = info && !info->type.isEmpty() && !info->creator.isEmpty();
  *type = isKnown ? info->type : CXString();
  *creator = isKnown ? info->creator : CXString();
  return S_OK;
}

HRESULT CZipAssetAccess::GetFinderFlags(uint16_t* flags) {
  if (const auto stored = zip::readZipItFlags(archive_->extraOf(index_))) {
    *flags = *stored;
    return S_OK;
  }
  IDataStream* const other = companion();
  const auto info = other ? apple_double::readFinderInfo(other) : std::nullopt;
  if (info) *flags = info->flags;
  return toResult(info.has_value());
}

HRESULT CZipAssetAccess::GetContainer(IAssetAccess** container) {
  return makeObject<CZipContainer>(archive_, zip::folderOf(entry().name)).handOut(container);
}

HRESULT CZipAssetAccess::Reveal() {
  showMemberLocation(archive_->nameOf(index_), archive_->file());
  return S_OK;
}

HRESULT CZipAssetAccess::IsEncrypted(bool* encrypted) {
  *encrypted = entry().isEncrypted();
  return S_OK;
}

HRESULT CZipAssetAccess::GetSizes(uint32_t* compressed, uint32_t* uncompressed) {
  *compressed = entry().dataSize();
  *uncompressed = entry().size;
  return S_OK;
}

HRESULT CZipAssetAccess::GetChecksum(uint32_t* checksum) {
  *checksum = entry().crc;
  return S_OK;
}

HRESULT CZipAssetAccess::GetMemberPath(CXString* path) {
  *path = archive_->nameOf(index_);
  return S_OK;
}

HRESULT CZipAssetAccess::GetMemberComment(CXString* comment) {
  *comment = zip::decodeName(kEncodingCodePage, entry().comment);
  return S_OK;
}

CZipContainer::CZipContainer(std::shared_ptr<const CZipArchive> archive, std::string_view path)
    : CMemberAsset(CLSID_ZipArchiveStore, archive->file(), std::string(path) + '/',
                   {zip::decodeName(archive->context().options.nameEncoding, zip::lastComponent(path))}),
      archive_(std::move(archive)),
      path_(path) {}

HRESULT CZipContainer::GetContainer(IAssetAccess** container) {
  if (path_.empty()) return CMemberAsset::GetContainer(container);
  return makeObject<CZipContainer>(archive_, zip::folderOf(path_)).handOut(container);
}

HRESULT CZipContainer::CreateChild(const GUID& type, const CXString& name, int32_t, IAssetAccess** child) {
  if (type != kFileAssetType) return E_NOTIMPL;
  const int32_t encoding = archive_->context().options.nameEncoding;
  CInterfacePtr<IAssetAccess> member;
  // Where no encoding is set, names may be in either of two.
  for (const int32_t each : {encoding, encoding == kEncodingCodePage ? zip::kWindowsNames : encoding}) {
    const auto stored = zip::encodeName(each, name);
    if (!stored || member) continue;
    member = memberNamed(archive_, path_.empty() ? *stored : path_ + '/' + *stored, PasswordQuestion::kNone);
  }
  return member.handOut(child);
}

HRESULT CZipAssetParser::Next(IAssetAccess** asset, GUID* type) {
  *asset = nullptr;
  const CZipEntryList& members = archive_->members();
  while (next_ < members.size()) {
    const size_t index = next_++;
    const tZipEntry& entry = members[index];
    if (entry.isFolder() || zip::lastComponent(entry.name).starts_with('.') ||
        (entry.isEncrypted() && archive_->context().options.skipsEncrypted)) {
      continue;
    }
    *type = kFileAssetType;
    return memberAt(archive_, index, question_).handOut(asset);
  }
  return S_FALSE;
}

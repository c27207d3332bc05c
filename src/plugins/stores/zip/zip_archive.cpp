#include "plugins/stores/zip/zip_archive.h"

#include "base/values/value_objects.h"
#include "interfaces/assets/file_asset_access.h"
#include "platform/system/read_faults.h"
#include "plugins/sdk/store/known_files.h"
#include "plugins/sdk/store/read_only_asset.h"
#include "plugins/stores/zip/zip_asset.h"
#include "plugins/stores/zip/zip_error.h"

namespace {

struct KnownArchive {
  /// Null for a file whose directory cannot be read.
  std::shared_ptr<const CZipEntryList> members;
  std::shared_ptr<ByteSource> unpacked;  ///< Of an archive that lies in another one.
  ZipError problem;                      ///< Why the directory cannot be read.
};

KnownFiles<KnownArchive>& knownArchives() {
  static KnownFiles<KnownArchive> archives;
  return archives;
}

}  // namespace

/// A few kilobytes could unpack to terabytes, by way of archives in archives. So each archive has an allowance in
/// proportion to its file, and shares it out to the archives in it by their sizes.
struct ArchiveOpening {
  static constexpr uint64_t kLeastAllowance = uint64_t{1} << 30;
  static constexpr uint64_t kLargestGrowth = 100;

  explicit ArchiveOpening(CZipArchive& archive) : archive_(archive) {}

  bool open() {
    const auto member = archive_.file_.as<IZipMember>();
    archive_.identity_ = member ? identityIn(*member) : fileStateOf(archive_.file_);
    const auto known = knownArchives().find(archive_.identity_);
    isArchive_ = known.has_value();
    if (known && !known->members) return fails(known->problem);
    if (!(member ? openInner(*member, known ? known->unpacked : nullptr) : openFile())) return false;
    if (known) {
      archive_.members_ = known->members;
    } else if (!readDirectory()) {
      return false;
    }
    return !member || archive_.members().unpackedSize() <= archive_.allowance_ || fails(ZipError::kTooLarge);
  }

  void report() const {
    if (!isArchive_) return;
    CXString name;
    archive_.file_->GetName(&name);
    fail(problem_, name);
  }

 private:
  static std::string identityIn(IZipMember& member) {
    const std::string& outer = member.archive().identity_;
    return outer.empty() ? outer : outer + '\n' + std::to_string(member.index());
  }

  bool fails(ZipError problem) {
    isArchive_ = true;
    problem_ = problem;
    return false;
  }

  bool openFile() {
    CInterfacePtr<IDataStream> stream;
    const ErrorSilencer quiet;
    if (FAILED(archive_.file_->OpenDataStream(StreamMode::kRead, stream.out()))) return false;
    archive_.data_ = newStreamSource(stream);
    if (!archive_.data_) return false;
    archive_.allowance_ = std::max(kLeastAllowance, archive_.data_->size() * kLargestGrowth);
    return true;
  }

  bool openInner(IZipMember& member, const std::shared_ptr<ByteSource>& unpacked) {
    const CZipArchive& outer = member.archive();
    archive_.listedInside_ = outer.listedInside_;
    const uint64_t size = outer.members()[member.index()].size;
    const double share =
        static_cast<double>(size) / static_cast<double>(std::max<uint64_t>(outer.members().unpackedSize(), 1));
    archive_.allowance_ = static_cast<uint64_t>(static_cast<double>(outer.allowance_) * share);
    const ErrorSilencer quiet;
    archive_.data_ = unpacked ? unpacked : member.data();
    isCopy_ = outer.members()[member.index()].method != zip::kStored;
    // Whether it is an archive shows at its start, which costs little.
    if (!archive_.data_ || !isZipArchive(*archive_.data_)) return false;
    return size <= archive_.allowance_ || fails(ZipError::kTooLarge);
  }

  bool readDirectory() {
    const platform::ReadFaults faults;
    isArchive_ = isZipArchive(*archive_.data_);
    if (!isArchive_) return false;
    archive_.members_ = CZipEntryList::read(*archive_.data_);
    if (!archive_.members_ && needsZip64(*archive_.data_)) problem_ = ZipError::kNeedsZip64;
    // A disk that fails for a moment says nothing about the archive.
    if (archive_.members_ || faults.first() == 0) {
      knownArchives().add(archive_.identity_, {archive_.members_, isCopy_ ? archive_.data_ : nullptr, problem_});
    }
    return archive_.members_ != nullptr;
  }

  CZipArchive& archive_;
  bool isArchive_ = false;
  bool isCopy_ = false;  ///< The data are unpacked ones, which took time to make.
  ZipError problem_ = ZipError::kUnreadable;
};

std::shared_ptr<CZipArchive> CZipArchive::open(const ZipStoreContext& context, IAssetAccess* file) {
  const auto archive = std::make_shared<CZipArchive>();
  archive->context_ = context;
  archive->file_ = unwrapped(file);
  ArchiveOpening opening(*archive);
  if (opening.open()) return archive;
  opening.report();
  return nullptr;
}

bool CZipArchive::isDocument() const {
  constexpr std::string_view kTheirs[] = {"META-INF/manifest.xml",
                                          "META-INF/container.xml",
                                          "[Content_Types].xml",
                                          "buildVersionHistory.plist",
                                          "Metadata/BuildVersionHistory.plist",
                                          "Document.archive"};
  return std::ranges::any_of(kTheirs, [&](std::string_view name) { return members().contains(name); }) ||
         (members().size() > 0 && members()[0].name == "mimetype");
}

bool CZipArchive::mayListMembers() const {
  constexpr size_t kMostInside = 100'000;
  const size_t count = members().size();
  if (!file_.as<IZipMember>() || listedInside_->fetch_add(count) + count <= kMostInside) return true;
  listedInside_->fetch_sub(count);
  CXString name;
  file_->GetName(&name);
  return fail(ZipError::kTooManyInside, name);
}

CXString CZipArchive::location() const {
  if (const auto member = file_.as<IZipMember>()) {
    return member->archive().location() + u'/' + member->archive().nameOf(member->index());
  }
  CXString path;
  const auto file = file_.as<IWinFileAssetAccess>();
  if (!file || FAILED(file->GetPath(&path))) file_->GetName(&path);
  return path;
}

std::optional<CZipArchive::Place> CZipArchive::findPlace(size_t index) const {
  const tZipEntry& entry = members()[index];
  std::array<uint8_t, zip::kLocalSize> header;
  if (entry.needsLargerNumbers() || !data_->readAt(entry.headerOffset, header)) return std::nullopt;
  ByteReader reader(header);
  const uint32_t signature = reader.u32();
  reader.seek(zip::kLocalSize - 2 * sizeof(uint16_t));
  const uint64_t extraStart = entry.headerOffset + zip::kLocalSize + reader.u16();
  Place place{std::vector<uint8_t>(reader.u16()), 0};
  place.data = extraStart + place.extra.size();
  const bool isThere = signature == zip::kLocalSignature && place.data + entry.compressedSize <= data_->size() &&
                       (place.extra.empty() || data_->readAt(extraStart, place.extra));
  return isThere ? std::optional(std::move(place)) : std::nullopt;
}

std::vector<uint8_t> CZipArchive::extraOf(size_t index) const {
  if (!members()[index].extra.empty()) return members()[index].extra;
  auto place = findPlace(index);
  return place ? std::move(place->extra) : std::vector<uint8_t>();
}

std::optional<EncryptionHeader> CZipArchive::encryptionHeader(size_t index) const {
  const tZipEntry& entry = members()[index];
  const auto place =
      entry.takesPassword() && entry.compressedSize >= zip::kEncryptionSize ? findPlace(index) : std::nullopt;
  EncryptionHeader header;
  return place && data_->readAt(place->data, header) ? std::optional(header) : std::nullopt;
}

std::optional<MemberKey> CZipArchive::findKey(size_t index, PasswordQuestion question) const {
  const auto header = encryptionHeader(index);
  if (!header) return std::nullopt;
  LockedMember member{members()[index], *header, nameOf(index), {}};
  file_->GetName(&member.archiveName);
  return context_.passwords->GetDecryptionKeys(member, question);
}

CInterfacePtr<IDataStream> CZipArchive::openStored(size_t index, const DamageFlag& damage) const {
  const tZipEntry& entry = members()[index];
  if (entry.method != zip::kStored || entry.isEncrypted() || entry.size != entry.compressedSize) return nullptr;
  const auto place = findPlace(index);
  if (!place) return nullptr;
  const auto reportDamage = [name = nameOf(index), damage] {
    *damage = true;
    fail(ZipError::kDamaged, name);
  };
  return newSourceStream(data_, place->data, entry.size, ExpectedCrc{entry.crc, reportDamage});
}

std::shared_ptr<ByteSource> CZipArchive::openPacked(size_t index, std::optional<MemberKey> key,
                                                    const DamageFlag& damage) const {
  const tZipEntry& entry = members()[index];
  const CXString name = nameOf(index);
  if (entry.needsLargerNumbers()) {
    fail(ZipError::kNeedsZip64, name);
    return nullptr;
  }
  if (!supports(index)) {
    fail(ZipError::kUnsupported, name);
    return nullptr;
  }
  const auto place = findPlace(index);
  if (!place || (entry.isEncrypted() && entry.compressedSize < zip::kEncryptionSize)) {
    fail(ZipError::kDamaged, name);
    return nullptr;
  }
  PackedMember member{data_, place->data, entry, name};
  member.foundDamage = [damage] { *damage = true; };
  if (entry.isEncrypted()) {
    const auto header = encryptionHeader(index);
    if (!header || !key) {
      fail(ZipError::kLocked);
      return nullptr;
    }
    member.start += zip::kEncryptionSize;
    member.key = key->data;
    member.foundDamage = [damage, passwords = context_.passwords, header = *header, password = key->password] {
      *damage = true;
      passwords->reject(header, password);
    };
  }
  auto data = newMemberData(std::move(member));
  if (!data) fail(Error::kDiskFull);
  return data;
}

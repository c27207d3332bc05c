/*
 * Lets the members of ZIP archives be listed, described for catalog records, saved as references
 * and, for packages, fetched by path. Calls that need an archive first ask isZipArchive and then
 * open a CZipArchive with a fresh context(), which joins the current options to the one passwords_
 * object that the calls share. Initialize must have succeeded first, as it hands the options to
 * passwords_. Ordinary listing turns documents away, while the package calls below open them
 * without that check.
 */
#include "plugins/stores/zip/zip_store.h"

#include <cmath>

#include "base/error/error.h"
#include "base/time/time_value.h"
#include "interfaces/assets/asset_store_mgr.h"
#include "interfaces/catalog/asset_information.h"
#include "interfaces/fields/common_fields.h"
#include "interfaces/fields/plug_in_fields.h"
#include "platform/gui/composed_text.h"
#include "plugins/sdk/filter/filter_helpers.h"
#include "plugins/sdk/store/asset_helpers.h"
#include "plugins/sdk/store/field_flags.h"
#include "plugins/stores/zip/zip_reference.h"

using namespace record_field_uid;
using namespace store_field;

namespace {

constexpr GUID kCompressedSize = "5B0B4961-D26A-11D4-83F1-0080AD78309D"_guid;
constexpr GUID kCompression = "9DC51251-D4C7-11D4-83F2-0080AD78309D"_guid;
constexpr GUID kEncrypted = "BBF8B051-FCD1-11D4-8413-0080AD78309D"_guid;

constexpr auto kNone = ValueInterpretation::kNone;

// GetAssetInformation fills these: assignCategory supplies kCategories, and describeMember sets
// the others. The type in a row has to agree with the setter used there, which is why
// kCompressedSize is a string: it gets a formatted text, not a number.
constexpr tFieldInfoRec kFields[] = {
    {kAssetName, BaseType::kString, 500, {}, kLocating, kNone},
    {kAssetID, BaseType::kInteger, 504, {}, kIdentifying, kNone},
    {kAssetCreated, BaseType::kDate, 502, {}, kPlain, kNone},
    {kAssetModified, BaseType::kDate, 503, {}, kPlain, kNone},
    {kAssetModificationID, BaseType::kString, 505, {}, kIdentifying, kNone},
    {kDataSize, BaseType::kInteger, 501, {}, kIdentifying, ValueInterpretation::kDataSize},
    {kCompressedSize, BaseType::kString, 507, {}, kPlain, kNone},
    {archive_field_uid::kComments, BaseType::kString, 509, {}, kPlain | field_flag::kUserEditable, kNone},
    {kCompression, BaseType::kReal, 508, {}, kPlain, kNone},
    {kCategories, BaseType::kString, 506, {}, kFiling, kNone},
    {kEncrypted, BaseType::kBool, 510, {}, kPlain, kNone},
};

// Adds the parts between slashes, the last one included, and skips empty ones: "a//b.txt" gives
// "a" and "b.txt". Without a further slash the end is the length of the path, so the next start
// lies beyond it and the loop stops.
void appendFolders(std::vector<CXString>& names, const CXString& path) {
  for (uint32_t start = 0; start <= path.length();) {
    const int32_t slash = path.indexOf(u'/', start);
    const uint32_t end = slash == CXString::kNotFound ? path.length() : static_cast<uint32_t>(slash);
    if (end > start) names.push_back(path.substring(start, end - start));
    start = end + 1;
  }
}

/// The outermost file, and the way from there to the asset.
std::vector<CXString> locationOf(IAssetAccess* asset) {
  // The recursion climbs from member to archive and ends at an asset that is no member. For
  // a/photo.jpg in inner.zip in outer.zip the result is outer.zip, inner.zip, a, photo.jpg.
  const auto member = queryInterface<IZipAssetAccess>(asset);
  CInterfacePtr<IAssetAccess> archive;
  CXString path;
  if (!member || FAILED(member->GetArchiveAsset(archive.out())) || FAILED(member->GetMemberPath(&path))) {
    return {copyNameOf(asset)};
  }
  auto names = locationOf(archive);
  appendFolders(names, path);
  return names;
}

// Takes the location by value because it puts the name of the asset kind in front, as the top
// category.
void fileUnder(IAssetInformation* record, std::vector<CXString> location) {
  location.insert(location.begin(), plug_in::string(plug_in::kAssetKindString));
  assignCategory(record, location);
}

/// In percent; none for a member that has grown, or has nothing to compress.
double compressionOf(uint32_t compressed, uint32_t size) {
  if (size == 0) return 0;
  // The factor is a double, so the product cannot overflow 32 bits. The share is rounded to
  // hundredths of a percent: 1 byte of 3 gives 3333, and so 66.67. For 120 bytes of 100 the result
  // would be -20, which the next line raises to 0.
  const double share = std::floor(10000.0 * compressed / size + 0.5);
  return std::max(0.0, 100 - share / 100.0);
}

/// The clock reading that the archive has, so it changes neither with the time zone nor with the user's formats. Some
/// archives give everything one time, and only the checksum tells of a change.
CXString modificationID(const tZipEntry& entry, uint32_t time) {
  std::tm local{};
  oiuTimeToTM(time, &local);
  char text[32];
  std::strftime(text, sizeof text, "%Y-%m-%d %H:%M:%S", &local);
  return CXString(text) + u' ' + CXString::fromNumber(entry.crc);
}

void describeMember(IZipMember& member, IZipAssetAccess& asset, IAssetInformation* record) {
  const tZipEntry& entry = member.archive().members()[member.index()];
  const uint32_t time = zip::fromDosTime({entry.time, entry.date});
  uint32_t compressed = 0;
  uint32_t size = 0;
  CXString comment;
  // Both sizes start at 0, and compressionOf answers 0 for a size of 0 instead of dividing by it.
  asset.GetSizes(&compressed, &size);
  asset.GetMemberComment(&comment);
  const int32_t encoding = member.archive().context().options.nameEncoding;
  record->setString(kAssetName, gui::composedText(zip::decodeName(encoding, zip::lastComponent(entry.name))));
  // Hashes the whole path, not just the name shown, and decodes it in a way of its own. Catalogs
  // hold this number, so a change to that decoding would make known members look like new ones.
  record->setLong(kAssetID, AssetStoreHashName(zip::decodeIdentifyingName(encoding, entry.name)));
  record->setDate(kAssetCreated, time);
  record->setDate(kAssetModified, time);
  if (filter::wants(record, kAssetModificationID)) record->setString(kAssetModificationID, modificationID(entry, time));
  record->setDouble(kCompression, compressionOf(compressed, size));
  // The field is a signed 32-bit number. A size of 0x90000000 would turn negative, so it is held
  // at INT32_MAX.
  record->setLong(kDataSize, static_cast<int32_t>(std::min<uint32_t>(size, INT32_MAX)));
  if (filter::wants(record, kCompressedSize)) {
    CXString text;
    text.byteCountToString(compressed);
    record->setString(kCompressedSize, text);
  }
  if (!comment.isEmpty()) record->setString(archive_field_uid::kComments, comment);
  record->setBool(kEncrypted, entry.isEncrypted());
}

}  // namespace

CZipArchiveStore::CZipArchiveStore() : ComDerived(kFields) {}

// Without options this fails before the base class is called, and the passwords are set up only
// once the base class has succeeded.
HRESULT CZipArchiveStore::Initialize(IUnknown* host, IOptions* options) {
  const HRESULT result = options ? ComDerived::Initialize(host, options) : E_FAIL;
  if (SUCCEEDED(result)) passwords_->initialize(options);
  return result;
}

HRESULT CZipArchiveStore::GetAssetInformation(IAssetAccess* asset, IAssetInformation* record) {
  const auto member = queryInterface<IZipMember>(asset);
  // A member that is only looked up has been told of when it was cataloged.
  if (member && filter::wants(record, kAssetModified)) member->remarkUnsupported();
  // Must come after remarkUnsupported, whose message is meant to be heard. Errors from here on,
  // such as those from opening a file just to see what it is, stay quiet.
  const ErrorSilencer quiet;
  const bool wantsCategory = filter::wants(record, kCategories);
  if (member) {
    describeMember(*member, *member.as<IZipAssetAccess>(), record);
    if (!wantsCategory) return S_OK;
    auto location = locationOf(asset);
    // The last name is that of the member itself. Without it, a/photo.jpg in outer.zip is filed
    // under the asset kind, outer.zip and a.
    location.pop_back();
    fileUnder(record, std::move(location));
  } else if (wantsCategory && isZipArchive(asset)) {
    // An archive that is no member itself is filed under its own name, the same category that its
    // members hang below. Documents get no category here.
    const auto archive = CZipArchive::open(context(), asset);
    if (archive && !archive->isDocument()) fileUnder(record, locationOf(asset));
  }
  return S_OK;
}

HRESULT CZipArchiveStore::GetAssetParserOfAsset(IAssetAccess* container, IAssetParser** parser) {
  // Every file comes by here, and the host has this one open already.
  const auto archive = isZipArchive(container) ? CZipArchive::open(context(), container) : nullptr;
  if (!archive) {
    // While a member is being cataloged, filters read it before, and keep their errors to themselves.
    if (const auto member = queryInterface<IZipMember>(container)) member->reportDamage();
    return E_FAIL;
  }
  if (archive->isDocument()) return E_FAIL;
  // Archives with a Java manifest are listed only if the options ask for it.
  if (!archive->context().options.browsesJavaArchives && archive->members().contains("META-INF/MANIFEST.MF")) {
    return E_FAIL;
  }
  // Asked last, so an archive that was refused above does not get this far.
  if (!archive->mayListMembers()) return E_FAIL;
  passwords_->startBrowsing();
  return makeObject<CZipAssetParser>(archive).handOut(parser);
}

// Without an asset this gives a blank reference, and for an asset that is not a ZIP member it
// gives null.
CInterfacePtr<IAssetRef> CZipArchiveStore::newReference(IAssetAccess* asset) {
  if (!asset) return makeObject<CZipAssetRef>(context());
  const auto member = queryInterface<IZipMember>(asset);
  if (!member) return nullptr;
  return makeObject<CZipAssetRef>(context(), *member, asset);
}

HRESULT CZipArchiveStore::GetContentMember(IAssetAccess* package, IAssetAccess** member) {
  return GetPackageMember(package, u"content.xml", member);
}
HRESULT CZipArchiveStore::GetStylesMember(IAssetAccess* package, IAssetAccess** member) {
  return GetPackageMember(package, u"styles.xml", member);
}
HRESULT CZipArchiveStore::GetMetaMember(IAssetAccess* package, IAssetAccess** member) {
  return GetPackageMember(package, u"meta.xml", member);
}
HRESULT CZipArchiveStore::GetManifestMember(IAssetAccess* package, IAssetAccess** member) {
  return GetPackageMember(package, u"META-INF/manifest.xml", member);
}
HRESULT CZipArchiveStore::GetThumbnailMember(IAssetAccess* package, IAssetAccess** member) {
  return GetPackageMember(package, u"Thumbnails/thumbnail.png", member);
}

HRESULT CZipArchiveStore::GetPackageMember(IAssetAccess* package, const CXString& name, IAssetAccess** member) {
  const ZipStoreContext context = this->context();
  const auto archive = isZipArchive(package) ? CZipArchive::open(context, package) : nullptr;
  // Members are looked up by their stored bytes, so the name is encoded first. A name that the
  // chosen encoding cannot express ends in E_FAIL.
  const auto stored = zip::encodeName(context.options.nameEncoding, name);
  if (!archive || !stored) return E_FAIL;
  // With PasswordQuestion::kNone the user is not asked for a password when another store fetches a
  // part.
  return memberNamed(archive, *stored, PasswordQuestion::kNone).handOut(member);
}

HRESULT CZipArchiveStore::GetPackageParser(IAssetAccess* package, IAssetParser** parser) {
  const auto archive = isZipArchive(package) ? CZipArchive::open(context(), package) : nullptr;
  if (!archive) return E_FAIL;
  // All three parts must be there, or the package is refused. Neither isDocument nor
  // mayListMembers is consulted, unlike in GetAssetParserOfAsset.
  for (const char* part : {"META-INF/manifest.xml", "content.xml", "meta.xml"}) {
    if (!archive->members().contains(part)) return E_FAIL;
  }
  passwords_->startBrowsing();
  return makeObject<CZipAssetParser>(archive).handOut(parser);
}

#include "plugins/stores/zip/zip_reference.h"

#include <zlib.h>

#include <algorithm>
#include <map>
#include <mutex>
#include <unordered_set>
#include <utility>

#include "base/text/encoding.h"
#include "base/thread/cancel_scope.h"
#include "interfaces/assets/asset.h"
#include "platform/system/read_faults.h"
#include "plugins/sdk/store/known_files.h"
#include "plugins/sdk/store/member_photo.h"
#include "plugins/stores/zip/zip_asset.h"

namespace {

constexpr FourCC kStoredPath = "ZIPC"_fcc;
/// Read from older references, and never written.
constexpr FourCC kTextPath = "ZIPP"_fcc;
/// Only of a member that is not the first of its name.
constexpr FourCC kRepetition = "ZIPN"_fcc;

/// The checksum and the size of what the member holds.
constexpr FourCC kContent = "ZIPS"_fcc;
/// The checksums of the members whose names are near.
constexpr FourCC kNeighbours = "ZIPA"_fcc;
/// Which of the members with this content it is, and how many there are.
constexpr FourCC kTwin = "ZIPT"_fcc;
/// Digests of their paths, where there are several but not many.
constexpr FourCC kTwinPaths = "ZIPW"_fcc;
/// What tells a photo from others; empty for other members.
constexpr FourCC kPhoto = "ZIPF"_fcc;
constexpr FourCC kHasGone = "ZIPG"_fcc;

/// Every member's record has them, so those of a large archive know only the nearest.
constexpr size_t kMostNeighbours = 128;

/// Of as many members on each side.
std::vector<int32_t> neighboursOf(const CZipEntryList& members, size_t index, size_t count) {
  std::vector<int32_t> checksums;
  for (const size_t each : members.nearNames(index, count)) {
    if (each != index && members[each].crc != 0) checksums.push_back(static_cast<int32_t>(members[each].crc));
  }
  return checksums;
}

std::vector<int32_t> twinOf(const CZipEntryList& members, size_t index) {
  const auto alike = members.findContent(members[index].crc, members[index].size);
  const auto own = std::ranges::lower_bound(alike, index);
  return {static_cast<int32_t>(own - alike.begin()), static_cast<int32_t>(alike.size())};
}

int32_t digestOfPath(const tZipEntry& entry) {
  const auto size = static_cast<uInt>(entry.name.size());
  return static_cast<int32_t>(crc32(0, reinterpret_cast<const Bytef*>(entry.name.data()), size));
}

std::vector<int32_t> twinPathsOf(const CZipEntryList& members, size_t index) {
  constexpr size_t kMostTwins = 32;
  const auto alike = members.findContent(members[index].crc, members[index].size);
  std::vector<int32_t> paths;
  if (alike.size() < 2 || alike.size() > kMostTwins) return paths;
  for (const size_t each : alike) paths.push_back(digestOfPath(members[each]));
  return paths;
}

Pack stateOf(IZipMember& member, IAssetAccess* asset) {
  const CZipEntryList& members = member.archive().members();
  const size_t index = member.index();
  const tZipEntry& entry = members[index];
  const size_t repetition = members.repetitionOf(index);
  const int32_t content[] = {static_cast<int32_t>(entry.crc), static_cast<int32_t>(entry.size)};
  Pack state = Pack::record();
  const bool built =
      state.putBytes(kStoredPath, bytesOf(entry.name)) &&
      (repetition == 0 || state.putLong(kRepetition, static_cast<int32_t>(repetition))) &&
      state.putLongs(kContent, content) && state.putLongs(kNeighbours, neighboursOf(members, index, kMostNeighbours)) &&
      state.putLongs(kTwin, twinOf(members, index)) && state.putLongs(kTwinPaths, twinPathsOf(members, index)) &&
      state.putBytes(kPhoto, bytesOf(photoMarkOf(asset)));
  return built ? std::move(state) : Pack();
}

/// Whether it holds what the member held when it was noted.
bool hasSameContent(const tZipEntry& entry, PackView state) {
  const auto content = state[kContent].asArray<int32_t>();
  return content.size() == 2 && entry.crc == static_cast<uint32_t>(content[0]) &&
         entry.size == static_cast<uint32_t>(content[1]);
}

/// Whether another member held this content when the noted one did.
bool wasNeighbour(const tZipEntry& entry, PackView state) {
  return std::ranges::count(state[kNeighbours].asArray<int32_t>(), static_cast<int32_t>(entry.crc)) > 0;
}

/// Of several members with this content, the one that has taken the place of the noted one. Those that are where one
/// of them was are left to the others' records. Nothing if one has gone, since the others may be where they were.
std::optional<size_t> findTwin(const CZipEntryList& members, std::span<const size_t> alike, PackView state) {
  const auto twin = state[kTwin].asArray<int32_t>();
  if (twin.size() != 2 || twin[0] < 0 || twin[0] >= twin[1]) return std::nullopt;
  int32_t own = twin[0];
  int32_t count = twin[1];
  std::vector<size_t> moved(alike.begin(), alike.end());
  const auto former = state[kTwinPaths].asArray<int32_t>();
  for (int32_t i = 0; i < std::ssize(former); ++i) {
    const int32_t path = former[static_cast<size_t>(i)];
    if (std::erase_if(moved, [&](size_t index) { return digestOfPath(members[index]) == path; }) == 0) continue;
    --count;
    if (i < twin[0]) --own;
  }
  const bool areComplete = own < count && std::cmp_less_equal(count, moved.size());
  return areComplete ? std::optional(moved[static_cast<size_t>(own)]) : std::nullopt;
}

/// Programs that make an archive anew may number or sort what lies in it in another way. So a member is known by its
/// content, and by its name only when it has been edited there.
std::optional<size_t> findMember(const CZipEntryList& members, std::string_view path, PackView state) {
  const auto inPlace = members.find(path, static_cast<size_t>(std::max(state.getLong(kRepetition).value_or(0), 0)));
  const auto content = state[kContent].asArray<int32_t>();
  if (content.size() != 2 || content[0] == 0) return inPlace;
  const auto crc = static_cast<uint32_t>(content[0]);
  const auto size = static_cast<uint32_t>(content[1]);
  if (inPlace && hasSameContent(members[*inPlace], state)) return inPlace;
  if (const auto twin = findTwin(members, members.findContent(crc, size), state)) return twin;
  if (!inPlace || state.has(kHasGone)) return std::nullopt;
  return wasNeighbour(members[*inPlace], state) ? std::nullopt : inPlace;
}

using Photos = std::multimap<std::string, size_t, std::less<>>;

/// The members that are JPEG photos, by their pictures. Null for an archive in another one.
std::shared_ptr<const Photos> photosIn(const std::shared_ptr<const CZipArchive>& archive) {
  static std::mutex reading;
  static KnownFiles<std::shared_ptr<const Photos>> archives;
  const std::string state = fileStateOf(archive->file());
  if (state.empty()) return nullptr;
  const std::scoped_lock once(reading);
  if (const auto known = archives.find(state)) return *known;
  const auto photos = std::make_shared<Photos>();
  const platform::ReadFaults faults;
  const std::stop_token cancelled = currentCancelToken();
  for (size_t index = 0; index < archive->members().size(); ++index) {
    if (cancelled.stop_requested()) return nullptr;
    const CXString name = archive->members()[index].name;
    if (!name.endsWith(".jpg", kCompareIgnoreCase) && !name.endsWith(".jpeg", kCompareIgnoreCase)) continue;
    const std::string mark = photoMarkOf(memberAt(archive, index, PasswordQuestion::kNone));
    if (!pictureIn(mark).empty()) photos->emplace(pictureIn(mark), index);
  }
  if (faults.first() != 0) return nullptr;
  archives.add(state, photos);
  return photos;
}

/// Programs that export photos again write something else about each, and may give it the name of another one.
std::optional<size_t> findPhoto(const std::shared_ptr<const CZipArchive>& archive, PackView state) {
  const ByteSpan mark = state[kPhoto].data();
  const std::string_view picture = pictureIn({reinterpret_cast<const char*>(mark.data()), mark.size()});
  const auto twin = state[kTwin].asArray<int32_t>();
  if (picture.empty() || state.has(kHasGone) || twin.size() != 2 || twin[1] != 1) return std::nullopt;
  const auto photos = photosIn(archive);
  if (!photos || photos->count(picture) != 1) return std::nullopt;
  const size_t found = photos->find(picture)->second;
  return wasNeighbour(archive->members()[found], state) ? std::nullopt : std::optional(found);
}

std::optional<std::string> storedPath(PackView state) {
  if (const PackView bytes = state[kStoredPath]) return std::string(bytes.data().begin(), bytes.data().end());
  const auto text = state.getString(kTextPath);
  return text ? text::encode(kEncodingDos437, *text) : std::nullopt;
}

}  // namespace

CZipAssetRef::CZipAssetRef(ZipStoreContext context, Pack state)
    : ComDerived(CLSID_ZipArchiveStore, std::move(state)), context_(std::move(context)) {}

CZipAssetRef::CZipAssetRef(ZipStoreContext context, IZipMember& member, IAssetAccess* asset)
    : CZipAssetRef(std::move(context), stateOf(member, asset)) {}

bool CZipAssetRef::isReference(PackView record) const { return storedPath(record).has_value(); }

std::optional<CXString> CZipAssetRef::location() const {
  if (!state()) return std::nullopt;
  if (const auto text = state().getString(kTextPath)) return CXString(*text);
  const auto path = storedPath(state());
  return path ? std::optional(zip::decodeName(context_.options.nameEncoding, *path)) : std::nullopt;
}

HRESULT CZipAssetRef::Resolve(uint32_t flags, IAssetAccess* container, IAssetAccess** asset) {
  const auto path = state() ? storedPath(state()) : std::nullopt;
  const auto archive = path && container ? CZipArchive::open(context_, container) : nullptr;
  if (!archive) return E_FAIL;
  const auto question = flags & resolve_flag::kMayAskUser ? PasswordQuestion::kForMember : PasswordQuestion::kNone;
  const auto index = findMember(archive->members(), *path, state());
  const auto member = index ? memberAt(archive, *index, question) : nullptr;
  // Phones and cameras give the same names to other photos, and so another archive may have taken this one's place.
  const bool isEdited = index && !hasSameContent(archive->members()[*index], state());
  if (index && !(isEdited && member && isOtherPhoto(member, state()[kPhoto]))) return member.handOut(asset);
  const auto photo = findPhoto(archive, state());
  return photo ? memberAt(archive, *photo, question).handOut(asset) : E_FAIL;
}

/// Also once the member has come back, or others have come to it. Those at the edge are let go, so that not every
/// change concerns all members.
bool CZipAssetRef::IsOutdated(IAssetAccess* asset) {
  if (!state()) return false;
  if (!state().has(kContent) || !state().has(kPhoto) || state().has(kHasGone)) return true;
  const auto member = queryInterface<IZipMember>(asset);
  if (!member) return false;
  const CZipEntryList& members = member->archive().members();
  if (state()[kTwin].asArray<int32_t>() != twinOf(members, member->index()) ||
      state()[kTwinPaths].asArray<int32_t>() != twinPathsOf(members, member->index())) {
    return true;
  }
  const auto noted = state()[kNeighbours].asArray<int32_t>();
  const std::unordered_set<int32_t> known(noted.begin(), noted.end());
  return !std::ranges::all_of(neighboursOf(members, member->index(), kMostNeighbours / 2),
                              [&](int32_t checksum) { return known.contains(checksum); });
}

bool CZipAssetRef::NoteGone() {
  if (!state().has(kContent) || state().has(kHasGone)) return false;
  Pack noted = Pack::copyOf(state());
  if (!noted || !noted.putBool(kHasGone, true)) return false;
  setState(std::move(noted));
  return true;
}

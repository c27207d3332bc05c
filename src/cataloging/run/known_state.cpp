#include "cataloging/run/known_state.h"

#include <algorithm>
#include <cstdlib>
#include <ctime>
#include <utility>

#include "base/error/error.h"
#include "base/file/path.h"
#include "cataloging/run/asset_helpers.h"
#include "interfaces/assets/mpeg_asset_access.h"
#include "interfaces/assets/remote_module.h"
#include "interfaces/assets/zip_assets.h"
#include "interfaces/fields/built_in_fields.h"
#include "interfaces/fields/common_fields.h"
#include "model/fields/field_def.h"
#include "operations/selection/asset_files.h"
#include "platform/system/file_on_disk.h"
#include "platform/system/file_system.h"

namespace cataloging {
namespace {

using namespace record_field_uid;

// What stands behind a state in the record.
constexpr char16_t kUnread = u'?';      ///< The record has yet to read the asset in this state.
constexpr char16_t kChecksum = u' ';    ///< Of what lies in an archive. Former versions knew its time alone.
constexpr char16_t kFraction = u'.';    ///< Of the second.
constexpr char16_t kCopyState = u'\n';  ///< Behind what is known of its source.

CXString unread(const CXString& state) { return state + kUnread; }

/// The time alone, without what says more than some disks and backups keep.
CXString inSeconds(const CXString& state) {
  constexpr char16_t kEnds[] = {kFraction, kUnread, 0};
  return state.view().substr(0, state.view().find_first_of(kEnds));
}

/// The part of the second. 0 where it isn't known, as on disks that cut it off.
int64_t nanosecondsOf(const CXString& state) {
  const size_t start = state.view().find(kFraction);
  if (start == std::u16string_view::npos) return 0;
  return std::strtoll(CXString(state.view().substr(start + 1)).toUtf8().c_str(), nullptr, 10);
}

/// In which shares tell when their files were written. Nobody writes twice within one.
constexpr int64_t kNanosecondsOnShares = 100;

/// Whether files in these states were written at one time, as far as a share tells it.
bool areOfOneTime(const CXString& known, const CXString& present) {
  constexpr std::u16string_view kOfFile = u"2000-12-31 12:00:00.123456789";
  constexpr size_t kOnShare = kOfFile.size() - 2;
  const bool areOfFiles = known.length() == kOfFile.size() && present.length() == kOfFile.size() &&
                          present.view().find(kFraction) == kOfFile.find(kFraction);
  return known == present || (areOfFiles && known.view().substr(0, kOnShare) == present.view().substr(0, kOnShare));
}

bool differWithinSecond(const CXString& known, const CXString& present) {
  const auto a = nanosecondsOf(known);
  const auto b = nanosecondsOf(present);
  return a != 0 && b != 0 && a != b;
}

std::optional<int64_t> secondsOf(const CXString& state) {
  std::tm time{};
  if (!::strptime(inSeconds(state).toUtf8().c_str(), "%Y-%m-%d %H:%M:%S", &time)) return std::nullopt;
  return ::timegm(&time);
}

/// Whether nothing but the time zone may have changed.
bool areHoursApart(const CXString& known, const CXString& present) {
  const auto a = secondsOf(known);
  const auto b = secondsOf(present);
  return a && b && a != b && platform::isOtherTimeZone(std::abs(*a - *b), 0);
}

/// The parts of what a record remembers of its source. Former versions knew only the state.
struct SourceParts {
  explicit SourceParts(const CXString& source) {
    std::u16string_view rest = source.view();
    for (std::u16string_view* part : {&state, &size, &identity}) {
      *part = rest.substr(0, rest.find(kSourceFile));
      rest.remove_prefix(std::min(part->size() + 1, rest.size()));
    }
  }
  bool isUnchangedIn(const SourceParts& present) const {
    return state == present.state && (size.empty() || size == present.size);
  }

  std::u16string_view state;
  std::u16string_view size;
  std::u16string_view identity;
};

/// Whether updates bring the field of a record up to date.
bool followsAsset(CAppEnv* env, ICatalog* catalog, const GUID& field) {
  const ErrorSilencer quiet;
  CFieldDef definition;
  return definition.initialize(env, catalog, LayoutKind::kRecords, field) && definition.GetWhenUpdating();
}

}  // namespace

std::optional<uint64_t> KnownState::sizeOf(IAssetAccess* asset) {
  const auto member = queryInterface<IZipAssetAccess>(asset);
  uint32_t packed = 0;
  uint32_t size = 0;
  if (member && SUCCEEDED(member->GetSizes(&packed, &size))) return size;
  const auto served = queryInterface<IServedFile>(asset);
  if (ServedFileState state; served && SUCCEEDED(served->GetState(&state))) return state.size;
  const auto status = asset->IsContainer() ? std::nullopt : fileStatusOf(asset);
  return status ? std::optional(status->size) : std::nullopt;
}

CXString KnownState::toKeep(IAssetAccess* asset, const CXString& present) {
  constexpr int64_t kCoarsestTime = 2;  // FAT counts in steps of two seconds, and others in whole ones.
  const auto status = fileStatusOf(asset);
  const bool maybeUnfinished = status && status->modified.nanoseconds == 0 &&
                               std::abs(std::time(nullptr) - status->modified.seconds) <= kCoarsestTime;
  return maybeUnfinished ? unread(present) : present;
}

std::optional<CXString> KnownState::stored() const { return textOf(record_, kAssetModificationID); }

bool KnownState::isOfSize(uint64_t size) const {
  int32_t known = 0;
  return hasValue(record_, kDataSize) && SUCCEEDED(record_->getLong(kDataSize, &known)) &&
         std::cmp_equal(std::min<uint64_t>(size, INT32_MAX), known);
}

/// True also if there is nothing to compare, as where updates leave the size alone.
bool KnownState::hasKnownSize(IAssetAccess* asset) const {
  const auto present = sizeOf(asset);
  return !present || !hasValue(record_, kDataSize) || isOfSize(*present) || !followsAsset(env_, catalog_, kDataSize);
}

bool KnownState::isCurrent(IAssetAccess* asset, const CXString& present) const {
  const auto known = stored();
  return known && (areOfOneTime(*known, present) || present.startsWith(*known + kChecksum)) && hasKnownSize(asset);
}

bool KnownState::isCurrent(const platform::FileStatus& file) const {
  const auto known = stored();
  return known && !known->endsWith(CXString(&kUnread, 1)) && secondsOf(*known) == file.modified.seconds &&
         nanosecondsOf(*known) / kNanosecondsOnShares == file.modified.nanoseconds / kNanosecondsOnShares &&
         isOfSize(file.size);
}

bool KnownState::isAsCataloged(IAssetAccess* asset, const CXString& present) const {
  const auto known = stored();
  return (!known || inSeconds(*known) == inSeconds(present) || present.startsWith(*known + kChecksum)) &&
         hasKnownSize(asset);
}

bool KnownState::restoreFromList(IAssetAccess* asset, const CXString& present) const {
  if (isCurrent(asset, present)) return true;
  const auto known = stored();
  return known && !known->endsWith(CXString(&kUnread, 1)) && isAsListed(asset) &&
         SUCCEEDED(record_->setString(kAssetModificationID, present));
}

bool KnownState::isAsListed(IAssetAccess* asset) const {
  constexpr int64_t kMinute = 60;
  const auto size = sizeOf(asset);
  uint32_t created = 0;
  uint32_t modified = 0;
  uint32_t listed = 0;
  return size && isOfSize(*size) && SUCCEEDED(asset->GetDates(&created, &modified)) &&
         hasValue(record_, kAssetModified) && SUCCEEDED(record_->getDate(kAssetModified, &listed)) &&
         std::abs(int64_t{modified} - int64_t{listed}) < kMinute;
}

bool KnownState::leaveUnread() const {
  const auto known = stored();
  return known && !known->endsWith(CXString(&kUnread, 1)) &&
         SUCCEEDED(record_->setString(kAssetModificationID, unread(*known)));
}

bool KnownState::mayLieElsewhere(IAssetAccess* asset, const CXString& present) const {
  if (!queryInterface<IMPEGAssetAccess>(asset)) return false;
  const auto known = stored();  // A scene has no size that would tell of a video edited within the same second.
  return !isAsCataloged(asset, present) || (known && differWithinSecond(*known, present));
}

bool KnownState::isCutOff(const CXString& present, const CXString& known) {
  constexpr int64_t kSecond = 1'000'000'000;
  constexpr int64_t kSteps[] = {2 * kSecond, kSecond, kSecond / 100, 100};  // FAT, older disks, exFAT and NTFS.
  const auto kept = secondsOf(present);
  const auto former = secondsOf(known);
  if (!kept || !former || std::abs(*former - *kept) > 1) return false;
  const int64_t rest = *kept % 2 * kSecond + nanosecondsOf(present);
  const int64_t apart = (*former - *kept) * kSecond + nanosecondsOf(known) - nanosecondsOf(present);
  return std::ranges::any_of(kSteps, [&](int64_t step) { return rest % step == 0 && apart >= 0 && apart < step; });
}

KnownState::Likeness KnownState::likenessOf(IAssetAccess* file, const CXString& present) const {
  const auto size = sizeOf(file);
  const auto known = stored();
  const bool isOfTime = known && inSeconds(*known) == inSeconds(present);
  if (size ? !isOfSize(*size) : !isOfTime) return Likeness::kNone;
  return isOfTime ? Likeness::kSizeAndTime : Likeness::kSize;
}

CXString KnownState::beforeOwnChange(IAssetAccess* asset, const CXString& present) const {
  return hasKnownSize(asset) ? present : CXString();
}

bool KnownState::followOwnChange(const CXString& former, const CXString& present) const {
  const auto known = stored();
  const bool isUnread = known == unread(former);
  if (known != former && !isUnread) return false;
  record_->setString(kAssetModificationID, isUnread ? unread(present) : present);
  return true;
}

KnownState::AfterMove KnownState::beforeMove(IAssetAccess* asset, const std::optional<CXString>& former,
                                             bool contentsChanged) const {
  const auto known = stored();
  const bool wasRead = !known || known == former;
  if (wasRead || (former && known == unread(*former))) return {.isUnread = !wasRead || contentsChanged};
  // The time alone would not tell any more, once the record has the new size.
  return {.state = hasKnownSize(asset) ? *known : unread({})};
}

bool KnownState::finishMove(const AfterMove& known) const {
  if (!known.state && !known.isUnread) return true;
  const CXString state = known.state ? *known.state : unread(stored().value_or(CXString()));
  return SUCCEEDED(record_->setString(kAssetModificationID, state));
}

struct KnownState::Copied {
  static std::optional<Copied> in(const CXString& text) {
    const size_t end = text.view().find(kCopyState);
    if (end == std::u16string_view::npos) return std::nullopt;
    return Copied{text.view().substr(0, end), text.view().substr(end + 1)};
  }

  bool isOfFile(const CXString& present) const {
    const SourceParts parts(present);
    return !parts.identity.empty() && SourceParts(source).identity == parts.identity;
  }

  CXString source;
  CXString copy;
};

std::optional<KnownState::Copied> KnownState::copied() const {
  return Copied::in(textOf(record_, kSourceAssetState).value_or(CXString()));
}

CXString KnownState::describeSource(IAssetAccess* source, const CXString& state) {
  const auto path = localFilePath(source);
  const auto size = path ? sizeOf(source) : std::nullopt;
  if (!size) return state;
  return state + kSourceFile + std::to_string(*size) + kSourceFile + platform::identityOnDisk(nativePath(*path));
}

bool KnownState::isCopiedSource(const CXString& text, const CXString& source) {
  const auto known = Copied::in(text);
  return known && SourceParts(known->source).isUnchangedIn(SourceParts(source));
}

bool KnownState::isCopiedFile(const CXString& text, const CXString& source) {
  const auto known = Copied::in(text);
  return known && known->isOfFile(source);
}

bool KnownState::mayBeOfCopiedFile(const CXString& text, const CXString& source) {
  const auto known = Copied::in(text);
  if (!known) return false;
  const SourceParts former(known->source);
  const SourceParts present(source);
  return !former.size.empty() && former.size == present.size &&
         (former.state == present.state || isCutOff(CXString(present.state), CXString(former.state)));
}

std::string KnownState::sourceFileIn(const CXString& text) {
  const auto known = Copied::in(text);
  return known ? CXString(SourceParts(known->source).identity).toUtf8() : std::string();
}

bool KnownState::hasChangedSource(const CXString& source) const {
  const auto known = copied();
  return known && !SourceParts(known->source).isUnchangedIn(SourceParts(source));
}

bool KnownState::hasRenumberedSource(const CXString& source) const {
  const auto known = copied();
  const auto numberIn = [](const SourceParts& parts) { return parts.identity.substr(0, parts.identity.find(u' ')); };
  return known && SourceParts(known->source).isUnchangedIn(SourceParts(source)) &&
         numberIn(SourceParts(known->source)) != numberIn(SourceParts(source));
}

bool KnownState::isUnchangedCopy(IAssetAccess* copy, const CXString& copyState) const {
  const auto known = copied();
  return known && known->copy == copyState && hasKnownSize(copy);
}

bool KnownState::haveBothChanged(const CXString& source, IAssetAccess* copy, const CXString& copyState) const {
  const auto known = copied();
  if (!known || !hasChangedSource(source) || isUnchangedCopy(copy, copyState)) return false;
  const SourceParts former(known->source);
  const SourceParts present(source);
  return former.size != present.size || !areHoursApart(former.state, present.state);
}

bool KnownState::rememberCopy(const CXString& source, const CXString& copyState) const {
  return !wants(record_, kSourceAssetState) ||
         SUCCEEDED(record_->setString(kSourceAssetState, source + kCopyState + copyState));
}

bool KnownState::followSource(const CXString& source) const {
  const auto known = copied();
  return !known || known->isOfFile(source) || rememberCopy(source, known->copy);
}

void KnownState::noteChangedCopy(IAssetAccess* copy, const CXString& present) const {
  const auto known = copied();
  if (known && stored() == present && !hasKnownSize(copy)) rememberCopy(known->source, unread(known->copy));
}

}  // namespace cataloging

/*
 * Turns a scene into a keyed record and back. Both directions walk the same tables of keys and
 * member pointers, so a row added there is written and read alike. What only some kinds of video
 * have is handled apart, by the same tests of the kind on both sides, which is why the kind has to
 * be known before those parts are read. Writing stops at the first part that fails and gives up
 * the whole record, and reading does the same with the scene.
 */
#include "plugins/stores/video/scenes/scene_pack.h"

#include <algorithm>

using enum tVideoKind;
using namespace scene_key;

namespace {

constexpr FourCC kReferenceKind = "RefK"_fcc;
constexpr FourCC kDataSize = "Size"_fcc;
constexpr FourCC kWidth = "HSiz"_fcc;
constexpr FourCC kHeight = "VSiz"_fcc;
constexpr FourCC kDuration = "Dura"_fcc;
constexpr FourCC kBitRate = "VBiR"_fcc;
constexpr FourCC kKeyFrame = "KeyF"_fcc;
constexpr FourCC kFrameDuration = "FraD"_fcc;
constexpr FourCC kFirstAviFrame = "FiFr"_fcc;
constexpr FourCC kFrameTimeCount = "WMVF"_fcc;
constexpr FourCC kFrameTimes = "WMVT"_fcc;
constexpr FourCC kIsMpeg2 = "Mpg2"_fcc;
constexpr FourCC kSectionCount = "NeFI"_fcc;
constexpr FourCC kSections = "PosP"_fcc;

/// The keys of one table of index entries.
struct IndexKeys {
  FourCC count;
  FourCC frames;
  FourCC positions;
  FourCC times;
  // Picks the table of the scene, so that putIndex and readIndex need one body for all rows.
  std::vector<VideoIndexEntry> VideoScene::*table;
  // An empty table then makes the whole scene fail, in writing as in reading. Sounds may be empty,
  // as in a silent video.
  bool isNeeded;
};

constexpr IndexKeys kIndexes[] = {
    {"IFIC"_fcc, "IFrN"_fcc, "IFiP"_fcc, "IPTS"_fcc, &VideoScene::pictures, true},
    {"SqIC"_fcc, "SFrN"_fcc, "SFiP"_fcc, "SPTS"_fcc, &VideoScene::sequences, true},
    {"AuIC"_fcc, "AFrN"_fcc, "AFiP"_fcc, "APTS"_fcc, &VideoScene::sounds, false},
};

// Each of these is required: unpackScene gives up when one is missing, so a new row also turns
// away records that were written without it.
constexpr std::pair<FourCC, int32_t VideoScene::*> kNumbers[] = {
    {kReferenceKind, &VideoScene::reference},
    {kDataSize, &VideoScene::dataSize},
    {kBitRate, &VideoScene::bitRate},
    {kFirst, &VideoScene::first},
    {kLast, &VideoScene::last},
    {kKeyFrame, &VideoScene::key},
    {kNumber, &VideoScene::number},
};

bool hasFrameDuration(tVideoKind kind) { return kind == kVideoKindQuickTime || kind == kVideoKindAvi; }
// Both kinds store how many frames the scene has, but only Windows Media adds a time for each.
bool hasFrameCount(tVideoKind kind) { return kind == kVideoKindWindowsMedia || kind == kVideoKindMediaDetector; }

template <class T>
bool putArray(Pack& state, FourCC key, FourCC type, const std::vector<T>& values) {
  return state.put(key, type, bytesOf(values));
}

bool putIndex(Pack& state, const VideoScene& scene, const IndexKeys& keys) {
  const std::vector<VideoIndexEntry>& table = scene.*keys.table;
  // Written even when it is 0, because readIndex takes a missing count for a failure.
  if (!state.putLong(keys.count, static_cast<int32_t>(table.size()))) return false;
  if (table.empty()) return !keys.isNeeded;
  // The entries are split into parallel arrays, one for each field. Positions are stored in 64
  // bits and cut to 32 when they are read.
  std::vector<int32_t> frames;
  std::vector<int64_t> positions;
  std::vector<double> times;
  for (const auto& [frame, position, time] : table) {
    frames.push_back(frame);
    positions.push_back(position);
    times.push_back(time);
  }
  return putArray(state, keys.frames, pack_type::kLong, frames) &&
         putArray(state, keys.positions, pack_type::kInt64, positions) &&
         putArray(state, keys.times, pack_type::kDouble, times);
}

bool putPartsOfKind(Pack& state, const VideoScene& scene) {
  if (hasFrameDuration(scene.kind) && !state.putLong(kFrameDuration, scene.frameDuration)) return false;
  if (scene.kind == kVideoKindAvi && !state.putLong(kFirstAviFrame, scene.firstAviFrame)) return false;
  // Both ends belong to the scene, so frames 10 to 14 give 5. For Windows Media, reading demands
  // at least as many frame times as this says.
  if (hasFrameCount(scene.kind) && !state.putLong(kFrameTimeCount, scene.last - scene.first + 1)) return false;
  if (scene.kind == kVideoKindWindowsMedia && !state.putLongs(kFrameTimes, scene.frameTimes)) return false;
  return !scene.isMpegStream() ||
         std::ranges::all_of(kIndexes, [&](const IndexKeys& keys) { return putIndex(state, scene, keys); });
}

}  // namespace

Pack packScene(const VideoScene& scene, const CXString& container) {
  Pack state = Pack::record();
  // The order matters only in that the first failure ends the chain. A record that was filled
  // halfway is dropped below.
  const bool isComplete =
      std::ranges::all_of(kNumbers, [&](const auto& row) { return state.putLong(row.first, scene.*row.second); }) &&
      state.putLong(kWidth, static_cast<int32_t>(scene.size.width)) &&
      state.putLong(kHeight, static_cast<int32_t>(scene.size.height)) && state.putDouble(kDuration, scene.duration) &&
      state.putDouble(kFrameRate, scene.frameRate) && state.putLong(kVideoKind, static_cast<int32_t>(scene.kind)) &&
      state.putLong(kIsMpeg2, scene.isMpeg2) && putPartsOfKind(state, scene) &&
      state.putLong(kSectionCount, static_cast<int32_t>(scene.sections.size())) &&
      (scene.sections.empty() || state.putBytes(kSections, bytesOf(scene.sections))) &&
      state.putBytes(kLook, scene.look) && state.putString(kContainerName, container);
  return isComplete ? std::move(state) : Pack();
}

namespace {

// ---- Reading. The counts are only claims.

template <class T>
bool readArray(PackView state, FourCC key, int32_t count, std::vector<T>& values) {
  values = state[key].asArray<T>();
  // A longer array is cut to the count and a shorter one is refused: with a count of 3, five
  // values become three, and two are a failure. Negative counts must go before the cast, which
  // would make them huge.
  if (count < 0 || std::ssize(values) < count) return false;
  values.resize(static_cast<size_t>(count));
  return true;
}

bool readIndex(PackView state, VideoScene& scene, const IndexKeys& keys) {
  const auto count = state.getLong(keys.count);
  std::vector<int32_t> frames;
  std::vector<int64_t> positions;
  std::vector<double> times;
  if (!count) return false;
  // A count of 0 is an answer, unlike a missing one: it suits the sounds, but not the tables that
  // are needed.
  if (*count == 0) return !keys.isNeeded;
  if (!readArray(state, keys.frames, *count, frames) || !readArray(state, keys.positions, *count, positions) ||
      !readArray(state, keys.times, *count, times)) {
    return false;
  }
  // All three arrays were cut to the same count, so one index serves them.
  for (size_t i = 0; i < frames.size(); ++i) {
    (scene.*keys.table).push_back({frames[i], static_cast<uint32_t>(positions[i]), times[i]});
  }
  return true;
}

bool readPartsOfKind(PackView state, VideoScene& scene) {
  // Leaves the value as it was when the key is missing, and tells whether it was there.
  const auto take = [&](FourCC key, int32_t& value) {
    const auto stored = state.getLong(key);
    if (stored) value = *stored;
    return stored.has_value();
  };
  int32_t count = 0;
  if (hasFrameDuration(scene.kind) && !take(kFrameDuration, scene.frameDuration)) return false;
  if (scene.kind == kVideoKindAvi && !take(kFirstAviFrame, scene.firstAviFrame)) return false;
  if (hasFrameCount(scene.kind) && !take(kFrameTimeCount, count)) return false;
  // The count was filled by the line before, as Windows Media is one of the kinds that store it.
  if (scene.kind == kVideoKindWindowsMedia && !readArray(state, kFrameTimes, count, scene.frameTimes)) return false;
  if (!scene.isMpegStream()) return true;
  if (!std::ranges::all_of(kIndexes, [&](const IndexKeys& keys) { return readIndex(state, scene, keys); }))
    return false;
  // Nothing can be decoded before the first picture that stands alone.
  const int32_t target = scene.reference == VideoScene::kWithKeyFrame ? scene.key : scene.first;
  // When the scene refers to its first frame, 10, and the index begins with frame 12, the scene
  // begins at 12 from here on. With kWithKeyFrame it is the key frame that decides whether the
  // start moves.
  if (scene.pictures.size() > 1 && target < scene.pictures.front().frame) scene.first = scene.pictures.front().frame;
  return true;
}

}  // namespace

std::optional<VideoScene> unpackScene(PackView state) {
  VideoScene scene;
  for (const auto& [key, member] : kNumbers) {
    const auto value = state.getLong(key);
    if (!value) return std::nullopt;
    scene.*member = *value;
  }
  const auto kind = state.getLong(kVideoKind);
  const auto isMpeg2 = state.getLong(kIsMpeg2);
  const auto width = state.getLong(kWidth);
  const auto height = state.getLong(kHeight);
  const auto frameRate = state.getDouble(kFrameRate);
  const auto duration = state.getDouble(kDuration);
  if (!kind || !isMpeg2 || !width || !height || !frameRate || !duration) return std::nullopt;
  scene.kind = static_cast<tVideoKind>(*kind);
  scene.isMpeg2 = *isMpeg2 != 0;
  // Negative sizes become 0 before the cast, since -1 would turn into 4294967295.
  scene.size = {static_cast<uint32_t>(std::max(*width, 0)), static_cast<uint32_t>(std::max(*height, 0))};
  scene.frameRate = *frameRate;
  scene.duration = *duration;
  scene.look = state[kLook].asArray<uint8_t>();
  // The key alone counts, whatever its value. packScene does not write it, so whoever marks a
  // scene as gone must add it to the record.
  scene.hasGone = state.has(kHasGone);
  // No count, or one that is not positive, stands for no sections. That fits packScene, which
  // leaves out the array when there are none.
  const int32_t sections = state.getLong(kSectionCount).value_or(0);
  const bool hasSections = sections <= 0 || readArray(state, kSections, sections, scene.sections);
  const bool isSound = scene.first >= 0 && scene.last >= scene.first && hasSections;
  // The frame numbers are checked first, so the parts of the kind are read only for a scene with a
  // valid range.
  return isSound && readPartsOfKind(state, scene) ? std::optional(std::move(scene)) : std::nullopt;
}

/*
 * Gathers what one slide shows and plays: a picture, a caption and a sound. The picture comes from
 * the asset, at the size the slide needs, or else from the thumbnail in the record. A sound field
 * is unpacked, wrapped as an audio file in memory and read back through the media layer, which
 * delivers the 16-bit samples. readSlide runs these steps in turn and fills the caller's Slide.
 */
#include "apps/folionix/slideshow/slide.h"

#include "apps/folionix/records/shown_record.h"
#include "apps/folionix/slideshow/texts.h"
#include "base/error/error.h"
#include "base/pixels/windows_bitmap.h"
#include "cataloging/assets/audio_field.h"
#include "interfaces/pixmap/pixmap.h"
#include "operations/selection/record_values.h"
#include "operations/selection/thumbnails.h"

namespace slideshow {
namespace {

using namespace record_field_uid;

gui::Size turned(gui::Size size, int32_t quarterTurns) {
  return quarterTurns % 2 == 0 ? size : gui::Size{size.height, size.width};
}

/// Of the asset as it is stored, in points.
std::optional<gui::Size> knownSize(const SelectedRecord& record) {
  // A side that is absent or not positive becomes 0, and then the whole size counts as unknown.
  // The limit is applied before the cast, as a double too large for int32_t can't be converted.
  const auto side = [&](const GUID& field) {
    double inches = 0;
    if (selection::hasValue(record, field)) record.values->getDouble(field, &inches);
    return inches > 0 ? static_cast<int32_t>(std::min<double>(inches * gui::kPointsPerInch, INT32_MAX)) : 0;
  };
  const gui::Size size{side(kWidth), side(kHeight)};
  return size.width > 0 && size.height > 0 ? std::optional(size) : std::nullopt;
}

/// An empty size asks for the picture's own.
CInterfacePtr<IPixmap> previewOf(const SelectedRecord& record, gui::Size size) {
  CInterfacePtr<IPixmap> pixmap;
  // The result isn't checked: a failure leaves the pointer null, and pictureOfAsset tests for
  // that.
  record.env->filterMgr->GetAssetObject(record.asset, IPixmap::kIID, size.width, size.height,
                                        reinterpret_cast<void**>(pixmap.out()), nullptr);
  return pixmap;
}

gui::Image pictureOfAsset(const SelectedRecord& record, gui::Size slide, Scaling scaling) {
  const int32_t turns = thumbnailRotationOf(record);
  const auto size = knownSize(record);
  // The size is that of the stored asset, before rotation, so the slide is turned instead. Fitting
  // 400 x 300 with one quarter turn into 800 x 600 works with 600 x 800 and asks for 600 x 450;
  // rotated, that is 450 x 600 and fits.
  const auto pixmap = previewOf(record, size ? scaledPictureSize(*size, turned(slide, turns), scaling) : gui::Size());
  return pixmap ? opmImageFromPixmap(pixmap).rotated(turns) : gui::Image();
}

gui::Image pictureOf(const SelectedRecord& record, gui::Size slide, Scaling scaling) {
  const ErrorSilencer silence;
  const gui::Image picture = record.asset ? pictureOfAsset(record, slide, scaling) : gui::Image();
  CInterfacePtr<IPixmap> thumbnail;
  if (picture.isNull() && selection::hasValue(record, kThumbnail))
    record.values->getPixmap(kThumbnail, thumbnail.out());
  return thumbnail ? opmImageFromPixmap(thumbnail) : picture;
}

CXString captionOf(const CCollectionData& data, const SelectedRecord& record, const tViewFieldInfo& field) {
  CViewFields view;
  view.fields = {field};
  // The view has a single field, so its value is the first one. A rating is written out as that
  // many stars.
  const ShownValue value = readShownRecord(data, {record.id, record.tag}, view, 1).values.front();
  return value.stars > 0 ? CXString(std::u16string(value.stars, u'\u2605')) : value.text;
}

bool readSound(const SelectedRecord& record, const GUID& field, std::vector<int16_t>* sound) {
  uint32_t size = 0;
  // A record without a sound is no error: its slide is silent, and `sound` stays untouched.
  if (!selection::hasValue(record, field)) return true;
  if (FAILED(record.values->getBinarySize(field, &size))) return false;
  std::vector<uint8_t> value(size);
  if (FAILED(record.values->getBinary(field, value.data(), size, &size))) return false;
  auto samples = samplesOfSoundField(value);
  if (!samples) return fail(ShowError::kBadSound);
  *sound = std::move(*samples);
  return true;
}

/// A Sun audio file, the simplest that the media layer reads: signed samples, high byte first.
std::vector<uint8_t> asSoundFile(const SoundSettings& settings, std::vector<uint8_t> samples) {
  constexpr uint32_t kMagic = 0x2E736E64;
  constexpr uint32_t kHeaderBytes = 24;
  constexpr uint32_t kEightBits = 2;
  constexpr uint32_t kSixteenBits = 3;
  const bool isWide = settings.sampleSize == 16;
  // The file wants the high byte first, so the bytes of each pair change places. Starting at 1 in
  // steps of 2 leaves an odd last byte alone.
  if (isWide && settings.compression != sound_compression::kSignedHighFirst) {
    for (size_t index = 1; index < samples.size(); index += 2) std::swap(samples[index - 1], samples[index]);
  } else if (!isWide && settings.compression == sound_compression::kRaw) {
    // Raw 8-bit samples are unsigned with silence at 0x80, while the file wants them signed.
    // Flipping the top bit turns 0x80 into 0 and 0xFF into 127.
    for (uint8_t& sample : samples) sample ^= 0x80;
  }
  std::vector<uint8_t> file;
  // Six words of four bytes make up the 24 of the header. The sample rate has its whole part in
  // the upper 16 bits, so 0xAC440000 gives 44100, and a fraction is dropped.
  for (const uint32_t word :
       {kMagic, kHeaderBytes, static_cast<uint32_t>(samples.size()), isWide ? kSixteenBits : kEightBits,
        settings.sampleRate >> 16, static_cast<uint32_t>(settings.channels)}) {
    for (const int shift : {24, 16, 8, 0}) file.push_back(static_cast<uint8_t>(word >> shift));
  }
  file.insert(file.end(), samples.begin(), samples.end());
  return file;
}

// asSoundFile only rearranges bytes and flips signs, so anything compressed or of another sample
// size has to be turned away before it.
bool isUncompressed(const SoundSettings& settings) {
  using namespace sound_compression;
  const FourCC kind = settings.compression;
  return (kind == kRaw || kind == kSignedHighFirst || kind == kSignedLowFirst) &&
         (settings.sampleSize == 8 || settings.sampleSize == 16);
}

}  // namespace

gui::Size scaledPictureSize(gui::Size picture, gui::Size slide, Scaling scaling) {
  const bool isTooLarge = picture.width > slide.width || picture.height > slide.height;
  // kFit scales up as well as down, while kShrink touches only a picture that sticks out on at
  // least one side.
  if (scaling != Scaling::kFit && !(scaling == Scaling::kShrink && isTooLarge)) return picture;
  const auto inProportion = [](int64_t side, int32_t numerator, int32_t denominator) {
    // A very flat picture would round down to nothing: 5000 x 2 in a slide 800 wide gives a height
    // of 0, which is raised to 1.
    return static_cast<int32_t>(std::max<int64_t>(side * numerator / denominator, 1));
  };
  // Compares the proportions by multiplying crosswise in 64 bits, without rounding or overflow.
  // For 1600 x 1200 in 800 x 400 that is 640000 against 960000, so the height decides and the
  // result is 533 x 400.
  if (int64_t{picture.width} * slide.height >= int64_t{picture.height} * slide.width) {
    return {slide.width, inProportion(picture.height, slide.width, picture.width)};
  }
  return {inProportion(picture.width, slide.height, picture.height), slide.height};
}

std::optional<std::vector<int16_t>> samplesOfSoundField(std::span<const uint8_t> value) {
  const ErrorSilencer silence;
  CAudioField field;
  if (!field.setData(value)) return std::nullopt;
  std::vector<uint8_t> stored(field.getSampleDataSize());
  // No samples mean silence, which differs from nullopt, the answer for a sound that can't be
  // read.
  if (stored.empty()) return std::vector<int16_t>();
  audioInfo info;
  if (!field.getInfo(&info) || !isUncompressed(info) || !field.getSampleData(stored)) return std::nullopt;

  const std::vector<uint8_t> file = asSoundFile(info, std::move(stored));
  media::MemorySource source(file);
  auto reader = media::SoundReader::open(source, "au");
  if (!reader) return std::nullopt;
  std::vector<int16_t> samples;
  std::vector<int16_t> second(media::kSoundRate * media::kSoundChannels);
  // Each read asks for at most one second, so a long recording is cut off at the longest time a
  // slide can last and can't fill the memory.
  for (int32_t seconds = 0; seconds < kLongestSlideSeconds; ++seconds) {
    const auto part = std::span(second).first((*reader)->read(second));
    if (part.empty()) break;
    samples.insert(samples.end(), part.begin(), part.end());
  }
  return samples;
}

bool readSlide(const CCollectionData& data, const SelectedRecord& record, const SlideFields& fields, gui::Size size,
               Scaling scaling, Slide* slide) {
  slide->picture = pictureOf(record, size, scaling);
  if (fields.caption) slide->caption = captionOf(data, record, *fields.caption);
  // The picture and caption are already in place when a sound fails, so `slide` is partly filled
  // even though the answer is false.
  if (fields.sound && !readSound(record, *fields.sound, &slide->sound)) return false;
  return !slide->picture.isNull() || reportError(ShowError::kNoPicture);
}

}  // namespace slideshow

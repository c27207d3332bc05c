// What one record adds to a slide show. Main thread only.
#pragma once

#include <optional>
#include <vector>

#include "apps/folionix/records/view_fields.h"
#include "apps/folionix/slideshow/slide_show_prefs.h"
#include "platform/gui/image.h"

struct SelectedRecord;

namespace slideshow {

struct Slide {
  /// Upright, of any size. Null shows the background.
  gui::Image picture{};
  CXString caption{};
  /// As the media layer's readers give it.
  std::vector<int16_t> sound{};
};

/// The fields that are chosen and that the catalogs have.
struct SlideFields {
  std::optional<tViewFieldInfo> caption;
  std::optional<GUID> sound;
};

/// The size in which a picture is shown on a slide.
gui::Size scaledPictureSize(gui::Size picture, gui::Size slide, Scaling scaling);

/// On failure, which is reported, `slide` has what could be read.
bool readSlide(const CCollectionData& data, const SelectedRecord& record, const SlideFields& fields, gui::Size size,
               Scaling scaling, Slide* slide);

/// The value of a sound field as the media layer's samples; nothing when it cannot be played.
std::optional<std::vector<int16_t>> samplesOfSoundField(std::span<const uint8_t> value);

}  // namespace slideshow

// The slides of a presentation with digests of their texts and pictures, by which they are known again. Some
// programs number all of them anew whenever they save.
#pragma once

#include <memory>
#include <optional>
#include <vector>

#include "interfaces/assets/powerpoint_asset.h"

struct ListedSlide {
  CSlide slide;
  int32_t text = 0;      ///< Or of the pictures where there is no text.
  int32_t pictures = 0;  ///< Beside a text; 0 for none, or where nobody has noted them.
  int32_t title = 0;     ///< The first line of the text; 0 likewise.
  int32_t body = 0;      ///< What stands below the title; 0 likewise, and for a few words.
  int32_t photo = 0;     ///< The first of the pictures, also where there is no text.
};
using SlideList = std::vector<ListedSlide>;

/// Null, with no report, for one that cannot be read. Remembers files.
std::shared_ptr<const SlideList> listSlides(IAssetAccess* presentation);

/// The slide that was `former` when the slides were `before`, which are none where nobody has noted them. Their numbers
/// don't count. It may have moved, or have another text or number. Nothing when it has gone, or
/// when another presentation has taken the place. Two slides are never taken for one unless their texts have changed
/// too.
std::optional<CSlide> findSlide(const SlideList& slides, CSlide former, const SlideList& before);
/// The same for one that had gone, and may be back. Another slide may have its place or its number by now.
std::optional<CSlide> findSlideOfText(const SlideList& slides, CSlide former, const SlideList& before);

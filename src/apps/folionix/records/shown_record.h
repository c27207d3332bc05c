// A record's values in the form in which they are drawn.
#pragma once

#include <optional>
#include <vector>

#include "apps/folionix/records/collection_data.h"
#include "apps/folionix/records/view_fields.h"
#include "platform/gui/image.h"

struct ShownValue {
  CXString text;
  /// What screen readers say of a rating, which has no text.
  CXString spoken;
  gui::Image picture;
  /// Of a rating: so many stars out of so many.
  int32_t stars = 0;
  int32_t mostStars = 0;
  /// Of a label.
  std::optional<gui::Color> color;
};

struct ShownRecord {
  size_t byteCount() const;

  /// One for each field of the view.
  std::vector<ShownValue> values;
  std::optional<gui::Color> label;
};

/// Decodes the pictures with `scale` pixels for each logical one. What cannot be read stays empty, without an error.
ShownRecord readShownRecord(const CCollectionData& data, const tInfoItemRec& item, const CViewFields& view,
                            double scale);

/// The colour that an entry of a list of labels stands for.
std::optional<gui::Color> labelColorOf(const tValueListEntry& entry);

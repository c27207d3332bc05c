/*
 * Collects what a page's annotations add to it. Both readers start from `shownAnnotations` and
 * split its result by the "AP" entry: `readAppearances` takes annotations that have one and pairs
 * the form with its place on the page, while `readUndrawnValues` takes widgets without one and
 * returns their text and box. All references are followed through the `CPDFDoc`.
 */
#include "plugins/filters/pdf/text/annotations.h"

#include "plugins/filters/pdf/text/encodings.h"

namespace {

/// An annotation has one look, or several by the name of its state.
std::optional<PdfObject> readForm(CPDFDoc& document, const PdfDictionary& annotation) {
  // The value is copied because the dictionary it comes from lasts only for this statement.
  const PdfValue look = document.resolveDictionary(annotation["AP"])["N"];
  const PdfValue state = document.resolve(annotation["AS"]);
  auto form = document.GoToObject(look.reference());
  // An object whose `data` is 0 is not taken as the look; the entry named by "AS" is then looked
  // up instead.
  if (form && form->data != 0) return form;
  return state.name() ? document.GoToObject(document.resolveDictionary(look)[*state.name()].reference()) : std::nullopt;
}

/// The form's box fills the annotation's.
PageMatrix placeForm(CPDFDoc& document, const PdfDictionary& form, const PdfDictionary& annotation) {
  // The box is first turned by the form's own matrix, and the upright bounds of its four corners
  // are then scaled and shifted onto "Rect". Bounds from 0 to 50 on a target from 100 to 200 give
  // a scale of 2 and a shift of 100. The result does not contain the form's own matrix.
  const auto target = document.resolveBox(annotation["Rect"]);
  const auto box = document.resolveBox(form["BBox"]);
  if (!target || !box) return {};
  const PageMatrix own = readMatrix(document, form["Matrix"]);
  const PagePoint corners[] = {own.apply({box->left, box->bottom}), own.apply({box->left, box->top}),
                               own.apply({box->right, box->bottom}), own.apply({box->right, box->top})};
  // All four corners are compared, since a rotation or mirroring can make any of them the
  // outermost.
  const auto [left, right] = std::ranges::minmax(corners, {}, &PagePoint::x);
  const auto [bottom, top] = std::ranges::minmax(corners, {}, &PagePoint::y);
  // Bounds without any width keep the scale 1 instead of dividing by zero.
  const double x = right.x > left.x ? target->Width() / (right.x - left.x) : 1;
  const double y = top.y > bottom.y ? target->Height() / (top.y - bottom.y) : 1;
  return {x, 0, 0, y, target->left - x * left.x, target->bottom - y * bottom.y};
}

std::vector<PdfDictionary> shownAnnotations(CPDFDoc& document, const PdfDictionary& page) {
  constexpr int64_t kHidden = 2;
  constexpr int64_t kNotShown = 32;
  std::vector<PdfDictionary> shown;
  const PdfValue annotations = document.resolve(page["Annots"]);
  if (!annotations.array()) return shown;
  for (const PdfValue& each : *annotations.array()) {
    PdfDictionary annotation = document.resolveDictionary(each);
    const int64_t flags = document.resolve(annotation["F"]).integer().value_or(0);
    // One of the two bits is enough to leave an annotation out: flags of 4 pass, 34 and 32 do not.
    // Missing flags count as 0.
    if ((flags & (kHidden | kNotShown)) == 0) shown.push_back(std::move(annotation));
  }
  return shown;
}

/// What a form's field or one of those above it says.
PdfValue fieldProperty(CPDFDoc& document, PdfDictionary field, const char* key) {
  constexpr int32_t kMostLevels = 10;
  // The nearest level that has the key wins. The bound on levels also ends the walk when "Parent"
  // entries form a circle.
  for (int32_t level = 0; !field.contains(key) && level < kMostLevels; ++level) {
    field = document.resolveDictionary(field["Parent"]);
  }
  return document.resolve(field[key]);
}

}  // namespace

PageMatrix readMatrix(CPDFDoc& document, const PdfValue& value) {
  // Anything but six numbers gives the default matrix.
  const auto numbers = document.resolveNumbers(value, 6);
  if (!numbers) return {};
  const auto& m = *numbers;
  return {m[0], m[1], m[2], m[3], m[4], m[5]};
}

std::vector<Appearance> readAppearances(CPDFDoc& document, const PdfDictionary& page) {
  std::vector<Appearance> all;
  for (const PdfDictionary& annotation : shownAnnotations(document, page)) {
    if (!annotation.contains("AP")) continue;
    if (auto form = readForm(document, annotation)) {
      // The matrix must be worked out before the next line moves the form away.
      const PageMatrix toPage = placeForm(document, form->dictionary(), annotation);
      all.push_back({*std::move(form), toPage});
    }
  }
  return all;
}

std::vector<UndrawnValue> readUndrawnValues(CPDFDoc& document, const PdfDictionary& page) {
  constexpr int64_t kPassword = 1 << 13;
  std::vector<UndrawnValue> all;
  for (const PdfDictionary& annotation : shownAnnotations(document, page)) {
    if (annotation.contains("AP") || !annotation["Subtype"].isName("Widget")) continue;
    const PdfValue type = fieldProperty(document, annotation, "FT");
    const PdfValue value = fieldProperty(document, annotation, "V");
    // Type, value and flags may be inherited from a parent field, but the box is read from the
    // annotation itself.
    const int64_t flags = fieldProperty(document, annotation, "Ff").integer().value_or(0);
    const auto box = document.resolveBox(annotation["Rect"]);
    // The password bit, 8192, matters for "Tx" fields only; their value must not be shown as text.
    const bool isText = (type.isName("Tx") && (flags & kPassword) == 0) || type.isName("Ch");
    // A value that is not a string, such as a list of choices, is left out, as is a field without
    // a usable box.
    if (isText && value.string() && box) all.push_back({pdf_text::decodeTextString(*value.string()), *box});
  }
  return all;
}

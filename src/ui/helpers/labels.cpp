/*
 * Edits labels in place by searching for a marker and cutting or erasing there; a label without
 * the marker stays as it is.
 */
#include "ui/helpers/labels.h"

#include "base/util/ampersand.h"

namespace {

void cutAt(CXString& label, const CXString& mark) {
  const int32_t position = label.indexOf(mark);
  if (position != CXString::kNotFound) label = label.substring(0, position);
}

void erase(CXString& label, size_t position, size_t count) { label = label.release().erase(position, count); }

}  // namespace

void StripUIString(CXString& label, bool cutEllipsis) {
  label.replaceAllSubstrings(u"&", {});
  cutAt(label, u"\t");
  if (cutEllipsis) cutAt(label, u"...");
}

void StripBracketShortcutUIString(CXString& label) {
  constexpr uint32_t kLength = 4;
  const int32_t start = label.indexOf(u"(&");
  // In "Open (&O)" the start is 5 and 5 + 4 equals the length 9, so index 8 can be read; "Open
  // (&O" has length 8 and is left alone.
  if (start == CXString::kNotFound || start + kLength > label.length()) return;
  if (label[start + kLength - 1] == u')') erase(label, start, kLength);
}

void RemoveFirstAmpersandPrefix(CXString& label) {
  if (const char16_t* prefix = uFindPositionOfSingleAmpersandPrefix(label.data())) {
    erase(label, prefix - label.data(), 1);
  }
}

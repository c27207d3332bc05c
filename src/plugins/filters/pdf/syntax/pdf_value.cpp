/*
 * Answers typed questions about a parsed value. Numbers are stored as doubles and narrowed on
 * request, and a wrong kind or range gives an empty answer, so callers can chain lookups without
 * checking each step.
 */
#include "plugins/filters/pdf/syntax/pdf_value.h"

#include <cmath>

std::optional<int64_t> PdfValue::integer() const {
  // Up to 2^53 a double holds every whole number exactly.
  constexpr double kLimit = 0x1p53;
  const auto value = number();
  return value && std::abs(*value) <= kLimit ? std::optional(static_cast<int64_t>(*value)) : std::nullopt;
}

std::optional<uint32_t> PdfValue::count() const {
  const auto value = integer();
  return value && *value >= 0 && *value <= UINT32_MAX ? std::optional(static_cast<uint32_t>(*value)) : std::nullopt;
}

const std::string* PdfValue::bytesOfKind(PDFTextKind first, PDFTextKind second) const {
  const CPDFText* found = text();
  return found && (found->kind == first || found->kind == second) ? &found->bytes : nullptr;
}

const PdfValue* PdfDictionary::find(std::string_view key) const {
  const auto found = std::ranges::find(entries_, key, &Entry::first);
  return found == entries_.end() ? nullptr : &found->second;
}

const PdfValue& PdfDictionary::operator[](std::string_view key) const {
  // Being static, the null value outlives the call, so the returned reference stays valid.
  static const PdfValue kNull;
  const PdfValue* found = find(key);
  return found ? *found : kNull;
}

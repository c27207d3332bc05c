// The values that a PDF file consists of, as they are read. They are plain values; arrays and dictionaries are shared
// between copies and never change.
#pragma once

#include <memory>
#include <optional>
#include <variant>
#include <vector>

#include "plugins/sdk/pdf/pdf_object.h"

class PdfValue;
class PdfDictionary;
using PdfArray = std::vector<PdfValue>;

class PdfValue {
 public:
  PdfValue() = default;
  PdfValue(bool value) : value_(value) {}
  PdfValue(double value) : value_(value) {}
  PdfValue(PDFReference reference) : value_(reference) {}
  /// A name, a string, or a keyword that is none of the other values.
  PdfValue(CPDFText text) : value_(std::make_shared<const CPDFText>(std::move(text))) {}
  PdfValue(PdfArray items) : value_(std::make_shared<const PdfArray>(std::move(items))) {}
  PdfValue(PdfDictionary dictionary);

  bool isNull() const { return std::holds_alternative<std::monostate>(value_); }

  // Each of these is empty, null or false for a value of another kind.
  std::optional<bool> boolean() const { return as<bool>(); }
  std::optional<double> number() const { return as<double>(); }
  /// Truncated towards zero; empty when it does not fit.
  std::optional<int64_t> integer() const;
  std::optional<uint32_t> count() const;
  PDFReference reference() const { return as<PDFReference>().value_or(PDFReference()); }
  const std::string* name() const { return bytesOfKind(PDFTextKind::kName, PDFTextKind::kName); }
  const std::string* string() const { return bytesOfKind(PDFTextKind::kLiteral, PDFTextKind::kHex); }
  const std::string* keyword() const { return bytesOfKind(PDFTextKind::kToken, PDFTextKind::kToken); }
  bool isName(std::string_view wanted) const { return name() && *name() == wanted; }
  const PdfArray* array() const { return shared<PdfArray>(); }
  const PdfDictionary* dictionary() const { return shared<PdfDictionary>(); }
  const CPDFText* text() const { return shared<CPDFText>(); }

 private:
  template <class T>
  std::optional<T> as() const {
    const T* value = std::get_if<T>(&value_);
    return value ? std::optional(*value) : std::nullopt;
  }
  template <class T>
  const T* shared() const {
    const auto* pointer = std::get_if<std::shared_ptr<const T>>(&value_);
    return pointer ? pointer->get() : nullptr;
  }
  const std::string* bytesOfKind(PDFTextKind first, PDFTextKind second) const;

  std::variant<std::monostate, bool, double, PDFReference, std::shared_ptr<const CPDFText>,
               std::shared_ptr<const PdfArray>, std::shared_ptr<const PdfDictionary>>
      value_;
};

class PdfDictionary {
 public:
  using Entry = std::pair<std::string, PdfValue>;

  void add(std::string key, PdfValue value) { entries_.emplace_back(std::move(key), std::move(value)); }
  /// Null when there is no such key. Of equal keys the first one counts.
  const PdfValue& operator[](std::string_view key) const;
  bool contains(std::string_view key) const { return find(key) != nullptr; }
  auto begin() const { return entries_.begin(); }
  auto end() const { return entries_.end(); }

 private:
  const PdfValue* find(std::string_view key) const;

  std::vector<Entry> entries_;
};

inline PdfValue::PdfValue(PdfDictionary dictionary)
    : value_(std::make_shared<const PdfDictionary>(std::move(dictionary))) {}

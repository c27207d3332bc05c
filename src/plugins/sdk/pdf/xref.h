// The cross-reference table of a PDF file, which says where each object lies, and the trailer behind it.
#pragma once

#include <vector>

#include "plugins/sdk/pdf/pdf_object.h"

struct CXRefEntry {
  enum class Kind : char { kFree = 'f', kInUse = 'n', kInObjectStream = 'o' };

  /// In the form of a table's line: exactly 20 bytes.
  std::string toSyntax() const;
  bool IsInUse() const { return kind != Kind::kFree && offset > 0; }
  /// Whether a newer part of the file has already said where the object lies.
  bool isDefined() const { return offset != 0 || objectStream != 0; }

  uint64_t offset = 0;
  uint32_t objectStream = 0;
  uint32_t indexInStream = 0;
  /// The object's number in a file that is written without the unused ones.
  uint32_t newNumber = 0;
  uint16_t generation = 0;
  Kind kind = Kind::kFree;
};

/// Entries by object number. The first one is always free.
class CXRefList {
 public:
  CXRefList() = default;
  explicit CXRefList(size_t count) { Resize(count); }

  /// Keeps the entries that there are.
  void Resize(size_t count);
  size_t GetCount() const { return entries_.size(); }
  CXRefEntry& operator[](size_t number) { return entries_[number]; }
  const CXRefEntry& operator[](size_t number) const { return entries_[number]; }

  /// `compact` writes only the entries in use, by their new numbers.
  bool Write(IDataStream* stream, bool compact) const;

 private:
  std::vector<CXRefEntry> entries_;
};

struct CXRefTrailer {
  /// Without the position of the table and the end mark, which the caller adds.
  bool Write(IDataStream* stream) const;

  uint32_t size = 0;
  PDFReference info;
  PDFReference root;
  PDFReference encrypt;
  /// Where an older table lies; these two are read and never written.
  uint64_t previous = 0;
  uint64_t xrefStream = 0;
  CPDFText ids[2];
};

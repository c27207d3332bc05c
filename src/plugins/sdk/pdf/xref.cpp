/*
 * Writes the object table and the trailer as PDF text. CXRefList::Write chooses the entries and
 * their order, CXRefEntry::toSyntax formats them, and CXRefTrailer::Write adds the dictionary.
 * Both build one string first, so a failed numbering check leaves the stream untouched.
 */
#include "plugins/sdk/pdf/xref.h"

#include <map>

#include "plugins/sdk/pdf/pdf_writing.h"

using pdf_writing::write;

std::string CXRefEntry::toSyntax() const {
  char line[40];
  // Zero padding fixes the length at 10 + 1 + 5 + 1 + 1 + 1 + 1 = 20 bytes; offset 17 becomes
  // 0000000017.
  std::snprintf(line, sizeof line, "%.10llu %.5u %c \r", static_cast<unsigned long long>(offset), generation,
                static_cast<char>(kind));
  return line;
}

void CXRefList::Resize(size_t count) {
  constexpr uint16_t kNeverReused = 65535;
  entries_.resize(count);
  if (count > 0 && !entries_[0].isDefined()) entries_[0].generation = kNeverReused;
}

bool CXRefList::Write(IDataStream* stream, bool compact) const {
  std::vector<const CXRefEntry*> written;
  if (compact && !entries_.empty()) {
    std::map<uint32_t, const CXRefEntry*> byNewNumber;
    uint32_t inUse = 0;
    for (size_t i = 1; i < entries_.size(); ++i) {
      if (!entries_[i].IsInUse()) continue;
      byNewNumber.try_emplace(entries_[i].newNumber, &entries_[i]);
      ++inUse;
    }
    written.push_back(&entries_[0]);
    // New numbers must run from 1 without a gap. If two entries share number 1, inUse is 2 but the
    // map keeps one of them, so number 2 is not found.
    for (uint32_t number = 1; number <= inUse; ++number) {
      const auto found = byNewNumber.find(number);
      if (found == byNewNumber.end()) return false;
      written.push_back(found->second);
    }
  } else {
    for (const CXRefEntry& entry : entries_) written.push_back(&entry);
  }
  std::string table = "xref\r0 " + std::to_string(written.size()) + '\r';
  for (const CXRefEntry* entry : written) table += entry->toSyntax();
  return write(stream, table);
}

bool CXRefTrailer::Write(IDataStream* stream) const {
  std::string text = "trailer\r<<\r/Size " + std::to_string(size) + '\r';
  const auto add = [&text](const char* key, PDFReference id) { text += key + pdf_writing::referenceText(id) + " R\r"; };
  add("/Root ", root);
  if (info) add("/Info ", info);
  if (encrypt) add("/Encrypt ", encrypt);
  if (!ids[0].bytes.empty() || !ids[1].bytes.empty()) text += "/ID [" + ids[0].toSyntax() + ids[1].toSyntax() + "]\r";
  return write(stream, text + ">>\r");
}

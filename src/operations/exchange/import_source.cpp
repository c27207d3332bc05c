#include "operations/exchange/import_source.h"

#include <algorithm>

#include "base/com/registry.h"
#include "base/language/language.h"
#include "base/resources/module_resources.h"
#include "base/text/code_page.h"
#include "base/values/stream_access.h"
#include "interfaces/catalog/catalog_properties.h"
#include "interfaces/fields/built_in_fields.h"
#include "operations/catalogs/catalog_helpers.h"
#include "operations/exchange/export_format.h"

using namespace export_format;

namespace {

constexpr uint64_t kBufferSize = 256 << 10;
constexpr int32_t kProgressSteps = 1000;
constexpr int32_t kImportingCategories = 32826;
constexpr int32_t kImportingRecords = 32835;

/// The last byte of the first word of each column's UID in a version-4 record file. The oldest files lack the first.
constexpr uint8_t kFixedColumns[] = {0x0D, 0x17, 0x18, 0x05, 0x06, 0x14, 0x15, 0x0E, 0x0F, 0x10, 0x11, 0x12,
                                     0x03, 0x04, 0x01, 0x02, 0x00, 0x07, 0x08, 0x09, 0x0B, 0x16, 0x0A, 0x13};

}  // namespace

bool ImportSource::open(LayoutKind kind, bool silent) {
  CInterfacePtr<ICatalogProperties> properties;
  layout = layoutOf(catalog, kind);
  if (!layout || FAILED(stream_->getSize(&size_)) || FAILED(catalog->getPropertiesObject(properties.out())) ||
      FAILED(properties->getKeepCategoryNamesUnique(&uniqueCategoryNames)) || !checkHeaderVersion(kind)) {
    return false;
  }
  if (!silent && (progress_ = createInstance<IProgress>(CLSID_ProgressDialog))) {
    const CXString title = moduleString(kind == LayoutKind::kRecords ? kImportingRecords : kImportingCategories);
    progress_->init(&title, true, true);
    progress_->setMaximum(kProgressSteps);
  }

  if (hasFixedColumns() && kind == LayoutKind::kRecords) {
    for (const uint8_t number : std::span(kFixedColumns).subspan(version == t_VersionOfExportFormat::kV4 ? 0 : 1)) {
      columns.push_back({.uid = record_field_uid::kRecordName});
      columns.back().uid.Data1 += number;
    }
  }
  return (hasFixedColumns() || importHeader()) && matchColumns();
}

std::optional<std::string> ImportSource::readRawLine() {
  ++lineNumber_;
  std::string line;
  for (bool ended = false; !ended && position_ < size_;) {
    if (unread_.empty()) {
      buffer_.resize(std::min(kBufferSize, size_ - position_));
      if (!streams::readAt(stream_, position_, {reinterpret_cast<uint8_t*>(buffer_.data()), buffer_.size()}))
        return std::nullopt;
      unread_ = buffer_;
    }
    const std::string_view piece = unread_.substr(0, unread_.find(kLineEnd));
    ended = piece.size() < unread_.size();
    line += piece;
    unread_.remove_prefix(piece.size() + ended);
    position_ += piece.size() + ended;
  }
  std::erase(line, '\n');
  return line;
}

std::optional<ImportSource::Tokens> ImportSource::readLine() {
  const auto line = readRawLine();
  if (!line) return std::nullopt;
  Tokens tokens;
  for (size_t start = 0; start <= line->size();) {
    const size_t end = std::min(line->find(kSeparator, start), line->size());
    std::string token = line->substr(start, end - start);
    for (size_t i = 0; i < kReserved.size(); ++i) std::ranges::replace(token, kSubstitutes[i], kReserved[i]);
    tokens.push_back(utf8_ ? CXString(token) : CXString(text::fromForeign(token)));
    start = end + 1;
  }
  return tokens;
}

bool ImportSource::checkHeaderVersion(LayoutKind kind) {
  const auto line = readRawLine();
  if (!line) return false;
  const std::span known(kind == LayoutKind::kRecords ? kRecordVersions : kCategoryVersions);
  const std::string_view first = std::string_view(*line).substr(0, line->find(kSeparator));
  const auto found = std::ranges::find(known, first);
  if (first.empty() || found == known.end()) return fail(DataError::kUnknownExportFormat);
  if (first.size() < line->size()) return refuseLine();
  version = static_cast<t_VersionOfExportFormat>(found - known.begin());
  return true;
}

bool ImportSource::importHeader() {
  for (auto keyword = readRawLine(); keyword; keyword = readRawLine()) {
    if (keyword == kData) return !columns.empty() || bool{refuseLine()};
    if (keyword == kUtf8) {
      utf8_ = true;
    } else if (keyword != kNames && keyword != kUIDs) {
      return refuseLine();
    } else if (!readColumnLine(keyword == kNames)) {
      return false;
    }
  }
  return false;
}

bool ImportSource::readColumnLine(bool names) {
  constexpr size_t kGuidLength = 38;
  const auto tokens = readLine();
  if (!tokens) return false;
  if (!columns.empty() && columns.size() != tokens->size()) return refuseLine();
  columns.resize(tokens->size());
  for (size_t i = 0; i < columns.size(); ++i) {
    const CXString& token = (*tokens)[i];
    if (names) {
      columns[i].name = token;
    } else if (token.view().size() == kGuidLength) {
      columns[i].uid = GUID::parse(token.toUtf8()).value_or(GUID_NULL);
    }
  }
  return true;
}

bool ImportSource::matchColumns() {
  int32_t count = 0;
  if (FAILED(layout->getFieldCount(&count))) return false;
  std::vector<ColumnRec> fields(count);
  for (int32_t i = 0; i < count; ++i) {
    tTypedString type;
    bool named = false;
    if (FAILED(layout->getIndFieldGUID(i, &fields[i].uid)) || FAILED(layout->getFieldType(fields[i].uid, &type)) ||
        FAILED(layout->getFieldName(fields[i].uid, oiuGetModuleDefaultLanguage(), &fields[i].name, &named))) {
      return false;
    }
    fields[i].type = type.type;
  }
  for (ColumnRec& column : columns) {
    auto match = std::ranges::find(fields, column.uid, &ColumnRec::uid);
    if (match == fields.end() && !column.name.isEmpty())
      match = std::ranges::find(fields, column.name, &ColumnRec::name);
    if (match == fields.end()) continue;
    column.field = match->uid;
    column.type = match->type;
  }
  return true;
}

std::optional<size_t> ImportSource::columnOf(const GUID& uid) const {
  const auto found = std::ranges::find(columns, uid, &ColumnRec::uid);
  return found == columns.end() ? std::nullopt : std::optional<size_t>(found - columns.begin());
}

bool ImportSource::showProgress(const CXString& text) {
  if (!progress_) return true;
  progress_->setValue(static_cast<int32_t>(position_ * kProgressSteps / size_));
  if (!text.isEmpty()) progress_->setText(text);
  bool cancelled = false;
  progress_->isCancelled(&cancelled);
  return !cancelled;
}

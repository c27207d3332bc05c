#include "apps/folionix/find/find_settings.h"

#include <algorithm>
#include <ranges>

namespace finding {
namespace {

constexpr char kRecordPrefix[] = "com.orvid.pictara.find.";
constexpr char kCategoryPrefix[] = "com.orvid.pictara.cat_find.";
constexpr size_t kLongestHistory = 20;

CXString historyKey(const GUID& field) { return CXString(kRecordPrefix) + "window.fieldvalue." + field.toString(); }

}  // namespace

CXString FindSettings::windowKey(const char* name) const {
  return CXString(table_ == LayoutKind::kRecords ? kRecordPrefix : kCategoryPrefix) + "window." + name;
}

CXString FindSettings::choiceKey(const char* name) const {
  return CXString(table_ == LayoutKind::kRecords ? kCategoryPrefix : kRecordPrefix) + name;
}

// A history is stored as one text, with a tab after each value and the oldest first.

std::vector<CXString> FindSettings::valueHistory(const GUID& field) const {
  const CXString stored = GetLRUText(historyKey(field));
  std::vector<CXString> values;
  for (const auto value : std::views::split(stored.view(), u'\t')) {
    if (!value.empty()) values.emplace_back(std::u16string_view(value.begin(), value.end()));
  }
  std::ranges::reverse(values);
  return values;
}

void FindSettings::rememberFieldValue(const GUID& field, const CXString& value) {
  std::vector<CXString> older = valueHistory(field);
  std::erase_if(older, [&](const CXString& known) { return known.equals(value, kCompareIgnoreCase); });
  older.resize(std::min(older.size(), kLongestHistory - 1));
  CXString stored = value + '\t';
  for (const CXString& known : older) stored = known + '\t' + stored;
  SetLRUText(historyKey(field), stored);
}

}  // namespace finding

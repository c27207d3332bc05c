#include "apps/folionix/find/find_settings.h"

#include <algorithm>

namespace finding {
namespace {

constexpr char kRecordPrefix[] = "com.orvid.pictara.find.";
constexpr char kCategoryPrefix[] = "com.orvid.pictara.cat_find.";
constexpr int32_t kLongestHistory = 20;

CXString historyKey(const GUID& field) { return CXString(kRecordPrefix) + "window.fieldvalue." + field.toString(); }

}  // namespace

CXString FindSettings::windowKey(const char* name) const {
  return CXString(table_ == LayoutKind::kRecords ? kRecordPrefix : kCategoryPrefix) + "window." + name;
}

CXString FindSettings::choiceKey(const char* name) const {
  return CXString(table_ == LayoutKind::kRecords ? kCategoryPrefix : kRecordPrefix) + name;
}

std::vector<CXString> FindSettings::valueHistory(const GUID& field) const {
  std::vector<CXString> values = GetPrefStringList(historyKey(field));
  std::ranges::reverse(values);
  return values;
}

void FindSettings::rememberFieldValue(const GUID& field, const CXString& value) {
  AddToPrefStringList(historyKey(field), value, kLongestHistory);
}

}  // namespace finding

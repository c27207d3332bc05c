#include "base/time/field_scanner.h"

#include <algorithm>
#include <charconv>

namespace {

std::vector<int32_t> scan(std::string_view& text, std::string_view separators) {
  std::vector<int32_t> fields;
  while (true) {
    text.remove_prefix(std::min(text.find_first_not_of(" \t\r\n"), text.size()));
    if (text.starts_with('+')) text.remove_prefix(1);
    int32_t field = 0;
    const auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), field);
    if (error != std::errc()) return fields;
    text.remove_prefix(end - text.data());
    fields.push_back(field);

    if (fields.size() > separators.size()) return fields;
    const char separator = separators[fields.size() - 1];
    if (separator == ' ') continue;
    if (!text.starts_with(separator)) return fields;
    text.remove_prefix(1);
  }
}

}  // namespace

std::vector<int32_t> scanFields(std::string_view text, std::string_view separators, std::string_view* rest) {
  auto fields = scan(text, separators);
  if (rest) *rest = text;
  return fields;
}

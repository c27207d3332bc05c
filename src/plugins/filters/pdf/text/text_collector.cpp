#include "plugins/filters/pdf/text/text_collector.h"

#include "base/text/utf8.h"

void TextCollector::add(int32_t letterSize, std::u16string_view text) {
  if (text.empty() || isFull()) return;
  const auto [group, isNew] = groups_.try_emplace(groupBySize_ ? letterSize : 0);
  const std::string utf8 = text::toUtf8(text);
  group->second += utf8;
  bytes_ += utf8.size() + (isNew && groupBySize_ ? 1 : 0);
}

CXString TextCollector::result() const {
  std::string all;
  for (const auto& [size, text] : groups_) {
    all += text;
    if (groupBySize_) all += '\r';
  }
  return text::fromUtf8(text::utf8Prefix(all, limit()));
}

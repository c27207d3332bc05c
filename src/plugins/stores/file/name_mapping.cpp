#include "plugins/stores/file/name_mapping.h"

#include <algorithm>

namespace {

constexpr size_t kMaxUsed = 64;
constexpr size_t kBaseLength = 8;
constexpr size_t kExtensionLength = 3;
constexpr std::u16string_view kDigits = u"0123456789";

bool isOneOf(char16_t unit, std::u16string_view set) { return set.find(unit) != set.npos; }

bool IsDosNameChar(char16_t unit) { return isOneOf(unit, u"_^$~!#%&-{}()@\u00AB`"); }

/// True when anything was replaced.
template <class Test>
bool blankOut(std::u16string& name, Test unwanted) {
  const bool any = std::ranges::any_of(name, unwanted);
  std::ranges::replace_if(name, unwanted, u'_');
  return any;
}

/// Underscores go first. True when the name was too long.
bool shorten(std::u16string& name, size_t length) {
  const bool tooLong = name.size() > length;
  while (name.size() > length) {
    size_t place = name.rfind(u"__");
    if (place == name.npos) place = name.rfind(u'_');
    name.erase(std::min(place, name.size() - 1), 1);
  }
  return tooLong;
}

NameMapEntry MakeShortName(std::u16string_view whole, bool extensionWanted, bool dosCharacters) {
  std::u16string name(whole.substr(0, kMaxUsed));
  for (char16_t& unit : name) {
    if (unit >= u'a' && unit <= u'z') unit += u'A' - u'a';
  }
  bool changed = blankOut(name, [&](char16_t unit) {
    return !(unit >= u'A' && unit <= u'Z') && !isOneOf(unit, u".;0123456789") &&
           !(dosCharacters && IsDosNameChar(unit));
  });
  if (const size_t version = name.find_last_not_of(kDigits);
      version != name.npos && version >= 2 && name[version] == u';') {
    name.resize(version);
  }

  std::u16string extension;
  changed |= blankOut(name, [](char16_t unit) { return unit == u';'; });
  if (const size_t dot = name.rfind(u'.'); extensionWanted && dot != name.npos) {
    extension = name.substr(dot + 1);
    name.resize(dot);
  }
  changed |= blankOut(name, [](char16_t unit) { return unit == u'.'; });

  if (extensionWanted && extension.empty() && name.size() > kBaseLength) {
    shorten(name, kBaseLength + kExtensionLength);
    return {name.substr(0, kBaseLength), name.substr(kBaseLength), false};
  }
  changed |= shorten(name, kBaseLength);
  changed |= shorten(extension, kExtensionLength);
  return {name, extension, !changed};
}

std::u16string successor(std::u16string_view digits) {
  int32_t number = 0;
  for (const char16_t digit : digits) number = number * 10 + (digit - u'0');
  return std::u16string(CXString(number + 1).view());
}

void NextShortNameSuffix(NameMapEntry& name, bool hasExtensionSlot) {
  if (hasExtensionSlot && name.extension.find_first_not_of(kDigits) == std::u16string::npos &&
      name.extension != u"998" && name.extension != u"999") {
    name.extension = successor(name.extension);
    return;
  }
  const size_t digits = name.base.find_last_not_of(kDigits) + 1;
  const std::u16string number = successor(std::u16string_view(name.base).substr(digits)).substr(0, kBaseLength);
  name.base = name.base.substr(0, std::min(digits, kBaseLength - number.size())) + number;
}

}  // namespace

CXString NameMapper::MapName(const CXString& name, bool isFile) {
  if (form_ == NameForm::kUnchanged) return name;
  if (form_ == NameForm::kUpperCase || form_ == NameForm::kSafeUpperCase) {
    std::u16string mapped(name.view());
    if (form_ == NameForm::kSafeUpperCase) blankOut(mapped, [](char16_t unit) { return isOneOf(unit, u" */:;?\\"); });
    CXString upper = mapped;
    upper.toUpper();
    return upper;
  }

  const bool dos = form_ == NameForm::kDosShort;
  const bool extensionWanted = isFile || (dos && isOneOf(u'.', name.view()));
  NameMapEntry entry = MakeShortName(name.view(), extensionWanted, dos);
  const auto collides = [&](const NameMapEntry& other) {
    return other.base == entry.base && other.extension == entry.extension && (other.unchanged || !entry.unchanged);
  };
  // Eight digits cannot be counted on from, so the tries are limited to what could be needed.
  for (size_t tries = given_.size(); tries > 0 && std::ranges::any_of(given_, collides); --tries) {
    NextShortNameSuffix(entry, extensionWanted);
  }
  given_.push_back(entry);
  return entry.extension.empty() ? entry.base : entry.base + u'.' + entry.extension;
}

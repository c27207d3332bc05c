/*
 * Turns a stored format list into descriptions for the table. Two lists are loaded, one of formats
 * and one of filters, and an entry's module ID is looked up in the second to get the module's
 * name. Loading has to come first, since without it both lists are empty and every read gives
 * nothing.
 */
#include "access/assets/filters/format_preferences.h"

#include "base/values/pack_access.h"

namespace {

constexpr FourCC kActive = "FAct"_fcc;
constexpr FourCC kExtensions = "FFFE"_fcc;
constexpr FourCC kMacType = "FFMT"_fcc;
constexpr FourCC kFormatName = "FFFN"_fcc;
constexpr FourCC kModule = "UID "_fcc;
constexpr FourCC kModuleName = "MNam"_fcc;

bool readItems(IPack* list, std::vector<CInterfacePtr<IPack>>& items) {
  int32_t count = 0;
  if (FAILED(list->countItems(&count))) return false;
  // All places exist from the start as null, so an item that cannot be fetched does not shift
  // those after it.
  items.assign(count, nullptr);
  for (int32_t index = 0; index < count; ++index) list->listGetPack(index, items[index].out());
  return true;
}

}  // namespace

bool CFormatPreferences::load() {
  const auto set = options_.as<IOptionsInternal>();
  CInterfacePtr<IPack> formats;
  CInterfacePtr<IPack> filters;
  return set && SUCCEEDED(set->getFileFormatList(formats.out())) && SUCCEEDED(set->getFilterList(filters.out())) &&
         readItems(formats, formats_) && readItems(filters, filters_);
}

bool CFormatPreferences::findModuleName(const CXString& moduleID, CXString* name) const {
  const auto found = std::ranges::find(filters_, std::optional(moduleID),
                                       [](IPack* filter) { return packs::find<CXString>(filter, kModule); });
  // A module missing from the filter list is no damage; its name merely stays empty.
  return found == filters_.end() || packs::readIfPresent(*found, kModuleName, name);
}

std::optional<FormatDescription> CFormatPreferences::readEntry(size_t index) const {
  // The table build stops at the first empty answer, so a null item ends the list just as its real
  // end does.
  if (index >= formats_.size() || !formats_[index]) return std::nullopt;
  IPack* stored = formats_[index];
  FormatDescription format;
  int32_t active = 0;
  if (!packs::readIfPresent(stored, kActive, &active) ||
      !packs::readIfPresent(stored, kExtensions, &format.extensions) ||
      !packs::readIfPresent(stored, kMacType, &format.macType) ||
      !packs::readIfPresent(stored, kFormatName, &format.name)) {
    return std::nullopt;
  }
  // An entry without the key counts as active. Only a stored 0 switches it off.
  format.active = active != 0 || !packs::has(stored, kActive);
  if (!packs::has(stored, kModule)) return format;

  const auto text = packs::get<CXString>(stored, kModule);
  const auto id = text ? GUID::parse(text->toUtf8()) : std::nullopt;
  if (!id || !findModuleName(*text, &format.moduleName)) return std::nullopt;
  format.module = *id;
  return format;
}

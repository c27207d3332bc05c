#include "apps/folionix/info/value_list_item.h"

#include <algorithm>

#include "apps/folionix/info/info_contents.h"
#include "apps/folionix/info/texts.h"
#include "apps/folionix/records/record_menu.h"
#include "base/error/error.h"
#include "base/resources/module_resources.h"
#include "services/preferences/field_list.h"
#include "ui/dialogs/generic_dialogs.h"

namespace info {
namespace {

/// Stands for an entry of another catalog that is not among those offered.
constexpr int32_t kForeignEntry = -1;

}  // namespace

void ValueListItem::OnBeginLoading() {
  listsByCatalog_.clear();
  // An edit is a position among the entries, so they stay as long as it does.
  const bool keepsEntries = IsModified();
  if (!keepsEntries) entries_.clear();
  for (const auto& catalog : Items().catalogs()) {
    const auto uid = GetItemFieldUID(*catalog);
    const auto& list = listsByCatalog_[catalog->id] = uid ? catalog->valueList(*uid) : std::vector<tValueListEntry>();
    if (keepsEntries || !entries_.empty()) continue;
    entries_ = list;
    entriesCatalogID_ = catalog->id;
  }
}

bool ValueListItem::CheckValue() {
  for (const auto& catalog : Items().catalogs()) {
    const auto uid = GetItemFieldUID(*catalog);
    // An empty one may just be out of reach.
    if (auto list = uid ? catalog->valueList(*uid) : std::vector<tValueListEntry>(); !list.empty()) {
      listsByCatalog_[catalog->id] = std::move(list);
    }
  }
  const auto now = listsByCatalog_.find(entriesCatalogID_);
  if (now == listsByCatalog_.end()) return true;
  const auto isAsBefore = [&](const tValueListEntry& entry) {
    const auto found = std::ranges::find(now->second, entry.id, &tValueListEntry::id);
    return found != now->second.end() && found->text == entry.text;
  };
  size_t index = 0;
  while (index < entries_.size() && (!IsInEdit(index) || isAsBefore(entries_[index]))) ++index;
  if (index == entries_.size()) return contents_.SavesUnasked() || IsOfferedByAll();
  entries_ = now->second;
  RevertDisplay();
  if (contents_.SavesUnasked()) return true;
  dlgShowDialog(kDlgIconWarning, CXString::formatted(moduleString(Text::kListHasChanged), field_.displayName), kDlgOK);
  return false;
}

/// Otherwise the items of some catalogs would lose their former values to an edit that fails at the others.
bool ValueListItem::IsOfferedByAll() const {
  for (size_t index = 0; index < entries_.size(); ++index) {
    if (!IsAdded(index)) continue;
    for (const auto& catalog : Items().catalogs()) {
      if (GetItemFieldUID(*catalog) && !IDIn(*catalog, entries_[index])) return false;
    }
  }
  return true;
}

const std::vector<tValueListEntry>& ValueListItem::EntriesOf(const ShownCatalog& catalog) const {
  return listsByCatalog_.at(catalog.id);
}

std::optional<size_t> ValueListItem::IndexOf(int32_t id) const {
  const auto found = std::ranges::find(entries_, id, &tValueListEntry::id);
  return found == entries_.end() ? std::nullopt : std::optional<size_t>(found - entries_.begin());
}

std::optional<int32_t> ValueListItem::IDIn(const ShownCatalog& catalog, const tValueListEntry& entry) const {
  const auto& list = EntriesOf(catalog);
  const auto found = catalog.id == entriesCatalogID_ ? std::ranges::find(list, entry.id, &tValueListEntry::id)
                                                     : std::ranges::find(list, entry.text, &tValueListEntry::text);
  if (found != list.end()) return found->id;
  reportError(InfoError::kValueNotInList, field_.displayName);
  return std::nullopt;
}

std::optional<FieldValue> ValueListItem::Read(const ShownItem& item, const GUID& uid) const {
  auto ids = std::get<StringListValue>(item.read(uid, BaseType::kStringList).value_or(StringListValue()));
  if (ids.empty()) return std::nullopt;
  if (item.catalog().id == entriesCatalogID_) return ids;
  const auto& list = EntriesOf(item.catalog());
  for (int32_t& id : ids) {
    const auto own = std::ranges::find(list, id, &tValueListEntry::id);
    const auto offered =
        own == list.end() ? entries_.end() : std::ranges::find(entries_, own->text, &tValueListEntry::text);
    id = offered == entries_.end() ? kForeignEntry : offered->id;
  }
  return ids;
}

CXString ValueListItem::DescribeValue(const FieldValue& value) const {
  // What others have entered may be new in the list.
  const auto now = listsByCatalog_.find(entriesCatalogID_);
  const std::vector<tValueListEntry>& list = now == listsByCatalog_.end() ? entries_ : now->second;
  CXString text;
  for (const int32_t id : std::get<StringListValue>(value)) {
    const auto found = std::ranges::find(list, id, &tValueListEntry::id);
    const size_t index = found - list.begin();
    if (!text.isEmpty()) text += u", ";
    text += found == list.end()                                    ? moduleString(Text::kValuesDiffer)
            : field_.interpretation == ValueInterpretation::kLabel ? labelName(*found, index)
                                                                   : found->text;
  }
  return text;
}

std::optional<size_t> ValueListItem::StoredIndex() const {
  return stored_.differs || stored_.inAll.empty() ? std::nullopt : IndexOf(*stored_.inAll.begin());
}

bool ValueListItem::WriteEntry(const ShownItem& item, const GUID& uid, std::optional<size_t> index) const {
  if (!index) return item.write(uid, std::nullopt);
  const auto id = IDIn(item.catalog(), entries_[*index]);
  return id && item.write(uid, StringListValue{*id});
}

std::vector<int32_t> ValueListItem::IDsOf(const CPrefsFieldDef& entry) {
  std::vector<int32_t> ids;
  entry.getLongArray(&ids);
  return ids;
}

}  // namespace info

// Building, merging and editing the filter manager's format table.
#include "access/access_error.h"
#include "access/assets/filters/filter_mgr.h"
#include "access/assets/filters/format_preferences.h"
#include "base/language/language.h"
#include "platform/com/answer.h"

using namespace assets;

namespace {

// Names are asked for without a language, so that matching against stored rows does not depend on
// the language in use.
FormatDescription describeFormat(const tModuleDesc& module, IFilter* filter, int32_t index) {
  FormatDescription format;
  format.module = module.id;
  module.module->GetName(kLanguageNone, &format.moduleName);
  filter->GetFormatName(index, kLanguageNone, &format.name);
  filter->GetFormatExtension(index, &format.extensions);
  filter->GetFormatMacType(index, &format.macType);
  return format;
}

bool isPreferred(IFilter* filter, int32_t index) {
  const auto extended = queryInterface<IFilter2>(filter);
  bool preferred = false;
  return extended && SUCCEEDED(extended->IsPreferredFormat(index, &preferred)) && preferred;
}

bool addsNewFormats(IOptions* options) {
  const auto set = queryInterface<IOptionsInternal>(options);
  bool add = true;
  // Adding is the default: only a set of options that can be asked and answers false prevents it.
  return !set || FAILED(set->getAddNewFormatsAutomatically(&add)) || add;
}

}  // namespace

CFilterMgr::Table& CFilterMgr::table() {
  // An empty table counts as not built, so removing the last row makes the next call build it
  // again.
  if (table_.empty()) BuildFormatTable();
  return table_;
}

HRESULT CFilterMgr::BuildFormatTable() {
  const std::scoped_lock guard(*lock_);
  const ErrorSilencer silence;
  ModuleList& present = modules();
  table_.clear();
  // Without a stored list the load fails, and the table consists of what the merge adds.
  CFormatPreferences stored(withStoredList_ ? options_ : nullptr);
  if (stored.load()) {
    for (int32_t position = 0; const auto format = stored.readEntry(position); ++position) {
      const tModuleDesc* found = findModule(present, format->module);
      // Rows start without a format, and the merge below ties them to their filters. One whose
      // module is not installed stays in the table, so its place and switch are not lost.
      table_.push_back(makeObject<CFormatEntry>(this, position, *format, found ? found->module : nullptr, kNoFormat));
    }
  }
  mergeFormats();
  return S_OK;
}

/// An entry belongs to one format only, so two formats with the same name or extension do not take each other's place.
bool CFilterMgr::claimEntry(const FormatDescription& format, IFilter* filter, int32_t index, bool onlyItsOwn) {
  const auto findFree = [&](auto matches) {
    return std::ranges::find_if(table_, [&](CFormatEntry* entry) {
      // A row is free while it has no format. Claiming sets its index, which takes it out of the
      // search for later formats.
      return entry->formatIndex() == kNoFormat && entry->format().module == format.module && matches(entry->format());
    });
  };
  const auto hasItsName = [&](const FormatDescription& stored) { return stored.name == format.name; };
  const auto hasItsFiles = [&](const FormatDescription& stored) {
    return stored.extensions.equals(format.extensions, kCompareIgnoreCase) &&
           stored.macType.equals(format.macType, kCompareIgnoreCase);
  };
  // The strict search wants name and files to match. The loose one takes the name alone, and
  // failing that, the files alone.
  auto found = findFree([&](const auto& stored) { return hasItsName(stored) && (!onlyItsOwn || hasItsFiles(stored)); });
  if (found == table_.end()) {
    if (!onlyItsOwn) found = findFree(hasItsFiles);
    if (found == table_.end()) return false;

    // Only a match by files gets here, so the row bears another name. It takes over the format's
    // names but keeps its place and switch.
    const uint8_t language = uiuGetModuleDefaultLanguage();
    CXString localName;
    if (SUCCEEDED(filter->GetFormatName(index, language, &localName))) (*found)->SetFormatName(language, localName);
    (*found)->SetFormatName(kLanguageNone, format.name);
  }
  (*found)->SetFormatIndex(index);
  return true;
}

HRESULT CFilterMgr::mergeFormatsOf(const tModuleDesc& module, bool addNew) {
  const auto filter = module.module.as<IFilter>();
  int32_t count = 0;
  const HRESULT result = filter ? filter->GetFormatCount(&count) : E_NOINTERFACE;
  if (FAILED(result)) return result;

  std::vector<FormatDescription> formats;
  for (int32_t index = 0; index < count; ++index) formats.push_back(describeFormat(module, filter, index));
  std::vector<bool> claimed;
  // Exact matches are claimed for all formats before any loose one. Take rows A and B, both for
  // jpg, and a filter that now offers C and A, both for jpg. In a single pass C would take row A
  // by its files. Here A claims its own row first, and C then gets row B.
  for (int32_t index = 0; index < count; ++index) claimed.push_back(claimEntry(formats[index], filter, index, true));
  for (int32_t index = 0; index < count; ++index) {
    const FormatDescription& format = formats[index];
    if (claimed[index] || claimEntry(format, filter, index, false) || !addNew) continue;
    const auto position = static_cast<int32_t>(table_.size());
    table_.push_back(makeObject<CFormatEntry>(this, position, format, module.module, index));
    // Each preferred format goes to the very front, so of two added in one merge the later one
    // ends up first. The row just added keeps the table from being empty, so the move does not
    // start another build.
    if (isPreferred(filter, index)) MoveFormatEntry(position, 0);
  }
  return S_OK;
}

HRESULT CFilterMgr::UpdateFormatTable() {
  const std::scoped_lock guard(*lock_);
  // A table merged from nothing would pass for built, and lack the stored order and switches.
  return table_.empty() ? BuildFormatTable() : mergeFormats();
}

HRESULT CFilterMgr::mergeFormats() {
  const bool addNew = addsNewFormats(options_);
  // The loop runs over a copy, which stays valid if modules_ is cleared while a filter is being
  // called.
  const ModuleList present = modules();
  // Every row is freed first so that it can be claimed anew. Rows that no filter claims stay in
  // the table, but are not usable.
  for (const auto& entry : table_) entry->SetFormatIndex(kNoFormat);
  HRESULT result = S_OK;
  // Each module is guarded by itself, so one that fails does not keep the formats of the next from
  // being merged.
  for (const tModuleDesc& module : present) result = callGuarded([&] { return mergeFormatsOf(module, addNew); });
  return result;
}

HRESULT CFilterMgr::GetFormatCount(int32_t* count) {
  const std::scoped_lock guard(*lock_);
  reloadIfAsked();
  return answer(count, static_cast<int32_t>(table().size()));
}

HRESULT CFilterMgr::GetFormatEntry(int32_t index, IFormatEntry** entry) {
  const std::scoped_lock guard(*lock_);
  // This call is for its effect: it builds the table if need be, as isInTable looks only at
  // table_.
  table();
  if (!isInTable(index)) return fail(AccessError::kBadArgument);
  return table_[index].handOut(entry);
}

HRESULT CFilterMgr::MoveFormatEntry(int32_t from, int32_t to) {
  const std::scoped_lock guard(*lock_);
  table();
  if (!isInTable(from) || !isInTable(to)) return fail(AccessError::kBadArgument);
  // The copied pointer keeps the entry alive between erasing and inserting. `to` is the index in
  // the finished table: moving 0 to 2 in A B C D leaves B C D and then gives B C A D.
  const auto moved = table_[from];
  table_.erase(table_.begin() + from);
  table_.insert(table_.begin() + to, moved);
  for (int32_t position = 0; isInTable(position); ++position) table_[position]->SetPosition(position);
  return S_OK;
}

HRESULT CFilterMgr::RemoveFormatEntry(int32_t index) {
  const std::scoped_lock guard(*lock_);
  table();
  if (!isInTable(index)) return fail(AccessError::kBadArgument);
  // If new formats are added automatically, the next merge brings the format back as a new row for
  // as long as its filter offers it.
  table_.erase(table_.begin() + index);
  return S_OK;
}

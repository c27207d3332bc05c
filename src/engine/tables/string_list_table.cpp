#include "engine/tables/string_list_table.h"

#include "base/language/language.h"
#include "base/values/pack_access.h"
#include "engine/tables/table_progress.h"
#include "interfaces/database/table_notifications.h"

namespace {

using Locator = CStringListTable::Locator;

constexpr FourCC kIDKey = "SLID"_fcc;
/// A record of texts, keyed by language.
constexpr FourCC kTextsKey = "SLVl"_fcc;
constexpr FourCC kDefaultText = kLanguageNone;

struct Entry {
  int32_t id = 0;
  CInterfacePtr<IPack> texts;
};

std::optional<Entry> entryAt(IPack* list, int32_t position) {
  CInterfacePtr<IPack> stored;
  Entry entry;
  if (FAILED(list->listGetPack(position, stored.out())) ||
      !packs::read(stored, kIDKey, &entry.id, kTextsKey, &entry.texts)) {
    return std::nullopt;
  }
  return entry;
}

bool insertEntry(IPack* list, int32_t position, const Entry& entry) {
  const auto stored = entry.texts ? packs::record(kIDKey, entry.id, kTextsKey, entry.texts) : nullptr;
  return stored && SUCCEEDED(position == packs::count(list) ? list->listAppendPack(stored)
                                                            : list->listInsertPack(position, stored));
}

std::optional<int32_t> findByID(IPack* list, int32_t id) {
  const packs::LockedBytes entries(list);
  for (PackIterator entry = entries.view().begin(); entry != entries.view().end(); ++entry) {
    if (entry->value.getLong(kIDKey) == id) return entry.index();
  }
  return std::nullopt;
}

std::optional<int32_t> refuse(TableError error) {
  fail(error);
  return std::nullopt;
}

Locator withID(int32_t id) {
  return [id](IPack* list) {
    const auto position = findByID(list, id);
    return position ? position : refuse(TableError::kNotFound);
  };
}

Locator stringAt(int32_t position) {
  return [position](IPack* list) {
    return position >= 0 && position < packs::count(list) ? position : refuse(TableError::kBadArgument);
  };
}

Locator gapAt(int32_t position) {
  return [position](IPack* list) {
    return position >= 0 && position <= packs::count(list) ? position : refuse(TableError::kBadArgument);
  };
}

Locator gapBeside(int32_t neighbourID, StringPlacement placement) {
  return [=](IPack* list) {
    const auto position = withID(neighbourID)(list);
    return position && placement == StringPlacement::kAfter ? *position + 1 : position;
  };
}

std::optional<int32_t> gapAtEnd(IPack* list) { return packs::count(list); }

}  // namespace

CStringListTable::CStringListTable(const TableContext& context)
    : ComDerived(context, {INotifyClosing::kIID, INotifyStringListTable::kIID}) {}

CInterfacePtr<IPack> CStringListTable::readList() const {
  CInterfacePtr<IPack> list;
  return checkOpen() && SUCCEEDED(masterTable().getStringList(name(), list.out())) ? list : nullptr;
}

bool CStringListTable::storeList(IPack* list) { return SUCCEEDED(masterTable().putStringList(name(), list)); }

HRESULT CStringListTable::countStrings(int32_t* count) {
  const auto list = readList();
  *count = packs::count(list);
  return toResult(list != nullptr);
}

HRESULT CStringListTable::getString(const Locator& locate, uint8_t language, int32_t* id, CXString* text,
                                    bool* exact) const {
  const auto list = readList();
  const auto position = list ? locate(list) : std::nullopt;
  const auto entry = position ? entryAt(list, *position) : std::nullopt;
  if (!entry) return E_FAIL;
  const bool translated = packs::has(entry->texts, language);
  if (id) *id = entry->id;
  if (exact) *exact = translated;
  const FourCC key = translated ? language : kDefaultText;
  if (packs::has(entry->texts, key)) return toResult(packs::read(entry->texts, key, text));
  *text = u"???";
  return fail(TableError::kNotFound);
}

HRESULT CStringListTable::getStringAt(int32_t position, uint8_t language, int32_t* id, CXString* text, bool* exact) {
  return getString(stringAt(position), language, id, text, exact);
}

HRESULT CStringListTable::getStringByID(int32_t id, uint8_t language, CXString* text, bool* exact) {
  return getString(withID(id), language, nullptr, text, exact);
}

HRESULT CStringListTable::getAllStrings(IPack** strings) {
  const auto list = readList();
  const auto all = newRecordPack();
  if (!list || !all) return E_FAIL;
  const packs::LockedBytes entries(list);
  for (const PackItem& entry : entries.view()) {
    const auto id = entry.value.getLong(kIDKey);
    if (!id) return fail(TableError::kDamaged);
    if (FAILED(all->recPutPack(*id, newPack(entry.value[kTextsKey].bytes())))) return E_FAIL;
  }
  return all.handOut(strings);
}

std::optional<int32_t> CStringListTable::assignID(IPack* list, int32_t wantedID) {
  if (wantedID >= 0 && findByID(list, wantedID)) return refuse(TableError::kStringIDTaken);
  int32_t counter = 0;
  if (FAILED(masterTable().getStringListCounter(name(), &counter))) return std::nullopt;
  counter = std::max(counter, wantedID);
  if (counter == std::numeric_limits<int32_t>::max()) return refuse(TableError::kBadArgument);
  if (FAILED(masterTable().setStringListCounter(name(), ++counter))) return std::nullopt;
  return wantedID >= 0 ? wantedID : counter;
}

HRESULT CStringListTable::addString(const Locator& locate, uint8_t language, const CXString& text, int32_t wantedID,
                                    int32_t* id) {
  std::optional<int32_t> position;
  std::optional<int32_t> assigned;
  const HRESULT result = writing([&] {
    const auto list = readList();
    if (list) position = locate(list);
    if (position) assigned = assignID(list, wantedID);
    return assigned && insertEntry(list, *position, {*assigned, packs::record(language, text, kDefaultText, text)}) &&
           storeList(list);
  });
  if (FAILED(result)) return result;
  if (id) *id = *assigned;
  return toResult(updateSource().broadcast(&INotifyStringListTable::stringAdded, *assigned, *position));
}

HRESULT CStringListTable::appendString(uint8_t language, const CXString& text, int32_t* id) {
  return addString(gapAtEnd, language, text, kNewID, id);
}

HRESULT CStringListTable::insertStringAt(uint8_t language, const CXString& text, int32_t position, int32_t* id) {
  return addString(gapAt(position), language, text, kNewID, id);
}

HRESULT CStringListTable::insertStringBeside(uint8_t language, const CXString& text, int32_t neighbourID,
                                             StringPlacement placement, int32_t* id) {
  return addString(gapBeside(neighbourID, placement), language, text, kNewID, id);
}

HRESULT CStringListTable::appendStringWithID(uint8_t language, const CXString& text, int32_t id) {
  return addString(gapAtEnd, language, text, id, nullptr);
}

HRESULT CStringListTable::insertStringAtWithID(uint8_t language, const CXString& text, int32_t position, int32_t id) {
  return addString(gapAt(position), language, text, id, nullptr);
}

HRESULT CStringListTable::insertStringBesideWithID(uint8_t language, const CXString& text, int32_t neighbourID,
                                                   StringPlacement placement, int32_t id) {
  return addString(gapBeside(neighbourID, placement), language, text, id, nullptr);
}

HRESULT CStringListTable::setString(int32_t id, uint8_t language, const CXString& text) {
  const HRESULT result = writing([&] {
    const auto list = readList();
    const auto position = list ? withID(id)(list) : std::nullopt;
    const auto entry = position ? entryAt(list, *position) : std::nullopt;
    return entry && packs::put(entry->texts, language, text) && SUCCEEDED(list->listDeleteItem(*position)) &&
           insertEntry(list, *position, *entry) && storeList(list);
  });
  return toResult(SUCCEEDED(result) && updateSource().broadcast(&INotifyStringListTable::stringChanged, id));
}

HRESULT CStringListTable::removeString(const Locator& locate) {
  std::optional<Entry> entry;
  const HRESULT result = writing([&] {
    const auto list = readList();
    const auto position = list ? locate(list) : std::nullopt;
    if (position) entry = entryAt(list, *position);
    return entry && SUCCEEDED(list->listDeleteItem(*position)) && storeList(list);
  });
  return toResult(SUCCEEDED(result) && updateSource().broadcast(&INotifyStringListTable::stringRemoved, entry->id));
}

HRESULT CStringListTable::removeStringAt(int32_t position) { return removeString(stringAt(position)); }

HRESULT CStringListTable::removeStringByID(int32_t id) { return removeString(withID(id)); }

HRESULT CStringListTable::copyLayoutFrom(IUnknown* source) {
  const auto table = queryInterface<IStringListTable2>(source);
  if (!table) return fail(TableError::kMissingInterface);
  CInterfacePtr<IPack> strings;
  const auto list = newListPack();
  if (!list || FAILED(table->getAllStrings(strings.out()))) return E_FAIL;

  // The ID of a string that was removed must not come to mean another one in the copy.
  int32_t counter = -1;
  const auto* const original = dynamic_cast<CStringListTable*>(table.get());
  if (original && FAILED(original->masterTable().getStringListCounter(original->name(), &counter))) return E_FAIL;
  counter = std::max(counter, packs::count(strings) - 1);
  const packs::LockedBytes entries(strings);
  for (const auto& [key, texts] : entries.view()) {
    const auto id = static_cast<int32_t>(key);
    if (!insertEntry(list, packs::count(list), {id, newPack(texts.bytes())})) return E_FAIL;
    counter = std::max(counter, id);
  }
  return writing([&] { return storeList(list) && SUCCEEDED(masterTable().setStringListCounter(name(), counter)); });
}

HRESULT CStringListTable::copyRecordsFrom(IUnknown* source, IProgress* progress, bool* cancelled) {
  if (!progress) return S_OK;
  const auto table = queryInterface<IStringListTable>(source);
  if (!table) return fail(TableError::kMissingInterface);
  int32_t count = 0;
  if (FAILED(table->countStrings(&count))) return E_FAIL;
  table_progress::advance(progress, count, cancelled);
  return S_OK;
}

HRESULT CStringListTable::checkRecordFile(IProgress* progress, bool* cancelled) {
  return copyRecordsFrom(unknown(), progress, cancelled);
}

#include "apps/folionix/find/search_scope.h"

#include <algorithm>
#include <array>

#include "base/error/error.h"
#include "base/language/language.h"
#include "base/values/value_objects.h"
#include "interfaces/database/record_browser.h"
#include "interfaces/fields/table_names.h"
#include "model/collection/multi_catalog_collection.h"
#include "model/fields/field_def.h"
#include "model/record/catalog_fields.h"
#include "model/session/app_env.h"
#include "model/session/pictara_session.h"
#include "operations/query/query_table.h"
#include "services/preferences/application_preferences.h"
#include "services/preferences/preferences.h"

namespace finding {
namespace {

using namespace record_field_uid;

bool sortsBefore(const CXString& a, const CXString& b) { return a.compareTo(b, kCompareIgnoreCase) < 0; }

void addOnce(std::vector<CXString>& texts, const CXString& text) {
  if (std::ranges::find(texts, text) == texts.end()) texts.push_back(text);
}

std::optional<ThumbnailStatistics> findReferenceIn(ICatalog* catalog, const CXString& name) {
  const auto layout = layoutOf(catalog, LayoutKind::kRecords);
  const auto query = newQuery(table_name::kAssetRecords);
  int32_t nameField = 0;
  int32_t mean = 0;
  int32_t deviation = 0;
  int32_t count = 0;
  CInterfacePtr<IRecordBrowser> browser;
  if (!layout || !query || FAILED(layout->getFieldID(kRecordName, &nameField)) ||
      FAILED(layout->getFieldID(kThumbnailMean, &mean)) || FAILED(layout->getFieldID(kThumbnailStddev, &deviation)) ||
      !ConditionValue::ofText(name).addTo(query, Combination::kOr, nameField, QueryOperator::kEqual) ||
      FAILED(catalog->newRecordBrowser(query, newIDList(std::array{mean, deviation}), browser.out())) ||
      FAILED(browser->browseCount(&count))) {
    return std::nullopt;
  }
  for (int32_t index = 0; index < count; ++index) {
    CInterfacePtr<IRecord> record;
    if (FAILED(index == 0 ? browser->browseFirst(record.out()) : browser->browseNext(record.out())) || !record) break;
    ThumbnailStatistics found;
    if (SUCCEEDED(record->getLong(mean, &found.mean)) && SUCCEEDED(record->getLong(deviation, &found.deviation))) {
      return found;
    }
  }
  return std::nullopt;
}

}  // namespace

ComparisonList Field::comparisons() const {
  ComparisonList list;
  quGetComparisonIDList(uid, type, static_cast<int32_t>(interpretation), indexKind, &list);
  return list;
}

std::vector<Member> membersOf(CMultiCatalogCollection* collection) {
  IAssetTagSuperCollection* records = collection->peekIAssetTagSuperCollection();
  int32_t count = 0;
  if (records) records->countCatalogs(&count);
  std::vector<Member> members;
  for (int32_t index = 0; index < count; ++index) {
    Member member;
    if (FAILED(
            records->getIndCatalog(index, member.catalog.out(), &member.catalogID, nullptr, member.categories.out())))
      continue;
    members.push_back(std::move(member));
  }
  return members;
}

// ---- Fields

SearchScope::SearchScope(CMultiCatalogCollection* collection, LayoutKind table)
    : collection_(collection), table_(table) {
  const ErrorSilencer silence;
  for (const Member& member : membersOf(collection)) addFieldsOf(member.catalog);
  std::erase_if(fields_, [](const Field& field) { return field.comparisons().empty(); });
  std::ranges::stable_sort(fields_, sortsBefore, &Field::name);
  for (Field& field : fields_) {
    const auto hasItsName = [&](const Field& other) { return other.name.equals(field.name, kCompareIgnoreCase); };
    const bool isUnique = std::ranges::count_if(fields_, hasItsName) == 1;
    field.token = isUnique ? field.name : CXString(field.uid.toString()) + ':' + field.name;
  }
}

SearchScope::~SearchScope() = default;

void SearchScope::addFieldsOf(ICatalog* catalog) {
  const CCatalogFields fields(nullptr, catalog, table_);
  std::optional<Field> thumbnail;
  int32_t indexedStatistics = 0;
  for (int32_t index = 0; index < fields.countFields(); ++index) {
    CFieldDef definition;
    Field field;
    if (!fields.getIndField(index, &definition) || !definition.getName(&field.name) ||
        !definition.getType(&field.type) || !definition.getIndexKind(&field.indexKind)) {
      continue;
    }
    field.uid = definition.uid();
    if (field.uid == kThumbnail) {
      thumbnail = std::move(field);
    } else if (field.uid == kThumbnailMean || field.uid == kThumbnailStddev) {
      indexedStatistics += field.indexKind != 0;
    } else if (field.indexKind != 0) {
      field.interpretation = definition.getValueInterpretation();
      if (field.isCategories()) field.type = BaseType::kString;
      add(std::move(field));
    }
  }
  if (!thumbnail || indexedStatistics < 2) return;
  thumbnail->indexKind = index_bits::kWholeValue;
  add(*thumbnail);
}

void SearchScope::add(Field field) {
  const auto known = std::ranges::find(fields_, field.uid, &Field::uid);
  if (known == fields_.end()) {
    fields_.push_back(std::move(field));
  } else if (known->type == field.type) {
    known->indexKind |= field.indexKind;
  }
}

const Field* SearchScope::findField(const GUID& uid) const {
  const auto found = std::ranges::find(fields_, uid, &Field::uid);
  return found == fields_.end() ? nullptr : &*found;
}

const Field* SearchScope::defaultField() const {
  const Field* name = findField(table_ == LayoutKind::kRecords ? kRecordName : category_field_uid::kName);
  return name || fields_.empty() ? name : &fields_.front();
}

const Field* SearchScope::findField(const CXString& token) const {
  const auto [wantedUID, name] = FieldToken::parse(token);
  if (const Field* const found = wantedUID ? findField(*wantedUID) : nullptr) return found;
  if (name.isEmpty()) return nullptr;
  if (const auto named = std::ranges::find(fields_, name, &Field::name); named != fields_.end()) return &*named;
  const ErrorSilencer silence;
  for (const Member& member : membersOf(collection_)) {
    const auto layout = layoutOf(member.catalog, table_).as<ITableLayout2>();
    bool found = false;
    GUID uid;
    if (layout && SUCCEEDED(layout->findFieldByName(name, kLanguageNone, &found, &uid)) && found) return findField(uid);
  }
  return nullptr;
}

// ---- Values

std::vector<CXString> SearchScope::listEntries(const Field& field) const {
  const ErrorSilencer silence;
  std::vector<CXString> texts;
  for (const Member& member : membersOf(collection_)) {
    const auto layout = layoutOf(member.catalog, table_);
    CInterfacePtr<IStringListTable> list;
    int32_t count = 0;
    if (layout && SUCCEEDED(layout->getStringListTable(field.uid, nullptr, list.out()))) list->countStrings(&count);
    for (int32_t index = 0; index < count; ++index) {
      int32_t id = 0;
      CXString text;
      if (SUCCEEDED(list->getStringAt(index, oiuGetModuleDefaultLanguage(), &id, &text, nullptr))) addOnce(texts, text);
    }
  }
  return texts;
}

std::vector<CXString> SearchScope::fileFormats() const {
  const ErrorSilencer silence;
  CAppEnv* env = nullptr;
  int32_t count = 0;
  if (collection_->peekPictaraSession()->getAppEnv({}, &env) && env->filterMgr) env->filterMgr->GetFormatCount(&count);
  std::vector<CXString> names;
  for (int32_t index = 0; index < count; ++index) {
    CInterfacePtr<IFormatEntry> format;
    CXString name;
    if (SUCCEEDED(env->filterMgr->GetFormatEntry(index, format.out())) &&
        SUCCEEDED(format->GetFormatName(oiuGetModuleDefaultLanguage(), &name))) {
      addOnce(names, name);
    }
  }
  std::ranges::sort(names, sortsBefore);
  return names;
}

std::optional<ThumbnailStatistics> SearchScope::findReferenceRecord(const CXString& name) const {
  const ErrorSilencer silence;
  for (const Member& member : membersOf(collection_)) {
    if (const auto found = findReferenceIn(member.catalog, name)) return found;
  }
  return std::nullopt;
}

CRefPtr<CApplicationPreferences> SearchScope::preferences() const {
  CRefPtr<CPreferences> all;
  CRefPtr<CApplicationPreferences> application;
  if (collection_->peekPictaraSession()->getPreferences(all.out())) all->getApplicationPreferences(application.out());
  return application;
}

MeasurementUnit SearchScope::unit() const {
  const auto application = preferences();
  const auto unit = static_cast<MeasurementUnit>(application ? application->getMeasurement() : 0);
  // Pixels mean nothing without the resolution of a record.
  return unit == MeasurementUnit::kPixels ? MeasurementUnit::kInches : unit;
}

}  // namespace finding

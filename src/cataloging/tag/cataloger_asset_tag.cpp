/*
 * Stands between a catalog record and the modules that read or write an asset's metadata,
 * translating the fields a module names into catalog fields. For each record, initialize sets the
 * step and clears what was gathered for the previous one, and setSource names the module that asks
 * next. Questions about availability and write-back then depend on what has been written, left out
 * or claimed by another field so far, so their order matters. The getters look for the first
 * linked catalog field with a value and pass the call on to the record. While base information is
 * gathered, a few fields are answered from memory instead.
 */
#include "cataloging/tag/cataloger_asset_tag.h"

#include <algorithm>

#include "cataloging/run/cataloging_error.h"
#include "cataloging/tag/value_conversion.h"
#include "cataloging/tag/write_back_record.h"
#include "interfaces/fields/built_in_fields.h"
#include "interfaces/fields/common_fields.h"

// Field maps that are passed in are shared with their other holders; without them the tag builds
// its own for this catalog.
CCatalogerAssetTag::CCatalogerAssetTag(CAppEnv* env, ICatalog* catalog, ICategories* categories,
                                       CCatalogingProgress* progress, std::shared_ptr<cataloging::FieldMaps> maps)
    : context_{.owner = unknown(),
               .env = env,
               .catalog = catalog,
               .shownCategories = categories,
               .categories = cataloging::categoriesInUse(catalog, categories),
               .progress = progress,
               .maps = maps ? std::move(maps) : std::make_shared<cataloging::FieldMaps>(env, catalog)} {
  // Without a choice of categories to show, those in use in the catalog serve for both purposes.
  if (!categories) context_.shownCategories = context_.categories;
}

// Gives null when the record can't be taken over, so callers have to check. No progress object is
// attached.
CInterfacePtr<CCatalogerAssetTag> newWriteBackRecord(CAppEnv* env, ICatalog* catalog, ICategories* categories,
                                                     IAssetTag* record) {
  auto tag = makeObject<CCatalogerAssetTag>(env, catalog, categories, nullptr);
  if (FAILED(tag->initialize(queryInterface<IAssetInformation>(record), CatalogingStep::kWritingBack))) return nullptr;
  return tag;
}

// One tag can serve several records in turn, so everything noted about the last one is cleared
// here; a leftover entry in written_, for instance, would close that field for the next record.
// The module from setSource stays. A null record is accepted, but reading a linked value then
// reports kNotInitialized.
HRESULT CCatalogerAssetTag::initialize(IAssetInformation* record, CatalogingStep step) {
  context_.step = step;
  context_.record = record;
  context_.recordCategories = queryInterface<IAssetTagCategories>(record);
  if (record && !context_.recordCategories) return E_NOINTERFACE;
  written_.clear();
  otherTexts_.clear();
  leftOut_.clear();
  calledFilters_.clear();
  isReadableFile_ = false;
  handsOutValues_ = false;
  takers_.clear();
  otherLines_.clear();
  categories_.startStep();
  categoryValues_.startStep();
  base_ = {};
  colorMode_.reset();
  findings_ = nullptr;
  return context_.catalog->getRecordLayout(layout_.out());
}

void* CCatalogerAssetTag::findInterface(const IID& iid) {
  // Decided before all other interfaces: referenced assets are offered only if the catalog says it
  // is remote, and a failed query counts as not remote.
  if (iid == IReferencedAssets::kIID) {
    bool remote = false;
    return SUCCEEDED(context_.catalog->getIsRemote(&remote)) && remote ? references_.findInterface(iid) : nullptr;
  }
  // The tag's own interfaces come first, then those of its parts, so the first one that knows the
  // ID answers.
  if (void* own = ComObject::findInterface(iid)) return own;
  if (void* face = categories_.findInterface(iid)) return face;
  if (void* face = categoryValues_.findInterface(iid)) return face;
  return facts_.findInterface(iid);
}

HRESULT CCatalogerAssetTag::setSource(const CLSID& module, IFieldSupport* fields) {
  context_.module = module;
  context_.moduleFields = fields;
  // Cleared first, so that a module without category support doesn't inherit the category fields
  // of the one before. Lacking that support is fine; having it and failing to deliver the fields
  // is an error.
  context_.moduleCategoryFields = nullptr;
  const auto withCategories = queryInterface<ICategoryFieldSupport>(fields);
  return toResult(!withCategories ||
                  SUCCEEDED(withCategories->GetCategoryFieldSupport(context_.moduleCategoryFields.out())));
}

HRESULT CCatalogerAssetTag::getSource(CLSID* module, IFieldSupport** fields) {
  *module = context_.module;
  context_.moduleFields.handOut(fields);
  return S_OK;
}

// Returns the place where the number is kept, or null if the field isn't a base number. A non-null
// result may still point to an empty optional, so readers must check both.
std::optional<uint32_t>* CCatalogerAssetTag::baseNumber(const GUID& field) {
  if (field == record_field_uid::kAssetID) return &base_.assetID;
  return field == record_field_uid::kUnixFileIdentifier ? &base_.fileIdentifier : nullptr;
}

CXString* CCatalogerAssetTag::baseText(const GUID& field) {
  if (field == record_field_uid::kAssetModificationID) return &base_.modificationID;
  if (field == record_field_uid::kFolderName) return &base_.folder;
  return field == record_field_uid::kAssetName ? &base_.name : nullptr;
}

// Expects the catalog's field, not the module's. Base fields are looked up under their own ID
// without going through the map.
bool CCatalogerAssetTag::isWritten(const GUID& catalogField) const {
  return std::ranges::find(written_, catalogField, &WrittenField::field) != written_.end();
}

// Keeps one entry per filter and adds up the outcomes of all its calls. E_NOTIMPL sets neither
// flag, so a filter that has answered nothing else ends up among those without findings.
void CCatalogerAssetTag::NoteFilter(const CLSID& filter, IFieldSupport* fields, HRESULT result) {
  auto called = std::ranges::find(calledFilters_, filter, &CalledFilter::id);
  if (called == calledFilters_.end()) called = calledFilters_.insert(called, {filter, fields});
  called->hasSucceeded |= SUCCEEDED(result);
  called->hasFailed |= FAILED(result) && result != E_NOTIMPL;
}

// Keeps a text that comes too late for a field that takes just one. Only the first such text per
// catalog field is kept, as try_emplace leaves an existing entry alone.
void CCatalogerAssetTag::NoteOtherText(const GUID& field, const CXString& text) {
  for (const tFieldMapEntry& target : targets(field)) {
    const bool isOther = target.type == BaseType::kString && !target.combine && isWritten(target.field);
    if (isOther) otherTexts_.try_emplace(target.field, text);
  }
}

// A field may also have been written by a module that isn't a filter, so the writer is looked up
// among the called ones.
std::optional<CLSID> CCatalogerAssetTag::filterBehind(const GUID& catalogField) const {
  const auto written = std::ranges::find(written_, catalogField, &WrittenField::field);
  const bool isFromFilter =
      written != written_.end() && std::ranges::count(calledFilters_, written->module, &CalledFilter::id) > 0;
  return isFromFilter ? std::optional(written->module) : std::nullopt;
}

std::vector<CLSID> CCatalogerAssetTag::filtersWithAccessTo(const GUID& catalogField) {
  std::vector<CLSID> filters;
  if (!isReadableFile_ || !recordTakes(catalogField)) return filters;
  for (const CalledFilter& called : calledFilters_) {
    const auto feedsField = [&](const auto& entry) {
      return std::ranges::count(entry.second, catalogField, &tFieldMapEntry::field) > 0;
    };
    // Rules out filters that have only failed. One success is enough despite other failures, and
    // so is a filter that has returned nothing but E_NOTIMPL.
    if ((called.hasSucceeded || !called.hasFailed) &&
        std::ranges::any_of(context_.maps->map(LayoutKind::kRecords, context_.step, called.id, called.fields),
                            feedsField)) {
      filters.push_back(called.id);
    }
  }
  return filters;
}

// The exact complement among the called filters. If the file isn't readable or the record doesn't
// take the field, that is all of them.
std::vector<CLSID> CCatalogerAssetTag::filtersWithoutAccessTo(const GUID& catalogField) {
  const std::vector<CLSID> able = filtersWithAccessTo(catalogField);
  std::vector<CLSID> filters;
  for (const CalledFilter& called : calledFilters_) {
    if (std::ranges::count(able, called.id) == 0) filters.push_back(called.id);
  }
  return filters;
}

std::vector<CLSID> CCatalogerAssetTag::filtersWithoutFindings() const {
  std::vector<CLSID> filters;
  for (const CalledFilter& called : calledFilters_) {
    if (!called.hasSucceeded && !called.hasFailed) filters.push_back(called.id);
  }
  return filters;
}

// A field that has been left out is refused even if the record has it. Categories are accepted
// without asking the record.
bool CCatalogerAssetTag::recordTakes(const GUID& catalogField) const {
  bool available = false;
  if (std::ranges::find(leftOut_, catalogField) != leftOut_.end()) return false;
  return catalogField == record_field_uid::kCategories ||
         (SUCCEEDED(context_.record->isFieldAvailable(catalogField, &available)) && available);
}

// Lets the module that has begun the list of sub-assets go on with it, although the field already
// counts as written.
bool CCatalogerAssetTag::continuesReferences(const GUID& field) const {
  return field == record_field_uid::kRelatedSubAssets && context_.module == context_.referencingModule;
}

HRESULT CCatalogerAssetTag::isFieldAvailable(const GUID& field, bool* available) {
  // Each base field is open once: as soon as it is written, later modules are told that it isn't
  // available.
  if (gathersBaseInfo()) {
    *available = (baseNumber(field) || baseText(field)) && !isWritten(field);
    return S_OK;
  }
  if (learnsOtherLines_) {
    *available = std::ranges::any_of(targets(field), &tFieldMapEntry::takesSeveralEntries);
    return S_OK;
  }
  *available = context_.isWriting() && std::ranges::any_of(targets(field), [&](const tFieldMapEntry& target) {
                 // The first value closes a target for the rest, unless the target combines
                 // several values or the module is continuing its references.
                 const bool open = target.combine || !isWritten(target.field) || continuesReferences(field);
                 return open && recordTakes(target.field);
               });
  return S_OK;
}

/// Categories have no text that would fit into another field. And where several fields of the asset feed one of the
/// catalog, it has the text of the first, and the others hold texts of their own.
bool CCatalogerAssetTag::mayGoBack(const GUID& field, const tFieldMapEntry& target) {
  // Asking has an effect: the first field to get this far claims the target for its module. If two
  // fields feed the same one, the first gets true, now and when it asks again, and the second gets
  // false. The claim has to be the last condition, or a field refused for another reason would
  // take the place.
  return (target.field != record_field_uid::kCategories || field == target.field) &&
         std::ranges::find(leftOut_, target.field) == leftOut_.end() &&
         takers_.try_emplace({context_.module, target.field}, field).first->second == field;
}

HRESULT CCatalogerAssetTag::isFieldWrittenBack(const GUID& field, bool* wanted) {
  const tFieldMapEntry* const source = fieldWithValue(field);
  *wanted = context_.step == CatalogingStep::kWritingBack &&
            std::ranges::any_of(targets(field), [&](const tFieldMapEntry& target) {
              // If a linked field has a value, only that one decides, since it is also the one the
              // getters read. Without any value, each linked field may make the answer yes.
              return (!source || &target == source) && mayGoBack(field, target);
            });
  // Set for any linked field while writing back, even when the answer is no.
  handsOutValues_ |= context_.step == CatalogingStep::kWritingBack && !targets(field).empty();
  return S_OK;
}

// Goes through the linked fields in map order and returns the first with a value, so that order
// sets the priority when several are filled.
const tFieldMapEntry* CCatalogerAssetTag::fieldWithValue(const GUID& field) {
  for (const tFieldMapEntry& target : targets(field)) {
    // A list that nobody has changed must not hold back the text of which it knows a part.
    if (target.takesSeveralEntries && std::ranges::count(leftOut_, target.field) > 0) continue;
    // Categories count as present without asking the record, but while writing back only for the
    // categories field itself, because they have no text for other fields.
    const bool isCategories = target.field == record_field_uid::kCategories;
    bool present = isCategories && (context_.step != CatalogingStep::kWritingBack || field == target.field);
    // Lines known from elsewhere are a value too, even if the record's own field is empty. That is
    // why getString has to check the record again.
    present |= target.takesSeveralEntries && otherLines_.contains({context_.module, field});
    if (present || (!isCategories && SUCCEEDED(context_.record->hasValue(target.field, &present)) && present)) {
      return &target;
    }
  }
  return nullptr;
}

HRESULT CCatalogerAssetTag::hasValue(const GUID& field, bool* present) {
  *present = gathersBaseInfo() ? isWritten(field) : fieldWithValue(field) != nullptr;
  return S_OK;
}

/// For a value that is about to be read.
const tFieldMapEntry* CCatalogerAssetTag::sourceOf(const GUID& field) {
  if (!context_.record) return reportError(Error::kNotInitialized), nullptr;
  const tFieldMapEntry* source = fieldWithValue(field);
  if (!source) return reportError(CatalogingError::kNoLinkedValue), nullptr;
  handsOutValues_ = true;
  return source;
}

// The getter's type decides which interface the record is asked for, so the getters of
// IAssetInformation4 fail with E_FAIL on a record without it. The module's field is replaced by
// the catalog's before the call.
template <class Interface, class... Results>
HRESULT CCatalogerAssetTag::read(const GUID& field, HRESULT (Interface::*getter)(const GUID&, Results...),
                                 Results... results) {
  const tFieldMapEntry* source = sourceOf(field);
  const auto record = context_.record.as<Interface>();
  return source && record ? (record.get()->*getter)(source->field, results...) : E_FAIL;
}

HRESULT CCatalogerAssetTag::getBool(const GUID& field, bool* value) {
  return read(field, &IAssetInformation::getBool, value);
}

HRESULT CCatalogerAssetTag::getLong(const GUID& field, int32_t* value) {
  // A base number that has been set wins over the record, also after the gathering is over. It is
  // kept unsigned and handed out signed, so 4294967295 arrives as -1.
  if (const auto* number = baseNumber(field); number && *number) {
    *value = static_cast<int32_t>(**number);
    return S_OK;
  }
  return read(field, &IAssetInformation::getLong, value);
}

HRESULT CCatalogerAssetTag::getLong64(const GUID& field, int64_t* value) {
  return read(field, &IAssetInformation4::getLong64, value);
}

HRESULT CCatalogerAssetTag::getStringListValue(const GUID& field, int32_t* entry) {
  return read(field, &IAssetInformation::getStringListValue, entry);
}

HRESULT CCatalogerAssetTag::getStringListValues(const GUID& field, int32_t* entries, int32_t* count) {
  return read(field, &IAssetInformation4::getStringListValues, entries, count);
}

HRESULT CCatalogerAssetTag::getDouble(const GUID& field, double* value) {
  return read(field, &IAssetInformation::getDouble, value);
}

HRESULT CCatalogerAssetTag::getDate(const GUID& field, uint32_t* time) {
  return read(field, &IAssetInformation::getDate, time);
}

HRESULT CCatalogerAssetTag::getString(const GUID& field, CXString* value) {
  // Unlike base numbers, base texts are used only during the gathering; later the linked catalog
  // field answers.
  if (gathersBaseInfo() && baseText(field) && isWritten(field)) {
    *value = *baseText(field);
    return S_OK;
  }
  const tFieldMapEntry* source = sourceOf(field);
  const auto others = otherLines_.find({context_.module, field});
  // The ordinary case: one text from the record. What follows is for lists to which other lines
  // belong.
  if (!source || !source->takesSeveralEntries || others == otherLines_.end()) {
    return toResult(source && cataloging::readText(context_.record, layout_, *source, value));
  }
  bool present = false;
  value->clear();
  // The source may have been chosen for its other lines alone, so an empty record field is no
  // failure here and the text starts out empty.
  if (FAILED(context_.record->hasValue(source->field, &present)) ||
      (present && !cataloging::readText(context_.record, layout_, *source, value))) {
    return E_FAIL;
  }
  for (const CXString& line : others->second) {
    // Separates entries by carriage returns without a leading one: "a" in the record with "b" and
    // "c" as other lines gives a, b and c with two returns, and an empty record field gives b and
    // c with one.
    if (!value->isEmpty()) *value += u'\r';
    *value += line;
  }
  return S_OK;
}

// Finds its source in the same way as getBinary, so the size fits the content as long as the
// record and the links stay unchanged between the two calls.
HRESULT CCatalogerAssetTag::getBinarySize(const GUID& field, uint32_t* size) {
  return read(field, &IAssetInformation::getBinarySize, size);
}

HRESULT CCatalogerAssetTag::getBinary(const GUID& field, void* buffer, uint32_t capacity, uint32_t* size) {
  return read(field, &IAssetInformation::getBinary, buffer, capacity, size);
}

HRESULT CCatalogerAssetTag::getPixmap(const GUID& field, IPixmap** picture) {
  return read(field, &IAssetInformation::getPixmap, picture);
}

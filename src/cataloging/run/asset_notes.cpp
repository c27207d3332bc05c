#include "cataloging/run/asset_notes.h"

#include <algorithm>
#include <cstring>

#include "base/security/md5.h"
#include "base/text/same_text.h"
#include "cataloging/run/asset_helpers.h"
#include "cataloging/tag/cataloger_asset_tag.h"
#include "cataloging/tag/value_conversion.h"
#include "interfaces/assets/asset_store_mgr.h"
#include "interfaces/assets/filter_mgr.h"
#include "interfaces/catalog/unsaved_changes.h"
#include "interfaces/database/pseudo_fields.h"
#include "interfaces/fields/built_in_fields.h"
#include "interfaces/fields/common_fields.h"
#include "model/fields/field_def.h"
#include "model/fields/field_options.h"
#include "model/fields/plug_in_fields.h"
#include "model/record/catalog_fields.h"
#include "model/record/value_store.h"
#include "operations/catalogs/catalog_helpers.h"
#include "platform/gui/composed_text.h"

namespace cataloging {
namespace {

using namespace record_field_uid;

bool isRelation(const GUID& field) { return field == kRelatedSubAssets || field == kRelatedMasterAssets; }

/// None that any catalog may have for its own use, but for the text of documents, which programs read in scans.
bool isOfPrograms(const GUID& field) {
  const ErrorSilencer quiet;
  CInterfacePtr<IFieldSupport> ofCataloger;
  BaseType type{};
  if (field == kDocumentText) return true;
  return !field_option::findBuiltIn(LayoutKind::kRecords, field) && !isPlugInField(field) &&
         field != kSourceAssetState && duGetFieldSupport(LayoutKind::kRecords, ofCataloger.out()) &&
         FAILED(ofCataloger->GetFieldType(field, &type));
}

ByteSpan bytesIn(const auto& values) {
  return {reinterpret_cast<const uint8_t*>(std::data(values)), std::size(values) * sizeof(*std::data(values))};
}

/// Of a text, a list or binary data. Any number is a value.
bool isEmpty(const FieldValue& value) {
  return std::visit(
      [](const auto& held) {
        if constexpr (requires { held.empty(); }) {
          return held.empty();
        } else if constexpr (requires { held.isEmpty(); }) {
          return held.isEmpty();
        } else {
          return false;
        }
      },
      value);
}

/// The values of one record.
class Values {
 public:
  explicit Values(IAssetTag* record) : record_(record), presence_(queryInterface<IAssetInformation3>(record)) {}

  /// Nothing for a field without a value, or with one that cannot be read.
  std::optional<FieldValue> operator()(const auto& field) const {
    bool present = false;
    if (!presence_ || FAILED(presence_->hasValueByID(field.id, &present)) || !present) return std::nullopt;
    const ErrorSilencer quiet;
    FieldValue value = field.empty;
    if (!RecordValueStore(record_, field.uid).read(&value) || isEmpty(value)) return std::nullopt;
    return value;
  }

 private:
  IAssetTag* const record_;
  const CInterfacePtr<IAssetInformation3> presence_;
};

/// Of a field, of a category by its path, or of a keyword that stands for a category, wherever that has been moved.
uint32_t keyOf(const GUID& field, const CXString& name = {}) {
  MD5_CTX context;
  MD5Init(&context);
  const std::array uid{field};
  for (const ByteSpan bytes : {bytesIn(uid), bytesIn(name.view())}) {
    MD5Update(&context, bytes.data(), bytes.size());
  }
  MD5Digest full;
  MD5Final(full.data(), &context);
  return loadValue<uint32_t>(full.data());
}

/// A note that a filter has filled the field, added the category or found the keyword. Its upper half tells which, and
/// the lower one the filter.
int64_t sourceNote(uint32_t key, const CLSID& filter) {
  return static_cast<int64_t>(uint64_t{key} << 32 | keyOf(filter));
}

/// Under which the notes keep each of the asset's keywords. None has a line break in it.
uint32_t keyOfKeywords() { return keyOf(kKeywords, u"\r"); }

/// For a value that the asset may have got from the record, though no filter reads it back.
constexpr CLSID kNoFilter = GUID_NULL;

int64_t chosenThumbnailNote() { return sourceNote(keyOf(kThumbnail), kNoFilter); }

/// No category has a line break in its path.
int64_t inheritedNote() { return sourceNote(keyOf(kCategories, u"\r"), kNoFilter); }

/// Under which the notes keep two dates in place of filters: when people, and when a run has last changed the record.
uint32_t keyOfChanges() { return keyOf(kRecordModified, u"\r"); }

/// Under which the notes keep the values from a metadata template, by a part of their digests.
uint32_t keyOfTemplate() { return keyOf(kRecordCreated, u"\r"); }

uint32_t keyOfPlaces() { return keyOf(kAssetName, u"\r"); }

/// A note that one of two places in the asset has had this text for the field.
int64_t placeNote(const GUID& field, const CXString& text) {
  return static_cast<int64_t>(uint64_t{keyOfPlaces()} << 32 | keyOf(field, text));
}

/// A note that the record has got the text of that place.
int64_t newestNote(const GUID& field, const CXString& text) { return placeNote(field, u"\r" + text); }

/// A note that the other place had a newer text.
int64_t outdatedNote(const GUID& field, const CXString& text) { return placeNote(field, u"\t" + text); }

/// A note that the two places have had different texts from the start.
int64_t apartPlacesNote(const GUID& field) { return placeNote(field, u"\n"); }

uint32_t keyOfSettledKeywords() { return keyOf(kAssetName, u"\n"); }

/// A note that both places have had the keyword, or that the record goes without it. The one for no keyword tells that
/// there are such notes. Before there was that, they said so of all keywords at the first place.
int64_t settledNote(const CXString& keyword) {
  return static_cast<int64_t>(uint64_t{keyOfSettledKeywords()} << 32 | keyOf(kKeywords, keyword));
}

/// Some programs put all keywords into one, or write accents apart.
std::vector<CXString> partsOf(const CXString& keywords) {
  std::u16string parts = gui::composedText(keywords.view());
  std::ranges::replace_if(
      parts, [](char16_t c) { return c == u',' || c == u';'; }, u'\r');
  return splitLines(parts);
}

bool isAmong(const std::vector<CXString>& present, const CXString& keyword) {
  return std::ranges::all_of(partsOf(keyword), [&](const CXString& part) {
    return std::ranges::count(present, part) > 0 || std::ranges::any_of(present, [&](const CXString& each) {
             return text::isSameText(each, part) || text::isSameText(part, each);
           });
  });
}

int64_t templateNote(int64_t digest) {
  return static_cast<int64_t>(uint64_t{keyOfTemplate()} << 32 | static_cast<uint32_t>(digest));
}

/// Under which the notes keep the fields of programs that the record has once taken over, by their keys, and those that
/// somebody has emptied in the asset.
uint32_t keyOfTaken() { return keyOf(kDocumentText, u"\r"); }

int64_t takenNote(const GUID& field) { return static_cast<int64_t>(uint64_t{keyOfTaken()} << 32 | keyOf(field)); }

uint32_t lastChangeOf(IAssetTag* record) {
  const auto values = queryInterface<IAssetInformation>(record);
  uint32_t changed = 0;
  return hasValue(values, kRecordModified) && SUCCEEDED(values->getDate(kRecordModified, &changed)) ? changed : 0;
}

/// Those of the key, whichever the filter.
std::vector<int64_t> sourceNotesIn(std::span<const int64_t> notes, uint32_t key) {
  std::vector<int64_t> found;
  std::ranges::copy_if(notes, std::back_inserter(found),
                       [&](int64_t note) { return static_cast<uint64_t>(note) >> 32 == key; });
  return found;
}

int64_t keywordNote(const CXString& keyword) {
  return static_cast<int64_t>(uint64_t{keyOfKeywords()} << 32 | keyOf(kKeywords, keyword));
}

bool isKeywordNote(int64_t note) { return static_cast<uint64_t>(note) >> 32 == keyOfKeywords(); }

/// Nothing where no filter has found any.
std::optional<CXString> keywordsFrom(const CCatalogerAssetTag& tag, IAssetTag* record) {
  if (!tag.isWritten(kKeywords)) return std::nullopt;
  return textOf(queryInterface<IAssetInformation>(record), kKeywords).value_or(CXString());
}

/// Of the keywords that `tag` has given the record, or of those that the asset had before.
std::vector<int64_t> keywordNotes(IAssetTag* record, const CCatalogerAssetTag& tag, std::span<const int64_t> former) {
  const auto given = keywordsFrom(tag, record);
  if (!given) return sourceNotesIn(former, keyOfKeywords());
  std::vector<int64_t> notes;
  std::ranges::transform(splitLines(*given), std::back_inserter(notes), keywordNote);
  return notes;
}

/// Brings the keywords that people have entered in line with those that an asset has `given`. Where `former` was noted,
/// it had others, or another one had.
void followKeywords(const CXString& given, std::span<const int64_t> former, AssetNotes::Entries& entries,
                    std::span<const GUID> emptied) {
  const auto known = sourceNotesIn(former, keyOfKeywords());
  // Former versions have noted only all of them together.
  const bool canTell = !former.empty() && (!known.empty() || sourceNotesIn(former, keyOf(kKeywords)).empty());
  if (!canTell) return;
  auto entry = std::ranges::find(entries, kKeywords, &AssetNotes::Entry::field);
  if (entry == entries.end()) {
    if (std::ranges::count(emptied, kKeywords) == 0) return;
    entry = entries.insert(entry, {kKeywords, CXString()});
  }
  auto& own = std::get<CXString>(entry->value);
  CXString before;
  for (const CXString& keyword : splitLines(given + u'\r' + linesWithout(own, given))) {
    if (std::ranges::count(known, keywordNote(keyword)) > 0) before += keyword + u'\r';
  }
  own = linesWithEdits(given, before, own);
}

/// A note that the record's value, by its digest, is to stay apart from the asset's, though nobody can tell which of
/// them is newer. It goes into the asset once somebody has changed it.
int64_t apartNote(int64_t digest) { return ~digest; }

bool areAnyFrom(std::span<const CLSID> filters, std::span<const int64_t> notes, uint32_t key) {
  return std::ranges::any_of(
      filters, [&](const CLSID& filter) { return std::ranges::count(notes, sourceNote(key, filter)) > 0; });
}

/// Whether another place in the asset, which has nothing for the field, could have it. A program may also have dropped
/// that place altogether.
bool hasEmptyPlace(CCatalogerAssetTag& tag, const GUID& field) {
  const auto behind = tag.filterBehind(field);
  const auto without = tag.filtersWithoutFindings();
  return std::ranges::any_of(tag.filtersWithAccessTo(field), [&](const CLSID& filter) {
    return filter != behind && std::ranges::count(without, filter) == 0;
  });
}

void append(std::vector<int64_t>& notes, const std::vector<int64_t>& more) {
  notes.insert(notes.end(), more.begin(), more.end());
}

CXString lastNameOf(ICategories* tree, CXString path) {
  CXString name;
  while (!path.isEmpty() && SUCCEEDED(tree->splitFirstPathComponent(&path, &name))) {
  }
  return name;
}

bool hasNeverBeenChanged(IAssetTag* record) {
  const auto values = queryInterface<IAssetInformation>(record);
  uint32_t created = 0;
  uint32_t modified = 0;
  return values && hasValue(values, kRecordCreated) && hasValue(values, kRecordModified) &&
         SUCCEEDED(values->getDate(kRecordCreated, &created)) &&
         SUCCEEDED(values->getDate(kRecordModified, &modified)) && created == modified;
}

}  // namespace

const std::vector<AssetNotes::Field>& AssetNotes::fields() {
  if (fields_) return *fields_;
  fields_.emplace();
  const CCatalogFields all(env_, catalog_, LayoutKind::kRecords);
  for (int32_t index = 0, count = all.countFields(); index < count; ++index) {
    CFieldDef field;
    int32_t id = 0;
    if (!all.getIndField(index, &field) || field.isCategoriesField() || isRelation(field.uid()) || !field.loadType() ||
        field.type() == BaseType::kPicture || !field.getShortID(&id)) {
      continue;
    }
    const bool isEditable = field.hasFlag(field_flag::kUserEditable);
    const bool isOfProgram = !isEditable && isOfPrograms(field.uid());
    if (!isEditable && !isOfProgram && field.type() != BaseType::kString) continue;
    const bool joinsTexts = field.GetAddingReadAll() || field.GetUpdatingReadAll();
    if (auto empty = emptyValueOf(field.type())) {
      (isEditable ? *fields_ : otherFields_)
          .push_back({id, field.uid(), keyOf(field.uid()), std::move(*empty), joinsTexts, isOfProgram});
    }
  }
  return *fields_;
}

bool AssetNotes::isOfField(uint32_t key) {
  return std::ranges::count(fields(), key, &Field::key) > 0 || std::ranges::count(otherFields_, key, &Field::key) > 0;
}

AssetNotes::Digest AssetNotes::digestOf(const Field& field, const FieldValue& value) {
  MD5_CTX context;
  MD5Init(&context);
  const auto add = [&](ByteSpan bytes) { MD5Update(&context, bytes.data(), bytes.size()); };
  add(bytesIn(std::array{field.uid}));  // Catalogs that exchange records may number it differently.
  std::visit(
      [&]<class Value>(const Value& held) {
        if constexpr (std::is_same_v<Value, CXString>) {
          add(bytesIn(held.view()));
        } else if constexpr (std::is_same_v<Value, StringListValue>) {
          auto sorted = held;  // The order of the entries has no meaning.
          std::ranges::sort(sorted);
          add(bytesIn(sorted));
        } else if constexpr (std::is_same_v<Value, BytesValue>) {
          add(held);
        } else {
          add(bytesIn(std::array{held}));
        }
      },
      value);
  MD5Digest full;
  MD5Final(full.data(), &context);
  return loadValue<Digest>(full.data());
}

/// Empty once a program has entered something else.
std::vector<AssetNotes::Digest> AssetNotes::notesOfPreset(const Field& field, const std::optional<FieldValue>& value,
                                                          std::span<const Digest> notes) {
  const auto digest = field.isOfProgram && value ? std::optional(digestOf(field, *value)) : std::nullopt;
  return digest && std::ranges::count(notes, *digest) > 0 ? std::vector{*digest} : std::vector<Digest>();
}

AssetNotes::Digest AssetNotes::digestOf(const Entry& entry) {
  return digestOf(*std::ranges::find(fields(), entry.field, &Field::uid), entry.value);
}

std::optional<std::vector<AssetNotes::Digest>> AssetNotes::read(IAssetTag* record) {
  const auto presence = queryInterface<IAssetInformation3>(record);
  const auto numbers = queryInterface<IAssetInformation5>(record);
  bool present = false;
  int32_t count = 0;
  if (!presence || !numbers || FAILED(presence->hasValueByID(pseudo_field::kAssetNotes, &present)) || !present ||
      FAILED(numbers->getStringListValuesByID(pseudo_field::kAssetNotes, nullptr, &count))) {
    return std::nullopt;
  }
  std::vector<int32_t> halves(count);
  if (FAILED(numbers->getStringListValuesByID(pseudo_field::kAssetNotes, halves.data(), &count))) return std::nullopt;
  std::vector<Digest> notes(halves.size() / 2);
  if (!notes.empty()) std::memcpy(notes.data(), halves.data(), notes.size() * sizeof(Digest));
  return notes;
}

bool AssetNotes::write(IAssetTag* record, std::vector<Digest> notes) {
  if (hasChosenThumbnail(record)) notes.push_back(chosenThumbnailNote());
  if (hasInherited(record)) notes.push_back(inheritedNote());
  const std::vector<Digest> former = read(record).value_or(std::vector<Digest>());
  for (const uint32_t key : {keyOfChanges(), keyOfTemplate(), keyOfTaken()}) append(notes, sourceNotesIn(former, key));
  return replace(record, std::move(notes));
}

bool AssetNotes::replace(IAssetTag* record, std::vector<Digest> notes) {
  std::ranges::sort(notes);
  notes.erase(std::ranges::unique(notes).begin(), notes.end());
  const auto numbers = queryInterface<IAssetInformation5>(record);
  std::vector<int32_t> halves(notes.size() * 2);
  if (!notes.empty()) std::memcpy(halves.data(), notes.data(), notes.size() * sizeof(Digest));
  return numbers &&
         SUCCEEDED(numbers->setStringListValuesByID(pseudo_field::kAssetNotes, halves.data(), std::ssize(halves)));
}

void AssetNotes::guard(IAssetTag* record) {
  const auto changes = queryInterface<IUnsavedChanges>(record);
  // Filters write the assets that a document refers to beside what people have related to it.
  std::vector<GUID> guarded{kRelatedSubAssets, kRelatedMasterAssets};
  std::ranges::transform(fields(), std::back_inserter(guarded), &Field::uid);
  if (changes) changes->guardFields(guarded);
}

std::vector<AssetNotes::Digest> AssetNotes::followOtherTexts(IAssetTag* record, CCatalogerAssetTag& tag,
                                                             std::span<const Digest> former) {
  std::vector<Digest> notes = joinOtherKeywords(record, tag, former);
  const auto values = queryInterface<IAssetInformation>(record);
  const auto isNoted = [&](Digest note) { return std::ranges::binary_search(former, note); };
  // Former versions have noted a text only where both places had one, and the first ones no places at all.
  const bool tellsOfPlaces = isNoted(settledNote({})) || !sourceNotesIn(former, keyOfPlaces()).empty();
  for (const Field& field : fields()) {
    const auto other = tag.otherTexts().find(field.uid);
    if (field.uid == kKeywords || !tag.filterBehind(field.uid)) continue;
    const CXString text = textOf(values, field.uid).value_or(CXString());
    if (other == tag.otherTexts().end()) {
      // That the newest text has been deleted at its place doesn't bring the old one back.
      const Digest outdated = outdatedNote(field.uid, text);
      notes.push_back(placeNote(field.uid, text));
      if (!isNoted(outdated) || !hasEmptyPlace(tag, field.uid)) continue;
      notes.push_back(outdated);
      values->deleteValue(field.uid);
      continue;
    }
    const bool isSame = text::isSameText(text, other->second, field.uid == kCaption);
    const auto wasThere = [&](const CXString& each) {
      return isNoted(placeNote(field.uid, each)) || (tellsOfPlaces && isNoted(digestOf(field, each)));
    };
    const bool isKnown = wasThere(text);
    const bool isOtherKnown = wasThere(other->second);
    // Some photos tell which place is newer, so that the one with the record's text has become the other.
    const bool wasNewest = isNoted(newestNote(field.uid, other->second));
    // If they have never agreed, a new text at the other place may be meant for something else.
    const bool areApart = !isSame && !wasNewest && (isNoted(apartPlacesNote(field.uid)) || (!isKnown && !isOtherKnown));
    const bool mayFollow = !areApart || !isNoted(newestNote(field.uid, text));
    const bool isOtherNewer = !isSame && isKnown && (isOtherKnown ? wasNewest : mayFollow);
    const CXString& newest = isOtherNewer ? other->second : text;
    append(notes, {placeNote(field.uid, text), placeNote(field.uid, other->second), newestNote(field.uid, newest)});
    if (areApart) notes.push_back(apartPlacesNote(field.uid));
    if (!isSame && !areApart) notes.push_back(outdatedNote(field.uid, isOtherNewer ? text : other->second));
    if (isOtherNewer) values->setString(field.uid, newest);
  }
  return notes;
}

std::vector<AssetNotes::Digest> AssetNotes::joinOtherKeywords(IAssetTag* record, CCatalogerAssetTag& tag,
                                                              std::span<const Digest> former) {
  const auto filter = tag.filterBehind(kKeywords);
  const auto given = filter ? keywordsFrom(tag, record) : std::nullopt;
  if (!given) return {};
  std::vector<Digest> notes{settledNote({})};
  const auto other = tag.otherTexts().find(kKeywords);
  const CXString otherText = other == tag.otherTexts().end() ? CXString() : other->second;
  const auto isNoted = [&](Digest note) { return std::ranges::binary_search(former, note); };
  const auto sources = sourceNotesIn(former, keyOf(kKeywords));
  const bool isNewPlace = !sources.empty() && !areAnyFrom(std::array{*filter}, sources, keyOf(kKeywords));
  const std::vector<CXString> parts = partsOf(*given);
  const std::vector<CXString> otherParts = partsOf(otherText);
  const std::vector<CXString> others = splitLines(otherText);
  const bool isOtherEmpty = otherText.isEmpty() && hasEmptyPlace(tag, kKeywords);
  // A program that makes the first place takes over the keywords that it knows of the other one.
  const bool isMadeFromOther = isNewPlace && std::ranges::any_of(others, [&](const CXString& keyword) {
                                 return isNoted(keywordNote(keyword)) && isAmong(parts, keyword);
                               });
  const bool hasSettled = !sourceNotesIn(former, keyOfSettledKeywords()).empty();
  CXString joined;
  const auto add = [&](const CXString& keyword, bool isAtBoth, bool isDropped) {
    if (isAtBoth || isDropped) notes.push_back(settledNote(keyword));
    if (!isDropped) joined += joined.isEmpty() ? keyword : u"\r" + keyword;
  };
  for (const CXString& keyword : splitLines(*given)) {
    // What is gone at the other place stays, as some programs cut off a part of IPTC.
    const bool wasDropped = isNoted(settledNote({})) && isNoted(settledNote(keyword)) && !isNoted(keywordNote(keyword));
    const bool isAtBoth = isAmong(otherParts, keyword);
    add(keyword, isAtBoth, wasDropped && !isAtBoth && (isOtherEmpty || !otherText.isEmpty()));
  }
  for (const CXString& keyword : others) {
    const bool isPassedOver = hasSettled ? isNoted(settledNote(keyword)) : !isNewPlace;
    const bool isLeftOut = isMadeFromOther && isNoted(keywordNote(keyword));
    const bool isSame = isAmong(parts, keyword);
    if (isSame) notes.push_back(keywordNote(keyword));  // The record has it, if in another form.
    add(keyword, false, isPassedOver || isLeftOut || isSame);
  }
  const auto values = queryInterface<IAssetInformation>(record);
  if (joined.isEmpty() && isOtherEmpty) {
    notes.push_back(keywordNote({}));  // It tells that the others are known, though there are none.
    values->deleteValue(kKeywords);
  } else if (!joined.isEmpty() && joined != *given) {
    values->setString(kKeywords, joined);
  }
  return notes;
}

bool AssetNotes::take(IAssetTag* record, CCatalogerAssetTag& tag) {
  const Values valueOf(record);
  std::vector<Digest> notes = followOtherTexts(record, tag, {});
  for (const Field& field : fields()) {
    if (const auto value = valueOf(field)) notes.push_back(digestOf(field, *value));
    if (const auto filter = tag.filterBehind(field.uid)) notes.push_back(sourceNote(field.key, *filter));
  }
  // What the fields of programs begin with is no entry.
  for (const Field& field : otherFields_) {
    const auto value = field.isOfProgram ? valueOf(field) : std::nullopt;
    if (value && !tag.isWritten(field.uid)) notes.push_back(digestOf(field, *value));
  }
  append(notes, keywordNotes(record, tag, {}));
  keepCategories(record, tag, {}, notes);
  return followOtherFields(record, tag, {}, notes) && write(record, notes);
}

bool AssetNotes::followOtherFields(IAssetTag* record, CCatalogerAssetTag& tag, std::span<const Digest> former,
                                   std::vector<Digest>& notes) {
  const Values valueOf(record);
  for (const Field& field : otherFields_) {
    const auto noted = sourceNotesIn(former, field.key);
    append(notes, notesOfPreset(field, valueOf(field), former));
    if (const auto filter = tag.filterBehind(field.uid)) {
      if (valueOf(field)) notes.push_back(sourceNote(field.key, *filter));
    } else if (field.isOfProgram && tag.isWritten(field.uid)) {
      notes.push_back(sourceNote(field.key, kNoFilter));
    } else if (noted.empty() || tag.isWritten(field.uid)) {
      // Another program has brought it.
    } else if (!std::holds_alternative<CXString>(field.empty) ||
               !areAnyFrom(tag.filtersWithAccessTo(field.uid), noted, field.key)) {
      append(notes, noted);
    } else if (FAILED(queryInterface<IAssetInformation>(record)->setString(field.uid, {}))) {  // It may come back.
      return false;
    }
  }
  return true;
}

std::function<bool(const CXString& keyword)> AssetNotes::knownKeywords(IAssetTag* record) {
  return [notes = read(record).value_or(std::vector<Digest>())](const CXString& keyword) {
    return !sourceNotesIn(notes, keyOf(kKeywords, keyword)).empty() ||
           !sourceNotesIn(notes, keyOf(kCategories, keyword)).empty();
  };
}

/// A category that the record was in before its keyword came stays when that goes.
void AssetNotes::keepCategories(IAssetTag* record, CCatalogerAssetTag& tag, std::span<const Digest> former,
                                std::vector<Digest>& notes, bool isOnlyCopy) {
  if (former.empty() && tag.keywordCategories().empty()) return;
  const auto tree = categoriesInUse(catalog_, nullptr);
  const auto assignments = queryInterface<IAssetTagCategories>(record);
  if (!tree || !assignments) return;
  for (const auto& each : tag.keywordCategories()) {
    notes.push_back(sourceNote(keyOf(kKeywords, each.keyword), each.module));
  }
  // A keyword that was kept out of one category may stand for another one of that name.
  const auto mayBeMeant = [&](const CXString& path) {
    return std::ranges::any_of(tag.keywordCategories(), [&](const TagCategories::KeywordCategory& each) {
      return each.isKeptOut() &&
             lastNameOf(tree, each.keyword).compareTo(lastNameOf(tree, path), kCompareIgnoreCase) == 0;
    });
  };
  // The asset may still have it at its other place.
  const auto isDeleted = [&](const CXString& keyword) {
    return std::ranges::count(former, keywordNote(keyword)) > 0 &&
           std::ranges::count(notes, keywordNote(keyword)) == 0 && std::ranges::count(notes, settledNote(keyword)) > 0;
  };
  // Where keywords make no categories any more, as somebody has set it, those that they have made stay.
  const bool isSwitchedOff = tag.isWritten(kKeywords) && tag.keywordCategories().empty();
  const auto able = tag.filtersWithAccessTo(kCategories);
  const auto filters = isSwitchedOff ? std::vector<CLSID>() : able;
  for (const int32_t id : categoriesOf(assignments)) {
    CXString path;
    if (const ErrorSilencer quiet; FAILED(tree->getCategoryPath(id, &path))) continue;
    const uint32_t key = keyOf(kCategories, path);
    const auto noted = sourceNotesIn(former, key);
    const auto keyword = std::ranges::find(tag.keywordCategories(), id, &TagCategories::KeywordCategory::id);
    if (keyword != tag.keywordCategories().end() && !isDeleted(keyword->keyword)) {
      if (keyword->isNew || !noted.empty()) notes.push_back(sourceNote(key, keyword->module));
    } else if (areAnyFrom(filters, noted, key) && !mayBeMeant(path)) {
      // Those of keywords that stay are the record's own from now on.
      if (!isOnlyCopy || !tag.keywordCategories().empty()) assignments->removeCategory(id);
    } else {
      append(notes, noted);
    }
  }
  // Whoever has not read the keywords cannot tell that they have gone.
  auto unable = tag.filtersWithoutAccessTo(kCategories);
  if (isSwitchedOff) unable.insert(unable.end(), able.begin(), able.end());
  for (const CLSID& filter : unable) {
    std::ranges::copy_if(former, std::back_inserter(notes), [&, source = keyOf(filter)](int64_t note) {
      const auto key = static_cast<uint32_t>(static_cast<uint64_t>(note) >> 32);
      return static_cast<uint32_t>(note) == source && !isOfField(key);
    });
  }
}

AssetNotes::Entries AssetNotes::entriesOf(IAssetTag* record) {
  Entries entries;
  const auto notes = read(record);
  if (!notes && hasNeverBeenChanged(record)) return entries;
  const Values valueOf(record);
  const auto values = queryInterface<IAssetInformation>(record);
  for (const Field& field : fields()) {
    // A name that follows the asset's is nobody's choice.
    if (field.uid == kRecordName && textOf(values, kRecordName) == textOf(values, kAssetName)) continue;
    auto value = valueOf(field);
    if (!value || (notes && std::ranges::find(*notes, digestOf(field, *value)) != notes->end())) continue;
    entries.push_back({field.uid, std::move(*value)});
  }
  return entries;
}

AssetNotes::Entries AssetNotes::entriesOfPrograms(IAssetTag* record) {
  Entries entries;
  fields();
  const std::vector<Digest> notes = read(record).value_or(std::vector<Digest>());
  const Values valueOf(record);
  for (const Field& field : otherFields_) {
    auto value = field.isOfProgram && sourceNotesIn(notes, field.key).empty() ? valueOf(field) : std::nullopt;
    if (value && notesOfPreset(field, value, notes).empty()) entries.push_back({field.uid, std::move(*value)});
  }
  return entries;
}

bool AssetNotes::mayTakeOfPrograms(IAssetTag* record, const GUID& field) {
  const std::vector<Digest> notes = read(record).value_or(std::vector<Digest>());
  return sourceNotesIn(notes, keyOf(field)).empty() && std::ranges::count(notes, takenNote(field)) == 0 &&
         std::ranges::count(entriesOfPrograms(record), field, &Entry::field) == 0;
}

bool AssetNotes::hasMoreOfPrograms(IAssetTag* record, IAssetTag* other) {
  const std::vector<Digest> notes = read(record).value_or(std::vector<Digest>());
  return std::ranges::any_of(entriesOfPrograms(record), [&](const Entry& entry) {
    return std::ranges::count(notes, takenNote(entry.field)) == 0 && mayTakeOfPrograms(other, entry.field);
  });
}

bool AssetNotes::takeEntriesOfPrograms(IAssetTag* record, IAssetTag* other, bool takesMarks) {
  auto notes = read(record).value_or(std::vector<Digest>());
  const bool canNote = !notes.empty();
  bool hasTaken = false;
  for (const Entry& entry : entriesOfPrograms(other)) {
    const bool isWanted = takesMarks || entry.description() == Description::kTexts;
    if (!isWanted || !mayTakeOfPrograms(record, entry.field)) continue;
    if (!RecordValueStore(record, entry.field).write(entry.value)) continue;
    notes.push_back(takenNote(entry.field));
    hasTaken = true;
  }
  return hasTaken && (!canNote || replace(record, std::move(notes)));
}

bool AssetNotes::noteTemplate(IAssetTag* record) {
  const Entries given = entriesOf(record);
  auto notes = read(record).value_or(std::vector<Digest>());
  for (const Entry& entry : given) notes.push_back(templateNote(digestOf(entry)));
  return given.empty() || replace(record, std::move(notes));
}

bool AssetNotes::isOfTemplate(IAssetTag* record, const Entry& entry) {
  return std::ranges::count(read(record).value_or(std::vector<Digest>()), templateNote(digestOf(entry))) > 0;
}

AssetNotes::Entries AssetNotes::entriesFor(IAssetTag* record, IAssetTag* other) {
  Entries entries = entriesOf(other);
  const auto given = textOf(queryInterface<IAssetInformation>(record), kKeywords);
  followKeywords(given.value_or(CXString()), read(other).value_or(std::vector<Digest>()), entries, {});
  return entries;
}

bool AssetNotes::takeMissingTexts(IAssetTag* record, IAssetTag* other, bool takesKeywords) {
  const Values valueOf(record);
  const Values valueOfOther(other);
  const std::vector<Digest> notes = read(record).value_or(std::vector<Digest>());
  bool hasTaken = false;
  for (const Field& field : fields()) {
    const bool isWanted = std::holds_alternative<CXString>(field.empty) && field.uid != kUserName &&
                          (takesKeywords || field.uid != kKeywords) &&
                          std::ranges::count(notes, takenNote(field.uid)) == 0;
    const auto value = isWanted && !valueOf(field) ? valueOfOther(field) : std::nullopt;
    hasTaken |= value && RecordValueStore(record, field.uid).write(*value);
  }
  return hasTaken;
}

Description AssetNotes::Entry::description() const {
  // An imported record brings along who had cataloged the asset.
  if (field == kUserName) return Description::kNone;
  if (field == kKeywords) return Description::kKeywords;
  const bool isChoice = std::holds_alternative<bool>(value) || std::holds_alternative<StringListValue>(value);
  return isChoice ? Description::kMarks : Description::kTexts;
}

Description AssetNotes::descriptionIn(const Entries& entries, bool hasCategories) {
  Description most = hasCategories ? Description::kMarks : Description::kNone;
  for (const Entry& entry : entries) most = std::max(most, entry.description());
  return most;
}

bool AssetNotes::isOfKeyword(IAssetTag* record, int32_t category) const {
  const auto tree = categoriesInUse(catalog_, nullptr);
  const ErrorSilencer quiet;
  CXString path;
  return tree && SUCCEEDED(tree->getCategoryPath(category, &path)) &&
         !sourceNotesIn(read(record).value_or(std::vector<Digest>()), keyOf(kCategories, path)).empty();
}

bool AssetNotes::hasAny(IAssetTag* record) {
  const auto notes = read(record);
  return notes && !notes->empty();
}

bool AssetNotes::noteThumbnail(IAssetTag* record, bool isChosen) {
  auto notes = read(record).value_or(std::vector<Digest>());
  if (notes.empty() || hasChosenThumbnail(record) == isChosen) return true;
  std::erase(notes, chosenThumbnailNote());
  if (isChosen) notes.push_back(chosenThumbnailNote());
  return replace(record, std::move(notes));
}

bool AssetNotes::hasChosenThumbnail(IAssetTag* record) {
  return std::ranges::count(read(record).value_or(std::vector<Digest>()), chosenThumbnailNote()) > 0;
}

bool AssetNotes::noteInherited(IAssetTag* record) {
  auto notes = read(record).value_or(std::vector<Digest>());
  if (notes.empty()) return true;
  notes.push_back(inheritedNote());
  return replace(record, std::move(notes));
}

bool AssetNotes::hasInherited(IAssetTag* record) {
  return std::ranges::count(read(record).value_or(std::vector<Digest>()), inheritedNote()) > 0;
}

bool AssetNotes::noteChangeByRun(IAssetTag* record, uint32_t changedByPeople) {
  auto notes = read(record).value_or(std::vector<Digest>());
  if (notes.empty()) return true;
  const uint64_t key = keyOfChanges();
  std::erase_if(notes, [&](int64_t note) { return static_cast<uint64_t>(note) >> 32 == key; });
  for (const uint32_t date : {changedByPeople, lastChangeOf(record)}) {
    notes.push_back(static_cast<int64_t>(key << 32 | date));
  }
  return replace(record, std::move(notes));
}

uint32_t AssetNotes::lastChangeByPeople(IAssetTag* record) {
  const uint32_t changed = lastChangeOf(record);
  const auto noted = sourceNotesIn(read(record).value_or(std::vector<Digest>()), keyOfChanges());
  // The notes are sorted. Whoever changes the record after the run gives it another date.
  const bool isOfRun = !noted.empty() && static_cast<uint32_t>(noted.back()) == changed;
  return isOfRun ? static_cast<uint32_t>(noted.front()) : changed;
}

std::vector<GUID> AssetNotes::untouchedFields(IAssetTag* record, bool isChangedAsset) {
  std::vector<GUID> untouched;
  const std::vector<Digest> notes = read(record).value_or(std::vector<Digest>());
  const Values valueOf(record);
  for (const Field& field : fields()) {
    const auto value = valueOf(field);
    const auto isNoted = [&](int64_t note) { return std::ranges::find(notes, note) != notes.end(); };
    // The asset may write a date or a number in another way than the catalog would.
    const bool mayDiffer = isChangedAsset || field.joinsTexts || !std::holds_alternative<CXString>(field.empty);
    const bool isAsGiven =
        value ? (mayDiffer && isNoted(digestOf(field, *value))) || isNoted(apartNote(digestOf(field, *value)))
              : sourceNotesIn(notes, field.key).empty();
    if (isAsGiven) untouched.push_back(field.uid);
  }
  return untouched;
}

std::vector<GUID> AssetNotes::emptiedFields(IAssetTag* record) {
  std::vector<GUID> emptied;
  const std::vector<Digest> notes = read(record).value_or(std::vector<Digest>());
  const Values valueOf(record);
  for (const Field& field : fields()) {
    if (!valueOf(field) && !sourceNotesIn(notes, field.key).empty()) emptied.push_back(field.uid);
  }
  return emptied;
}

bool AssetNotes::hasLostAllTexts(IAssetTag* record, const CCatalogerAssetTag& tag, const Entries& entries) {
  const std::vector<CLSID> filters = tag.filtersWithoutFindings();
  const std::vector<Digest> notes = read(record).value_or(std::vector<Digest>());
  const Values valueOf(record);
  return std::ranges::count_if(fields(), [&](const Field& field) {
           return areAnyFrom(filters, notes, field.key) && valueOf(field) && !tag.isWritten(field.uid) &&
                  std::ranges::count(entries, field.uid, &Entry::field) == 0;
         }) > 1;
}

bool AssetNotes::keep(IAssetTag* record, CCatalogerAssetTag& tag, Entries entries, std::span<const GUID> emptied,
                      bool isOnlyCopy) {
  const Values valueOf(record);
  const std::vector<Digest> former = read(record).value_or(std::vector<Digest>());
  const std::vector<Digest> places = followOtherTexts(record, tag, former);
  const bool areKeywordsLost =
      !tag.isWritten(kKeywords) && areAnyFrom(tag.filtersWithAccessTo(kKeywords), former, keyOf(kKeywords));
  if (const auto given = areKeywordsLost && !isOnlyCopy ? CXString() : keywordsFrom(tag, record)) {
    followKeywords(*given, former, entries, emptied);
    if (areKeywordsLost) std::erase(entries, Entry{kKeywords, CXString()});
  }
  std::vector<Digest> notes = keywordNotes(record, tag, former);
  // Nothing else tells what the asset had given for the empty fields.
  if (!tag.hasCalledFilters()) notes = former;
  append(notes, places);
  // What a template has given gives way to what somebody has written into the asset since. Keywords join.
  std::erase_if(entries, [&](const Entry& entry) {
    const auto field = std::ranges::find(fields(), entry.field, &Field::uid);
    const auto given = tag.isWritten(entry.field) ? valueOf(*field) : std::nullopt;
    return given && entry.field != kKeywords && std::ranges::count(former, digestOf(*field, *given)) == 0 &&
           std::ranges::count(former, templateNote(digestOf(entry))) > 0;
  });
  for (const Field& field : fields()) {
    const auto entry = std::ranges::find(entries, field.uid, &Entry::field);
    const bool isEntered = entry != entries.end();
    const uint32_t key = field.key;
    if (const auto filter = tag.filterBehind(field.uid)) {
      notes.push_back(sourceNote(key, *filter));
    } else if (const auto noted = sourceNotesIn(former, key); !noted.empty() && !tag.isWritten(field.uid)) {
      const bool isLost = areAnyFrom(tag.filtersWithAccessTo(field.uid), noted, key);
      const bool areKeywords = isLost && field.uid == kKeywords;
      if (areKeywords) std::erase_if(notes, isKeywordNote);
      if (isLost && isOnlyCopy) {
        // It stays until the asset has another one. New keywords join these.
        if (areKeywords) continue;
      } else if (isLost && !isEntered) {
        if (FAILED(queryInterface<IAssetInformation>(record)->deleteValue(field.uid))) return false;
        notes.push_back(takenNote(field.uid));
        continue;
      } else if (areKeywords) {
        if (!RecordValueStore(record, field.uid).write(entry->value)) return false;
      } else {
        append(notes, noted);
      }
    }
    const auto own = isEntered ? std::optional(entry->value) : tag.isWritten(field.uid) ? std::nullopt : valueOf(field);
    // Somebody has changed the asset's own value as well.
    const auto given = isEntered && tag.isWritten(field.uid) ? valueOf(field) : std::nullopt;
    const bool areBothNew = given && given != own && std::ranges::count(former, digestOf(field, *given)) == 0;
    if (own) {
      const Digest apart = apartNote(digestOf(field, *own));
      if (former.empty() || areBothNew || std::ranges::count(former, apart) > 0) notes.push_back(apart);
    }
    if (isEntered && !tag.isWritten(field.uid)) continue;
    if (const auto value = valueOf(field)) {
      notes.push_back(digestOf(field, *value));
      const bool staysEmpty =
          std::ranges::count(emptied, field.uid) > 0 && std::ranges::count(former, notes.back()) > 0;
      if (staysEmpty && FAILED(queryInterface<IAssetInformation>(record)->deleteValue(field.uid))) return false;
    }
    if (!isEntered) continue;
    const bool isPutBack = isEmpty(entry->value)
                               ? SUCCEEDED(queryInterface<IAssetInformation>(record)->deleteValue(field.uid))
                               : RecordValueStore(record, field.uid).write(entry->value);
    if (!isPutBack) return false;
  }
  keepCategories(record, tag, former, notes, isOnlyCopy);
  return followOtherFields(record, tag, former, notes) && write(record, notes);
}

/// Both null when it cannot be read.
AssetNotes::Reading AssetNotes::readAsset(IAssetTag* record, IAssetAccess* asset,
                                          std::span<const uint8_t> catalogReference) {
  Reading reading;
  const auto tag = makeObject<CCatalogerAssetTag>(env_, catalog_, nullptr, nullptr);
  if (FAILED(catalog_->newAssetTag(reading.record.out())) ||
      FAILED(tag->initialize(reading.record.as<IAssetInformation>(), CatalogingStep::kUpdating))) {
    return {};
  }
  for (const GUID& field : {kThumbnail, kCategories, kRelatedSubAssets, kRelatedMasterAssets}) tag->leaveOut(field);
  if (FAILED(env_->filterMgr->GetAssetInformation(asset, tag))) return {};
  env_->assetStoreMgr->ReadMetadata(asset, catalogReference, idOf(record), tag);
  reading.places = followOtherTexts(reading.record, *tag, read(record).value_or(std::vector<Digest>()));
  reading.tag = tag;
  return reading;
}

std::vector<GUID> AssetNotes::fieldsOfOthers(IAssetTag* record, IAssetAccess* asset,
                                             std::span<const uint8_t> catalogReference) {
  const Reading reading = readAsset(record, asset, catalogReference);
  const std::vector<Digest> notes = read(record).value_or(std::vector<Digest>());
  std::vector<GUID> found;
  if (!reading.tag) return found;
  const Values valueOf(record);
  const Values valueRead(reading.record);
  for (const Field& field : fields()) {
    const auto present = valueRead(field);
    const bool isNew = present && present != valueOf(field) && !std::ranges::count(notes, digestOf(field, *present));
    if (isNew) found.push_back(field.uid);
  }
  return found;
}

bool AssetNotes::takeAgain(IAssetTag* record, IAssetAccess* asset, std::span<const uint8_t> catalogReference,
                           std::span<const GUID> leftOut) {
  const auto [reading, tag, places] = readAsset(record, asset, catalogReference);
  if (!tag) return false;

  const Entries entries = entriesOf(record);
  const Values valueOf(record);
  const Values valueRead(reading);
  const std::vector<Digest> former = read(record).value_or(std::vector<Digest>());
  std::vector<Digest> notes = places;
  for (const Field& field : fields()) {
    const uint32_t key = field.key;
    // What the asset has got from somebody else has yet to reach the record.
    const bool isBehind = std::ranges::find(leftOut, field.uid) != leftOut.end();
    const auto filter = isBehind ? std::nullopt : tag->filterBehind(field.uid);
    const auto noted = sourceNotesIn(former, key);
    if (filter) {
      notes.push_back(sourceNote(key, *filter));
    } else if (!valueOf(field)) {
      // The emptied text has left the asset, too. What comes there from now on is somebody else's.
      if (!noted.empty()) notes.push_back(takenNote(field.uid));
    } else if (noted.empty()) {
      notes.push_back(sourceNote(key, kNoFilter));
    } else {
      append(notes, noted);
    }
    if (const auto own = valueOf(field)) {
      const Digest apart = apartNote(digestOf(field, *own));
      if (std::ranges::find(former, apart) != former.end()) notes.push_back(apart);
    }
    auto value = isBehind ? std::nullopt : valueRead(field);
    if (!value && std::ranges::find(entries, field.uid, &Entry::field) == entries.end()) {
      value = valueOf(field);
    }
    if (value) notes.push_back(digestOf(field, *value));
  }
  const bool areKeywordsBehind = std::ranges::count(leftOut, kKeywords) > 0;
  for (const Field& field : otherFields_) {
    append(notes, sourceNotesIn(former, field.key));
    append(notes, notesOfPreset(field, valueOf(field), former));
  }
  append(notes, areKeywordsBehind ? sourceNotesIn(former, keyOfKeywords()) : keywordNotes(reading, *tag, former));
  keepCategories(record, *tag, former, notes);
  return write(record, notes) && SUCCEEDED(record->saveRecord());
}

}  // namespace cataloging

// Brings what people have entered back to their files where these have got new records meanwhile: leads a record to the
// file that somebody has shown, and describes the copies that remain of what has gone.
#include <algorithm>
#include <array>
#include <map>
#include <ranges>
#include <set>

#include "base/error/error.h"
#include "base/file/path.h"
#include "base/values/pack_access.h"
#include "cataloging/run/asset_helpers.h"
#include "cataloging/run/asset_notes.h"
#include "cataloging/run/cataloger.h"
#include "cataloging/run/copied_sources.h"
#include "cataloging/run/file_matching.h"
#include "cataloging/run/own_values.h"
#include "cataloging/run/record_templates.h"
#include "cataloging/run/sub_asset_links.h"
#include "cataloging/tag/value_conversion.h"
#include "interfaces/assets/mpeg_asset_access.h"
#include "interfaces/catalog/catalog.h"
#include "interfaces/fields/built_in_fields.h"
#include "interfaces/fields/common_fields.h"
#include "interfaces/options/option_ids.h"
#include "interfaces/users/permission_names.h"
#include "model/record/value_store.h"
#include "operations/catalogs/catalog_helpers.h"
#include "operations/catalogs/environment.h"
#include "operations/saving/record_saving.h"
#include "operations/selection/asset_files.h"
#include "services/permissions/permission_helper.h"
#include "services/permissions/permissions.h"

using namespace cataloging;
using namespace record_field_uid;

namespace {

/// Nothing if they can't be read.
std::optional<std::vector<uint8_t>> grantsOf(IAssetTag* record) {
  const auto guarded = queryInterface<IAssetInformation5>(record);
  CPermissions permissions;
  if (!guarded || FAILED(guarded->getPermissions(&permissions))) return std::nullopt;
  const auto grants = permissions.peekIPermissionsPack();
  if (packs::count(grants) == 0) return std::vector<uint8_t>();
  const auto bytes = packs::bytes(grants);
  return std::vector<uint8_t>(bytes.begin(), bytes.end());
}

/// True also for what is no scene. These are known by their numbers, which change when somebody edits the film.
bool areOfOneTime(IAssetAccess* asset, IAssetAccess* other) {
  const auto scene = queryInterface<IMPEGAssetAccess>(asset);
  const auto otherScene = queryInterface<IMPEGAssetAccess>(other);
  SceneFrames frames;
  SceneFrames otherFrames;
  return !scene || !otherScene ||
         (SUCCEEDED(scene->GetFrames(&frames)) && SUCCEEDED(otherScene->GetFrames(&otherFrames)) &&
          frames.first == otherFrames.first && frames.last == otherFrames.last);
}

/// Whether it was made anew, for a file that has the other one. A copy from another catalog keeps its date, and gets
/// the latest number.
bool isNewerThan(IAssetTag* record, IAssetTag* other) {
  const ErrorSilencer mayLackDates;
  const auto dateOf = [](IAssetTag* each) {
    uint32_t date = 0;
    return SUCCEEDED(queryInterface<IAssetInformation>(each)->getDate(kRecordCreated, &date)) ? date : 0;
  };
  return record && (idOf(record) > idOf(other) || dateOf(record) > dateOf(other));
}

/// What a new record gets from the metadata template, which nobody has entered.
AssetNotes::Entries entriesOfTemplate(const RecordTemplates& templates, ICatalog* catalog, AssetNotes& notes) {
  CInterfacePtr<IAssetTag> blank;
  const bool isFilled = SUCCEEDED(catalog->newAssetTag(blank.out())) && AssetNotes::takeNone(blank) &&
                        templates.applyMetadataFieldList(blank.as<IAssetInformation>());
  return isFilled ? notes.entriesOf(blank) : AssetNotes::Entries();
}

/// Whether somebody has worked on the record after the other one was made.
bool isChangedSince(IAssetTag* record, IAssetTag* other) {
  const auto others = queryInterface<IAssetInformation>(other);
  uint32_t made = 0;
  return hasValue(others, kRecordCreated) && SUCCEEDED(others->getDate(kRecordCreated, &made)) &&
         AssetNotes::lastChangeByPeople(record) > made;
}

/// Whether another program has written into the file since its record was made, as people do who go on describing it
/// there.
bool isWrittenSinceCataloged(IAssetTag* record) {
  const auto values = queryInterface<IAssetInformation>(record);
  uint32_t made = 0;
  uint32_t written = 0;
  return hasValue(values, kAssetModified) && SUCCEEDED(values->getDate(kAssetModified, &written)) &&
         hasValue(values, kRecordCreated) && SUCCEEDED(values->getDate(kRecordCreated, &made)) && written > made;
}

/// What the record says in place of these, but for keywords, which can be joined, and its name.
AssetNotes::Entries valuesInPlaceOf(AssetNotes::Entries entries, IAssetTag* record) {
  std::erase_if(entries, [&](AssetNotes::Entry& entry) {
    return entry.field == kKeywords || entry.field == kRecordName ||
           !hasValue(queryInterface<IAssetInformation>(record), entry.field) ||
           !RecordValueStore(record, entry.field).read(&entry.value);
  });
  return entries;
}

}  // namespace

/// Whether nothing is lost with the record but what people have entered in its fields and categories.
bool CCataloger::mayBeJoined(IAssetTag* record) {
  const auto values = queryInterface<IAssetInformation>(record);
  const auto holds = [&](const GUID& field) { return hasValue(values, field); };
  return duCheckNotProtected(record) &&
         CPermissionHelper::hasPermission(sessionOf(env_), record, permission::kDeleteRecords) &&
         !AssetNotes::hasChosenThumbnail(record) && turnedThumbnailOf(values).quarterTurns == 0 &&
         notes_->emptiedFields(record).empty() &&
         std::ranges::none_of(std::array{kRelatedSubAssets, kRelatedMasterAssets, kCheckOutAsset}, holds);
}

/// Gives the record what people have entered in the other one. Does not save. False where they contradict each other,
/// or where that may have been entered for another photo.
bool CCataloger::takeEntriesOf(IAssetTag* other, IAssetTag* record, bool maybeAnother) {
  const ErrorSilencer quiet;
  const auto grants = grantsOf(record);
  if (!mayBeJoined(other) || !grants || grants != grantsOf(other)) return false;
  AssetNotes::Entries entries = notes_->entriesOf(other);
  const AssetNotes::Entries given = entriesOfTemplate(*templates_, catalog_, *notes_);
  const auto isGiven = [&](IAssetTag* holder, const AssetNotes::Entry& entry) {
    return notes_->isOfTemplate(holder, entry) || std::ranges::count(given, entry) > 0;
  };
  const auto isOfTemplate = [&](const AssetNotes::Entry& entry) { return isGiven(other, entry); };
  if (maybeAnother && !(std::ranges::all_of(entries, isOfTemplate) && chosenCategoriesOf(other).empty())) return false;
  for (const AssetNotes::Entry& own : notes_->entriesOf(record)) {
    const auto entry = std::ranges::find(entries, own.field, &AssetNotes::Entry::field);
    if (entry == entries.end() || entry->value == own.value) continue;
    if (own.field == kKeywords) {
      const auto& keywords = std::get<CXString>(own.value);
      const CXString more = linesWithout(std::get<CXString>(entry->value), keywords);
      entry->value = more.isEmpty() ? keywords : keywords + u'\r' + more;
    } else if (isOfTemplate(*entry)) {
      entries.erase(entry);
    } else if (!isGiven(record, own)) {
      return false;
    }
  }
  for (const AssetNotes::Entry& entry : entries) {
    if (!RecordValueStore(record, entry.field).write(entry.value)) return false;
  }
  notes_->takeEntriesOfPrograms(record, other);
  if (!takeSourceOf(other, record)) return false;
  const auto assigned = queryInterface<IAssetTagCategories>(record);
  return std::ranges::all_of(categoriesOf(queryInterface<IAssetTagCategories>(other)), [&](int32_t category) {
    return notes_->isOfKeyword(other, category) || isInCategory(assigned, category) || assignCategory(record, category);
  });
}

/// Whether the record still says no more than what another one has taken over.
bool CCataloger::isAsJoined(IAssetTag* joined) {
  const ErrorSilencer quiet;
  const auto categories = [](IAssetTag* record) { return categoriesOf(queryInterface<IAssetTagCategories>(record)); };
  const auto present = fetchRecord(nullptr, idOf(joined));
  return present && mayBeJoined(present) && notes_->entriesOf(present) == notes_->entriesOf(joined) &&
         notes_->entriesOfPrograms(present) == notes_->entriesOfPrograms(joined) &&
         categories(present) == categories(joined);
}

bool CCataloger::leadToFile(IAssetTag* record, IAssetAccess* file, const std::function<bool(int32_t)>& mayJoin) {
  if (!init(nullptr, nullptr, false, Purpose::kUpdating)) return false;
  // Where files may have several records, these are wanted.
  const bool looksForOthers = mayJoin && isPlainFile(file) && integerOption(env_, option_id::kHandleDuplicates) == 0;
  auto others = looksForOthers ? recordsOfAsset(env_, catalog_, categories_, file) : std::vector<int32_t>();
  if (!others) return false;
  const bool isShared = std::ranges::any_of(*others, [own = idOf(record)](int32_t id) { return id != own; });
  const bool maybeAnother = isShared && !isSameOrEdited(env_, record, file);
  // This may be the new record: another computer, where the file has another path, has made it.
  const auto former = std::ranges::find_if(*others, [&](int32_t id) {
    const auto other = fetchRecord(nullptr, id);
    return !maybeAnother && other && isNewerThan(record, other) && !isNewerThan(other, record) &&
           isSameOrEdited(env_, other, file) && takeEntriesOf(record, other, false) && mayJoin(id);
  });
  const int32_t formerID = former == others->end() ? 0 : *former;
  std::erase_if(*others, [&](int32_t id) { return !isNewerThan(fetchRecord(nullptr, id), record); });
  const auto trial = others->empty() ? nullptr : fetchRecord(nullptr, idOf(record));
  std::erase_if(*others, [&](int32_t id) {
    const auto other = fetchRecord(nullptr, id);
    return !trial || !other || !takeEntriesOf(other, trial, maybeAnother) || !mayJoin(id);
  });
  std::vector<CInterfacePtr<IAssetTag>> joined;
  const auto lead = [&] {
    joined.clear();
    for (const int32_t id : *others) {
      auto other = fetchRecord(nullptr, id);
      if (other && takeEntriesOf(other, record, maybeAnother)) joined.push_back(std::move(other));
    }
    // A record of an older catalog, whose program read less, has yet to read the file.
    const bool hasRead = hasValue(queryInterface<IAssetInformation>(record), kAssetModificationID);
    return refreshReference(record, file, {.contentsChanged = !hasRead});
  };
  if (!keepingOthersEntries(record, lead)) return false;
  if (joined.empty() && (!isShared || maybeAnother)) return true;
  // What joined ones have read there is to stay in the catalog. Others stay with the file, and when that is moved, only
  // records that know its present state follow it together.
  CXString state;
  bool unchanged = false;
  const bool isLed = GetAssetModID(file, &state) &&
                     updateAssetInCatalog(record, file, nullptr, state, {}, &unchanged) &&
                     std::ranges::all_of(joined, [&](const auto& other) {
                       return !isAsJoined(other) || duDeleteAssetTag(env_, other, categories_, /*interactive=*/false,
                                                                     /*removeMetadata=*/false);
                     });
  if (!isLed || formerID == 0) return isLed;
  const auto keeper = fetchRecord(nullptr, formerID);
  return !keeper || leadToFile(keeper, file, [own = idOf(record)](int32_t id) { return id == own; });
}

void CCataloger::bringRecordsToFileOf(IAssetTag* record) {
  const ErrorSilencer mayBeElsewhere;
  const auto file = accessOf(env_, record);
  AssetBaseInfo info;
  Matches found;
  if (!file || (!presets_ && !init(nullptr, nullptr, false, Purpose::kUpdating)) || !GetAssetBaseInfo(file, &info) ||
      !searchCatalogForAsset(file, info, /*alsoBySource=*/true, &found) || !found.records.empty()) {
    return;
  }
  // A copy leaves them to the original.
  if (matching_->turnOf(file, info.modificationID) == Turn::kAtOnce) matching_->follow(file, /*hasRecord=*/false);
}

bool CCataloger::leadToMovedFile(IAssetTag* record) {
  const ErrorSilencer mayBeElsewhere;
  const auto there = accessOf(env_, record);
  const auto path = there ? localFilePath(there) : std::nullopt;
  const bool mayHaveMoved = !there || (path && hasOtherNumber(env_, record, nativePath(*path)));
  const std::string identity = mayHaveMoved ? identityOf(env_, record) : std::string();
  if ((identity.empty() && there) || (!presets_ && !init(nullptr, nullptr, false, Purpose::kUpdating))) return false;
  if (identity.empty()) {
    const auto file = matching_->fileFromOtherSystem(record);
    return file && leadToFile(record, file);
  }
  const auto findBy = [&](const std::vector<int32_t>& records) {
    CInterfacePtr<IAssetAccess> file;
    for (auto id = records.begin(); !file && id != records.end(); ++id) {
      const auto other = fetchRecord(nullptr, *id);
      if (other && identityOf(env_, other) == identity) file = accessOf(env_, other);
    }
    return file;
  };
  auto file = findBy(matching_->copiesOf(record));
  // Somebody may have written into it since, which takes longer to find.
  if (!file) file = findBy(matching_->recordsOfSameFile(record));
  // Cameras number their photos anew, and an edited one may have left its former version elsewhere.
  return file && (!there || matching_->isOtherFile(record, there)) && leadToFile(record, file);
}

/// For a document or archive that has got the texts of another one: the same for what lies inside. The references of
/// the former ones tell which these are. New records also take over who may see them.
void CCataloger::describeContentsLike(IAssetTag* document, IAssetTag* original, bool areNew) {
  const ErrorSilencer quiet;
  const SubAssetLinks links(env_, [this](int32_t id) { return fetchRecord(nullptr, id); });
  auto described = links.fetchBelow(original);
  std::erase_if(described, [&](IAssetTag* former) {
    const auto grants = grantsOf(former);
    const bool saysNothing = notes_->entriesOf(former).empty() && chosenCategoriesOf(former).empty();
    return !grants || (saysNothing && (!areNew || grants->empty()));
  });
  const auto file = readBinaryValue(queryInterface<IAssetInformation>(document), kAssetRef);
  const auto formerDepth = referenceDepth(original);
  if (described.empty() || !file || !formerDepth) return;
  std::vector<std::pair<CInterfacePtr<IAssetTag>, CInterfacePtr<IAssetAccess>>> present;
  const AssetNotes::Entries given = entriesOfTemplate(*templates_, catalog_, *notes_);
  for (auto& inner : links.fetchBelow(document)) {
    // People may have deleted it since. A new one may just have got the texts of an equal file that isn't packed.
    if (!areNew && AssetNotes::hasInherited(inner)) return;
    const AssetNotes::Entries entries = notes_->entriesOf(inner);
    const auto isGiven = [&](const auto& entry) {
      return notes_->isOfTemplate(inner, entry) || std::ranges::count(given, entry) > 0;
    };
    const bool isUntouched = std::ranges::all_of(entries, isGiven) && notes_->emptiedFields(inner).empty();
    if (isUntouched) present.emplace_back(inner, accessOf(env_, inner));
  }
  for (const auto& former : described) {
    const auto reference = readBinaryValue(former.as<IAssetInformation>(), kAssetRef);
    const auto moved = reference ? referenceInFile(*reference, *file, *formerDepth) : std::nullopt;
    const auto asset = moved ? accessOf(loadAsset(env_, *moved)) : nullptr;
    const auto own = std::ranges::find_if(
        present, [&](const auto& each) { return isSameAsset(each.second, asset) && areOfOneTime(each.second, asset); });
    if (own == present.end()) continue;
    const auto& inner = own->first;
    const bool isAllowed =
        areNew || (grantsOf(former) == grantsOf(inner) &&
                   CPermissionHelper::hasPermission(sessionOf(env_), inner, permission::kModifyRecords));
    if (!isAllowed) continue;
    keepingOthersEntries(inner, [&] {
      describeLike(inner, former, /*takesMarks=*/!isChangedSince(former, inner));
      return saveChangeByRun(inner, AssetNotes::lastChangeByPeople(former));
    });
  }
}

/// Who copies files may delete the originals only when the copies are cataloged. These would have taken over the
/// records if it had been done before. Now they have their own ones, which may be in saved collections, and the
/// originals may come back. So all records stay, and the copies get what people had entered. So does what an asset
/// action has made of them.
///
/// People mark the one of two equal files that they want to throw away, by a keyword, a star or a category. Whoever
/// deletes all that has the mark must not lose the other one, too.
void CCataloger::describeRemainingCopies(const std::map<int32_t, int32_t>& made, IAssetTag* deleted,
                                         const std::vector<int32_t>& ofDeleted) {
  const ErrorSilencer quiet;
  std::vector<MetAsset> met = std::exchange(met_, {});
  if ((met.empty() && made.empty() && ofDeleted.empty()) || hasEnded()) return;
  const AssetNotes::Entries given = entriesOfTemplate(*templates_, catalog_, *notes_);
  const auto entriesIn = [&](IAssetTag* record) {
    AssetNotes::Entries entries = notes_->entriesOf(record);
    std::erase_if(entries, [&](const auto& entry) { return std::ranges::count(given, entry) > 0; });
    return entries;
  };
  const auto descriptionOf = [&](IAssetTag* record) {
    return AssetNotes::descriptionIn(entriesIn(record), !chosenCategoriesOf(record).empty());
  };
  // What a template has given the original comes along, but nobody has described the copy by its own one.
  const auto enteredIn = [&](IAssetTag* copy) {
    AssetNotes::Entries entries = entriesIn(copy);
    std::erase_if(entries, [&](const auto& entry) { return notes_->isOfTemplate(copy, entry); });
    return entries;
  };
  const auto isDescribed = [&](IAssetTag* record) { return descriptionOf(record) != Description::kNone; };
  // Somebody may have described only the slides of a presentation.
  const SubAssetLinks links(env_, [this](int32_t id) { return fetchRecord(nullptr, id); });
  const auto descriptionWithContentsOf = [&](IAssetTag* record) {
    const Description own = descriptionOf(record);
    return own == Description::kNone && std::ranges::any_of(links.fetchBelow(record), isDescribed) ? Description::kMarks
                                                                                                   : own;
  };
  // Many programs fill all records. That must not count as much as what people say, nor be sought in each run.
  std::map<int32_t, std::set<GUID>> ofPrograms;  // The fields that they have filled in gone records, by size.
  const auto isDescribedInside = [&](IAssetTag* record) {
    if (descriptionWithContentsOf(record) != Description::kNone) return true;
    int32_t size = 0;
    queryInterface<IAssetInformation>(record)->getLong(kDataSize, &size);
    for (const auto& entry : notes_->entriesOfPrograms(record)) ofPrograms[size].insert(entry.field);
    return false;
  };
  // Whoever gives photos stars or sorts them has not described them. A blank form belongs to the project of its
  // category or its keywords, unless it's known what it was made of.
  const auto isUntouched = [&](IAssetTag* record) {
    const bool isCertain = made.contains(idOf(record)) || !momentOf(env_, record).empty();
    return !AssetNotes::hasInherited(record) && !AssetNotes::hasChosenThumbnail(record) &&
           AssetNotes::descriptionIn(enteredIn(record), false) <=
               (isCertain ? Description::kKeywords : Description::kMarks) &&
           (isCertain || chosenCategoriesOf(record).empty()) && notes_->emptiedFields(record).empty();
  };
  std::vector<int32_t> copies = matching_->besideGone(met, isDescribedInside);
  for (const auto& [size, id] : met) {
    const auto copy = ofPrograms.contains(size) ? fetchRecord(nullptr, id) : nullptr;
    const auto mayTake = [&](const GUID& field) { return notes_->mayTakeOfPrograms(copy, field); };
    if (copy && std::ranges::any_of(ofPrograms[size], mayTake)) copies.push_back(id);
  }
  std::ranges::copy(made | std::views::keys, std::back_inserter(copies));
  std::ranges::copy(ofDeleted, std::back_inserter(copies));
  for (const int32_t id : copies) {
    if (hasEnded()) return;
    const auto copy = fetchRecord(nullptr, id);
    if (!copy || !isUntouched(copy) ||
        !CPermissionHelper::hasPermission(sessionOf(env_), copy, permission::kModifyRecords)) {
      continue;
    }
    const auto source = made.find(id);
    auto original = source == made.end() ? matching_->describedOriginalOf(copy, descriptionWithContentsOf)
                                         : fetchRecord(nullptr, source->second);
    if (!original) {
      original = matching_->describedOriginalOf(copy, [&](IAssetTag* other) {
        return notes_->hasMoreOfPrograms(other, copy) ? Description::kMarks : Description::kNone;
      });
    }
    // When the copy's disk is here again, nothing would tell of the deleted one. Projects may share a logo or a form.
    const auto isToStay = [&](int32_t each) { return !matching_->isLeftOut(each); };
    const bool mayBeIts = deleted && (std::ranges::count_if(ofDeleted, isToStay) == 1 || !momentOf(env_, copy).empty());
    if (!original && mayBeIts && !accessOf(env_, copy)) original = deleted;
    const auto grants = original ? grantsOf(original) : std::nullopt;
    if (!grants || grants != grantsOf(copy)) continue;  // Others would see more than before, or less.
    describeContentsLike(copy, original, /*areNew=*/false);
    keepingOthersEntries(copy, [&] {
      if (!isUntouched(copy)) return true;
      const bool takesMarks = !isChangedSince(original, copy);
      AssetNotes::Entries own = enteredIn(copy);
      if (made.contains(id) && isWrittenSinceCataloged(copy)) {
        std::ranges::copy_if(valuesInPlaceOf(notes_->entriesOf(original), copy), std::back_inserter(own),
                             [&](const auto& entry) { return std::ranges::count(given, entry) == 0; });
      }
      const uint32_t ownChange = isDescribed(copy) ? AssetNotes::lastChangeByPeople(copy) : 0;
      // The texts in a photo or scan don't get into a PNG or PDF file.
      const bool hasTexts = made.contains(id) && notes_->takeMissingTexts(copy, original, takesMarks);
      if (!isDescribed(original)) {
        if (hasTexts) AssetNotes::noteInherited(copy);
        const bool hasMore = notes_->takeEntriesOfPrograms(copy, original, takesMarks);
        return !(hasTexts || hasMore) || saveChangeByRun(copy, AssetNotes::lastChangeByPeople(copy));
      }
      describeLike(copy, original, takesMarks);
      for (AssetNotes::Entry entry : own) {
        if (entry.field == kKeywords) {
          const auto joined = textOf(copy.as<IAssetInformation>(), kKeywords).value_or(CXString());
          entry.value = linesWithEdits(std::get<CXString>(entry.value), {}, joined);
        }
        RecordValueStore(copy, entry.field).write(entry.value);
      }
      return saveChangeByRun(copy, std::max(ownChange, AssetNotes::lastChangeByPeople(original)));
    });
  }
}

void CCataloger::leaveOut(std::set<int32_t> doomed) { matching_->leaveOut(std::move(doomed)); }

void CCataloger::describeCopiesOf(IAssetTag* deleted, const std::function<bool()>& hasGone) {
  const ErrorSilencer quiet;
  if (!presets_ && !init(nullptr, nullptr, false, Purpose::kUpdating)) return;
  const SubAssetLinks links(env_, [this](int32_t id) { return fetchRecord(nullptr, id); });
  const std::set<int32_t> contents = links.recordsBelow(deleted);
  const auto saysNothing = [&](IAssetTag* record) {
    return notes_->entriesOf(record).empty() && chosenCategoriesOf(record).empty() &&
           notes_->entriesOfPrograms(record).empty();
  };
  // Asking for the copies takes long over a slow line.
  if (contents.empty() && matching_->resultsOf(deleted).empty() && saysNothing(deleted)) return;
  const std::vector<int32_t> copies = matching_->copiesOf(deleted);
  std::vector<int32_t> packed = matching_->mayBePackedOrUnpackedFrom(deleted);
  std::vector<std::pair<CInterfacePtr<IAssetTag>, int32_t>> sources{{deleted, idOf(deleted)}};
  for (const int32_t id : contents) {
    const auto inner = fetchRecord(nullptr, id);
    if (!inner) continue;
    std::ranges::copy(matching_->mayBePackedOrUnpackedFrom(inner), std::back_inserter(packed));
    sources.emplace_back(inner, id);
  }
  std::map<int32_t, int32_t> made;
  for (size_t next = 0; next < sources.size(); ++next) {
    const auto [source, original] = sources[next];
    for (const int32_t id : matching_->resultsOf(source)) {
      if (!made.emplace(id, original).second || !matching_->isLeftOut(id)) continue;
      // It goes as well, and leaves this to what has been made of it.
      const auto result = fetchRecord(nullptr, id);
      if (result && saysNothing(result)) sources.emplace_back(result, original);
    }
  }
  if ((copies.empty() && packed.empty() && made.empty()) || !hasGone()) return;
  // On its own, since the only copy on a disk that isn't here counts as the only one beside an archive, too.
  describeRemainingCopies(made, deleted, copies);
  describeRemainingCopies({}, deleted, packed);
}

/*
 * Keeps back-references between records of one catalog in step, and finds and deletes the records
 * contained in one that is to go. XRefChanges::capture reads the old and new value of both fields
 * before a save, and mirror carries the difference into the records they name. Writes to the
 * fields run through editField into editRelations, which reads, edits and saves, and starts over
 * when somebody else was faster. Those saves may mirror in turn, so the code that writes
 * back-references first sets the thread's fieldBeingMirrored. For a deletion,
 * askAboutRelatedRecords collects and asks, and deleteRelatedRecords then takes the ids that it
 * handed over.
 */
#include "operations/saving/related_records.h"

#include <set>
#include <unordered_set>

#include "base/product/product_info.h"
#include "base/resources/module_resources.h"
#include "base/thread/changes_together.h"
#include "base/util/scope_guard.h"
#include "interfaces/catalog/asset_information.h"
#include "interfaces/catalog/asset_tag.h"
#include "interfaces/catalog/asset_tag_collection.h"
#include "interfaces/catalog/catalog.h"
#include "interfaces/catalog/unsaved_changes.h"
#include "interfaces/fields/built_in_fields.h"
#include "interfaces/users/permission_names.h"
#include "operations/catalogs/catalog_helpers.h"
#include "operations/operations_error.h"
#include "operations/saving/record_finder.h"
#include "operations/saving/record_saving.h"
#include "services/permissions/permission_helper.h"
#include "services/utilities/utils.h"
#include "ui/dialogs/generic_dialogs.h"

namespace {

using Reference = CAssetXRefField::Reference;

/// Each is the other's partner.
constexpr GUID kFields[] = {record_field_uid::kRelatedSubAssets, record_field_uid::kRelatedMasterAssets};

// Ids of the texts that askAboutRelatedRecords fills in with the record's name and a count.
enum Question : int32_t { kHasVariants = 52021, kHasAlternates = 52022, kContainsAssets = 52023 };

/// The field into which this thread is writing back-references, which must not be mirrored back.
thread_local const GUID* fieldBeingMirrored = nullptr;

// An empty field gives an empty value; nullopt means that reading or parsing failed. editField and
// editRelations depend on the difference, so don't merge the two cases.
std::optional<CAssetXRefField> readField(IAssetTag* record, const GUID& field) {
  const auto bytes = readBinaryValue(queryInterface<IAssetInformation>(record), field);
  CAssetXRefField value;
  if (!bytes || (!bytes->empty() && !value.setData(*bytes))) return std::nullopt;
  return value;
}

/// Empty for a record whose catalog lacks the field.
CAssetXRefField readFieldQuietly(IAssetTag* record, const GUID& field) {
  const ErrorSilencer quiet;
  return readField(record, field).value_or(CAssetXRefField());
}

// Returns copies, so callers can change and save records while they walk the list.
std::vector<Reference> localReferences(const CAssetXRefField& value) {
  std::vector<Reference> references;
  value.enumerateXRefAssets([&](const CXString&, const Reference& reference) {
    // A reference with a location points into another catalog, and kAnyRecord names no single
    // record, so neither has a record here to edit.
    if (reference.location.empty() && reference.recordID != CAssetXRefField::kAnyRecord)
      references.push_back(reference);
    return true;
  });
  return references;
}

/// A record that is missing, or lacks the field, is passed over.
template <class Edit>
bool editField(CAppEnv* env, RecordFinder& records, int32_t id, const GUID& field, tWriteMetaMode mode, bool stamp,
               Edit edit) {
  const auto record = records.find(id);
  // The silencer covers just this probe: a catalog without the field is no error, but what goes
  // wrong in the edit below is still reported.
  if (const ErrorSilencer quiet; !record || !readField(record, field)) return true;
  return editRelations(env, record, field, mode, stamp, edit);
}

// Looks for the id alone, so a record is listed once whatever its relation: if 7 is there as a
// variant, adding 7 as an alternate changes nothing. The false then tells editRelations not to
// save.
bool appendIfMissing(CAssetXRefField& value, const CXString& name, int32_t id, const GUID& relation) {
  const bool missing = !value.findAssetXRef({}, id);
  if (missing) value.appendAssetXRefThisCatalog(name, id, relation);
  return missing;
}

// Takes the record out of the partner field of those it no longer names, then enters it in those
// it names now. Stops at the first record that can't be changed.
bool mirrorInto(const GUID& partner, const CAssetXRefField& before, const CAssetXRefField& now, CAppEnv* env,
                ICatalog* catalog, IAssetTag* record) {
  // XRefChanges::mirror compares addresses, not GUID values, so `partner` must refer to the
  // element in kFields; a copy of the GUID would not hold it back.
  const ScopedValue guard(fieldBeingMirrored, &partner);
  int32_t id = 0;
  CXString name;
  if (FAILED(record->getRecordID(&id))) return false;
  duGetRecordName(record, &name);

  RecordFinder records(catalog);
  // Containment references pass as done without an edit: a change to them is not mirrored from
  // here.
  const auto edit = [&](const Reference& reference, auto change) {
    return reference.relation == kContainmentRelation ||
           editField(env, records, reference.recordID, partner, tWriteMetaMode::kNeverAsk, true, change);
  };
  const auto withdraw = [&](const Reference& reference) {
    return edit(reference,
                [&](CAssetXRefField& value) { return value.findAssetXRef({}, id) && value.removeAssetXRef({}, id); });
  };
  const auto add = [&](const Reference& reference) {
    return edit(reference,
                [&](CAssetXRefField& value) { return appendIfMissing(value, name, id, reference.relation); });
  };
  // Only what has gone, or the others would be without it when one of them can't be changed.
  const std::vector<Reference> present = localReferences(now);
  std::vector<Reference> gone = localReferences(before);
  // Compares id and relation together. With 5 as variant and 6 as alternate before, and 5 as
  // alternate now, both old entries count as gone, and 5 is then entered again with its new
  // relation.
  std::set<std::pair<int32_t, GUID>> kept;
  for (const Reference& reference : present) kept.emplace(reference.recordID, reference.relation);
  std::erase_if(gone, [&](const Reference& one) {
    // What is still contained has one back-reference for all its relations.
    return kept.contains({one.recordID, one.relation}) || kept.contains({one.recordID, kContainmentRelation});
  });
  // Withdrawing comes first because appendIfMissing goes by id: an old entry for 5 would keep the
  // new relation out. Adding covers all present references, not just new ones, which also puts
  // back an entry withdrawn for another relation to the same record.
  return std::ranges::all_of(gone, withdraw) && std::ranges::all_of(present, add);
}

struct Relations {
  int32_t variants = 0;
  int32_t alternates = 0;
  std::vector<int32_t> contained;
};

// Walks down the contained records with a stack instead of recursion. Variants and alternates are
// counted per reference, also those of contained records: if 1 has a variant and contains 2, which
// has one too, the result is two variants and contained {2}.
Relations collectRelations(IAssetTag* start, bool followContained) {
  const auto below = [](IAssetTag* record) { return localReferences(readFieldQuietly(record, kFields[0])); };
  RecordFinder records(catalogOf(start));
  Relations found;
  int32_t startID = 0;
  start->getRecordID(&startID);
  std::unordered_set<int32_t> visited{startID};
  std::vector<std::pair<int32_t, std::vector<Reference>>> pending{{startID, below(start)}};

  while (!pending.empty()) {
    // Moved out before the pop, as the loop below pushes onto `pending` and could otherwise
    // invalidate what it iterates over.
    const auto [container, references] = std::move(pending.back());
    pending.pop_back();
    for (const Reference& reference : references) {
      found.variants += reference.relation == kVariantRelation;
      found.alternates += reference.relation == kAlternateRelation;
      const int32_t id = reference.recordID;
      if (!followContained || reference.relation != kContainmentRelation || visited.contains(id)) continue;
      const auto inner = records.find(id);
      // An id is marked as visited only once it has named its container, so a record refused under
      // one container can still be found under another. The start is marked from the beginning,
      // which ends cycles.
      if (!inner || !namesContainer(inner, container)) continue;
      visited.insert(id);
      found.contained.push_back(id);
      pending.emplace_back(id, below(inner));
    }
  }
  return found;
}

}  // namespace

bool editRelations(CAppEnv* env, IAssetTag* record, const GUID& field, tWriteMetaMode mode, bool stamp,
                   const std::function<bool(CAssetXRefField&)>& edit) {
  constexpr int32_t kMostAttempts = 1000;  // Each time, somebody else has succeeded.
  const ChangesTogether::AtOnce answered;
  const auto values = queryInterface<IAssetInformation>(record);
  const auto changes = queryInterface<IUnsavedChanges>(record);
  // What the caller has changed already could not be repeated.
  const bool mayRepeat = changes && !changes->hasChanges();
  if (mayRepeat) changes->guardFields({&field, 1});
  // Each round applies `edit` to the value as it then stands. If the field holds 4, this call adds
  // 9 and somebody else stores 7 first, the second round reads 4 and 7 and saves 4, 7 and 9. So
  // `edit` must not rely on being called once.
  for (int32_t attempt = 1;; ++attempt) {
    auto value = readField(record, field);
    // Unreadable is a failure; an edit that changes nothing is a success without a save.
    if (!value || !edit(*value)) return value.has_value();
    const auto bytes = value->getData();
    if (SUCCEEDED(bytes.empty() ? values->deleteValue(field) : values->setBinary(field, bytes.data(), bytes.size())) &&
        duSaveAssetTag(env, record, mode, stamp)) {
      return true;
    }
    // Only a conflict with another writer is worth repeating. Other errors stay pending for the
    // caller, and so does a conflict when the record came with unsaved changes.
    if (!mayRepeat || attempt == kMostAttempts || !isPendingError(SaveError::kChangedByOthers)) return false;
    uerIgnoreError();
    const auto catalog = catalogOf(record);
    RecordFinder records(catalog);
    int32_t id = 0;
    const auto present = SUCCEEDED(record->getRecordID(&id)) ? records.find(id).as<IUnsavedChanges>() : nullptr;
    if (!present) return true;  // It has gone, with its relations.
    // Goes on from the values stored by the other writer, so that the next read sees them.
    if (FAILED(changes->startAnew(present->storedValues()))) return false;
  }
}

// Needs the original values, hence the call before the store. Entries of unchanged fields are not
// reset, so use a new object for each save.
bool XRefChanges::capture(ICatalog* catalog, IAssetTag* record) {
  const auto layout = layoutOf(catalog, LayoutKind::kRecords);
  const auto original = queryInterface<IAssetTagChangeInfo>(record);
  for (size_t i = 0; i < changes_.size(); ++i) {
    bool present = false;
    bool changed = false;
    bool hadValue = false;
    if (!layout || FAILED(layout->hasField(kFields[i], &present))) return false;
    if (present && FAILED(original->isChanged(kFields[i], &changed))) return false;
    if (!changed) continue;

    uint32_t size = 0;
    if (FAILED(original->hadValue(kFields[i], &hadValue)) ||
        (hadValue && FAILED(original->getOriginalBinarySize(kFields[i], &size)))) {
      return false;
    }
    std::vector<uint8_t> before(size);
    if (size && FAILED(original->getOriginalBinary(kFields[i], before.data(), size, &size))) return false;
    const auto now = readField(record, kFields[i]);
    if (!now || (size && !changes_[i].before.setData(before))) return false;
    changes_[i].now = *now;
    // Compares the serialized bytes: a field that was set again to the same content counts as
    // changed above but needs no mirroring.
    changes_[i].differs = now->getData() != changes_[i].before.getData();
  }
  return true;
}

bool XRefChanges::mirror(CAppEnv* env, ICatalog* catalog, IAssetTag* record) const {
  for (size_t i = 0; i < changes_.size(); ++i) {
    const Change& change = changes_[i];
    // Holds back only the field that this thread is filling with back-references; a change in the
    // other one is still mirrored.
    if (!change.differs || fieldBeingMirrored == &kFields[i]) continue;
    if (!mirrorInto(kFields[1 - i], change.before, change.now, env, catalog, record)) return false;
  }
  return true;
}

// A failed query answers false, a catalog without the field true.
bool namesContainer(IAssetTag* record, int32_t containerID) {
  const auto values = queryInterface<IAssetInformation>(record);
  bool available = false;
  if (!values || FAILED(values->isFieldAvailable(record_field_uid::kRelatedMasterAssets, &available))) return false;
  return !available ||
         std::ranges::any_of(localReferences(readFieldQuietly(record, record_field_uid::kRelatedMasterAssets)),
                             [&](const Reference& master) {
                               // Both must match: a variant reference to the same id doesn't make
                               // it the container.
                               return master.relation == kContainmentRelation && master.recordID == containerID;
                             });
}

// A missing master, or one that lists the record already under whatever relation, gives true
// without a save.
bool addSubRecord(CAppEnv* env, ICatalog* catalog, int32_t masterID, int32_t subID, const CXString& subName,
                  const GUID& relation) {
  RecordFinder records(catalog);
  return editField(env, records, masterID, record_field_uid::kRelatedSubAssets, tWriteMetaMode::kNeverAsk, false,
                   [&](CAssetXRefField& value) { return appendIfMissing(value, subName, subID, relation); });
}

// Unlike mirrorInto, this includes containment. The record's own fields stay as they are, and
// restoreBackReferences reads them if it comes back.
bool removeBackReferences(CAppEnv* env, ICatalog* catalog, IAssetTag* record, bool interactive) {
  const ErrorSilencer quiet;
  int32_t id = 0;
  if (FAILED(record->getRecordID(&id))) return false;
  RecordFinder records(catalog);
  const auto mode = interactive ? tWriteMetaMode::kMayAsk : tWriteMetaMode::kNeverAsk;
  for (size_t i = 0; i < std::size(kFields); ++i) {
    // Without this, saving the other record could mirror the removal into this record's own field.
    const ScopedValue guard(fieldBeingMirrored, &kFields[1 - i]);
    for (const Reference& reference : localReferences(readFieldQuietly(record, kFields[i]))) {
      if (!editField(env, records, reference.recordID, kFields[1 - i], mode, false, [&](CAssetXRefField& value) {
            return value.findAssetXRef({}, id) && value.removeAssetXRef({}, id);
          })) {
        return false;
      }
    }
  }
  return true;
}

bool restoreBackReferences(CAppEnv* env, ICatalog* catalog, IAssetTag* record) {
  int32_t id = 0;
  CXString name;
  if (FAILED(record->getRecordID(&id))) return false;
  duGetRecordName(record, &name);
  RecordFinder records(catalog);
  for (size_t i = 0; i < std::size(kFields); ++i) {
    const GUID& partner = kFields[1 - i];
    const ScopedValue guard(fieldBeingMirrored, &partner);
    for (const Reference& reference : localReferences(readFieldQuietly(record, kFields[i]))) {
      const auto add = [&](CAssetXRefField& value) {
        // What it contained may be listed by another record by now.
        const bool isTaken =
            reference.relation == kContainmentRelation && partner == record_field_uid::kRelatedMasterAssets &&
            std::ranges::any_of(localReferences(value),
                                [](const Reference& other) { return other.relation == kContainmentRelation; });
        // If 3 contained 8, and 8 names 5 as its container by now, 3 is not entered.
        // namesContainer(8, 3) is then false, so collectRelations does not count 8 among the
        // contents of 3.
        if (isTaken || value.findAssetXRef({}, id)) return false;
        value.appendAssetXRefThisCatalog(name, id, reference.relation);
        return true;
      };
      if (!editField(env, records, reference.recordID, partner, tWriteMetaMode::kNeverAsk, false, add)) return false;
    }
  }
  return true;
}

RelationAnswer askAboutRelatedRecords(IAssetTag* record, bool assetGoes, std::span<const tRecordRec> doomed,
                                      std::vector<int32_t>* contained) {
  contained->clear();
  // Nobody can be asked, so the record goes alone: `contained` stays empty.
  if (!updGetProductHasUI()) return RelationAnswer::kYes;
  Relations related = collectRelations(record, assetGoes);
  if (int32_t catalogID = 0; !related.contained.empty() && duGetCatalogID(record, &catalogID)) {
    const std::unordered_set<tRecordRec> going(doomed.begin(), doomed.end());
    // What goes anyway needs no question: with 4 and 6 contained and 4 doomed, the user is asked
    // about one record.
    std::erase_if(related.contained, [&](int32_t id) { return going.contains({catalogID, id}); });
  }
  const bool hasContents = !related.contained.empty();
  // One question at most, contents before alternates before variants. With no contents, two
  // alternates and five variants, it names the two alternates.
  const auto [question, count] = hasContents
                                     ? std::pair(kContainsAssets, static_cast<int32_t>(related.contained.size()))
                                 : related.alternates ? std::pair(kHasAlternates, related.alternates)
                                                      : std::pair(kHasVariants, related.variants);
  CXString name;
  if (count == 0 || !duGetRecordName(record, &name)) return RelationAnswer::kYes;

  const bool mayCancel = hasContents || doomed.size() > 1;
  const DialogLabel answer =
      dlgShowDialog2(kDlgIconQuestion, CXString::formatted(moduleString(question), name, count), kDlgYes, kDlgNo,
                     mayCancel ? kDlgCancel : kDlgNoButton, kDlgNoButton, hasContents ? kDlgCancel : kDlgNo);
  // With contents, No spares only them, so the answer is kYes with an empty list; without
  // contents, No keeps the record itself.
  if (answer == kDlgYes && hasContents) *contained = std::move(related.contained);
  // Then the record goes alone.
  if (answer == kDlgYes || (answer == kDlgNo && hasContents)) return RelationAnswer::kYes;
  return answer == kDlgNo ? RelationAnswer::kNo : RelationAnswer::kCancel;
}

bool deleteRelatedRecords(ICatalog* catalog, std::span<const int32_t> ids, CPictaraSession* session, CAppEnv* env) {
  RecordFinder records(catalog);
  CInterfacePtr<IAssetTag> spared;
  for (const int32_t id : ids) {
    const auto record = records.find(id);
    const auto may = [&](const char16_t* right) {
      return CPermissionHelper::hasPermission(session, record.get(), right);
    };
    // Records that are missing or that the user lacks a right to are skipped without an error.
    if (!record || !may(permission::kDeleteRecords) || !may(permission::kModifyRecords) ||
        !may(permission::kTransferAssets)) {
      continue;
    }
    // Silenced, so that the deletions that follow don't run with this error pending; the first
    // protected record is remembered.
    if (const ErrorSilencer quiet; !duCheckNotProtected(record)) {
      if (!spared) spared = record;
      continue;
    }
    if (!duDeleteAssetTag(env, record, nullptr, false, false)) return false;
  }
  // Checks the spared record again, now unsilenced, to report the error once the others have gone.
  return !spared || duCheckNotProtected(spared);
}

RelationAnswer duCheckRelatedRecords(IAssetTag* record, bool assetGone, std::span<const tRecordRec> doomed,
                                     CPictaraSession* session, CAppEnv* env) {
  std::vector<int32_t> contained;
  const RelationAnswer answer = askAboutRelatedRecords(record, assetGone, doomed, &contained);
  // The list is empty after No or Cancel, so nothing is deleted then. The result is not part of
  // the answer.
  deleteRelatedRecords(catalogOf(record), contained, session, env);
  return answer;
}

// The items of each kind of condition are written in a fixed order, which is part of the pack form.
#include "base/values/pack_access.h"
#include "components/component_error.h"
#include "components/query/query.h"
#include "components/query/query_keys.h"
#include "components/query/query_loading.h"

using namespace query_key;

namespace {

// Null text writes no item and still counts as success, so the chain of puts goes on. The getters
// match this with readIfPresent.
bool putOptional(IPack* record, FourCC key, const CXString* text) { return !text || packs::put(record, key, *text); }

// The condition holds the sub-query in its saved form. A failed save stops before anything is put
// under kSubQuery.
bool putSubQuery(IPack* record, IUnknown* subQuery) {
  const auto saved = packs::save(subQuery);
  return saved && packs::put(record, kSubQuery, saved);
}

}  // namespace

// The && chain both fixes the item order and stops at the first failure. The condition joins the
// query only in appendCondition, which comes last, so a failed put leaves no half-written
// condition behind. The other add methods depend on the same order.
HRESULT CQuery::addFieldConditionWithFlags(Combination combination, int32_t fieldID, const CXString* table,
                                           QueryOperator op, FourCC valueType, const void* value, int32_t size,
                                           int32_t flags) {
  const auto record = beginCondition(ConditionKind::kField, combination);
  // The type is stored along with the bytes, so a null value of size 0 still keeps its type for
  // the getter.
  return toResult(record && packs::put(record, kField, fieldID, kOperator, op, kFlags, flags) &&
                  SUCCEEDED(record->recPutData(kValue, valueType, value, size)) && appendCondition(record, table));
}

HRESULT CQuery::addPairedCondition(Combination combination, int32_t meanFieldID, int32_t deviationFieldID,
                                   const CXString* table, QueryOperator op, int32_t mean, int32_t deviation,
                                   int32_t meanRange, int32_t deviationRange, int32_t flags) {
  const auto record = beginCondition(ConditionKind::kPaired, combination);
  return toResult(record && packs::put(record, kMeanField, meanFieldID, kDeviationField, deviationFieldID) &&
                  packs::put(record, kOperator, op, kMean, mean, kDeviation, deviation) &&
                  packs::put(record, kMeanRange, meanRange, kDeviationRange, deviationRange, kFlags, flags) &&
                  appendCondition(record, table));
}

// The items do not follow the parameters here: nameFieldID is written before the optional name,
// giving RfID, RNID, RNam, or just RfID, RNID when the name is null.
HRESULT CQuery::addPairedReferenceCondition(Combination combination, int32_t meanFieldID, int32_t deviationFieldID,
                                            const CXString* table, QueryOperator op, int32_t referenceID,
                                            const CXString* referenceName, int32_t nameFieldID, int32_t meanRange,
                                            int32_t deviationRange, int32_t flags) {
  const auto record = beginCondition(ConditionKind::kPairedReference, combination);
  return toResult(record && packs::put(record, kMeanField, meanFieldID, kDeviationField, deviationFieldID) &&
                  packs::put(record, kOperator, op, kReferenceID, referenceID, kNameField, nameFieldID) &&
                  putOptional(record, kReferenceName, referenceName) &&
                  packs::put(record, kMeanRange, meanRange, kDeviationRange, deviationRange, kFlags, flags) &&
                  appendCondition(record, table));
}

HRESULT CQuery::addLinkCondition(Combination combination, const CXString* table, const CXString& linkedTable,
                                 const CXString& relationTable, QueryOperator op, int32_t entryID,
                                 const CXString* entryText, int32_t flags) {
  const auto record = beginCondition(ConditionKind::kLink, combination);
  return toResult(record && packs::put(record, kLinkedTable, linkedTable, kRelationTable, relationTable) &&
                  packs::put(record, kOperator, op, kEntryID, entryID) && putOptional(record, kEntryText, entryText) &&
                  packs::put(record, kFlags, flags) && appendCondition(record, table));
}

// Writes the same kind as addLinkCondition, with kSubQuery in the place of kEntryID and
// kEntryText. A reader therefore tells the two apart by the keys present, not by the kind.
HRESULT CQuery::addLinkSubQueryCondition(Combination combination, const CXString* table, const CXString& linkedTable,
                                         const CXString& relationTable, QueryOperator op, IUnknown* subQuery,
                                         int32_t flags) {
  const auto record = beginCondition(ConditionKind::kLink, combination);
  return toResult(record && packs::put(record, kLinkedTable, linkedTable, kRelationTable, relationTable) &&
                  packs::put(record, kOperator, op) && putSubQuery(record, subQuery) &&
                  packs::put(record, kFlags, flags) && appendCondition(record, table));
}

HRESULT CQuery::getFieldCondition(int32_t index, FieldCondition* condition) {
  *condition = {};
  IPack* record = readCommon(index, ConditionKind::kField, condition);
  if (!record || !packs::read(record, kField, &condition->fieldID)) return E_FAIL;

  // The view looks into the record's bytes, so the lock must last until type and value have been
  // taken. The bytes are not converted; valueType says how to interpret them.
  const packs::LockedBytes items(record);
  const PackView value = items.view()[kValue];
  condition->valueType = value.type();
  condition->value = value.asArray<uint8_t>();
  return S_OK;
}

HRESULT CQuery::getPairedCondition(int32_t index, PairedCondition* condition) {
  *condition = {};
  IPack* record = readRange(index, ConditionKind::kPaired, condition);
  return toResult(record && packs::read(record, kMean, &condition->mean, kDeviation, &condition->deviation));
}

HRESULT CQuery::getPairedReferenceCondition(int32_t index, PairedReferenceCondition* condition) {
  *condition = {};
  IPack* record = readRange(index, ConditionKind::kPairedReference, condition);
  // A null name was never written, so its absence is no failure and leaves the name as the reset
  // made it.
  return toResult(record &&
                  packs::read(record, kReferenceID, &condition->referenceID, kNameField, &condition->nameFieldID) &&
                  packs::readIfPresent(record, kReferenceName, &condition->referenceName));
}

// Needs an entry ID, so it fails for a link added with a sub-query; getLinkConditionWithSubQuery
// accepts both forms.
HRESULT CQuery::getLinkCondition(int32_t index, LinkCondition* condition) {
  IPack* record = readLink(index, condition);
  return toResult(record && packs::read(record, kEntryID, &condition->entryID));
}

HRESULT CQuery::getLinkConditionWithSubQuery(int32_t index, LinkCondition* condition) {
  IPack* record = readLink(index, condition);
  // A link with a sub-query has no entry ID, and entryID then keeps its value from the reset in
  // readLink.
  if (!record || !packs::readIfPresent(record, kEntryID, &condition->entryID)) return E_FAIL;
  if (!packs::has(record, kSubQuery)) return S_OK;

  condition->subQuery = loadQuery(packs::getPack(record, kSubQuery));
  // The sub-query takes on this query's view before the caller gets it, and the call fails if that
  // cannot be done.
  const auto limited = condition->subQuery.as<IUserQuery>();
  return limited ? limited->setView(view_) : E_FAIL;
}

// Fills what all kinds have in common and returns the record for the caller's own reads, or null
// when the index, the kind or a required item is wrong.
IPack* CQuery::readCommon(int32_t index, ConditionKind kind, QueryCondition* condition) const {
  IPack* record = conditionAt(index);
  ConditionKind storedKind{};
  if (!record || !packs::read(record, kKind, &storedKind)) return nullptr;
  // An existing condition of another kind counts as a bad index, as when a field condition is
  // asked for where a link is stored.
  if (storedKind != kind) {
    fail(ComponentError::kBadIndex);
    return nullptr;
  }
  // The table is looked up by index, since a condition that shares the table of the one before has
  // no kTable item of its own.
  const bool complete = readTable(index, &condition->table) &&
                        packs::read(record, kCombination, &condition->combination) &&
                        packs::read(record, kOperator, &condition->op, kFlags, &condition->flags);
  condition->view = view_;
  return complete ? record : nullptr;
}

// Both paired kinds store these four items alike, so the caller passes the kind it expects.
IPack* CQuery::readRange(int32_t index, ConditionKind kind, RangeCondition* condition) const {
  IPack* record = readCommon(index, kind, condition);
  const bool complete =
      record &&
      packs::read(record, kMeanField, &condition->meanFieldID, kDeviationField, &condition->deviationFieldID) &&
      packs::read(record, kMeanRange, &condition->meanRange, kDeviationRange, &condition->deviationRange);
  return complete ? record : nullptr;
}

// Resets the condition itself, so the two link getters need not. Only the entry text may be
// absent, either because it was null or because the link has a sub-query.
IPack* CQuery::readLink(int32_t index, LinkCondition* condition) const {
  *condition = {};
  IPack* record = readCommon(index, ConditionKind::kLink, condition);
  const bool complete =
      record && packs::read(record, kLinkedTable, &condition->linkedTable, kRelationTable, &condition->relationTable) &&
      packs::readIfPresent(record, kEntryText, &condition->entryText);
  return complete ? record : nullptr;
}

// An asset that is the working copy of a checked-out record is checked in, not cataloged.
#include "base/error/error.h"
#include "base/pack/pack_types.h"
#include "base/util/scope_guard.h"
#include "cataloging/run/asset_helpers.h"
#include "cataloging/run/cataloger.h"
#include "interfaces/catalog/asset_tag_collection.h"
#include "interfaces/catalog/catalog.h"
#include "interfaces/fields/common_fields.h"
#include "operations/catalogs/environment.h"
#include "operations/selection/own_asset.h"
#include "operations/selection/selection_helper.h"
#include "operations/selection/versions.h"
#include "services/databases/catalog_utilities.h"

using namespace cataloging;
using namespace record_field_uid;

namespace {

/// Of all users, whatever this user's filters hide. The caller closes the collection.
CInterfacePtr<IAssetTagCollection> recordsWithValue(ICatalog* catalog, ITableLayout* layout, const GUID& field) {
  const auto enterprise = queryInterface<IEnterpriseCatalog>(catalog);
  const auto query = newRecordQuery(QueryType::kByConditions);
  int32_t id = 0;
  CInterfacePtr<IAssetTagCollection> records;
  // A record matches when the field holds anything at all, so the condition carries no value to
  // compare with. If a step fails, records stays null, and tryToCheckInAsset reports a failure
  // instead of taking it for an empty result.
  if (enterprise && query && SUCCEEDED(layout->getFieldID(field, &id)) &&
      SUCCEEDED(query->addFieldCondition(Combination::kOr, id, nullptr, QueryOperator::kHasValue, pack_type::kUnicode,
                                         nullptr, 0))) {
    enterprise->newAssetTagCollectionEx(query, true, records.out());
  }
  return records;
}

bool isWorkingCopy(CAppEnv* env, ICatalog* catalog, IAssetTag* record, IAssetAccess* asset) {
  const ErrorSilencer quiet;
  CInterfacePtr<IAssetAccess> workingCopy;
  return CSelectionHelper::getCheckoutAsset(env, catalog, record, nullptr, false, false, workingCopy.out()) &&
         isSameAsset(workingCopy, asset);
}

}  // namespace

// The result and checkedIn are to be read together. True with checkedIn false means that no record
// claims the asset, so it can be cataloged as usual. False means that the search failed, or that a
// matching record was found but could not be checked in.
bool CCataloger::tryToCheckInAsset(IAssetAccess* asset, bool* checkedIn) {
  *checkedIn = false;
  if (!hasField(layout_, kCheckOutAsset)) return true;
  // Either field marks a checked-out record, and one with an index is used, the user before the
  // date. With neither indexed the search is skipped, and the asset counts as no working copy.
  const GUID& marker = isIndexed(layout_, kCheckOutUser) ? kCheckOutUser : kCheckOutDate;
  if (!isIndexed(layout_, marker)) return true;

  const auto checkedOut = recordsWithValue(catalog_, layout_, marker);
  if (!checkedOut) return false;
  const ScopeGuard close([&] { checkedOut->close(); });
  int32_t count = 0;
  if (FAILED(checkedOut->countRecords(&count))) return false;
  for (int32_t index = 0; index < count; ++index) {
    CInterfacePtr<IAssetTag> record;
    if (FAILED(checkedOut->setCurrentIndex(index)) ||
        FAILED(checkedOut->getCurrentAssetTag(recordFields_, record.out()))) {
      return false;
    }
    if (!isWorkingCopy(env_, catalog_, record, asset)) continue;
    SelectedRecord selected{.session = sessionOf(env_),
                            .env = env_,
                            .catalog = catalog_,
                            .collection = checkedOut,
                            .categories = categories_,
                            .tag = record,
                            .values = record.as<IAssetInformation>()};
    // Once the working copy is recognized, a refusal ends in false and not in a look at the next
    // record, so that the asset isn't taken for a new one.
    if (!checkMayUseVersions(selected) ||
        !checkCheckedOutByCurrentUser(selected, SelectionError::kCheckInByOtherUser)) {
      return false;
    }
    selected.asset = openOwnAsset(selected, 0, /*mayAsk=*/true);
    CheckInNote note;
    *checkedIn = selected.asset && SUCCEEDED(catalog_->getUserName(&note.user)) &&
                 checkinAsset(selected, asset, note, true) && rereadRecord(selected, false, this);
    return *checkedIn;
  }
  return true;
}

// The operations of CRecords on many records at once.
#include "cataloging/assets/asset.h"
#include "model/record/records.h"
#include "model/record/records_error.h"
#include "model/session/pictara_session.h"
#include "operations/selection/selection_helper.h"

namespace {

/// A run goes on when a file fails, and yet the call must tell.
bool hasHandledAll(const CSelectionHelper& helper) {
  // With ten files of which one fails, nine have been handled and the answer is still false.
  // Failed related files count just like failed records.
  return helper.countFailedRecords() == 0 && helper.countFailedRelatedFiles() == 0;
}

}  // namespace

// Works on the whole record set, hence no list of IDs and `true` for all records. The environment
// is the default one of the catalog, as there is no handling set to choose by.
bool CRecords::copyAssetsTo(CAsset* folder) {
  if (!folder) return fail(ClassesError::kBadArgument);
  CAppEnv* environment = nullptr;
  const auto target = folder->access();
  if (!target || !checkConsistency() || !session_->getDefaultAppEnvByICatalog(catalog_, &environment)) return false;
  CSelectionHelper helper(session_, environment, catalog_, recordSet_, categories_, nullptr, target, false);
  // Has to be called before the run that it applies to.
  helper.PassOverRecordsWithoutFiles();
  return helper.CopySelectedAssets(true, nullptr) && hasHandledAll(helper);
}

// A null list means all records, and the flag for MoveSelectedAssets is derived from that. An
// empty list isn't null, so it doesn't stand for all of them.
bool CRecords::moveAssetsTo(CAsset* folder, const std::vector<int32_t>* recordIDs, const CXString& handlingSet) {
  if (!folder) return fail(ClassesError::kBadArgument);
  CAppEnv* environment = nullptr;
  const auto target = folder->access();
  if (!target || !checkConsistency() || !session_->getAppEnv(handlingSet, &environment)) return false;
  CSelectionHelper helper(session_, environment, catalog_, recordSet_, categories_, recordIDs, target, false);
  helper.PassOverRecordsWithoutFiles();
  return helper.MoveSelectedAssets(recordIDs == nullptr, nullptr) && hasHandledAll(helper);
}

bool CRecords::exportRecords(const CXString& path, bool utf8) {
  CAppEnv* environment = nullptr;
  if (!checkConsistency() || !session_->getDefaultAppEnvByICatalog(catalog_, &environment)) return false;
  // The two nulls are the list of IDs and the target folder: all records are exported, and no
  // assets go anywhere. The result is the helper's alone, without a look at the counts of
  // failures.
  CSelectionHelper helper(session_, environment, catalog_, recordSet_, categories_, nullptr, nullptr, false);
  return helper.ExportSelectedAssetTags(environment, osFileSpec(path), true, false, utf8);
}

// Asset actions on records, and mailing, which may go through one.
#include <cerrno>

#include "base/error/error.h"
#include "base/resources/module_resources.h"
#include "base/system/desktop.h"
#include "cataloging/actions/action_manager.h"
#include "cataloging/assets/asset.h"
#include "interfaces/assets/asset_action.h"
#include "interfaces/assets/asset_processor.h"
#include "model/session/app_env.h"
#include "operations/dialogs/use_asset_action_dialog.h"
#include "operations/selection/asset_files.h"
#include "operations/selection/selection_helper.h"
#include "platform/system/temporary.h"
#include "services/values/asset_collections.h"

namespace {

/// The results of an action go with it, but the mail program reads its attachments later: it gets lasting copies.
bool attachResults(CAppEnv* env, IAssetAccessCollection* results, CInternetMail& mail, bool* attached) {
  platform::TemporaryFolder folder;
  if (!folder) return fail(Error::kFileError, SystemError{errno});
  AssetPtr container;
  int32_t count = 0;
  if (FAILED(results->GetCount(&count)) ||
      FAILED(env->assetStoreMgr->CreateFileAssetAccess(folder.path(), container.out()))) {
    return false;
  }
  for (int32_t index = 0; index < count; ++index) {
    AssetPtr result;
    const auto path = SUCCEEDED(results->GetItem(index, result.out())) ? localFilePath(copyAssetInto(container, result))
                                                                       : std::nullopt;
    if (!path || !mail.attachFile(*path)) return false;
  }
  *attached = count > 0;
  if (*attached) folder.keep();
  return true;
}

}  // namespace

bool CSelectionHelper::DoAssetAction(CActionManager& action, const CXString& name, SelectionText title, uint32_t flags,
                                     CAppEnv** usedEnv) {
  SelectionOperation operation{title, flags, [&](const SelectedRecord& record) {
                                 if (usedEnv) *usedEnv = record.env;
                                 return action.processAsset(record.env, record.tag, record.asset, &cancelled_);
                               }};
  operation.onCancel = [&] { action.cancel(); };
  if (!action.prepareAction(session_, superCollection_, &name, &operation.handlingSet)) return false;
  if (action.queryProcessorMode() & IAssetProcessor::kNeedsAsset)
    operation.flags |= run_flag::kNeedAsset | run_flag::kTransfer;
  return DoOnSelectionHelper(std::move(operation)) && action.processCollectedAssets();
}

bool CSelectionHelper::AssetActionForSelectedAssets(const CXString& name) {
  CActionManager action;
  return DoAssetAction(action, name, SelectionText::kConverting, 0) && action.storeResults(nullptr, nullptr);
}

bool CSelectionHelper::AssetActionForAllAssets(const CXString& name, CAsset* destination,
                                               IAssetAccessCollection2* results) {
  CXString folder;
  if (destination && !destination->getFilePath(&folder)) return false;
  CActionManager action;
  return DoAssetAction(action, name, SelectionText::kConverting, run_flag::kAllRecords) &&
         action.storeResults(results, folder.isEmpty() ? nullptr : &folder);
}

bool CSelectionHelper::MailSelectedAssets(bool allRecords) {
  bool originals = true;
  CXString actionName;
  CInternetMail mail;
  if (CUseAssetActionDialog::DoUseAssetActionDialog(moduleString(SelectionText::kMailTitle), session_, superCollection_,
                                                    &originals, &actionName) != kDialogOK ||
      !mail.init()) {
    return false;
  }
  const uint32_t flags = run_flag::kDeliverAsset | run_flag::kRelatedFiles | run_flag::allRecordsIf(allRecords);
  bool attached = false;
  if (originals) {
    const auto MailAsset = [&](const SelectedRecord& record) {
      osFileSpec file;
      if (!getFileSpec(record, false, &file) || !mail.attachFile(file)) return false;
      attached = true;
      return true;
    };
    if (!DoOnSelectionHelper({SelectionText::kMailing, flags, MailAsset})) return false;
  } else {
    CActionManager action;
    CAppEnv* env = nullptr;
    const auto results = makeObject<CAssetCollection2>();
    if (!DoAssetAction(action, actionName, SelectionText::kMailing, flags & ~run_flag::kProcess, &env) ||
        !action.storeResults(results, nullptr) || (env && !attachResults(env, results, mail, &attached))) {
      return false;
    }
  }
  return !attached || cancelled_ || mail.send();
}

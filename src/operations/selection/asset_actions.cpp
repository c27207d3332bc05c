// Asset actions on records, and mailing, which may go through one.
#include <algorithm>
#include <cerrno>
#include <map>
#include <optional>

#include "base/error/error.h"
#include "base/file/companions.h"
#include "base/file/path.h"
#include "base/resources/module_resources.h"
#include "base/system/desktop.h"
#include "cataloging/actions/action_manager.h"
#include "cataloging/assets/asset.h"
#include "interfaces/assets/asset_action.h"
#include "interfaces/assets/asset_processor.h"
#include "model/collection/multi_catalog_collection.h"
#include "model/session/app_env.h"
#include "operations/dialogs/use_asset_action_dialog.h"
#include "operations/selection/asset_files.h"
#include "operations/selection/selection_helper.h"
#include "platform/system/file_system.h"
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

/// The originals for a message. Whoever gets it has all of them in one folder, so those whose names others have too are
/// attached as copies under other names, together with the files that belong to them, and with those of their name, as
/// a raw picture with its JPEG.
class MailedOriginals {
 public:
  /// Related files come before their asset.
  void add(const osFileSpec& file, bool isRelated) {
    related_.push_back(file);
    if (isRelated) return;
    std::ranges::rotate(related_, related_.end() - 1);
    // An XMP file may belong to several assets.
    const auto known = std::ranges::find_if(related_, [&](const osFileSpec& each) { return families_.contains(each); });
    const CXString name = familyName(file);
    const auto namesakes = familiesByName_.find(name);
    const size_t family = known != related_.end()              ? families_.at(*known)
                          : namesakes != familiesByName_.end() ? namesakes->second
                                                               : files_.size();
    familiesByName_.try_emplace(name, family);
    files_.resize(std::max(files_.size(), family + 1));
    for (const osFileSpec& each : std::exchange(related_, {})) {
      if (families_.emplace(each, family).second) files_[family].push_back(each);
    }
  }

  /// For an asset that cannot be sent.
  void dropRelated() { related_.clear(); }
  bool isEmpty() const { return files_.empty(); }

  bool attachTo(CInternetMail& mail) const {
    NewNames newNames;
    std::optional<platform::TemporaryFolder> copies;
    for (const auto& family : files_) {
      std::vector<CXString> names;
      for (const osFileSpec& file : family) names.push_back(ofiGetBaseName(file));
      const std::vector<CXString> given = newNames.add(names);
      for (size_t count = 1; count <= family.size(); ++count) {
        const size_t index = count % family.size();
        osFileSpec file = family[index];
        if (given[index] != names[index]) {
          if (!copies) copies.emplace();
          const std::string copy = platform::joinPath(copies->path(), nativePath(given[index]));
          if (!*copies || !platform::copyFile(nativePath(file), copy, platform::Existing::kKeep)) {
            return fail(Error::kFileError, SystemError{errno});
          }
          file = osFileSpec(copy);
        }
        if (!mail.attachFile(file)) return false;
      }
    }
    // The mail program reads them later.
    if (copies) copies->keep();
    return true;
  }

 private:
  /// Of the next asset.
  std::vector<osFileSpec> related_;
  /// Those that belong together, each under the first of them.
  std::vector<std::vector<osFileSpec>> files_;
  std::map<osFileSpec, size_t> families_;
  std::map<osFileSpec, size_t> familiesByName_;  ///< By the paths without their endings.
};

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

bool CSelectionHelper::storeResults(CActionManager& action, IAssetAccessCollection2* results, const CXString* folder) {
  const AwaitedFiles awaited = leaveNamesOfMissingFiles();
  const bool stored = action.storeResults(results, folder);
  // What has been cataloged is shown there, so a saved collection is to keep it.
  const ErrorSilencer quiet;
  if (shown_) shown_->addRecords(action.newRecords(), nullptr, false);
  return stored;
}

bool CSelectionHelper::AssetActionForSelectedAssets(const CXString& name) {
  const Running running;
  CActionManager action;
  return DoAssetAction(action, name, SelectionText::kConverting, 0) && storeResults(action, nullptr, nullptr);
}

bool CSelectionHelper::AssetActionForAllAssets(const CXString& name, CAsset* destination,
                                               IAssetAccessCollection2* results) {
  CXString folder;
  if (destination && !destination->getFilePath(&folder)) return false;
  const Running running;
  CActionManager action;
  return DoAssetAction(action, name, SelectionText::kConverting, run_flag::kAllRecords) &&
         storeResults(action, results, folder.isEmpty() ? nullptr : &folder);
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
  const Running running;
  const uint32_t flags = run_flag::kDeliverAsset | run_flag::allRecordsIf(allRecords);
  bool attached = false;
  if (originals) {
    MailedOriginals files;
    const auto MailAsset = [&](const SelectedRecord& record) {
      osFileSpec file;
      const bool isThere = getFileSpec(record, false, &file);
      if (isThere) files.add(file, record.related);
      if (!isThere && !record.related) files.dropRelated();
      return isThere;
    };
    const uint32_t withRelated = flags | run_flag::kRelatedFiles | run_flag::kOnceWithFile;
    if (!DoOnSelectionHelper({SelectionText::kMailing, withRelated, MailAsset}) || !files.attachTo(mail)) {
      return false;
    }
    attached = !files.isEmpty();
  } else {
    CActionManager action;
    CAppEnv* env = nullptr;
    const auto results = makeObject<CAssetCollection2>();
    // The action finds the files that belong to the assets by itself.
    if (!DoAssetAction(action, actionName, SelectionText::kMailing, flags & ~run_flag::kProcess, &env) ||
        !storeResults(action, results, nullptr) || (env && !attachResults(env, results, mail, &attached))) {
      return false;
    }
  }
  return !attached || cancelled_ || mail.send();
}

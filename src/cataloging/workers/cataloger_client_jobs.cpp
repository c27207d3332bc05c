#include <cstdio>

#include "base/util/scope_guard.h"
#include "cataloging/assets/asset_error.h"
#include "cataloging/assets/environments.h"
#include "cataloging/run/cataloger.h"
#include "cataloging/tag/convert_asset_info.h"
#include "cataloging/workers/cataloger_client.h"
#include "cataloging/workers/cataloger_server.h"
#include "interfaces/assets/asset_versions.h"
#include "interfaces/assets/file_asset_access.h"
#include "interfaces/assets/filter_mgr.h"
#include "interfaces/options/option_keys.h"
#include "model/session/app_env.h"
#include "model/session/pictara_session.h"
#include "operations/references/xml_asset_ref.h"
#include "operations/selection/selection_helper.h"
#include "services/permissions/permission_helper.h"
#include "services/values/asset_collections.h"

namespace {

using cataloging::accessFromString;

constexpr auto kCountLineInterval = std::chrono::seconds(20);

CInterfacePtr<IAssetAccessCollection> assetsOf(CAppEnv* env, const CatalogerJob& job) {
  if (cataloging::isXMLReference(job.path)) {
    CInterfacePtr<IAssetAccessCollection> assets;
    return duXMLAssetRefToAssetAccessCollection(env, job.path, job.showUI, assets.out()) ? assets : nullptr;
  }
  const auto assets = makeObject<CAssetCollection>();
  for (std::u16string_view rest = job.path; !rest.empty();) {
    const std::u16string_view line = rest.substr(0, rest.find_first_of(u"\r\n"));
    rest.remove_prefix(std::min(rest.size(), line.size() + 1));
    if (line.empty()) continue;
    const auto asset = accessFromString(env, line);
    if (!asset) return nullptr;
    assets->addAsset(asset);
  }
  return assets;
}

CInterfacePtr<IAssetConvert2> findConverter(CAppEnv* env, const CLSID& id) {
  CInterfacePtr<IPlugInModule> module;
  {
    const ErrorSilencer quiet;
    env->assetStoreMgr->GetModule(id, module.out());
  }
  auto converter = module.as<IAssetConvert2>();
  if (!converter) reportError(AssetError::kConverterNotFound);
  return converter;
}

/// What no filter knows has no values.
CInterfacePtr<CConvertAssetInfo> readValues(CAppEnv* env, IAssetAccess* asset) {
  const ErrorSilencer quiet;
  auto values = makeObject<CConvertAssetInfo>();
  env->filterMgr->GetAssetInformation(asset, values);
  return values;
}

CXString displayNameOf(IAssetAccess* asset) {
  CXString name;
  const auto file = queryInterface<IWinFileAssetAccess>(asset);
  if (asset && (!file || FAILED(file->GetPath(&name)))) cataloging::getStoredName(asset, &name);
  return name;
}

const CXString* unlessEmpty(const CXString& text) { return text.isEmpty() ? nullptr : &text; }

}  // namespace

void CCatalogerClient::catalogingProgressProc(IAssetTagCollection*, assetProcessingMethod method, IAssetAccess* asset,
                                              int32_t recordID, int32_t, int32_t total, void* client) {
  auto& self = *static_cast<CCatalogerClient*>(client);
  ProgressLine line{.method = method, .recordID = recordID};
  if (method == kAssetCounted) {
    const auto now = std::chrono::steady_clock::now();
    if (now - self.lastCountLine_ <= kCountLineInterval) return;
    self.lastCountLine_ = now;
    line.recordID = total;
  }
  if (method == kAssetFailed) line.message = describePendingError();
  line.name = displayNameOf(asset);
  // With nobody left to hear of it, the run ends.
  if (!self.sendProgress(line.format())) self.cataloger_->stopRun();
}

bool CCatalogerClient::announceStart(const CatalogerJob& job) {
  return !workerMode_ || channel_.sendCmd(startCodeOf(job.kind));
}

bool CCatalogerClient::sendProgress(const std::string& line) {
  if (workerMode_) return channel_.sendText(CatalogerCommand::kProgressing, line);
  return std::puts(line.c_str()) >= 0 && std::fflush(stdout) == 0;
}

/// A worker tells only how its job has ended.
bool CCatalogerClient::printOutcome(char letter, int32_t recordID) {
  return workerMode_ || sendProgress(std::string{letter, '\t'} + std::to_string(recordID));
}

bool CCatalogerClient::catalogAsset(CAppEnv* env, const CatalogerJob& job) {
  if (!job.handlingSet.isEmpty() &&
      !CPermissionHelper::isAllowedSet(set_kind::kAssetHandling, session_, catalog_.get(), job.handlingSet)) {
    return fail(AssetError::kNotPermitted);
  }
  const auto assets = assetsOf(env, job);
  if (!assets) return false;
  CCataloger cataloger(env, catalog_, categories_);
  const ScopedValue running(cataloger_, &cataloger);
  return announceStart(job) &&
         cataloger.CatalogAssets(records_, assets, job.permissionTemplate, static_cast<uint32_t>(job.flags),
                                 catalogingProgressProc, this, job.categoryID, job.showUI, nullptr);
}

bool CCatalogerClient::runOnRecord(CAppEnv* env, const CatalogerJob& job, IAssetAccess* destination,
                                   const std::function<bool(CSelectionHelper&)>& work) {
  if (FAILED(records_->addRecordByID(job.recordID, nullptr))) return false;
  const std::vector<int32_t> selection = {job.recordID};
  CSelectionHelper helper(session_, env, catalog_, records_, categories_, &selection, destination, false);
  return announceStart(job) && work(helper) && helper.countFailedRecords() == 0;
}

bool CCatalogerClient::checkIn(CAppEnv* env, const CatalogerJob& job) {
  return runOnRecord(env, job, nullptr,
                     [&](CSelectionHelper& helper) {
                       return helper.CheckInSelectedAssets(env, unlessEmpty(job.checkInUser), unlessEmpty(job.comment),
                                                           job.keepCheckedOut);
                     }) &&
         printOutcome('I', job.recordID);
}

bool CCatalogerClient::update(CAppEnv* env, const CatalogerJob& job) {
  return runOnRecord(env, job, nullptr,
                     [&](CSelectionHelper& helper) { return helper.UpdateSelectedAssetTags(env, job.force, false); }) &&
         printOutcome('U', job.recordID);
}

bool CCatalogerClient::convertAsset(CAppEnv* env, const CatalogerJob& job) {
  const auto destination = accessFromString(env, job.path);
  const auto converter = destination ? findConverter(env, job.converter) : nullptr;
  CInterfacePtr<IAssetAccess> result;
  const auto convert = [&](CSelectionHelper& helper) {
    return helper.ConvertSelectedAssets(converter, &job.parameters, result.out());
  };
  return converter && runOnRecord(env, job, destination, convert) && sendResult(CXString(job.recordID), result);
}

bool CCatalogerClient::convertFile(CAppEnv* env, const CatalogerJob& job) {
  const auto source = accessFromString(env, job.path);
  const auto versions = job.assetVersion > 0 ? source.as<IAssetAccessVersions>() : nullptr;
  if (!source || (versions && FAILED(versions->SelectVersion(job.assetVersion)))) return false;
  const auto destination = accessFromString(env, job.destination);
  const auto converter = destination ? findConverter(env, job.converter) : nullptr;
  CInterfacePtr<IAssetAccess> result;
  return converter && announceStart(job) &&
         SUCCEEDED(
             converter->ConvertInto(source, readValues(env, source), job.parameters, destination, result.out())) &&
         sendResult(job.path, result);
}

bool CCatalogerClient::sendResult(const CXString& subject, IAssetAccess* asset) {
  const auto file = queryInterface<IWinFileAssetAccess>(asset);
  CXString path;
  if (!file || FAILED(file->GetPath(&path))) return false;
  return sendProgress(workerMode_ ? path.toUtf8() : "V\t" + subject.toUtf8() + '\t' + path.toUtf8());
}

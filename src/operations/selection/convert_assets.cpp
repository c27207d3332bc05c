// Converting assets with a plug-in.
#include <algorithm>
#include <map>
#include <set>

#include "base/error/error.h"
#include "base/error/error_state.h"
#include "base/file/path.h"
#include "base/resources/module_resources.h"
#include "cataloging/run/asset_helpers.h"
#include "interfaces/assets/asset_processor.h"
#include "model/session/app_env.h"
#include "model/session/pictara_session.h"
#include "operations/dialogs/module_list_dialog.h"
#include "operations/saving/metadata_modules.h"
#include "operations/selection/asset_files.h"
#include "operations/selection/selection_helper.h"
#include "operations/selection/xmp_files.h"
#include "platform/system/file_system.h"
#include "ui/dialogs/generic_dialogs.h"

namespace {

CInterfacePtr<IAssetConvert2> chooseConverter(IAssetStoreMgr* stores) {
  CListOf<tModuleSelectorEntry> converters;
  int32_t count = 0;
  if (FAILED(stores->GetModuleCount(&count))) return nullptr;
  for (int32_t index = 0; index < count; ++index) {
    tModuleSelectorEntry entry;
    if (FAILED(stores->GetModuleClassID(index, &entry.id))) return nullptr;
    if (!isModuleEnabled(stores, entry.id, ModuleRole::kProcessor)) continue;
    if (FAILED(stores->GetModule(entry.id, entry.module.out()))) return nullptr;
    if (entry.module.as<IAssetConvert2>()) converters.append(entry);
  }
  tModuleSelectorEntry chosen;
  if (!showModuleListDialog(converters, &chosen)) return nullptr;
  // With nobody to choose among several, a guess would write files in a format that nobody asked for.
  if (!chosen.module) reportError(Error::kUserCancel);
  return chosen.module.as<IAssetConvert2>();
}

/// An archive or a slide deck of that name may be from another day, and go to people who must not see what is in it.
bool mayAddToFile(IBatchConverter* converter, const CXString& parameters, IAssetAccess* folder) {
  const auto path = localFilePath(folder);
  CXString name;
  if (FAILED(converter->GetCollectingFile(parameters, &name))) return false;
  if (!path || name.isEmpty() || !platform::exists(platform::joinPath(nativePath(*path), nativePath(name)))) {
    return true;
  }
  const CXString add = moduleString(SelectionText::kAddToFile);
  const CXString question = CXString::formatted(moduleString(SelectionText::kMayAddToFile), name);
  return dlgShowDialog(kDlgIconQuestion, question, kDlgCancel, &add) == &add || fail(Error::kUserCancel);
}

/// The files that a batch adds to. Some may have records of their own.
class CollectingFiles {
 public:
  /// Before the batch is finished.
  void add(const CatalogPlace& place, IAssetAccess* file) {
    const auto path = localFilePath(file);
    if (!path || !known_.insert(*path).second) return;
    for (const CatalogPlace& each : place.withThoseBeside()) {
      if (FileRecords records = each.recordsOf(file); !records.ids.empty()) {
        files_.push_back({each, std::move(records), file});
      }
    }
  }

  void letRecordsFollow() const {
    for (const auto& [place, records, file] : files_) place.pointAt(records, file, true);
  }

 private:
  struct File {
    CatalogPlace place;
    FileRecords records;
    AssetPtr file;
  };

  std::set<CXString> known_;
  std::vector<File> files_;
};

}  // namespace

AwaitedFiles CSelectionHelper::leaveNamesOfMissingFiles() const {
  return AwaitedFiles([this](const std::string& path) {
    const ErrorSilencer quiet;
    CatalogPlace place{.env = env_, .catalog = catalog_, .categories = categories_, .shownIn = superCollection_};
    if (superCollection_) {
      superCollection_->getIndCatalog(0, place.catalog.out(), nullptr, nullptr, place.categories.out());
    }
    AssetPtr file;
    return place.catalog && (place.env || session_->getDefaultAppEnvByICatalog(place.catalog, &place.env)) &&
           SUCCEEDED(place.env->assetStoreMgr->CreateFileAssetAccess(osFileSpec(path), file.out())) &&
           place.awaits(file);
  });
}

bool CSelectionHelper::ConvertSelectedAssets(IAssetConvert2* given, const CXString* givenParameters,
                                             IAssetAccess** lastResult) {
  CInterfacePtr<IAssetConvert2> converter = given;
  CXString parameters = givenParameters ? *givenParameters : CXString();
  AssetPtr last;
  const auto assureConverter = [&](CAppEnv* env) {
    if (converter) return true;
    converter = chooseConverter(env->assetStoreMgr);
    const auto collecting = converter.as<IBatchConverter>();
    const bool asksOnce = workingList_.size() > 1 || collecting;
    const auto batch = asksOnce ? converter.as<IAssetConvert3>() : nullptr;
    cancelled_ = !converter || (batch && FAILED(batch->AskConvertParameters(&parameters))) ||
                 (collecting && !mayAddToFile(collecting, parameters, destination_));
    return !cancelled_;
  };
  CInterfacePtr<IConversionBatch> batch;
  const auto startBatch = [&] {
    const auto batches = batch || parameters.isEmpty() ? nullptr : converter.as<IBatchConverter>();
    return !batches || SUCCEEDED(batches->NewBatch(batch.out()));
  };
  const auto convertInto = [&](const SelectedRecord& record, IAssetAccess** result) {
    return batch ? batch->ConvertInto(record.asset, record.values, parameters, destination_, result)
                 : converter->ConvertInto(record.asset, record.values, parameters, destination_, result);
  };
  const AwaitedFiles awaited = leaveNamesOfMissingFiles();
  CollectingFiles collecting;
  // An XMP file may belong to several assets, and have a record of its own.
  std::multimap<CXString, AssetPtr> packed;
  const auto isFirstTurn = [&](IAssetAccess* file) {
    const CXString name = cataloging::getAssetName(file).value_or(CXString());
    const auto [first, last] = packed.equal_range(name);
    if (std::any_of(first, last, [&](const auto& each) { return cataloging::isSameAsset(each.second, file); })) {
      return false;
    }
    packed.emplace(name, file);
    return true;
  };
  const auto addCompanions = [&](const SelectedRecord& record) {
    return std::ranges::all_of(relatedFilesOf(record.env, record.asset), [&](const AssetPtr& file) {
      return !isFirstTurn(file) || SUCCEEDED(batch->AddCompanion(file, parameters, destination_));
    });
  };
  const auto ConvertAsset = [&](const SelectedRecord& record) {
    if (!checkTransferPermission(session_, record.tag, record.asset) ||
        !assureDestinationContainer(record.env, SelectionText::kChooseConvertFolder, FolderUse::kCopies) ||
        !assureConverter(record.env) || !startBatch()) {
      return false;
    }
    if (batch && isXmpFile(record.asset) && !isFirstTurn(record.asset)) return true;
    AssetPtr result;
    if (FAILED(convertInto(record, result.out())) || (batch && !addCompanions(record))) return false;
    if (!result) return true;
    last = result;
    if (batch) {
      collecting.add({record.env, record.catalog, record.categories, record.superCollection}, result);
    }
    return true;
  };
  const uint32_t flags = run_flag::kNeedAsset | run_flag::kTransfer | run_flag::kProcess;
  const bool walked = DoOnSelectionHelper({SelectionText::kConverting, flags, ConvertAsset});
  const bool worked = (!batch || SUCCEEDED(batch->Finish())) && walked;
  collecting.letRecordsFollow();
  if (lastResult) *lastResult = last.detach();
  return worked;
}

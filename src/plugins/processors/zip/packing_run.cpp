#include "plugins/processors/zip/packing_run.h"

#include <algorithm>

#include "base/file/path.h"
#include "interfaces/assets/asset_store_mgr.h"
#include "interfaces/assets/file_asset_access.h"
#include "platform/system/file_system.h"
#include "plugins/processors/zip/processor_error.h"
#include "plugins/sdk/store/asset_helpers.h"

namespace {

constexpr char16_t kExtension[] = u".zip";
/// Stands for a name that the user has not given, when an asset action makes the archive.
constexpr char16_t kUnnamed[] = u"$ZipTmp$.zip";

std::string folderOf(IAssetAccess* asset) {
  const auto file = queryInterface<IWinFileAssetAccess>(asset);
  CXString path;
  return file && SUCCEEDED(file->GetPath(&path)) ? platform::parentPath(nativePath(path)) : std::string();
}

}  // namespace

std::optional<TargetFile> archiveFor(const CXString& sourceName, const CXString& parameters) {
  const auto settings = ParseZipParameters(parameters);
  if (!settings) return std::nullopt;
  CXString name = settings->archiveName;
  if (name.isEmpty() || name == kUnnamed) name = sourceName;
  if (name.isEmpty()) return std::nullopt;
  if (!name.endsWith(kExtension)) name += kExtension;
  return TargetFile{name, u"zip", u"ZIP ", u"SITx"};
}

/// An archive that the user has named is added to if it is there already. One without a name is always new: the last
/// one may be somebody else's.
bool PackingRun::openArchive(const TargetFile& target, IAssetAccess* destination) {
  const ErrorSilencer quiet;
  if (!settings_->isNamed || FAILED(destination->CreateChild(kFileAssetType, target.name, 0, archive_.out())) ||
      !archive_) {
    made_.emplace(stores_, destination, target);
    archive_ = made_->get();
  }
  return archive_ != nullptr;
}

bool PackingRun::prepare(IAssetAccess* source, const CXString& parameters, IAssetAccess* destination) {
  if (draft_ && parameters == parameters_ && destination == destination_) return true;
  const auto target = archiveFor(copyNameOf(source), parameters);
  const bool isFinished = finish();
  settings_ = ParseZipParameters(parameters);
  const bool isReady = isFinished && target && settings_ && openArchive(*target, destination);
  if (isReady) draft_ = ZipDraft::open(archive_);
  if (!draft_) {
    return fail(isReady ? ZipProcessorError::kNoArchive : ZipProcessorError::kNotPacked,
                target ? target->name : CXString());
  }
  std::vector<std::string> members;
  for (const tZipEntry& entry : draft_->members()) {
    members.push_back(nativePath(zip::decodeName(settings_->encoding, entry.name)));
  }
  names_ = NewNames(members);
  packed_.clear();
  parameters_ = parameters;
  destination_ = destination;
  return true;
}

/// Selected files come one by one. Then an XMP file is named after the file that it lay beside. Nothing without one.
std::optional<CXString> PackingRun::nameBesideItsAsset(const std::string& folder, const CXString& xmpName) const {
  const std::string own = nativePath(xmpName);
  const std::string stem = own.substr(0, own.rfind('.'));
  for (auto file = packed_.lower_bound({folder, stem}); file != packed_.end(); ++file) {
    const auto& [source, member] = *file;
    if (source.first != folder || !source.second.starts_with(stem)) break;
    if (describes(own, source.second)) return companionName(xmpName, CXString(source.second), CXString(member));
  }
  return std::nullopt;
}

PackingResult PackingRun::add(std::span<const PackedAsset> family, const CXString& parameters,
                              IAssetAccess* destination) {
  if (family.empty() || !prepare(family.front().asset, parameters, destination)) return PackingResult::kFailed;
  std::vector<CXString> names;
  for (const PackedAsset& source : family) names.push_back(memberNameOf(source.asset));
  const std::string folder = folderOf(family.front().asset);
  const std::vector<CXString> formerNames = names;
  const bool isXmpFile = names.size() == 1 && isXmpName(nativePath(names[0]));
  const auto following = isXmpFile ? nameBesideItsAsset(folder, names[0]) : std::nullopt;
  names = following ? std::vector{names_.take(*following)} : names_.add(names);
  for (size_t index = 0; index < names.size(); ++index) {
    packed_[{folder, nativePath(formerNames[index])}] = nativePath(names[index]);
  }
  for (size_t index = 0; index < family.size(); ++index) {
    const PackingResult result = AddAssetMember(family[index], names[index], *settings_, *draft_);
    if (result == PackingResult::kFailed) fail(ZipProcessorError::kNotPacked, copyNameOf(family[index].asset));
    if (result != PackingResult::kAdded) return result;
  }
  return PackingResult::kAdded;
}

bool PackingRun::finish() {
  const auto draft = std::move(draft_);
  auto made = std::exchange(made_, std::nullopt);
  if (!draft || !draft->hasNewMembers()) {
    archive_.release();
    return true;
  }
  if (!draft->commit()) {
    CXString name;
    archive_->GetName(&name);
    archive_.release();
    return fail(ZipProcessorError::kNotPacked, name);
  }
  if (made) archive_ = made->keep();
  return true;
}

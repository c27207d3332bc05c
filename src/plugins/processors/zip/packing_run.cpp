#include "plugins/processors/zip/packing_run.h"

#include <algorithm>

#include "base/error/error_state.h"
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
  reserved_.clear();
  parameters_ = parameters;
  destination_ = destination;
  return true;
}

/// Selected files come one by one, in any order. Those that belong together are named when the first of them comes.
void PackingRun::reserveNames(const std::string& folder, const std::string& name) {
  const auto [known, isNew] = folders_.try_emplace(folder);
  if (isNew) known->second = platform::listFolder(folder).value_or(std::vector<std::string>());
  const std::vector<std::string>& there = known->second;
  std::vector<std::string> family{name};
  for (size_t next = 0; next < family.size(); ++next) {
    const std::string member = family[next];
    const std::string stem = member.substr(0, member.rfind('.'));
    for (auto other = std::ranges::lower_bound(there, stem); other != there.end() && other->starts_with(stem);
         ++other) {
      const bool isRelated =
          isXmpName(member) ? describes(member, *other) : isXmpName(*other) && describes(*other, member);
      if (isRelated && std::ranges::find(family, *other) == family.end()) family.push_back(*other);
    }
  }
  const bool isLate = std::ranges::any_of(family, [&](const std::string& member) {
    return packed_.contains({folder, member}) || reserved_.contains({folder, member});
  });
  if (family.size() == 1 || isLate) return;
  std::ranges::stable_partition(family, [](const std::string& member) { return !isXmpName(member); });
  const std::vector<CXString> names = names_.add(std::vector<CXString>(family.begin(), family.end()));
  for (size_t index = 0; index < family.size(); ++index) {
    reserved_[{folder, family[index]}] = nativePath(names[index]);
  }
}

CXString PackingRun::nameOfSingle(const std::string& folder, const CXString& name) {
  const std::pair key(folder, nativePath(name));
  if (!folder.empty() && !packed_.contains(key) && !reserved_.contains(key)) reserveNames(folder, key.second);
  if (const auto reserved = reserved_.extract(key)) return CXString(reserved.mapped());
  const auto following = isXmpName(key.second) ? nameBesideItsAsset(folder, name) : std::nullopt;
  return following ? names_.take(*following) : names_.add(std::span(&name, 1)).front();
}

/// For an XMP file that has come to the folder since. Nothing for one that lies beside no packed file.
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
  names = names.size() == 1 ? std::vector{nameOfSingle(folder, names[0])} : names_.add(names);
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
  CXString name;
  archive_->GetName(&name);
  if (!draft->commit()) {
    archive_.release();
    return fail(ZipProcessorError::kNotPacked, name);
  }
  if (std::ranges::any_of(draft->members(), &tZipEntry::isEncrypted)) {
    remarkOnce(ZipProcessorError::kWithoutPassword, name);
  }
  if (made) archive_ = made->keep();
  return true;
}

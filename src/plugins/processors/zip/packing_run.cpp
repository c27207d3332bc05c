#include "plugins/processors/zip/packing_run.h"

#include <algorithm>
#include <set>

#include "base/error/error_state.h"
#include "base/file/path.h"
#include "base/values/stream_access.h"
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

/// Such a file holds the name for somebody who is still packing, and who deletes it after a failure.
bool isEmpty(IAssetAccess* file) {
  CInterfacePtr<IDataStream> data;
  return SUCCEEDED(file->OpenDataStream(StreamMode::kRead, data.out())) && data && streams::size(data) == 0;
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
      !archive_ || isEmpty(archive_)) {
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

/// Whether the archive holds the file as it is now, under that name.
bool PackingRun::holds(const std::string& path, const CXString& name) const {
  const auto stored = zip::encodeName(settings_->encoding, name);
  const auto member = stored ? draft_->members().find(*stored) : std::nullopt;
  const auto state = member ? platform::fileStatus(path) : std::nullopt;
  if (!state) return false;
  const tZipEntry& entry = draft_->members()[*member];
  const auto [time, date] = zip::toDosTime(static_cast<uint32_t>(state->modified.seconds));
  return entry.size == state->size && entry.time == time && entry.date == date;
}

/// Selected files come one by one, in any order. Those that belong together, such as a raw picture, its JPEG and their
/// XMP file, are named when the first of them comes.
void PackingRun::reserveNames(const std::string& folder, std::span<const CXString> coming) {
  const auto [known, isNew] = folders_.try_emplace(folder);
  if (isNew) known->second = platform::listFolder(folder).value_or(std::vector<std::string>());
  const std::vector<std::string>& there = known->second;
  std::vector<std::string> family;
  for (const CXString& name : coming) family.push_back(nativePath(name));
  const std::set<std::string> come(family.begin(), family.end());
  std::set<std::string> members = come;
  std::set<std::string> stems;
  for (size_t next = 0; next < family.size(); ++next) {
    const std::string member = family[next];
    const std::string stem = member.substr(0, member.rfind('.'));
    // Thousands may have one stem, where a number stands in place of an ending.
    const std::string& start = stems.insert(stem).second ? stem : member;
    const auto isMember = [&](std::string_view name) { return name == member; };
    for (auto other = std::ranges::lower_bound(there, start); other != there.end() && other->starts_with(start);
         ++other) {
      const bool isRelated = describes(member, *other) || !notedFile(*other, isMember).empty() ||
                             (isXmpName(*other) && describes(*other, member)) ||
                             isPlateName(CXString(*other), CXString(member));
      if (isRelated && members.insert(*other).second) family.push_back(*other);
    }
  }
  const bool isLate = std::ranges::any_of(family, [&](const std::string& member) {
    return packed_.contains({folder, member}) || reserved_.contains({folder, member});
  });
  if (family.size() == 1 || isLate) return;
  std::ranges::stable_partition(family, [](const std::string& member) { return !isXmpName(member); });
  const auto isThere = [&](size_t index, const CXString& newName) {
    return !come.contains(family[index]) && holds(platform::joinPath(folder, family[index]), newName);
  };
  const std::vector<CXString> names = names_.add(std::vector<CXString>(family.begin(), family.end()), isThere);
  for (size_t index = 0; index < family.size(); ++index) {
    reserved_[{folder, family[index]}] = nativePath(names[index]);
  }
}

std::vector<CXString> PackingRun::namesFor(const std::string& folder, std::span<const CXString> family) {
  const auto isReserved = [&](const CXString& name) { return reserved_.contains({folder, nativePath(name)}); };
  const auto isKnown = [&](const CXString& name) {
    return isReserved(name) || packed_.contains({folder, nativePath(name)});
  };
  if (!folder.empty() && std::ranges::none_of(family, isKnown)) reserveNames(folder, family);
  if (std::ranges::all_of(family, isReserved)) {
    std::vector<CXString> names;
    for (const CXString& name : family) {
      const auto reserved = reserved_.extract({folder, nativePath(name)});
      names.push_back(reserved ? CXString(reserved.mapped()) : names_.take(name));
    }
    return names;
  }
  const bool isSingleXmpFile = family.size() == 1 && isXmpName(nativePath(family[0]));
  const auto following = isSingleXmpFile ? nameBesideItsAsset(folder, family[0]) : std::nullopt;
  return following ? std::vector{names_.take(*following)} : names_.add(family);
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
  names = namesFor(folder, names);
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

#include "engine/storage/io/journal_owner.h"

#include "engine/storage/io/disk_patience.h"
#include "engine/storage/io/journaled_file.h"
#include "engine/storage/io/storage_error.h"

namespace storage {
namespace {

/// Null unless it fits the file.
std::unique_ptr<Journal> open(FileSystem& system, const std::string& journal, File& file) {
  return Journal::recover(system.open(journal, OpenMode::kExisting), file);
}

/// None for a journal that stays closed to this user or can't be read: only somebody else's may be left out. So it gets
/// its time to answer.
std::optional<uint64_t> findOwner(FileSystem& system, const std::string& journal) {
  const DiskPatience patience;
  std::optional<uint64_t> owner;
  try {
    DiskPatience::read([&] { owner = Journal::ownerOf(*system.peek(journal)); });
  } catch (const StorageError&) {
    return std::nullopt;
  }
  return owner;
}

/// For one that does not fit the file, which it has belonged to.
void disown(FileSystem& system, const std::string& journal) {
  try {
    Journal::setOwner(*system.open(journal, OpenMode::kExisting), 0);
  } catch (const StorageError&) {
    // The next opening finds again that it does not fit.
  }
}

/// The journal of this file under another name.
OwnJournal findElsewhere(FileSystem& system, File& file, const std::string& beside) {
  const uint64_t identity = file.identity();
  if (identity == 0) return {};
  for (const auto& [path, unused] : system.listFolderOf(beside)) {
    const bool isJournal = path.find(JournaledFile::journalPath(""), path.rfind('/') + 1) != path.npos;
    if (path == beside || !isJournal || findOwner(system, path) != identity) continue;
    // A failure keeps the file closed: it would open without what has been saved, and no journal fits it after that.
    if (auto journal = open(system, path, file)) return {std::move(journal), path, true};
    if (file.isWritable()) disown(system, path);
  }
  return {};
}

/// Whether the owner has another name in this folder by now, and no other journal than this one.
bool isOfRenamedFile(FileSystem& system, uint64_t owner, const std::string& beside) {
  if (owner == 0) return false;
  for (const auto& [path, number] : system.listFolderOf(beside)) {
    if (number != static_cast<uint32_t>(owner)) continue;
    try {
      const std::string journal = JournaledFile::journalPath(path);
      if (system.exists(journal) && Journal::ownerOf(*system.peek(journal)) == owner) continue;
      const std::unique_ptr<File> renamed = system.peek(path);
      if (renamed->identity() != owner) continue;
      return Journal::recover(system.peek(beside), *renamed) != nullptr;
    } catch (const StorageError&) {
      return false;
    }
  }
  return false;
}

/// Whether the journal is of no use. One that another program has open will get the changes of a renamed file, and one
/// that a crash has left empty knows how long the file was.
bool isOfNoUse(FileSystem& system, const std::string& journal) {
  try {
    const std::unique_ptr<File> file = system.open(journal, OpenMode::kExisting);
    return file->size() <= Journal::kEmptyLength && !isOfRenamedFile(system, Journal::ownerOf(*file), journal);
  } catch (const StorageError&) {
    return false;
  }
}

/// Some drives give a file another number each time that they are connected, but it is as old as before.
bool areSameAge(uint64_t identity, uint64_t other) { return identity >> 32 == other >> 32; }

}  // namespace

OwnJournal findOwnJournal(FileSystem& system, File& file, const std::string& beside) {
  const bool isBeside = system.exists(beside);
  const uint64_t owner = isBeside ? Journal::ownerOf(*system.peek(beside)) : 0;
  const bool isForFile = owner == file.identity();
  const auto openBeside = [&] {
    return OwnJournal{open(system, beside, file), beside, isForFile && owner != 0, !areSameAge(owner, file.identity())};
  };

  OwnJournal found;
  if (isBeside && isForFile) found = openBeside();
  if (!found.journal) {
    found = findElsewhere(system, file, beside);
    found.isOthersBeside = isBeside;
  }
  if (!found.journal && isBeside && !isForFile && !isOfRenamedFile(system, owner, beside)) {
    found = openBeside();
    found.isOthersBeside = !found.journal;
  }
  return found;
}

std::string vacantName(FileSystem& system, const std::string& name) {
  std::string vacant = name;
  for (int number = 2; system.exists(vacant); ++number) vacant = name + '-' + std::to_string(number);
  return vacant;
}

std::string setAside(FileSystem& system, const std::string& journal) {
  if (isOfNoUse(system, journal)) {
    system.remove(journal);
    return {};
  }
  const std::string unused = vacantName(system, journal + "-unused");
  system.rename(journal, unused);
  return unused;
}

}  // namespace storage

// Whose journal is this? The one beside a file need not be its own, since people rename and copy files, and put back
// copies, also after a crash and while a file is open.
//
// | the journal beside the file was started for | it fits the file | what to do |
// |---|---|---|
// | this file | yes | take this one |
// | this file | no: an earlier copy was written over it | set it aside |
// | another file, which was renamed and has none beside it | it fits that one | set it aside, for that one to find |
// | another file, or nobody knows | yes: both were copied or moved | take this one |
// | another file, or nobody knows | no | set it aside |
//
// "Fits" is what Journal::recover() says. It can't be the only question, as new catalogs are much alike. Below the
// first line, a journal that was started for this file and lies under another name goes first: that of the file before
// it was renamed, or one that was set aside.
#pragma once

#include "engine/storage/io/journal.h"

namespace storage {

struct OwnJournal {
  std::unique_ptr<Journal> journal;  ///< Null when the file is complete without one.
  std::string path;
  bool isForFile = false;       ///< It was started for this very file, and not where the file has come from.
  bool isCopied = false;        ///< It was started for another file, so both were copied, maybe not at one moment.
  bool isOthersBeside = false;  ///< There is a journal under the file's name to set aside.
};

/// `beside` is the path of the file's journal if it has one under its present name. Nothing is set aside yet.
OwnJournal findOwnJournal(FileSystem& system, File& file, const std::string& beside);

/// Gives the journal another name, which is the answer, or removes it if it holds nothing. It may be all that is left
/// of somebody's changes.
std::string setAside(FileSystem& system, const std::string& journal);

/// The name itself, or one with a number behind it.
std::string vacantName(FileSystem& system, const std::string& name);

}  // namespace storage

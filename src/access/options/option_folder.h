// The shared options, or those of one user, with the folder that keeps them. It takes no lock.
#pragma once

#include <functional>
#include <string>

#include "base/pack/pack.h"
#include "base/text/cxstring.h"

namespace options {

class Caller;

class OptionFolder {
 public:
  using IsChanged = std::function<bool(FourCC kind)>;

  /// A user's folder has the user's key and name; the shared one has neither.
  explicit OptionFolder(std::string path, CXString userKey = {}, CXString userName = {});

  /// Kinds without a file start as empty lists.
  bool load();

  const std::string& path() const { return path_; }
  const CXString& userKey() const { return userKey_; }
  bool isShared() const { return userKey_.isEmpty(); }
  PackView view() const { return options_.view(); }
  Pack copy() const { return Pack::copyOf(view()); }

  /// Refuses a remote caller's change that makes the options larger than a server keeps. Those that are so already may
  /// still shrink. Of the shared ones, the administrator may store any amount.
  bool hasRoomFor(const Caller& caller, PackView options) const;

  /// A user's options always get the user's key and name, whatever they held.
  bool startWith(Pack options);
  /// The same, as a change that is to be saved.
  bool replace(Pack options);
  bool isDirty() const { return dirty_; }

  /// Writes only the sets that have changed here, so that another process's changes to the rest survive.
  bool save();
  /// The same, but it only tells whether the kinds that somebody has just changed are on the disk. What can't be
  /// written of the others is no failure of that change, and is tried again later.
  bool save(const IsChanged& isChanged);

 private:
  bool saveItems(const IsChanged& isChanged);
  bool saveItem(FourCC key, std::string_view stem, bool evenIfEmpty);

  std::string path_;
  CXString userKey_;
  CXString userName_;
  Pack options_ = Pack::record();
  /// What this process has made of the files so far: they may hold more by now.
  Pack stored_ = Pack::record();
  bool dirty_ = false;
};

}  // namespace options

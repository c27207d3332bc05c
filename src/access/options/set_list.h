// An editable copy of the sets of one kind. Names are compared with case.
#pragma once

#include <functional>
#include <vector>

#include "access/options/option_kinds.h"
#include "base/pack/pack.h"
#include "base/text/cxstring.h"
#include "interfaces/options/options_mgr.h"

namespace options {

class SetList {
 public:
  /// Asked before a set is added or replaced.
  using Permit = std::function<bool(const CXString& name, bool replaces)>;

  /// `options` are the shared ones or a user's, and may lack the kind.
  SetList(PackView options, const Kind& kind);

  bool storeIn(Pack& options) const;

  /// No pack when it is missing. The view lasts until that set is changed.
  PackView find(const CXString& name) const;
  void append(PackView set) { sets_.push_back(Pack::copyOf(set)); }
  bool appendAs(PackView set, const CXString& name, bool isDefault);
  void remove(const CXString& name);
  /// Makes the changes here that lead from `before` to `after`.
  void repeatChanges(const SetList& before, const SetList& after);
  void removeIf(const std::function<bool(const CXString& name)>& unwanted);

  /// Takes the named sets of a list, and leaves at most one default. No `permit` allows all.
  bool mergeSetLists(PackView incoming, SetMergeMode mode, const Permit& permit = {});

 private:
  ptrdiff_t indexOf(const CXString& name) const;
  CXString freeNameAfter(const CXString& name) const;
  bool merge(PackView set, const CXString& name, SetMergeMode mode);

  const Kind& kind_;
  std::vector<Pack> sets_;
};

bool isDefaultSet(PackView set);

}  // namespace options

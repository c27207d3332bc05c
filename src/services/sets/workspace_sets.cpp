/*
 * Finds the user's default layout by walking the user's own sets in order up to the first marked
 * one, and leaves `name` alone when there is none.
 */
#include "services/sets/workspace_sets.h"

bool CWorkspaceSets::getUserDefaultWorkspaceLayout(CXString* name) const {
  CXString candidate;
  CRefPtr<CWorkspaceSet> set;
  for (int32_t index = 0; getIndSetName(index, &candidate, SetScope::kUser) && getSet(candidate, set.out()); ++index) {
    if (!set->getIsDefaultWorkspace()) continue;
    *name = candidate;
    return true;
  }
  return false;
}

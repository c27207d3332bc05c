// The names of the states that an older catalog's records can have, and their form as a list pack.
#pragma once

#include <array>

#include "base/legacy/record_info.h"

struct StateEntry {
  static constexpr int32_t kFree = -1;

  int32_t index = kFree;
  CountedText<32> name;
};

using StateTable = std::array<StateEntry, 256>;

/// A list that is too short or damaged fills the entries up to there, leaves the others free, and answers false.
bool urtConvertPackToStates(ConstHandle list, StateTable* states);
/// After a failure the caller still owns what there is of the list.
bool urtConvertStatesToPack(const StateTable& states, Handle* list);

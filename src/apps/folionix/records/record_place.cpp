#include "apps/folionix/records/record_place.h"

#include "base/error/error.h"
#include "ui/list/list_view.h"

RecordPlace RecordPlace::follow(const CCollectionData& data, const std::optional<tRecordRec>& current) const {
  const auto changes = data.GetRowChanges(state);
  if (!changes) return *this;
  RecordPlace place{index, changes->state, record};
  if (changes->reachBackTo(state)) {
    for (const RowStep step : changes->steps)
      place.index = CUI_Listview::PlaceAfterMove(place.index, step.from, step.to);
  } else if (const auto row = current ? data.IndexOf(*current, &place.state) : std::nullopt) {
    place.index = *row;
  }
  return place;
}

void RecordPlace::note(const CCollectionData& data, const std::optional<tRecordRec>& current) {
  *this = follow(data, current);
  if (!current || record == current) return;
  uint64_t found = 0;
  if (const auto row = data.IndexOf(*current, &found)) *this = {*row, found, current};
}

auto RecordPlace::findNeighbours(const CCollectionData& data, const std::optional<tRecordRec>& current) const
    -> Neighbours {
  const ErrorSilencer silence;
  const RecordPlace place = follow(data, current);
  uint64_t found = place.state;
  const auto row = current ? data.IndexOf(*current, &found) : std::nullopt;
  const bool isKnown = row && place.record == current && place.state == found;
  if (isKnown && *row != place.index && *row != place.index - 1) return {place.index - 1, place.index, found};
  const int32_t middle = row.value_or(place.index);
  return {middle - 1, middle + 1, found};
}

// A set of record IDs in memory. Its set operations are linear merges, with an ID list of any implementation.
#pragma once

#include "components/id_list/id_vector.h"
#include "interfaces/values/id_list.h"

class CMemIDList final : public IDVector<IIDList, "IDLi"_fcc> {
 public:
  HRESULT removeID(int32_t id, bool* found, int32_t* position) override;
  HRESULT addID(int32_t id, bool* found, int32_t* position) override;
  HRESULT findID(int32_t id, bool* found, int32_t* position) override;

  /// When the other list fails, `intersect` changes nothing, and the other two apply the IDs read until then.
  HRESULT intersect(IIDList* other) override;
  HRESULT subtract(IIDList* other) override;
  HRESULT unite(IIDList* other) override;

  HRESULT copyFrom(IIDList* other) override;
  HRESULT loadFromPack(IPack* pack) override;

 private:
  class Operand;

  struct Place {
    int32_t position;
    bool found;
  };

  /// Also tells the caller's out arguments, where given.
  Place locate(int32_t id, bool* found, int32_t* position) const;
};

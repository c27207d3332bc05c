// A relation table that is open on a server. It keeps no pairs. Safe to call from any thread.
#pragma once

#include "access/tables/remote/part_proxy.h"
#include "interfaces/database/id_pair_table.h"

class CIDPairTableClient final : public remote::PartProxy<IIDPairTable> {
 public:
  CIDPairTableClient() : CGDBObject("IDPairTableClient"), PartProxy({}) {}

  HRESULT attachTarget(ITarget* target) override;

  HRESULT getPairCount(int32_t* count) override;
  HRESULT addPair(int32_t left, int32_t right) override;
  HRESULT removePair(int32_t left, int32_t right) override;
  HRESULT removeLeft(int32_t left) override;
  HRESULT removeRight(int32_t right) override;
  HRESULT getRights(int32_t left, IIDList** rights) override;
  HRESULT getLefts(int32_t right, IIDList** lefts) override;
  HRESULT addRights(int32_t left, IIDList* rights) override;
  HRESULT addLefts(IIDList* lefts, int32_t right) override;

 private:
  HRESULT handleNotice(int32_t code, IPack* notice) override;
  HRESULT getList(int32_t code, const remote::Body& request, IIDList** list) const;
  HRESULT addList(int32_t code, IIDList* list, FourCC key, int32_t id) const;
};

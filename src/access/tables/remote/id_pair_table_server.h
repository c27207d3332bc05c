// Serves one client a relation table. Changes take the right to change the catalog's settings.
#pragma once

#include "access/tables/remote/part_stub.h"
#include "interfaces/database/id_pair_table.h"

class CIDPairTableServer final : public remote::PartStub<CIDPairTableServer, IIDPairTable> {
 private:
  std::span<const Message> messages() const override;

  HRESULT count(const Request& request);
  HRESULT addPair(const Request& request);
  HRESULT removePair(const Request& request);
  HRESULT removeLeft(const Request& request);
  HRESULT removeRight(const Request& request);
  HRESULT getRights(const Request& request);
  HRESULT getLefts(const Request& request);
  HRESULT addRights(const Request& request);
  HRESULT addLefts(const Request& request);
};

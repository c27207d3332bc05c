// Serves one client a string list. Whoever may create or change records may also add strings, which an import can
// need; all other changes take the right to change the catalog's settings.
#pragma once

#include "access/tables/remote/part_stub.h"
#include "interfaces/database/string_list_table.h"
#include "interfaces/database/table_notifications.h"

class CStringListTableServer final
    : public remote::PartStub<CStringListTableServer, IStringListTable, INotifyStringListTable> {
 public:
  HRESULT stringAdded(int32_t id, int32_t position) override;
  HRESULT stringChanged(int32_t id) override;
  HRESULT stringRemoved(int32_t id) override;

 private:
  static constexpr Right kMayAddStrings = static_cast<Right>(static_cast<int32_t>(kMayChangeSettings) + 1);

  std::span<const Message> messages() const override;
  bool mayUse(Right right, const Request& request) override;

  HRESULT count(const Request& request);
  HRESULT getAt(const Request& request);
  HRESULT get(const Request& request);
  HRESULT getAll(const Request& request);
  HRESULT getName(const Request& request);
  template <auto add>
  HRESULT naming(const Request& request);
  HRESULT append(const Request& request);
  HRESULT insertAt(const Request& request);
  HRESULT insertBeside(const Request& request);
  HRESULT appendWithID(const Request& request);
  HRESULT insertAtWithID(const Request& request);
  HRESULT insertBesideWithID(const Request& request);
  HRESULT setText(const Request& request);
  HRESULT removeAt(const Request& request);
  HRESULT remove(const Request& request);
};

// Serves one client the options of this server, which all its clients share: only the administrator changes them. Three
// of them depend on the catalog that the options are bound to while the stub gets them, so it keeps their values from
// then on.
#pragma once

#include <array>
#include <mutex>

#include "access/remote/stub.h"
#include "interfaces/options/option_ids.h"
#include "interfaces/options/options.h"

class COptionsServer final : public remote::Stub<COptionsServer, IOptions> {
 public:
  HRESULT setBaseObject(IUnknown* object) override;

 private:
  struct BoundOption {
    GUID option;
    int32_t value;
  };

  std::span<const Message> messages() const override;

  HRESULT getInteger(const Request& request);
  HRESULT getString(const Request& request);
  HRESULT getBinary(const Request& request);
  HRESULT setInteger(const Request& request);
  HRESULT setString(const Request& request);
  HRESULT setBinary(const Request& request);
  HRESULT hasValue(const Request& request);

  std::mutex options_;  ///< They are for one thread at a time, and a client's requests come on several.
  std::array<BoundOption, 3> bound_{{{option_id::kThumbnailSize, 256},
                                     {option_id::kUniqueCategoryNames, 0},
                                     {"9FF788D1-7258-11D3-BBED-0080AD78309B"_guid, 0}}};
};

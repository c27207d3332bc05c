// Reading records of which some may be damaged, by whoever can do without those.
#pragma once

#include "base/error/error.h"
#include "base/pack/pack.h"
#include "engine/storage/record_file_interface.h"

namespace storage {

/// `*record` is null for one that is missing or damaged. What the disk refuses at the moment is neither, so that is a
/// failure.
inline HRESULT readIfIntact(IRecordFile& file, int32_t id, IPack** record) {
  {
    const ErrorSilencer mayBeDamaged;
    if (SUCCEEDED(file.readRecord(id, record))) return S_OK;
  }
  int32_t intact = 0;
  if (FAILED(file.visitRecords(
          {&id, 1}, [](PackView) { return true; }, &intact)))
    return E_FAIL;
  return intact == 0 ? S_OK : file.readRecord(id, record);
}

}  // namespace storage

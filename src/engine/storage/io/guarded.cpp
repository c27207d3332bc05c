/*
 * Turns a StorageError into E_FAIL, leaving an error that was already recorded as it is and
 * passing a parameter only where one exists.
 */
#include "engine/storage/io/guarded.h"

#include "base/error/error.h"

namespace storage {

HRESULT report(const StorageError& error) {
  if (error.fault() == Fault::kAlreadyReported) return E_FAIL;
  if (error.fault() == Fault::kOutOfMemory) return fail(Error::kOutOfMemory);
  const ErrorCode code(error.fault(), FOLIONIX_MODULE, error.where());
  return error.parameter().empty() ? fail(code) : fail(code, error.parameter());
}

}  // namespace storage

/*
 * Ties an asset to a file for the object's life and gives out the path while access is held, so
 * SetFile comes first.
 */
#include "plugins/sdk/media/active_movie.h"

HRESULT CWMV_ActiveMovie::Create(IAssetAccess* asset, void** object) {
  const auto movie = makeObject<CWMV_ActiveMovie>();
  return movie->SetFile(asset) ? movie->QueryInterface(IActiveMovie::kIID, object) : E_FAIL;
}

bool CWMV_ActiveMovie::SetFile(IAssetAccess* asset) {
  asset_ = asset;
  return file_.takeOwn(asset);
}

HRESULT CWMV_ActiveMovie::GetPath(CXString* path) {
  if (!file_.access) return E_FAIL;
  *path = file_.path;
  return S_OK;
}

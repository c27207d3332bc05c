// How natives run an action on assets, and give Java the assets that it made.
#pragma once

#include "cataloging/assets/asset_enumeration.h"
#include "model/record/new_object.h"
#include "services/values/asset_collections.h"

/// `run` takes the list for the results. `object` knows the session.
template <class Object, class Run>
bool runAssetAction(Object& object, CAssetEnumeration** assets, const Run& run) {
  const auto results = makeObject<CAssetCollection2>();
  CRefPtr<CPictaraSession> session;
  return run(results.get()) && object.getPictaraSession(session.out()) &&
         newInitialized(assets, session.get(), static_cast<IAssetAccessCollection2*>(results.get()));
}

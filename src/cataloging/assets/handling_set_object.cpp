/*
 * Ties an object to a session and one environment, looked up by name in `initialize` or passed in
 * through `bind`, and gives derived classes that environment's managers until `reset` unties it.
 */
#include "cataloging/assets/handling_set_object.h"

#include "model/record/new_object.h"
#include "model/session/app_env.h"
#include "model/session/pictara_session.h"
#include "services/classes_error.h"

HandlingSetObject::HandlingSetObject(const char* className) : CObjectHeap(className) {}

HandlingSetObject::~HandlingSetObject() = default;

bool HandlingSetObject::initialize(CPictaraSession* session, const CXString& handlingSet) {
  session_ = session;
  return session && session->getAppEnv(handlingSet, &env_);
}

// For callers that already hold the environment; nothing is looked up or checked.
void HandlingSetObject::bind(CPictaraSession* session, CAppEnv* env) {
  session_ = session;
  env_ = env;
}

void HandlingSetObject::reset() { bind(nullptr, nullptr); }

bool HandlingSetObject::getPictaraSession(CPictaraSession** session) const { return shareRef(session_, session); }

IAssetStoreMgr* HandlingSetObject::stores() const {
  // An environment without a store manager is reported just like no environment at all.
  if (env_ && env_->assetStoreMgr) return env_->assetStoreMgr;
  reportError(ClassesError::kNotRegistered);
  return nullptr;
}

IFilterMgr* HandlingSetObject::filters() const {
  if (env_ && env_->filterMgr) return env_->filterMgr;
  reportError(ClassesError::kNotRegistered);
  return nullptr;
}

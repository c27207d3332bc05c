/*
 * Keeps a thread-local token that each scope replaces and puts back at its end, so scopes must
 * nest.
 */
#include "base/thread/cancel_scope.h"

#include <utility>

static thread_local std::stop_token t_cancelToken;

CancelScope::CancelScope(std::stop_token token) : outer_(std::exchange(t_cancelToken, std::move(token))) {}

CancelScope::~CancelScope() { t_cancelToken = std::move(outer_); }

std::stop_token currentCancelToken() { return t_cancelToken; }

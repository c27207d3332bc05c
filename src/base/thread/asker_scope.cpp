/*
 * Keeps a thread-local pointer that each scope replaces and its destructor puts back, so nested
 * scopes must end in reverse order.
 */
#include "base/thread/asker_scope.h"

#include <utility>

static thread_local const AskerScope::IsWaiting* t_isWaiting = nullptr;

AskerScope::AskerScope(const IsWaiting* isWaiting) : outer_(std::exchange(t_isWaiting, isWaiting)) {}

AskerScope::~AskerScope() { t_isWaiting = outer_; }

const AskerScope::IsWaiting* AskerScope::current() { return t_isWaiting; }

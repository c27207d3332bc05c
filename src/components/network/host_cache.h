// Remembers recent answers of the name service. Safe to call from any thread.
#pragma once

#include <cstdint>

#include "base/text/cxstring.h"

/// An IPv4 address in network byte order.
using HostAddress = uint32_t;

/// Where a name came from. A peer chooses its own reverse name, so only a forward answer is ever found by name.
enum class HostOrigin { kForward, kReverse, kFailedReverse };

/// An entry lasts an hour, that of a failed look-up 20 seconds. `now` is in seconds. A name has the address of its last
/// forward answer.
void hostCacheStore(const CXString& name, HostAddress address, HostOrigin origin, uint32_t now);
bool hostCacheFindAddress(const CXString& name, HostAddress* address, uint32_t now);
bool hostCacheFindName(HostAddress address, CXString* name, uint32_t now);

// This machine and its user. Safe to call from any thread.
#pragma once

#include <cstdint>

#include "base/text/cxstring.h"

/// The name of the account that the process runs under; false when the system knows none.
bool osuGetCurrentUser(CXString* name);
/// The same, or empty.
CXString osuGetUserName();
/// A pseudo-random number from 0 to 32,767. Not for secrets.
int32_t osuRandom();

uint32_t osuLongNetToHost(uint32_t value);
uint32_t osuLongHostToNet(uint32_t value);
uint16_t osuShortNetToHost(uint16_t value);
uint16_t osuShortHostToNet(uint16_t value);

/// Whether "host" or "host:port" is an IPv4 address of this machine, or one of the further local
/// names in the preferences.
bool oneIsLocalAddress(const CXString& host);

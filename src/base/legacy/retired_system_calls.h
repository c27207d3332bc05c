// Calls of the system layer that have no work left to do on this platform. Like the retired catalog calls, they take
// any arguments and always give the same answer.
#pragma once

#include "base/legacy/retired_catalog_calls.h"

inline constexpr retired::Answers<true> ofiInit, ofiAdjustDateTime, oprInit, umfuInit;

inline constexpr retired::Answers<false> oneMapStringToAddress, oneNetworkInstalled;

inline constexpr retired::DoesNothing ofiExit, umfuExit, opgAnimateCursor, opgResetCursor, xmlTest;

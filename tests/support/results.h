// Checks on what component methods answer.
#pragma once

#include <gmock/gmock.h>

#include "base/error/error.h"

#define ASSERT_OK(call) ASSERT_EQ(HRESULT{call}, S_OK) << "error " << pendingErrorCode()
#define EXPECT_OK(call) EXPECT_EQ(HRESULT{call}, S_OK) << "error " << pendingErrorCode()

/// The call answers E_FAIL and records `error`, which is then dropped.
#define EXPECT_FAILS(call, error)                                        \
  do {                                                                   \
    uerIgnoreError();                                                    \
    EXPECT_EQ(HRESULT{call}, E_FAIL) << #call;                           \
    EXPECT_EQ(pendingErrorCode(), static_cast<int32_t>(error)) << #call; \
    uerIgnoreError();                                                    \
  } while (false)

// The errors that the local, client and server forms of collections and tables share, besides those of AccessError.
#pragma once

#include "access/access_error.h"

enum class RemoteError : int32_t {
  kComponentNotCreated = 2,
  kMissingInterface = 20,
  kNoSink = 30,
  kNotOffered = 43,  ///< By this form of the object.
  kNotAccessible = 60,
  kPastTheEnd = 64,
  kUnknownNotification = 66,
  kNotAListener = 67,       ///< Also a buffer without its size.
  kAlreadyRegistered = 75,  ///< Also: attached.
};

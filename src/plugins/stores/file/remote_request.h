// Answers a client that knows a file only by its Macintosh location or its Unix path with a reference to that file.
#pragma once

#include "plugins/sdk/sharing/file_sharing_info.h"

struct IDataStream;

/// The reply stays empty when a request that is meant for this server names none of its Macintosh volumes.
bool answerPathRequest(CFileSharingInfo& sharing, IDataStream* request, IDataStream* reply);

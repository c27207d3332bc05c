// Tells code deep in a call chain whom the calling thread works for and where it reports progress. The thread holds a
// reference to each until it is replaced (null is allowed) or the thread ends.
#pragma once

struct IProgress;
struct IUserInfo;

/// The getters hand out a new reference; false when the thread has none.
bool uscSetCurrentUserInfo(IUserInfo* user);
bool uscGetCurrentUserInfo(IUserInfo** user);
bool uscSetCurrentProgress(IProgress* progress);
bool uscGetCurrentProgress(IProgress** progress);

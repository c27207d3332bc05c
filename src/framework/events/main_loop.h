// Joins the main thread's action queue to the event loop.
#pragma once

#include <memory>

class CThreadAction;

namespace framework {

/// Starts Qt, and from then on every event loop, nested ones too, runs the queued actions. Main thread only.
void connectMainLoop();
void disconnectMainLoop();

/// Hands a self-deleting action to the main thread, or deletes it when the queue is closed. Any thread.
void postAction(std::unique_ptr<CThreadAction> action);

}  // namespace framework

#include "framework/core/deferred_task.h"

#include "framework/panes/pane.h"

void ZT_DeferredPaneDeleter::DoTask() { delete std::exchange(pane_, nullptr); }

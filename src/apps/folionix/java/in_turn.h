#pragma once

#include <functional>

/// For what closes windows or catalogs. A dialog, a print preview or an operation may work with them, and keeps the
/// user from closing them: then it is done as soon as none is open, and otherwise at once. Main thread only.
void doInTurn(std::function<void()> action);

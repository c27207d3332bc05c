// The command that makes a current catalog out of an older one. Main thread only.
#pragma once

namespace shell {

/// Asks for both files. The new catalog is not opened. A failure leaves its error pending.
void ConvertOldCatalog();

}  // namespace shell

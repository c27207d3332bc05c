// The dialog that shows a catalog's figures and edits its settings. Main thread only.
#pragma once

class CCatalog;

namespace shell {

void editCatalogProperties(CCatalog& catalog);

}  // namespace shell

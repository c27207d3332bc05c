// Local catalogs whose disk has failed during a change. They take no more changes, but their files are whole.
#pragma once

#include <vector>

#include "base/text/cxstring.h"

class CCollectionWindow;

namespace shell {

/// Opens those that these windows show anew, as soon as they can be read. The windows go on with them, and with what
/// the user has entered there. Answers their files. If the disk fails meanwhile, the next call goes on with that. A
/// window that can't go on for another reason is left with closed catalogs.
std::vector<CXString> reopenBrokenOffCatalogs(std::vector<CCollectionWindow*> windows);

}  // namespace shell

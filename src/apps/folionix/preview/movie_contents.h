// The views with which a preview plays movies and sounds. Main thread only.
#pragma once

#include <vector>

#include "apps/folionix/preview/preview_content.h"

/// In the order in which they are tried. They belong to `superview`, and must not outlive `host`. The records that
/// they are given lie in `collection`.
std::vector<PreviewMovieContent*> makeMovieContents(ZT_View* superview, ZT_M_Commander* superCommander,
                                                    const ZT_S_PaneInfo& info, PreviewHost& host,
                                                    CMultiCatalogCollection* collection);

/*
 * Puts the view that plays the asset's file ahead of the one that asks the filters, so an asset
 * that both could show goes to the file player.
 */
#include "apps/folionix/preview/movie_contents.h"

#include "apps/folionix/preview/movie_file_view.h"
#include "apps/folionix/preview/movie_object_view.h"

std::vector<PreviewMovieContent*> makeMovieContents(ZT_View* superview, ZT_M_Commander* superCommander,
                                                    const ZT_S_PaneInfo& info, PreviewHost& host,
                                                    CMultiCatalogCollection* collection) {
  return {new CPreviewDirectShowView(superview, superCommander, info, host, collection),
          new CPreviewQuickTimeView(superview, superCommander, info, host, collection)};
}

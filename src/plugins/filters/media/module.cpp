/*
 * Registers CQtMovieReader as the one component class of this module, in the category of filters.
 */
#include "base/com/module.h"
#include "interfaces/plugins/plug_in_ids.h"
#include "plugins/filters/media/qt_movie_reader.h"

constexpr ComponentClass kClasses[] = {
    componentClass<CQtMovieReader>(CLSID_QtMovieReader, "Orvid.Filter.QuickTime.1", "Orvid QuickTime Filter",
                                   CATID_Filter),
};
FOLIONIX_COMPONENT_MODULE(kClasses)

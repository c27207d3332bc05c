// Makes the movie of a slide show from records. Main thread only.
#pragma once

#include <memory>
#include <vector>

#include "apps/folionix/slideshow/slide_show_prefs.h"
#include "interfaces/catalog/super_collection_types.h"
#include "platform/media/movie.h"
#include "platform/system/temporary.h"

class CCollectionData;

/// An opened movie in a folder that only this user can enter, and that goes with the object.
struct SlideShowMovie {
  std::string path() const { return folder.path() + '/' + fileName; }

  CXString name;
  /// The name, made safe, with the extension.
  std::string fileName;
  platform::TemporaryFolder folder;
  std::unique_ptr<media::ByteSource> source;
  std::unique_ptr<media::Movie> movie;
};

/// Null when not one slide could be made. The records that fail are reported together at the end. A cancel keeps the
/// slides that there are.
std::unique_ptr<SlideShowMovie> BuildSlideShowMovie(const CSlideShowPrefs& prefs, const CXString& name,
                                                    const CCollectionData& data,
                                                    const std::vector<tRecordRec>& records);

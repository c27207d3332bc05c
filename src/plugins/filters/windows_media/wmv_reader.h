// A Windows Media file: what its header says, corrected by what the media layer measures, and its frames. One thread at
// a time.
#pragma once

#include "interfaces/pixmap/pixmap.h"
#include "plugins/filters/windows_media/asf_header.h"
#include "plugins/sdk/media/qt_movie.h"

class CWMVReader {
 public:
  /// False when the asset has no such header. Reports nothing.
  bool Open(IAssetAccess* asset);

  const AsfHeader& GetHeader() const { return header_; }
  /// Size, duration and rates as measured. Those of the header remain where the file cannot be played.
  const AsfHeader& Measure();
  /// For the filters after this one, once the file is measured.
  void LeaveSummary(IAssetInformation* record) const { movie_->LeaveSummary(record); }
  /// The frame at that time, a black one where it cannot be decoded, and nothing for a sound.
  CInterfacePtr<IPixmap> GrabFrame(int32_t seconds, media::Size box);

 private:
  AsfHeader header_;
  CInterfacePtr<CQTMovie> movie_;
};

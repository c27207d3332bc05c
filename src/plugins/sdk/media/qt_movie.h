// A movie or sound asset: it fills a record, gives a poster, and is what a player is handed. The file is opened when
// first needed. One thread at a time.
#pragma once

#include "interfaces/assets/asset_access.h"
#include "interfaces/fields/common_fields.h"
#include "interfaces/fields/plug_in_fields.h"
#include "interfaces/options/options.h"
#include "interfaces/plugins/movie_object.h"
#include "platform/com/com_object.h"
#include "platform/media/movie.h"
#include "plugins/sdk/media/movie_summary.h"

struct IAssetInformation;
struct IPixmap;

class CQTMovie final : public ComObject<IQuickTimeMovie> {
 public:
  /// `options` may be null.
  CQTMovie(IOptions* options, IAssetAccess* asset) : options_(options), asset_(asset) {}

  /// The movie, which belongs to this object; null, with an error, for data that no decoder reads.
  media::Movie* OpenMovie();
  /// Uses what another filter has left with the record; opens the file only for the rest.
  HRESULT WriteInformation(IAssetInformation* record);
  /// For the filters after this one, if the movie is open.
  void LeaveSummary(IAssetInformation* record) const;
  /// IQuickTimeMovie, or IPixmap for the poster.
  HRESULT GetObject(const IID& iid, void** object);
  /// Null until the movie is opened.
  HRESULT GetMovie(media::Movie** movie) override;

 private:
  CInterfacePtr<IPixmap> GetPosterPixmap(media::Size box);
  bool writeThumbnail(IAssetInformation* record);

  const CInterfacePtr<IOptions> options_;
  const CInterfacePtr<IAssetAccess> asset_;
  std::unique_ptr<media::ByteSource> source_;
  std::unique_ptr<media::Movie> movie_;  ///< Reads source_.
};

/// What stands for a sound: 2002.jpg among the plug-in's resources.
CInterfacePtr<IPixmap> LoadDefaultPosterPixmap();

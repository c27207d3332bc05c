// A movie or sound asset: it fills a record, gives a poster, and is what a player is handed. The file is opened when
// first needed. One thread at a time.
#pragma once

#include "interfaces/assets/asset_access.h"
#include "interfaces/fields/common_fields.h"
#include "interfaces/options/options.h"
#include "interfaces/plugins/movie_object.h"
#include "platform/com/com_object.h"
#include "platform/media/movie.h"

struct IAssetInformation;
struct IPixmap;

namespace movie_field_uid {

inline constexpr GUID kRequirements = "AF4B2E61-5F6A-11D2-8F20-0000C0E166DC"_guid;
inline constexpr GUID kDirector = "AF4B2E62-5F6A-11D2-8F20-0000C0E166DC"_guid;
inline constexpr GUID kProducer = "AF4B2E63-5F6A-11D2-8F20-0000C0E166DC"_guid;
inline constexpr GUID kPerformers = "AF4B2E64-5F6A-11D2-8F20-0000C0E166DC"_guid;
inline constexpr GUID kInformation = "AF4B2E65-5F6A-11D2-8F20-0000C0E166DC"_guid;
inline constexpr GUID kWriter = "AF4B2E66-5F6A-11D2-8F20-0000C0E166DC"_guid;
inline constexpr GUID kOriginalFormat = "AF4B2E67-5F6A-11D2-8F20-0000C0E166DC"_guid;

}  // namespace movie_field_uid

class CQTMovie final : public ComObject<IQuickTimeMovie> {
 public:
  /// `options` may be null.
  CQTMovie(IOptions* options, IAssetAccess* asset) : options_(options), asset_(asset) {}

  HRESULT WriteInformation(IAssetInformation* record);
  /// IQuickTimeMovie, or IPixmap for the poster.
  HRESULT GetObject(const IID& iid, void** object);
  /// Null until the movie is opened.
  HRESULT GetMovie(media::Movie** movie) override;

 private:
  bool OpenMovie();
  CInterfacePtr<IPixmap> GetPosterPixmap(media::Size box);
  bool writeDimensions(IAssetInformation* record) const;
  bool writeThumbnail(IAssetInformation* record);
  bool writeAnnotations(IAssetInformation* record) const;

  const CInterfacePtr<IOptions> options_;
  const CInterfacePtr<IAssetAccess> asset_;
  std::unique_ptr<media::ByteSource> source_;
  std::unique_ptr<media::Movie> movie_;  ///< Reads source_.
};

/// What stands for a sound: 2002.jpg among the plug-in's resources.
CInterfacePtr<IPixmap> LoadDefaultPosterPixmap();

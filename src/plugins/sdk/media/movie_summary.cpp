/*
 * Passes a movie's size, duration and annotations from one plug-in to another by way of the
 * findings on a record. The summary is copied into a COM object together with its asset; whoever
 * looks for it asks the findings for that interface, and then for the asset.
 */
#include "plugins/sdk/media/movie_summary.h"

#include "base/error/error.h"
#include "interfaces/assets/asset_access.h"
#include "interfaces/catalog/asset_information.h"
#include "interfaces/plugins/shared_findings.h"
#include "platform/com/com_object.h"

/// One plug-in makes it and another calls it, so both must know it by the same name.
struct IMovieSummary : IUnknown {
  static constexpr IID kIID = "8C1F5A47-73D9-4E0B-9B26-5D84A7E3C910"_guid;

  /// Null for another asset.
  virtual const MovieSummary* Find(IAssetAccess* asset) = 0;
};

namespace {

class SharedSummary final : public ComObject<IMovieSummary> {
 public:
  SharedSummary(IAssetAccess* asset, const MovieSummary& summary) : asset_(asset), summary_(summary) {}

  const MovieSummary* Find(IAssetAccess* asset) override {
    const ErrorSilencer silence;
    bool same = false;
    // A comparison that fails counts as a different asset, so a summary is never given out on
    // doubt.
    return SUCCEEDED(asset->IsSameAsset(asset_, &same)) && same ? &summary_ : nullptr;
  }

 private:
  const CInterfacePtr<IAssetAccess> asset_;
  const MovieSummary summary_;
};

}  // namespace

MovieSummary::MovieSummary(const media::Movie& movie) : size(movie.info().size), duration(movie.info().duration) {
  // Annotations are indexed by their enum value, from zero to the last one that the array has room
  // for.
  for (size_t i = 0; i < annotations.size(); ++i) annotations[i] = movie.annotation(static_cast<media::Annotation>(i));
}

void LeaveMovieSummary(IAssetInformation* record, IAssetAccess* asset, const MovieSummary& summary) {
  const auto shared = queryInterface<ISharedFindings>(record);
  if (shared) shared->SetFindings(makeObject<SharedSummary>(asset, summary));
}

const MovieSummary* FindMovieSummary(IAssetInformation* record, IAssetAccess* asset) {
  const auto shared = queryInterface<ISharedFindings>(record);
  // Findings of another kind do not know this interface and lead to null.
  const auto found = queryInterface<IMovieSummary>(shared ? shared->PeekFindings() : nullptr);
  return found ? found->Find(asset) : nullptr;
}

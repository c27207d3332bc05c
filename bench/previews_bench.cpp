// Previews that several windows ask for at the same time. With idle processors, four take little longer than one.
#include <benchmark/benchmark.h>

#include <future>

#include "cataloging/assets/environments.h"
#include "interfaces/assets/asset_access.h"
#include "interfaces/assets/filter_mgr.h"
#include "interfaces/pixmap/pixmap.h"
#include "model/session/app_env.h"
#include "tests/support/started_model.h"
#include "tests/support/temp_folder.h"
#include "tests/support/test_pictures.h"
#include "tests/support/test_runtime.h"

namespace {

// Starts as many threads as the argument says, lets each ask the filter manager for a preview of
// the same JPEG file, and waits for them all, so that a pass lasts as long as its slowest request.
// The file and the environment are made once and shared.
void previewsAtOnce(benchmark::State& state) {
  startTestRuntime();
  const StartedModel model;
  CAppEnv* const env = cataloging::environmentOf(model.session, {});
  const TempFolder folder;
  const auto jpeg = makePicture("-seed 1 -size 600x400 plasma: -resize 1000% -quality 90", "jpg");  // 24 megapixels.
  const CXString path = folder.write("a.jpg", {reinterpret_cast<const char*>(jpeg.data()), jpeg.size()});
  const auto showPreview = [&] {
    CInterfacePtr<IPixmap> preview;
    return env->filterMgr->GetAssetObject(cataloging::accessFromString(env, path), IPixmap::kIID, 0, 0,
                                          preview.outVoid(), nullptr);
  };
  for (auto _ : state) {
    std::vector<std::future<HRESULT>> previews(state.range(0));
    // Without launch::async the library might put off each call until get(), and they would run
    // one after another.
    for (auto& preview : previews) preview = std::async(std::launch::async, showPreview);
    for (auto& preview : previews) {
      if (FAILED(preview.get())) state.SkipWithError("no preview");
    }
  }
}
// Real time is needed, as the measuring thread mostly waits.
BENCHMARK(previewsAtOnce)->Arg(1)->Arg(4)->Iterations(8)->UseRealTime()->Unit(benchmark::kMillisecond);

}  // namespace

#include "tests/sample_filter/sample_filter.h"

#include "base/com/module.h"
#include "base/error/error.h"

namespace {

class SampleFilter final : public ComObject<ISampleFilter> {
 public:
  HRESULT read(const char* name) override { return fail(SampleError::kUnreadable, name); }
};

constexpr ComponentClass kClasses[] = {
    componentClass<SampleFilter>(CLSID_SampleFilter, "Orvid.Filter.Sample.1", "Orvid Sample Filter", CATID_Filter),
};

}  // namespace

FOLIONIX_COMPONENT_MODULE(kClasses)

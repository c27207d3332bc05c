// The `main` of every test program.
#include <gmock/gmock.h>

#include "base/error/error.h"
#include "base/runtime/runtime.h"
#include "platform/gui/application.h"
#include "tests/support/second_process.h"
#include "tests/support/temp_home.h"
#include "tests/support/test_runtime.h"

namespace {

/// Lets tests that share a process start as if each had its own.
class FreshStart final : public testing::EmptyTestEventListener {
 public:
  explicit FreshStart(const TempHome& home) : home_(home) {}

  void OnTestEnd(const testing::TestInfo&) override {
    uerResetError_func();
    updSetInfo(testProductInfo());
    home_.empty();
  }

 private:
  const TempHome& home_;
};

}  // namespace

int main(int argc, char** argv) {
  // A step stays in the home of the test that started it.
  const bool isStep = ProcessStep::isRequested(argc, argv);
  std::optional<TempHome> home;
  if (!isStep) home.emplace();

  testing::InitGoogleMock(&argc, argv);
  updSetInfo(testProductInfo());
  const Runtime runtime;
  if (!runtime.started()) return EXIT_FAILURE;
  if (!isStep) testing::UnitTest::GetInstance()->listeners().Append(new FreshStart(*home));
  const int result = isStep ? ProcessStep::runRequested(argc, argv) : RUN_ALL_TESTS();
  gui::endApplication();  // At exit it would be too late for windows that are left.
  return result;
}

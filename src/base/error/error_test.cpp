/*
 * Checks the per-thread error state from reporting to collecting. The tests raise errors with
 * `fail`, then read them back as codes, as error objects or as entries of a collected list. The
 * pending error belongs to the thread and outlives a single call, so a test that leaves one behind
 * would disturb the next: each either takes it out, resets it or works under a guard.
 */
#include <gtest/gtest.h>

#include "base/com/registry.h"
#include "base/error/error_pack.h"
#include "base/error/error_state.h"
#include "base/text/cxstring.h"
#include "interfaces/errors/error_info.h"
#include "interfaces/values/components_factory.h"
#include "interfaces/values/pack.h"

namespace {

enum class OwnError { kBroken = 77 };

// The getter is passed as a member pointer, so one helper serves every text property. Its result
// code is not looked at.
CXString textOf(IOrvidErrorInfo* error, HRESULT (IOrvidErrorInfo::*get)(CXString*)) {
  CXString text;
  (error->*get)(&text);
  return text;
}

TEST(ErrorState, FailSuitsBothKindsOfFunction) {
  const ErrorSilencer silence;
  EXPECT_FALSE([]() -> bool { return fail(OwnError::kBroken); }());
  EXPECT_EQ([]() -> HRESULT { return fail(OwnError::kBroken); }(), E_FAIL);
  EXPECT_EQ(pendingErrorCode(), 0);
}

TEST(ErrorState, TheFirstErrorOfEachThreadStays) {
  fail(OwnError::kBroken, "première");
  // Dropped, because an error is pending already; the checks below still find the first one with
  // its parameter.
  fail(Error::kOutOfMemory);
  std::thread([] {
    EXPECT_EQ(pendingErrorCode(), 0);
    fail(Error::kBadArgument);
  }).join();
  EXPECT_TRUE(isPendingError(OwnError::kBroken));
  EXPECT_EQ(pendingErrorParameter(), u"première");
  uerResetError_func();
  EXPECT_EQ(pendingErrorCode(), 0);
}

TEST(ErrorState, TheObjectTellsWhatAndWhere) {
  // Must stay directly above the `fail` call, as the expected line is counted from here.
  const int32_t line = __LINE__ + 1;
  fail(Error::kOutOfMemory, 42, SystemError{ENOMEM});
  CInterfacePtr<IOrvidErrorInfo> error;
  ASSERT_EQ(takePendingErrorInfo(error.out()), S_OK);
  EXPECT_EQ(pendingErrorCode(), 0);
  EXPECT_NE(textOf(error, &IOrvidErrorInfo::getMessage).toUtf8().find("memory"), std::string::npos);
  EXPECT_EQ(textOf(error, &IOrvidErrorInfo::getMessageParameter).toUtf8(), "42");
  EXPECT_EQ(textOf(error, &IOrvidErrorInfo::getModuleName).toUtf8(), FOLIONIX_MODULE);
  EXPECT_EQ(textOf(error, &IOrvidErrorInfo::getSourceFile).toUtf8(), "error_test.cpp");
  int32_t reported = 0;
  error->getSourceLine(&reported);
  EXPECT_EQ(reported, line);
}

TEST(ErrorState, ACancelIsKnownByItsSystemError) {
  fail(Error::kUserCancel);
  CInterfacePtr<IOrvidErrorInfo> error;
  ASSERT_EQ(takePendingErrorInfo(error.out()), S_OK);
  // Changes only the code. The system error that marks a cancel stays in the object, so
  // `PendingError::code` still answers 1 and not 99.
  error->setErrorCode(99);
  EXPECT_EQ(uerSetErrorInfoAsError(error), E_FAIL);
  EXPECT_EQ(SavedError::take().code(), 1);
}

TEST(ErrorState, CollectingNestsAndTravelsAsAPack) {
  const ErrorKeeper keep;
  CInterfacePtr<IOrvidErrorList> errors;
  {
    const ErrorCollector outer;
    {
      const ErrorCollector inner;
      fail(Error::kFileNotFound, "a.tif", SystemError{ENOENT});
      uerCollectLastError(u"first");
      // Nothing is pending after the first call moved the error away, so this adds no entry; the
      // count further down is 2, not 3.
      uerCollectLastError(u"nothing pending");
    }
    fail(OwnError::kBroken);
    uerCollectLastError();
    // Has to happen before `outer` ends, since the list can be had only while the thread is
    // collecting.
    ASSERT_TRUE(uerGetCollectedErrors(errors.out()));
  }
  EXPECT_FALSE(uerIsCollectingErrors());

  const auto factory = createInstance<IComponentsFactory>(CLSID_ComponentsFactory);
  ASSERT_TRUE(factory);
  CInterfacePtr<IPack> pack;
  ASSERT_TRUE(uerCreatePackFromCollectedErrors(factory, errors, pack.out()));
  // Replaces the original list by the one read from the pack, so that all checks below look at
  // what survived the journey.
  ASSERT_TRUE(uerCreateCollectedErrorsFromPack(factory, pack, errors.out()));
  int32_t count = 0;
  errors->getCount(&count);
  EXPECT_EQ(count, 2);
  CXString context;
  CInterfacePtr<IOrvidErrorInfo> error;
  ASSERT_EQ(errors->getError(0, &context, error.out()), S_OK);
  EXPECT_EQ(context.toUtf8(), "first");
  setPendingErrorInfo(error);
  EXPECT_TRUE(isPendingError(Error::kFileNotFound));
  EXPECT_EQ(pendingErrorParameter(), u"a.tif");
  uerIgnoreError();
}

}  // namespace

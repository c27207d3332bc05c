#include <gtest/gtest.h>

#include "base/com/registry.h"
#include "base/error/error_state.h"
#include "base/security/md5.h"
#include "base/security/passwords.h"
#include "base/security/scrambler.h"
#include "base/settings/prefs.h"
#include "interfaces/values/pack.h"

namespace {

TEST(MD5, MatchesKnownDigestsAroundTheBlockSize) {
  const std::pair<size_t, std::string_view> cases[] = {
      {0, "d41d8cd98f00b204e9800998ecf8427e"},    {55, "ef1772b6dff9a122358552954ad0df65"},
      {56, "3b0c8ac703f828b04c6c197006d17218"},   {64, "014842d480b571495a4a0363793f7367"},
      {1000, "cabe45dcc9ae5b66ba86600cca6b8ba8"},
  };
  for (const auto& [length, expected] : cases) {
    CXString digest;
    ASSERT_TRUE(uscHashString(std::string(length, 'a'), kHashGuard, &digest));
    EXPECT_EQ(digest.toUtf8(), expected);
  }
  CXString digest;
  EXPECT_FALSE(uscHashString("a", 0, &digest));
  EXPECT_EQ(SavedError::take().code(), 51012);
}

TEST(Scrambler, RoundTripsInGroupsOfTenBytes) {
  const std::string_view whole = "The quick brown fox jumps over the lazy dog";
  for (int32_t length = 0; length <= std::ssize(whole); ++length) {
    const OwnedHandle scrambled = OwnedHandle::create();
    ASSERT_TRUE(uscEncryptText(-5, whole.data(), length, scrambled));
    EXPECT_EQ(scrambled.size(), (length + 13) / 9 * 10);
    std::string text(length, ' ');
    int32_t capacity = length - 1;
    EXPECT_FALSE(uscDecryptText(-5, scrambled, text.data(), &capacity));
    EXPECT_EQ(SavedError::take().code(), 1003);
    ASSERT_TRUE(uscDecryptText(-5, scrambled, text.data(), &++capacity));
    EXPECT_EQ(text, whole.substr(0, length));
  }
}

TEST(Scrambler, LettersFormHasOnlyLetters) {
  char letters[8];
  EXPECT_FALSE(uscEncryptPassword("12345678", letters, sizeof letters));
  ASSERT_TRUE(uscEncryptPassword("p\xE4ss 1!", letters, sizeof letters));
  EXPECT_EQ(std::ranges::count_if(letters, [](char letter) { return std::isalpha(letter); }), 7);
}

TEST(Passwords, TravelInPacksUnderTheConfiguredKey) {
  const auto pack = createInstance<IPack>(CLSID_Pack);
  ASSERT_TRUE(pack && SUCCEEDED(pack->initRecord()));
  CXString password = "untouched";
  EXPECT_TRUE(uscGetDecryptedPassword(pack, "pass"_fcc, &password));
  EXPECT_EQ(password.toUtf8(), "untouched");
  ASSERT_TRUE(uscPutEncryptedPassword(pack, "pass"_fcc, "Grüße"));
  EXPECT_TRUE(uscGetDecryptedPassword(pack, "pass"_fcc, &password));
  EXPECT_EQ(password.toUtf8(), "Grüße");

  const ErrorSilencer silence;
  ASSERT_TRUE(CPrefs().setPrefInteger(kPasswordKeyPreference, 3));
  EXPECT_FALSE(uscGetDecryptedPassword(pack, "pass"_fcc, &password));
  CPrefs().prefDeleteValue(kPasswordKeyPreference);
}

}  // namespace

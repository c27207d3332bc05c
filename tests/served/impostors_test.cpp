// Between a client and its server stands somebody who reads and changes what he can. The client is a program of its
// own, and does what its messages say.
#include <gmock/gmock.h>
#include <sodium.h>

#include <regex>

#include "base/error/error.h"
#include "base/file/path.h"
#include "base/system/system_paths.h"
#include "components/network/known_servers.h"
#include "components/network/wire.h"
#include "tests/served/relay.h"
#include "tests/served/server_fixture.h"
#include "tests/support/printers.h"

namespace {

using namespace network;
using testing::HasSubstr;

class Impostors : public ServerFixture {
 protected:
  Impostors() {
    copies("pictures", 1);
    makeCatalog("Alpha", "pictures");
    if (sodium_init() < 0) std::abort();
    crypto_box_keypair(exchangeKey_.data(), exchangeSecret_.data());
    crypto_sign_keypair(serverKey_.data(), serverSecret_.data());
  }

  /// What the client prints, and "done" if it has had its answer.
  std::string list(const std::string& port) const {
    Program client({CATALOG_DRIVER, "list", "//127.0.0.1:" + port + "/Alpha"});
    std::string output;
    for (const std::string& line : client.lines()) output += line + '\n';
    return client.waitForEnd() == 0 ? "done" : output;
  }

  /// Puts other keys into the server's answer.
  Relay::Hand answerWith(std::function<void(Pack& offer)> change) {
    return [change](Pack& message) {
      if (kindOf(message) == Kind::kAccepted && message.view().has(key::kPublicKey)) change(message);
    };
  }

  void sign(Pack& offer) {
    std::array<uint8_t, crypto_sign_BYTES> signature;
    crypto_sign_detached(signature.data(), nullptr, exchangeKey_.data(), exchangeKey_.size(), serverSecret_.data());
    offer.putBytes(key::kPublicKey, exchangeKey_);
    offer.putBytes(key::kServerKey, serverKey_);
    offer.putBytes(key::kSignature, signature);
  }

  std::array<uint8_t, crypto_box_PUBLICKEYBYTES> exchangeKey_{};
  std::array<uint8_t, crypto_box_SECRETKEYBYTES> exchangeSecret_{};
  std::array<uint8_t, crypto_sign_PUBLICKEYBYTES> serverKey_{};
  std::array<uint8_t, crypto_sign_SECRETKEYBYTES> serverSecret_{};
};

TEST_F(Impostors, GetNeitherAPasswordNorASession) {
  ASSERT_NO_FATAL_FAILURE(start());
  const std::string relayed = portOf(configureFreePort());
  Relay relay(relayed, port());
  ASSERT_EQ(list(relayed), "done");
  EXPECT_THAT(relay.takeKinds(), HasSubstr("Logi"));

  const std::pair<const char*, Relay::Hand> impostors[] = {
      {"with keys of his own", answerWith([this](Pack& offer) { sign(offer); })},
      {"who claims to be an older server", answerWith([this](Pack& offer) {
         offer.putBytes(key::kPublicKey, exchangeKey_);
         offer.remove(key::kServerKey);
       })},
      {"who shows the server's key, and has the log-on sealed to his",
       answerWith([this](Pack& offer) { offer.putBytes(key::kPublicKey, exchangeKey_); })}};
  for (const auto& [who, hand] : impostors) {
    relay.use(hand);
    EXPECT_THAT(list(relayed), HasSubstr("omebody")) << who;
    EXPECT_THAT(relay.takeKinds(), testing::Not(HasSubstr("Logi"))) << who;
  }

  bool hasSession = false;
  relay.use([&](Pack& message) {
    if (kindOf(message) == Kind::kLogOn) message.putBytes(key::kPublicKey, exchangeKey_);
    hasSession |= message.view().has(key::kTarget);
  });
  EXPECT_THAT(list(relayed), HasSubstr("has changed the log-on"));
  EXPECT_THAT(relay.takeKinds(), HasSubstr("Logi"));
  EXPECT_FALSE(hasSession);

  relay.use({});
  EXPECT_EQ(list(relayed), "done");
}

TEST_F(Impostors, AServerWithANewKeyIsRefusedUntilTheUserForgetsTheOldOne) {
  ASSERT_NO_FATAL_FAILURE(start());
  ASSERT_EQ(list(port()), "done");
  stop();
  ASSERT_NO_FATAL_FAILURE(start());
  EXPECT_EQ(list(port()), "done") << "the key stays";
  stop();

  ASSERT_EQ(unlink((serverFolder_ + "/conf/server.key").c_str()), 0);
  ASSERT_NO_FATAL_FAILURE(start());
  const std::string refusal = list(port());
  std::smatch found;
  ASSERT_TRUE(std::regex_search(refusal, found, std::regex("delete line 1 of the file \"(.*)\""))) << refusal;
  EXPECT_THAT(readTestFile(found[1]), testing::MatchesRegex("127.0.0.1:" + port() + " [^ \n]*\n"));
  writeTestFile(found[1], "");
  EXPECT_EQ(list(port()), "done");
}

TEST(KnownServers, AreFoundInLinesThatPeopleWrite) {
  const std::string path = nativePath(ospGetUserConfDir()) + "/known-servers";
  const std::string server = KnownServers::nameOf("Photos.example", 9287);
  KnownServers known;
  for (const char* line : {"PHOTOS.Example:9287 key", "\xEF\xBB\xBFphotos.example:9287\tkey\r\n",
                           "a.example:9287 other\n  photos.example:9287   key \n"}) {
    writeTestFile(path, line);
    ASSERT_TRUE(known.read());
    EXPECT_TRUE(known.has(server) && known.recognizes(server, "key")) << line;
    EXPECT_FALSE(known.recognizes(server, "other")) << line;
  }
  writeTestFile(path, "photos.example:9287\n");
  ASSERT_TRUE(known.read());
  EXPECT_FALSE(known.recognizes(server, "")) << "a line without a key does not stand for an older server";
  uerIgnoreError();
}

TEST_F(Impostors, TheAdministratorsCommandsReachOnlyTheServerOfTheFolder) {
  ASSERT_NO_FATAL_FAILURE(start());
  const auto users = [&](const std::string& port) {
    Program command({CATALOG_SERVER, "--folder", serverFolder_, "--port", port, "--users"}, "secret\n");
    const Words lines = command.lines();
    return std::pair(command.waitForEnd(), lines.empty() ? std::string() : lines[0]);
  };
  EXPECT_EQ(users(port()).first, 0);
  const std::string relayed = portOf(configureFreePort());
  Relay relay(relayed, port());
  relay.use(answerWith([this](Pack& offer) { sign(offer); }));
  const auto [result, text] = users(relayed);
  EXPECT_EQ(result, 1);
  EXPECT_THAT(text, HasSubstr("is not the server of this folder"));
  EXPECT_EQ(relay.takeKinds(), "soRQ soAK ");
}

}  // namespace

// Users of a server, one of them with few rights, who save, share, change and delete their queries.
#include <map>
#include <random>
#include <thread>

#include "apps/folionix/find/saved_queries.h"
#include "base/error/error_state.h"
#include "model/server/server.h"
#include "model/session/pictara_session.h"
#include "tests/served/server_fixture.h"
#include "tests/support/started_model.h"

namespace {

using namespace std::chrono_literals;
using finding::QueryText;
using finding::SavedQueries;

class SharedQueriesOnAServer : public ServerFixture, public testing::WithParamInterface<LayoutKind> {
 protected:
  struct User {
    CRefPtr<CServer> server;
    CRefPtr<CPictaraSession> session;
    std::map<std::string, std::string> own;
  };

  void SetUp() override {
    copies("photos", 1);
    makeCatalog("Photos", "photos");
    ASSERT_NO_FATAL_FAILURE(start());
    ASSERT_NO_FATAL_FAILURE(logOn(users_[0], "ann", "Managers"));
    ASSERT_NO_FATAL_FAILURE(logOn(users_[1], "bob", "Managers"));
    ASSERT_NO_FATAL_FAILURE(logOn(users_[2], "eve", "Viewers"));
  }
  void TearDown() override {
    for (User& user : users_) {
      user.session = {};
      if (user.server) user.server->reset();
    }
    if (server_) stop();
  }

  void logOn(User& user, const std::string& name, const std::string& role) const {
    Program adding({CATALOG_SERVER, "--folder", serverFolder_, "--port", port(), "--user", name, role},
                   std::string(kPassword) + "\npw\n");
    ASSERT_EQ(adding.waitForEnd(), 0) << testing::PrintToString(adding.lines());
    ASSERT_TRUE(CServer::connectToServer(address_, name, "pw", nullptr, user.server.out())) << pendingErrorCode();
    ASSERT_TRUE(user.server->getPictaraSession(user.session.out()));
  }

  SavedQueries queriesOf(const User& user) const { return {user.session.get(), GetParam()}; }

  using Queries = std::map<std::string, std::string>;

  /// Each name with the text, and a star for what is shared.
  static Queries seenBy(const SavedQueries& queries) {
    Queries seen;
    for (const CXString& name : queries.names()) {
      const auto query = queries.load({name});
      seen[name.toUtf8()] = (query ? query->text.toUtf8() : "unreadable") + (queries.isShared(name) ? "*" : "");
    }
    return seen;
  }

  Queries modelOf(const User& user) const {
    Queries model;
    for (const auto& [name, text] : shared_) model[name] = text + "*";
    for (const auto& [name, text] : user.own) model[name] = text;
    return model;
  }

  void expectAsModelled(const std::string& story) const {
    for (const User& user : users_) {
      // Others hear of a change a moment later.
      for (int tries = 0; tries < 500 && seenBy(queriesOf(user)) != modelOf(user); ++tries) {
        std::this_thread::sleep_for(10ms);
      }
      ASSERT_EQ(seenBy(queriesOf(user)), modelOf(user)) << story;
    }
  }

  const StartedModel model_;
  std::array<User, 3> users_;
  std::map<std::string, std::string> shared_;
};

TEST_P(SharedQueriesOnAServer, ChangeOnlyAsTheirUsersMayAndSay) {
  std::mt19937 random(11);
  std::string story;
  for (int step = 0; step < 150; ++step) {
    const size_t number = random() % users_.size();
    User& user = users_[number];
    const SavedQueries queries = queriesOf(user);
    const std::string name = std::array{"Picks", "Old", "New"}[random() % 3];
    const bool isOwn = user.own.contains(name);
    const bool share = random() % 2;
    const std::string text = "text " + std::to_string(step);
    story += std::array{"\nann", "\nbob", "\neve"}[number];
    const ErrorSilencer silence;
    if (random() % 3 > 0) {
      const bool saved = queries.save(name, {text, true}, share);
      story += (share ? " shares " : " saves ") + name + (saved ? "" : ", refused");
      if (saved && isOwn == share) (isOwn ? user.own : shared_).erase(name);
      if (saved) (share ? shared_ : user.own)[name] = text;
    } else {
      const bool removed = queries.remove(name, !isOwn);
      story += " deletes " + name + (removed ? "" : ", refused");
      if (removed) (isOwn ? user.own : shared_).erase(name);
    }
    ASSERT_NO_FATAL_FAILURE(expectAsModelled(story));
  }
}

INSTANTIATE_TEST_SUITE_P(OfEachKind, SharedQueriesOnAServer,
                         testing::Values(LayoutKind::kRecords, LayoutKind::kCategories));

}  // namespace

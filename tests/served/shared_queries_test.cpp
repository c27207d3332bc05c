// Users of a server, one of them with few rights, who save, share, change and delete queries and other named sets.
#include <map>
#include <random>
#include <thread>

#include "apps/folionix/find/saved_queries.h"
#include "base/error/error_state.h"
#include "base/pack/upk.h"
#include "base/values/pack_access.h"
#include "base/values/value_objects.h"
#include "model/server/server.h"
#include "model/session/pictara_session.h"
#include "services/sets/named_sets.h"
#include "tests/served/server_with_users.h"
#include "tests/support/started_model.h"

namespace {

using namespace std::chrono_literals;
using finding::QueryText;
using finding::SavedQueries;

// Plays random changes by three users against a real server and compares what each user sees with
// a simple model. The model is shared_ for all and own for each user; a test updates it only when
// a call reports success. After each step expectAsModelled() compares seenBy(), which derived
// classes read from the server, with modelOf(). A call that wrongly reports success or refusal
// thus shows up as a difference, with the story of the steps so far.
class UsersOfAServer : public ServerWithUsers {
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
    // The order matters: the tests name users by index, and index 2 is the viewer.
    ASSERT_NO_FATAL_FAILURE(seat(users_[0], "ann", "Managers"));
    ASSERT_NO_FATAL_FAILURE(seat(users_[1], "bob", "Managers"));
    ASSERT_NO_FATAL_FAILURE(seat(users_[2], "eve", "Viewers"));
  }
  // Runs even if SetUp() failed halfway, hence the checks for users not yet seated and a server
  // not yet started. Sessions are released before their connections are reset.
  void TearDown() override {
    for (User& user : users_) {
      user.session = {};
      if (user.server) user.server->reset();
    }
    if (server_) stop();
  }

  void seat(User& user, const std::string& name, const std::string& role) const {
    user.server = addUser(name, role);
    ASSERT_TRUE(user.server && user.server->getPictaraSession(user.session.out()));
  }

  /// Each name with the text, and a star for what is shared.
  using Sets = std::map<std::string, std::string>;

  virtual Sets seenBy(const User& user) const = 0;

  // A user's own set hides a shared one of the same name, so own sets are entered last. With a
  // shared Picks of "text 3" and ann's own of "text 5", ann sees "text 5" and bob "text 3*".
  Sets modelOf(const User& user) const {
    Sets model;
    // Compares addresses, so the user passed in must be the element of users_ itself and not a
    // copy.
    const bool sees = &user != &users_[2] || viewersSeeShared_;
    for (const auto& [name, text] : shared_) {
      if (sees) model[name] = text + "*";
    }
    for (const auto& [name, text] : user.own) model[name] = text;
    return model;
  }

  void expectAsModelled(const std::string& story) const {
    for (const User& user : users_) {
      // Others hear of a change a moment later.
      for (int tries = 0; tries < 500 && seenBy(user) != modelOf(user); ++tries) {
        std::this_thread::sleep_for(10ms);
      }
      ASSERT_EQ(seenBy(user), modelOf(user)) << story;
    }
  }

  // Declared before users_, so that the model outlives their sessions.
  const StartedModel model_;
  std::array<User, 3> users_;
  std::map<std::string, std::string> shared_;
  bool viewersSeeShared_ = true;
};

class SharedQueriesOnAServer : public UsersOfAServer, public testing::WithParamInterface<LayoutKind> {
 protected:
  SavedQueries queriesOf(const User& user) const { return {user.session.get(), GetParam()}; }

  Sets seenBy(const User& user) const override {
    const SavedQueries queries = queriesOf(user);
    Sets seen;
    for (const CXString& name : queries.names()) {
      const auto query = queries.load({name});
      // A query that is listed but can't be loaded gets a text that the model never holds, so the
      // comparison fails instead of passing over it.
      seen[name.toUtf8()] = (query ? query->text.toUtf8() : "unreadable") + (queries.isShared(name) ? "*" : "");
    }
    return seen;
  }
};

TEST_P(SharedQueriesOnAServer, ChangeOnlyAsTheirUsersMayAndSay) {
  // The fixed seed makes each run take the same choices, so a failure can be repeated.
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
    // Refusals are expected here and are judged by the returned value.
    const ErrorSilencer silence;
    // Two steps in three save and the third deletes.
    if (random() % 3 > 0) {
      const bool saved = queries.save(name, {text, true}, share);
      story += (share ? " shares " : " saves ") + name + (saved ? "" : ", refused");
      // Saving on the other side moves the query. If ann has her own Picks and shares it, her own
      // goes; if she has none and saves Picks for herself, the shared one goes for everybody. With
      // isOwn and share different, the query stays on its side and is just overwritten.
      if (saved && isOwn == share) (isOwn ? user.own : shared_).erase(name);
      if (saved) (share ? shared_ : user.own)[name] = text;
    } else {
      // The second argument picks the shared query when the user has none of their own by that
      // name.
      const bool removed = queries.remove(name, !isOwn);
      story += " deletes " + name + (removed ? "" : ", refused");
      if (removed) (isOwn ? user.own : shared_).erase(name);
    }
    ASSERT_NO_FATAL_FAILURE(expectAsModelled(story));
  }
}

INSTANTIATE_TEST_SUITE_P(OfEachKind, SharedQueriesOnAServer,
                         testing::Values(LayoutKind::kRecords, LayoutKind::kCategories));

class SharedSetsOnAServer : public UsersOfAServer {
 protected:
  static constexpr FourCC kText = "Text"_fcc;

  CRefPtr<CNamedSets> setsOf(const User& user) const {
    CRefPtr<CPreferences> preferences;
    CRefPtr<CNamedSets> sets;
    // Uses kind_, which the test must set before it reads or changes sets.
    EXPECT_TRUE(user.session->getPreferences(preferences.out()) && preferences->getNamedSets(kind_, sets.out()));
    return sets;
  }

  /// Without those that each installation starts with.
  Sets seenBy(const User& user) const override {
    const auto sets = setsOf(user);
    Sets seen;
    for (int32_t index = 0; index < sets->countSets(); ++index) {
      CXString name;
      CInterfacePtr<IPack> set;
      bool isShared = false;
      if (!sets->getIndSetName(index, &name) || !sets->findSetPack(name, set.out(), &isShared)) continue;
      // Test sets carry their text under this code; sets without it are left out of the
      // comparison.
      const auto text = packs::find<CXString>(set, kText);
      if (text) seen[name.toUtf8()] = text->toUtf8() + (isShared ? "*" : "");
    }
    return seen;
  }

  FourCC kind_ = 0;
};

TEST_F(SharedSetsOnAServer, OfEachKindChangeOnlyAsTheirUsersMayAndSay) {
  using namespace set_kind;
  std::mt19937 random(12);
  // One server serves all the kinds in turn. The model is emptied for each, while sets of earlier
  // kinds may remain on the server, as setsOf() reads only the current kind.
  for (const FourCC kind :
       {kRecordView, kCategoryView, kAssetHandling, kAssetAction, kRecordQuery, kCategoryQuery, kMetadataTemplate,
        kPrint, kPermissionTemplate, kCollection, kSchedulerJob, kRecordFilter, kWorkspace}) {
    kind_ = kind;
    // Their rights are those on the server, of which viewers have none.
    viewersSeeShared_ = kind != kCollection && kind != kSchedulerJob;
    shared_.clear();
    for (User& user : users_) user.own.clear();
    std::string story = CXString(upkCodeText(kind)).toUtf8();
    int changes = 0;
    for (int step = 0; step < 40; ++step) {
      const size_t number = random() % users_.size();
      User& user = users_[number];
      const auto sets = setsOf(user);
      const std::string name = std::array{"Picks", "Old", "New"}[random() % 3];
      const std::string newName = std::array{"Picks", "Old", "New"}[random() % 3];
      const bool isOwn = user.own.contains(name);
      // The set that a change is expected to hit: the user's own if there is one, otherwise the
      // shared one.
      auto& place = isOwn ? user.own : shared_;
      const bool isThere = place.contains(name);
      const std::string text = "text " + std::to_string(step);
      const auto set = packs::record(kText, CXString(text));
      story += std::array{"\nann", "\nbob", "\neve"}[number];
      const ErrorSilencer silence;
      bool done = false;
      // A name that is not there can only be created. For one that is there, each of the four
      // actions may come up, creation included, which must then be refused.
      switch (isThere ? random() % 4 : 0) {
        case 0: {
          const bool share = random() % 2;
          done = sets->createSet(name, share, set);
          story += (share ? " shares " : " saves ") + name;
          EXPECT_FALSE(done && isThere) << story;
          if (done) (share ? shared_ : user.own)[name] = text;
          break;
        }
        case 1:
          done = sets->replaceSet(name, set);
          story += " changes " + name;
          if (done) place[name] = text;
          break;
        case 2:
          // Renaming to the same name is not tried: the model would write the entry and then erase
          // it.
          done = name != newName && sets->renameSet(name, newName);
          story += " renames " + name + " to " + newName;
          if (done) {
            place[newName] = place[name];
            place.erase(name);
          }
          break;
        default:
          done = sets->deleteSet(name);
          story += " deletes " + name;
          if (done) place.erase(name);
      }
      changes += done;
      if (!done) story += ", refused";
      // Who may only look changes nothing that others share. Workspaces need no right.
      EXPECT_FALSE(done && number == 2 && !isOwn && isThere && kind != kWorkspace) << story;
      ASSERT_NO_FATAL_FAILURE(expectAsModelled(story));
    }
    // The model follows successes only, so a server that refused everything would agree with it.
    // Requiring more than 5 changes in the 40 steps rules that out.
    EXPECT_GT(changes, 5) << story;
  }
}

}  // namespace

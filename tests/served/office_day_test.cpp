// A day in an office: people write, search and delete, lose their lines, and lose the server. What it has answered must
// still be there in the evening, and nobody has seen what his role forbids.
#include <gmock/gmock.h>

#include <map>
#include <random>
#include <set>
#include <thread>

#include "access/collections/remote/collection_protocol.h"
#include "access/database/remote/protocol.h"
#include "access/manager/manager_protocol.h"
#include "access/tables/remote/table_protocol.h"
#include "access/users/users_test_support.h"
#include "interfaces/database/field_properties.h"
#include "interfaces/database/server_databases.h"
#include "interfaces/fields/built_in_fields.h"
#include "interfaces/users/permission_names.h"
#include "tests/served/server_fixture.h"
#include "tests/support/bare_client.h"
#include "tests/support/printers.h"
#include "tests/support/test_catalog.h"

namespace {

using namespace std::chrono_literals;

// Stands among the texts of a record for its deletion. It can't be mistaken for an entered one,
// since those are an editor's name and a number, such as "ann12".
constexpr char kGone[] = "gone";

/// One connection. Every request may fail, as the server may have gone.
class Client {
 public:
  // Logs on, looks for Trip in the list, opens it and then its table of records. A step that fails
  // leaves a null target, which ask() turns into another null, so checking the last object covers
  // them all.
  Client(const char* user, const char* password) {
    server_ = network_.logOn(CLSID_DBManagerServer, newUser(user, password));
    const auto listed = packs::findPack(ask(server_, manager_message::kListDatabases), manager_key::kDatabases);
    for (const auto& entry : packs::listPacks(listed).value_or(std::vector<CInterfacePtr<IPack>>())) {
      if (packs::get<CXString>(entry, manager_key::kName) == CXString("Trip")) {
        ask(server_, manager_message::kOpenDatabase,
            packs::record(manager_key::kDatabaseID, *packs::get<int32_t>(entry, manager_key::kDatabaseID)), &catalog_);
      }
    }
    ask(catalog_, database_message::kOpenTable,
        packs::record(database_key::kTable, CXString(table_name::kAssetRecords)), &records_);
    uerIgnoreError();
  }

  explicit operator bool() const { return records_ != nullptr; }

  /// Null unless it was answered. A record without items stands for an answer without a pack.
  static CInterfacePtr<IPack> ask(ITarget* target, int32_t code, IPack* request = nullptr,
                                  CInterfacePtr<ITarget>* made = nullptr) {
    CInterfacePtr<IPack> reply;
    CInterfacePtr<ITarget> object;
    const bool answered =
        target && SUCCEEDED(target->sendAndWait(code, request, nullptr, reply.out(), object.out(), 60'000));
    uerIgnoreError();
    // Set after a failure too, so the caller gets null then and not an object of an earlier
    // request.
    if (made) *made = object;
    return !answered ? nullptr : reply ? reply : newRecordPack();
  }
  CInterfacePtr<IPack> records(int32_t code, IPack* request = nullptr) const { return ask(records_, code, request); }

  CInterfacePtr<ITarget> find() const {
    CInterfacePtr<ITarget> found;
    const auto all = packs::save(newQuery(table_name::kAssetRecords));
    ask(catalog_, database_message::kNewCollection, packs::record(database_key::kQuery, all), &found);
    return found;
  }

 private:
  BareClient network_;
  CInterfacePtr<ITarget> server_;
  CInterfacePtr<ITarget> catalog_;
  CInterfacePtr<ITarget> records_;
};

class OfficeDay : public ServerFixture {
 protected:
  /// What somebody knows of the records that he alone edits.
  struct Diary {
    /// By ID, the texts that a record may have. It is one, once the last change has been answered.
    std::map<int32_t, std::set<std::string>> records;
    // Counts searches as well as changes, and shows in the end that enough was done for the test
    // to mean something.
    int answers = 0;
  };

  // The catalog and its users are finished and closed before the server starts. The ID of the name
  // field is read from the file here, because the clients later send and read values by it.
  OfficeDay() {
    copies("photos", 20);
    makeCatalog("Trip", "photos");
    const auto catalog = openTestCatalog(file("Trip"));
    CInterfacePtr<ITable> records;
    EXPECT_OK(catalog->getTable(table_name::kAssetRecords, records.out()));
    EXPECT_OK(records.as<IFieldProperties>()->findFieldByGUID(record_field_uid::kAssetName, &nameField_, nullptr,
                                                              nullptr, nullptr, nullptr));
    EXPECT_OK(catalog->closeCatalog());

    UsersCatalog users;
    // The role allows opening Trip but lacks the permission to view its records, which visit()
    // relies on.
    users.grant({u"Visitors", u"$Catalogs", u"Trip", u"$Permissions", permission::kOpenCatalog});
    for (const char* editor : kEditors) users.addUser(editor, u"pw", {u"Editors"});
    users.addUser("vera", u"pw", {u"Visitors"});
    EXPECT_OK(users.users->closeCatalog());
    writeTestFile(file("Users"), readTestFile(users.path()));
    start();
  }

  CInterfacePtr<IPack> valuesOf(const std::string& text) const {
    const auto record = newRecord();
    CInterfacePtr<IPack> values;
    record->putString(nameField_, text);
    record->saveRecordToPack(values.out());
    return values;
  }

  /// False when the server has not answered.
  bool editSomething(const Client& client, std::mt19937& random, const std::string& text, Diary& diary) const {
    std::vector<int32_t> own;
    for (const auto& [id, texts] : diary.records) {
      // Leaves out records that are surely deleted. One whose deletion was not answered may still
      // exist and stays in use.
      if (texts != std::set<std::string>{kGone}) own.push_back(id);
    }
    // Of eight equally likely values 0 searches, 1 to 3 add, 4 deletes and 5 to 7 change. As long
    // as there is no record to work on, all but 0 add one.
    const auto choice = random() % 8;
    if (choice == 0) return client.find() != nullptr;
    if (own.empty() || choice < 4) {
      const auto added = client.records(table_message::kAddRecord, valuesOf(text));
      const auto id = added ? packs::find<int32_t>(added, table_key::kRecordID) : std::nullopt;
      // If the answer is lost, the ID is unknown, and the record can't be checked later.
      if (id) diary.records[*id].insert(text);
      return id.has_value();
    }
    const int32_t id = own[random() % own.size()];
    const bool deletes = choice == 4;
    const auto request = deletes
                             ? packs::record(table_key::kChangedRecordID, id)
                             : packs::record(table_key::kChangedRecordID, id, table_key::kValues, valuesOf(text).get());
    const bool answered =
        client.records(deletes ? table_message::kDeleteRecord : table_message::kUpdateRecord, request) != nullptr;
    std::set<std::string>& texts = diary.records[id];
    // An answer settles the text, while a missing one adds a possibility. From {"ann7"}, an
    // unanswered "ann8" gives {"ann7", "ann8"}, and an answered "ann9" then leaves {"ann9"}.
    if (answered) texts.clear();
    texts.insert(deletes ? kGone : text);
    return answered;
  }

  void edit(const char* user, Diary& diary) const {
    // The first letter is the seed. The editors' names begin differently, so each has a sequence
    // of choices of his own.
    std::mt19937 random(user[0]);
    int edits = 0;
    while (!isEvening_) {
      const Client client(user, "pw");
      if (!client) std::this_thread::sleep_for(50ms);
      // At most 59 edits, then a new connection; with 0 he just logs on and leaves. The number in
      // the text goes on across connections, so no text comes twice.
      for (auto left = random() % 60; client && left > 0 && !isEvening_; --left) {
        if (!editSomething(client, random, user + std::to_string(++edits), diary)) break;
        ++diary.answers;
      }
      // His line breaks.
    }
  }

  /// A visitor may open the catalog, and see none of its records.
  void visit(int& visits, int& seen) const {
    while (!isEvening_) {
      const Client client("vera", "pw");
      const auto counted = client ? client.records(table_message::kCountRecords) : nullptr;
      if (!counted) std::this_thread::sleep_for(50ms);
      if (!counted) continue;
      ++visits;
      // Adds up whatever reached the visitor, by counting or by fetching, and has to stay 0.
      seen += packs::find<int32_t>(counted, table_key::kCount).value_or(0);
      const auto found = client.find();
      // Asks for records by their IDs, as a count of 0 alone doesn't show that they can't be
      // fetched.
      for (int32_t id = 1; found && id < 5; ++id) {
        seen +=
            Client::ask(found, collection_message::kGetRecord, packs::record(collection_key::kRecordID, id)) != nullptr;
      }
    }
  }

  /// The text, or that it is gone.
  std::string textOf(ITarget* all, int32_t id) const {
    const auto saved = Client::ask(all, collection_message::kGetRecord, packs::record(collection_key::kRecordID, id));
    const auto record = newRecord();
    CXString text;
    // Any failure counts as gone, so the server must be running when this is asked.
    if (!saved) return kGone;
    EXPECT_OK(record->loadRecordFromPack(saved));
    EXPECT_OK(record->getString(nameField_, &text));
    return text.toUtf8();
  }

  static constexpr std::array kEditors{"ann", "ben", "eva"};
  int32_t nameField_ = 0;
  std::atomic<bool> isEvening_ = false;
};

TEST_F(OfficeDay, KeepsWhatHasBeenAnswered) {
  constexpr int kKills = 3;
  // Declared outside the block of the threads, which write to them by reference. They are read
  // after the block, when nobody writes any more.
  std::array<Diary, kEditors.size()> diaries;
  int visits = 0;
  int seen = 0;
  {
    std::vector<std::jthread> people;
    for (size_t i = 0; i < kEditors.size(); ++i) people.emplace_back([&, i] { edit(kEditors[i], diaries[i]); });
    people.emplace_back([&] { visit(visits, seen); });
    for (int kill = 0; kill < kKills; ++kill) {
      std::this_thread::sleep_for(2s);
      // Gives the server no chance to save anything more. Its end is awaited before the next one
      // starts on the same files.
      server_->signal(SIGKILL);
      server_->waitForEnd();
      start();
    }
    std::this_thread::sleep_for(1s);
    // Must come before the block ends: the threads are joined there, and they stop for nothing
    // else.
    isEvening_ = true;
  }
  EXPECT_GT(visits, 0);
  EXPECT_EQ(seen, 0);

  const Client administrator(kAdministrator, kPassword);
  const auto all = administrator.find();
  ASSERT_TRUE(all);
  for (const Diary& diary : diaries) {
    EXPECT_GT(diary.answers, 20);
    // The text that is found must be one of the possible ones. For a record whose last change was
    // answered that is exactly one.
    for (const auto& [id, texts] : diary.records) EXPECT_THAT(texts, testing::Contains(textOf(all, id))) << id;
  }
  stop();
}

}  // namespace

/*
 * Runs a client collection against a server set up in the test, and checks that it answers like a
 * local one, that notices keep its caches and listeners true, and that the server holds its
 * limits. Tests alter records through the catalog's own table, so the client learns of it by
 * notice alone; `hearNotices` stands between such changes and the first look at the client.
 * `Listener` rebuilds the order from notices, `service.counts` shows whether a read reached the
 * server, and `ask` and `send` go past the client, straight to its target, with requests of their
 * own making.
 */
#include <numeric>
#include <random>
#include <thread>

#include "access/collections/remote/collection_protocol.h"
#include "access/collections/remote/served_collections_test_support.h"
#include "access/collections/remote/super_collection_protocol.h"
#include "access/database/remote/protocol.h"
#include "access/remote/category_protocol.h"
#include "access/remote/registration.h"
#include "access/remote/remote_error.h"
#include "access/tables/remote/notices.h"
#include "access/tables/remote/table_protocol.h"
#include "base/bytes/byte_order.h"
#include "base/memory/handle.h"

using namespace collections_testing;
namespace message = collection_message;

namespace {

/// Counts what it hears, and keeps a copy of the order from that alone.
class Listener final : public ComObject<INotifyCollectionRecords, INotifyClosing, INotifyDBCategories> {
 public:
  // The order is copied before registration and from then on follows from notices, save after a
  // reset. Each interface gets its own cast, since the object has a separate base for each and the
  // source is handed the matching one. `collection_` holds no reference, so the collection must
  // outlive the last notice.
  explicit Listener(ICollection* collection) : ids(idsOf(collection)), collection_(collection) {
    const auto source = queryInterface<IUpdateSource>(collection);
    EXPECT_OK(source->addListener(INotifyCollectionRecords::kIID, static_cast<INotifyCollectionRecords*>(this)));
    EXPECT_OK(source->addListener(INotifyClosing::kIID, static_cast<INotifyClosing*>(this)));
    EXPECT_OK(source->addListener(INotifyDBCategories::kIID, static_cast<INotifyDBCategories*>(this)));
  }

  HRESULT recordAdded(int32_t id, int32_t position) override {
    ids.insert(ids.begin() + position, id);
    return S_OK;
  }
  // `to` counts in the list without the record, so the record is taken out first: in {4, 5, 6} a
  // move from 0 to 2 gives {5, 6} and then {5, 6, 4}.
  HRESULT recordUpdated(int32_t id, int32_t from, int32_t to, bool) override {
    ids.erase(ids.begin() + from);
    ids.insert(ids.begin() + to, id);
    return S_OK;
  }
  HRESULT recordDeleted(int32_t, int32_t position) override {
    ids.erase(ids.begin() + position);
    return S_OK;
  }
  // A reset carries no positions to follow, so the order is read again from the collection itself,
  // in the middle of its notice.
  HRESULT collectionChanged(int32_t) override {
    ++resets;
    ids = idsOf(collection_);
    return S_OK;
  }
  HRESULT hasClosed() override {
    ++closings;
    return S_OK;
  }
  HRESULT categoryAdded(int32_t, int32_t, CategoryType, const CXString& name) override {
    categories += name + " ";
    return S_OK;
  }
  HRESULT relatedCategoryAdded(int32_t, int32_t, int32_t, const CXString&) override { return S_OK; }
  HRESULT categoryDeleted(int32_t) override { return S_OK; }
  HRESULT categoryChangedParent(int32_t, int32_t) override { return S_OK; }
  HRESULT categoryChangedType(int32_t, CategoryType) override { return S_OK; }
  HRESULT categoryChangedToRelated(int32_t, int32_t) override { return S_OK; }
  HRESULT categoryRenamed(int32_t, const CXString&) override { return S_OK; }
  HRESULT categoryTreeReset() override { return S_OK; }

  IDs ids;
  int32_t resets = 0;
  int32_t closings = 0;
  CXString categories;

 private:
  ICollection* const collection_;
};

class ServedCollection : public ::testing::Test {
 protected:
  // Gives -1 when the record or its rank cannot be read. With `allFields` the field list is null,
  // which takes the read past the records read ahead.
  int32_t rankOf(int32_t id, ICollection* from, bool allFields = false) {
    CInterfacePtr<IRecord> found;
    int32_t rank = -1;
    EXPECT_OK(from->getRecord(id, allFields ? nullptr : newIDList(IDs{kRank}).get(), found.out()));
    if (found) found->getLong(kRank, &rank);
    return rank;
  }

  // The order of these members matters: they are built from the top down, each from those above
  // it, and destroyed from the bottom up, so the collection goes before its connection, and the
  // library last.
  Library library{1};
  Service service{library};
  Member& catalog = library.members.front();
  const CInterfacePtr<ITarget> connection = service.logOn();
  const CInterfacePtr<IDatabase> served = service.openCatalog(connection, catalog.id);
  const CInterfacePtr<ICollection> records = openCollection(served);
};

TEST_F(ServedCollection, AnswersAsTheEngineDoes) {
  IDs ids;
  for (const int32_t rank : {30, 10, 20, 40}) ids.push_back(catalog.add(kRank, rank));
  hearNotices(records);
  EXPECT_EQ(idsOf(records), ids);

  EXPECT_OK(records->sortByField(kRank));
  // Ranks 10, 20, 30 and 40 belong to the records added second, third, first and fourth.
  EXPECT_THAT(idsOf(records), ElementsAre(ids[1], ids[2], ids[0], ids[3]));
  SortMode mode{};
  int32_t field = 0;
  SortDirection direction{};
  EXPECT_OK(records->getSorting(&mode, &field, &direction));
  EXPECT_EQ(mode, SortMode::kByField);
  EXPECT_EQ(field, kRank);
  EXPECT_OK(records->setSortDirection(SortDirection::kDescending));
  EXPECT_OK(records->getSorting(nullptr, nullptr, &direction));
  EXPECT_EQ(direction, SortDirection::kDescending);

  const auto listener = makeObject<Listener>(records);
  // Ranks 30, 20 and 40 pass, 10 does not. The order after a find is left open here.
  EXPECT_OK(records->findByQuery(where(kRank, kGreater, 15)));
  EXPECT_THAT(idsOf(records), ::testing::UnorderedElementsAre(ids[0], ids[2], ids[3]));
  EXPECT_EQ(listener->resets, 1) << "of its own find it hears once";

  int32_t position = 0;
  bool found = true;
  EXPECT_OK(records->getRecordPosition(ids[1], &position, &found));
  EXPECT_FALSE(found);
  EXPECT_OK(records->addRecord(ids[1], &position, &found));
  EXPECT_TRUE(found);
  int32_t changed = 0;
  EXPECT_OK(records->removeRecords(ids.data(), 2, &changed));
  EXPECT_EQ(changed, 2);

  CInterfacePtr<ICollection> copy;
  ASSERT_OK(records->clone(copy.out()));
  EXPECT_EQ(idsOf(copy), idsOf(records));
  EXPECT_OK(copy->close());
  EXPECT_EQ(idsOf(records).size(), 2u);
  EXPECT_OK(records->close());
  EXPECT_OK(records->close());
  EXPECT_EQ(listener->closings, 1);
  EXPECT_FAILS(records->findAll(), NetworkError::kObjectGone);
}

TEST_F(ServedCollection, CannotGrowBeyondWhatItsConnectionMayHold) {
  const IDs ids{catalog.add(kRank, 1), catalog.add(kRank, 2), catalog.add(kRank, 3)};
  const auto crowded = service.logOn();
  EXPECT_OK(crowded->sendAndWait(Desk::kLeaveRoom, packs::record(1, 5), nullptr, nullptr, nullptr, 60'000));
  const auto opened = service.openCatalog(crowded, catalog.id);
  // `all` holds three records. Three more, six together, are too many, while the two with a rank
  // above 1 make five and fit. A browser over all records is counted in the same way.
  const auto all = openCollection(opened);
  const auto everything = newQuery(table_name::kAssetRecords);
  CInterfacePtr<ICollection> some;
  EXPECT_FAILS(opened->createCollection(everything, some.out()), NetworkError::kTooManyObjects);
  CInterfacePtr<IRecordBrowser> walk;
  EXPECT_FAILS(opened->createRecordBrowser(everything, newIDList(), walk.out()), NetworkError::kTooManyObjects);

  ASSERT_OK(opened->createCollection(where(kRank, kGreater, 1), some.out()));
  int32_t added = 0;
  EXPECT_FAILS(some->addRecords(ids.data(), 3, &added), NetworkError::kTooManyObjects);
  // A growth that is refused costs the collection the records it had: it held two and is now
  // empty.
  EXPECT_THAT(idsOf(some), ::testing::IsEmpty());
  EXPECT_FAILS(some->findAll(), NetworkError::kTooManyObjects);
  // With `all` down to one record, three in `some` make four. Once `some` has closed, `all` can
  // take its three back.
  EXPECT_OK(all->findByQuery(where(kRank, kEqual, 1)));
  EXPECT_OK(some->findAll());
  EXPECT_OK(some->close());
  EXPECT_OK(all->findAll());
  EXPECT_EQ(idsOf(all), ids);

  // Each order that it keeps ready is as long.
  const int32_t field = kRank;
  const std::function<HRESULT()> orders[] = {[&] { return all->enableSorting(&field, 1, false); },
                                             [&] { return all->sortByField(field); }};
  for (const auto& order : orders) {
    // An order of three beside three records makes six again. The failure empties `all`, so the
    // find that follows both shows that the order was dropped and fills the collection for the
    // next turn.
    EXPECT_FAILS(order(), NetworkError::kTooManyObjects);
    EXPECT_THAT(idsOf(all), ::testing::IsEmpty());
    EXPECT_OK(all->findAll()) << "without it there is room again";
  }
}

TEST_F(ServedCollection, ItsNoticesAloneKeepACopyTrue) {
  const auto listener = makeObject<Listener>(records);
  EXPECT_OK(records->sortByField(kRank));
  std::mt19937 random(5);
  IDs ids;
  for (int32_t step = 0; step < 300; ++step) {
    const int32_t rank = static_cast<int32_t>(random() % 50);
    // About two steps in three add a record; the rest are split between a new rank, which may move
    // the record, and a deletion. When no record is left to change, one is added whatever the
    // draw.
    if (ids.empty() || random() % 3) {
      ids.push_back(catalog.add(kRank, rank));
    } else if (const size_t place = random() % ids.size(); random() % 2) {
      EXPECT_OK(catalog.table()->updateRecord(ids[place], record(kRank, rank)));
    } else {
      EXPECT_OK(catalog.table()->deleteRecord(ids[place]));
      ids.erase(ids.begin() + place);
    }
  }
  hearNotices(records);
  const auto fresh = openCollection(served);
  EXPECT_OK(fresh->sortByField(kRank));
  EXPECT_EQ(listener->ids.size(), ids.size());
  EXPECT_EQ(listener->ids, idsOf(records));
  IDs ranks;
  for (const int32_t id : idsOf(records)) ranks.push_back(rankOf(id, records));
  EXPECT_TRUE(std::ranges::is_sorted(ranks));
}

TEST_F(ServedCollection, ReadsNeighboursAheadAndForgetsWhatHasChanged) {
  IDs ids;
  for (int32_t i = 0; i < 500; ++i) ids.push_back(catalog.add(kRank, i));
  hearNotices(records);
  auto& counts = service.counts;
  counts.clear();
  const auto fields = newIDList(IDs{kRank});
  CInterfacePtr<IRecord> read;
  for (int32_t i = 0; i < 500; ++i) {
    ASSERT_OK(i == 0 ? records->getCurrentRecord(fields, read.out()) : records->nextRecord(fields, read.out()));
    int32_t rank = 0;
    ASSERT_OK(read->getLong(kRank, &rank));
    ASSERT_EQ(rank, i);
  }
  // 25 requests for 500 records means at least 20 records a request on average; read one by one,
  // they would take 500.
  EXPECT_LE(counts[message::kGetRecord] + counts[message::kPrefetch] + counts[message::kGetIDs], 25);

  // The record handed out is altered, yet the next read still gives 499, so the cache must not
  // share its records with callers.
  EXPECT_OK(read->putLong(kRank, 7));
  EXPECT_EQ(rankOf(ids[499], records), 499) << "a copy is the caller's own";
  EXPECT_OK(catalog.table()->updateRecord(ids[498], record(kRank, 12)));
  hearNotices(records);
  EXPECT_EQ(rankOf(ids[498], records), 12);
  const int32_t before = counts[message::kGetRecord];
  EXPECT_EQ(rankOf(ids[497], records, true), 497);
  EXPECT_EQ(counts[message::kGetRecord], before + 1) << "who reads all fields may be about to change them";
}

TEST_F(ServedCollection, ReadsARecordAnewWhoeverHearsOfAChangeFirst) {
  for (int32_t i = 0; i < 10; ++i) catalog.add(kRank, i);
  hearNotices(records);
  const IDs ids = idsOf(records);
  CInterfacePtr<ITable> table;
  ASSERT_OK(served->getTable(table_name::kAssetRecords, table.out()));
  const auto super = service.open<CSuperCollectionClient>(connection, Desk::kNewSuperCollection, 0);
  const auto categories = openCollection(served, table_name::kCategories);
  const auto category = packs::record(category_key::kID, 1);
  // Each row is an object and a notice that is given to it alone; `records` itself is told
  // nothing. Even so, each notice must drop what `records` has read ahead.
  const struct {
    const char* what;
    IUnknown* hearer;
    int32_t code;
    CInterfacePtr<IPack> notice;
  } news[] = {
      {"the table", table, remote::notice::kRecordUpdated, packs::record(table_key::kRecordID, ids[5])},
      {"a merged list", static_cast<ISuperCollection*>(super.get()), super_notice::kRecordUpdated,
       packs::record(super_key::kCatalog, 1, super_key::kNoticeRecord, ids[5])},
      {"a category is gone", categories, category_message::kDelete, category},
      {"a category is gone, by the catalog", served, category_message::kDelete, category},
      {"new rights", served, database_message::kUserPermissionsChanged, nullptr},
  };
  for (const auto& [what, hearer, code, notice] : news) {
    // Reading every record first fills the cache. After that ids[5] costs no request before the
    // notice, and at least one after it.
    for (const int32_t id : ids) rankOf(id, records);
    const auto counts = service.counts;
    rankOf(ids[5], records);
    EXPECT_EQ(service.counts, counts) << what;
    queryInterface<IMessageSink>(hearer)->handleMessage(nullptr, code, notice, nullptr, nullptr, nullptr);
    rankOf(ids[5], records);
    EXPECT_NE(service.counts, counts) << what;
  }
}

class ServedReadAhead : public ServedCollection {
 protected:
  IDs addTexts(int32_t count, size_t length) {
    const CXString text(std::string(length, 'x'));
    IDs ids;
    for (int32_t i = 0; i < count; ++i) ids.push_back(catalog.add(kNotes, text));
    return ids;
  }

  /// What the server sends of these, of which some must be sent.
  std::optional<IDs> ask(const IDs& ids, const IDs& wanted) {
    CPrefetchRequest request;
    CInterfacePtr<IUnknown> base;
    CInterfacePtr<IPack> saved;
    CInterfacePtr<IPack> reply;
    EXPECT_OK(request.reset(1, 1));
    for (const int32_t id : ids) {
      const auto known = newRecord();
      EXPECT_OK(known->setRecordID(id));
      EXPECT_OK(request.addRecord(known, newIDList(IDs{kNotes}), std::ranges::count(wanted, id) > 0));
    }
    EXPECT_OK(records.as<IGetBaseObject>()->getBaseObject(base.out()));
    EXPECT_OK(request.writeToPack(saved.out()));
    // A refusal gives nullopt and an answer without records gives an empty list, so that a test
    // can tell the two apart.
    if (FAILED(base.as<ITarget>()->sendAndWait(message::kPrefetch, saved, nullptr, reply.out(), nullptr, 60'000))) {
      uerIgnoreError();
      return std::nullopt;
    }
    IDs found;
    for (const auto& item : packs::listPacks(reply).value_or(std::vector<CInterfacePtr<IPack>>())) {
      found.push_back(packs::get<int32_t>(item, collection_key::kRecordID).value_or(0));
    }
    return found;
  }
};

TEST_F(ServedReadAhead, SendsWhatIsThereUntilTheAnswerIsFull) {
  const IDs ids = addTexts(8, 6'000);
  EXPECT_OK(catalog.table()->deleteRecord(ids[0]));
  EXPECT_OK(catalog.table()->deleteRecord(ids[2]));
  // ids[0] and ids[2] are gone and are passed over. Two texts of 6'000 characters fill the answer,
  // so ids[4], ids[5] and ids[7] are left out, but ids[6] is marked as wanted and is sent all the
  // same.
  EXPECT_THAT(ask(ids, {ids[6]}), testing::Optional(ElementsAre(ids[1], ids[3], ids[6])))
      << "the last one was asked for";
}

TEST_F(ServedReadAhead, GivesNobodyAllRecordsAtOnce) {
  const IDs ids = addTexts(12, 1'000'000);
  // All twelve are marked as wanted here, and still only six to eleven may come: the mark does not
  // lift the limit for very large answers.
  const auto some = ask(ids, ids);
  ASSERT_TRUE(some);
  EXPECT_GT(some->size(), 5u);
  EXPECT_LT(some->size(), ids.size());

  // These are the IDs from -30'000 to -10'001. With the real one that follows, 20'001 are asked
  // for, and the request is refused as a whole, although ids[0] exists.
  IDs manyGone(20'000);
  std::iota(manyGone.begin(), manyGone.end(), -30'000);
  manyGone.push_back(ids[0]);
  EXPECT_EQ(ask(manyGone, manyGone), std::nullopt);
}

TEST_F(ServedCollection, HidesCategoriesHoweverARecordIsRead) {
  const int32_t seen = service.desk->visibleCategory = catalog.addCategory("Seen");
  const int32_t hidden = catalog.addCategory("Hidden");
  IDs stored{seen, hidden};
  for (int32_t& id : stored) storeValue(&id, id, ByteOrder::kBig);
  const std::vector<uint8_t> bytes(reinterpret_cast<uint8_t*>(stored.data()),
                                   reinterpret_cast<uint8_t*>(stored.data() + stored.size()));
  for (int32_t i = 0; i < 4; ++i) catalog.add(kRank, i, pseudo_field::kCategories, bytes);

  const auto limited = service.openCatalog(service.logOn("limited"), catalog.id);
  const auto found = openCollection(limited);
  const auto fields = newIDList(IDs{kRank});
  CInterfacePtr<IRecord> read;
  for (int32_t i = 0; i < 4; ++i) {
    ASSERT_OK(i == 0 ? found->getCurrentRecord(fields, read.out()) : found->nextRecord(fields, read.out()));
    int32_t size = 0;
    // `fields` names only the rank, but the categories come along. Two IDs of four bytes were
    // stored and four bytes are left, those of the visible category, for the first record as for
    // those that may have been read ahead.
    EXPECT_OK(read->getBytes(pseudo_field::kCategories, nullptr, &size));
    EXPECT_EQ(size, 4);
  }

  const auto categories = openCollection(limited, table_name::kCategories);
  EXPECT_OK(categories->getRecord(seen, nullptr, read.out()));
  EXPECT_FAILS(categories->getRecord(hidden, nullptr, read.out()), AccessError::kNotAllowed);
  OwnedHandle ids;
  // Both ways to a hidden category are closed: reading it by its ID fails, and the search lists
  // only the visible one.
  EXPECT_OK(categories.as<ICollection4>()->findCategoryIDs(newQuery(table_name::kCategories), 0, ids.out()));
  EXPECT_THAT(handleItems<int32_t>(ids.get()), ElementsAre(seen));
}

TEST_F(ServedCollection, ClosesWithItsCatalog) {
  const auto listener = makeObject<Listener>(records);
  catalog->closeCatalog();
  CXString name;
  EXPECT_EQ(records->getTableName(&name), E_FAIL);
  uerIgnoreError();
  // Nobody closed the client, yet its listener hears of the end, and just once, as `peerHasClosed`
  // tells only the first time.
  EXPECT_EQ(listener->closings, 1);
}

TEST_F(ServedCollection, TellsOfCategoriesOnce) {
  const auto categories = openCollection(served, table_name::kCategories);
  const auto listener = makeObject<Listener>(categories);
  int32_t id = 0;
  EXPECT_OK(categories.as<IDBCategories>()->createCategory(0, "Birds", &id));
  EXPECT_GT(id, 0);
  // The listener's own collection makes the category. Telling of it both for the call and for the
  // notice would give "Birds Birds ".
  EXPECT_EQ(listener->categories, "Birds ");
}

TEST_F(ServedCollection, OneClientRegistersOnlySoOftenWithAnObject) {
  constexpr int32_t kFarTooOften = 10'000;
  namespace registration = remote::registration;
  const auto request = packs::record(registration::kCommand, registration::kRegister);
  const auto listener = makeObject<FunctionSink>([](int32_t, IPack*, IPack**) { return S_OK; });
  const auto registers = [&](ITarget* client) {
    CInterfacePtr<IPack> reply;
    return SUCCEEDED(client->sendAndWait(Desk::kRegistration, request, listener, reply.out(), nullptr, 60'000));
  };
  const auto greedy = service.logOn();
  // The same client registers the same sink until it is refused. The error has to stay pending for
  // the check below, so `registers` does not clear it. A new logon can still register, as the
  // limit counts for each client.
  for (int32_t count = 0; count < kFarTooOften && registers(greedy);) ++count;
  EXPECT_TRUE(isPendingError(RemoteError::kAlreadyRegistered));
  uerIgnoreError();
  EXPECT_TRUE(registers(service.logOn()));
}

TEST_F(ServedCollection, RefusesBadRequestsAndGoesOn) {
  catalog.add(kRank, 1);
  CInterfacePtr<IUnknown> base;
  ASSERT_OK(records.as<IGetBaseObject>()->getBaseObject(base.out()));
  const auto target = base.as<ITarget>();
  const auto send = [&](int32_t code, IPack* request) {
    CInterfacePtr<IPack> reply;
    const HRESULT result = target->sendAndWait(code, request, nullptr, reply.out(), nullptr, 60'000);
    uerIgnoreError();
    return result;
  };
  using namespace collection_key;
  // Each code meets no pack at all and then an empty one; both lack what the request needs.
  for (const int32_t code :
       {message::kFind, message::kFindCategories, message::kEnableSorting, message::kGetSortingFields,
        message::kGetRecord, message::kGetNextRecord, message::kGetIDs, message::kGetIDRange, message::kPrefetch,
        message::kAddRecords, message::kRemoveRange, category_message::kExport, category_message::kDelete, 4711}) {
    EXPECT_EQ(send(code, nullptr), E_FAIL) << code;
    EXPECT_EQ(send(code, newRecordPack()), E_FAIL) << code;
  }
  // With one record there, a negative start is refused, while a count or an end far past the last
  // record is accepted, and so is a range that runs backwards from 3 to 1.
  EXPECT_EQ(send(message::kGetIDs, packs::record(kIndex, -5, kCount, 10)), E_FAIL);
  EXPECT_EQ(send(message::kGetIDs, packs::record(kIndex, 0, kCount, INT32_MAX)), S_OK);
  EXPECT_EQ(send(message::kGetIDRange, packs::record(kFirst, 0, kLast, INT32_MAX)), S_OK);
  EXPECT_EQ(send(message::kGetIDRange, packs::record(kFirst, 3, kLast, 1)), S_OK);
  EXPECT_EQ(send(message::kGetSortingFields, packs::record(kEnabledCount, INT32_MAX, kSortedCount, -1)), S_OK);
  // Removals were among the refused requests, and the collection must still answer with its one
  // record.
  hearNotices(records);
  EXPECT_EQ(idsOf(records).size(), 1u);
}

}  // namespace

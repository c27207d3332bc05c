/*
 * Tests a collection that spans two catalog files through a full round trip: it is saved, loaded
 * from its file and given its records back. SetUp() writes the file and lets go of the collection,
 * so the tests open it again, through load() or through the session. load() fills spec_ and
 * collection_, and restore() depends on both, so it must come after a successful load(). In
 * between, the tests remove, lock or rename a catalog file, or let a second copy of the collection
 * save first. Expected results are flat lists that alternate catalog ID and record ID.
 */
#include "model/files/collection_file.h"

#include <netinet/in.h>
#include <poll.h>
#include <sys/socket.h>
#include <unistd.h>

#include <array>
#include <filesystem>
#include <functional>
#include <optional>
#include <thread>

#include "base/error/error_state.h"
#include "base/product/product_info.h"
#include "base/util/scope_guard.h"
#include "base/values/id_list_access.h"
#include "base/values/pack_access.h"
#include "base/values/value_objects.h"
#include "interfaces/catalog/asset_information.h"
#include "interfaces/catalog/asset_tag.h"
#include "interfaces/catalog/asset_tag_super_collection.h"
#include "interfaces/database/db_persistence_mgr.h"
#include "interfaces/fields/common_fields.h"
#include "model/collection/multi_catalog_collection.h"
#include "model/fields/fields_test_support.h"
#include "model/files/collection_keys.h"
#include "model/files/collection_servers.h"
#include "model/files/record_dates.h"
#include "model/files/saved_collection.h"
#include "platform/system/file.h"
#include "services/databases/catalog_utilities.h"

namespace {

using testing::ElementsAre;

/// The file lists the second record of B, then the first of A, then the first of B.
class CollectionFile : public SessionTest {
 protected:
  // Both rounds of the loop write to the same two fields, so first_ and second_ end up with the
  // IDs from B.kcf. The order below uses them for A.kcf as well, which relies on two new catalogs
  // numbering their records alike.
  void SetUp() override {
    SessionTest::SetUp();
    ASSERT_TRUE(CMultiCatalogCollection::createLocalMultiCatalogCollection(collection_.out()));
    int32_t a = 0;
    int32_t b = 0;
    for (const auto& [name, id] : {std::pair{"A.kcf", &a}, {"B.kcf", &b}}) {
      const auto member = newCatalog(name);
      for (int32_t* recordID : {&first_, &second_}) {
        CInterfacePtr<IAssetTag> record;
        ASSERT_OK(member->peekICatalog()->newAssetTag(record.out()));
        ASSERT_OK(record->saveRecord());
        ASSERT_OK(record->getRecordID(recordID));
      }
      ASSERT_TRUE(collection_->addCatalogCollection(member, id));
    }
    IAssetTagSuperCollection* records = collection_->peekIAssetTagSuperCollection();
    const auto none = newQuery(table_name::kAssetRecords);
    const tRecordRec order[] = {{b, second_}, {a, first_}, {b, first_}};
    ASSERT_OK(none->setQueryType(QueryType::kNoRecords));
    // Replacing the contents with a query for no records empties the collection, so that it holds
    // exactly the three records added below, in that order.
    ASSERT_OK(records->findRecords({tQueryRec{kAllCatalogs, none}}, tQueryCombine::kReplace));
    ASSERT_OK(records->setFreesorted());
    int32_t added = 0;
    ASSERT_OK(records->addRecords(order, std::ssize(order), &added));
    ASSERT_TRUE(CCollectionFileMCC::SaveUnicode(nullptr, collection_, path_));
    // The saved collection must be gone before a test starts. Otherwise a test could look at
    // records still in memory instead of those in the file.
    collection_->reset();
    collection_.release();
  }

  // Leaves the catalog IDs and the file's pack in spec_, where restore() picks them up. The IDs
  // are valid for this load and have to be read again after the next one.
  bool load() { return CCollectionFileMCC::LoadUnicode(path_, &spec_, collection_.out(), nullptr); }

  // Puts the records of the loaded file into collection_ and returns them as pairs in one flat
  // list.
  std::vector<int32_t> restore() {
    IAssetTagSuperCollection* records = collection_->peekIAssetTagSuperCollection();
    int32_t count = 0;
    CInterfacePtr<IUnsortedIDList> ids;
    EXPECT_TRUE(CCollectionFileMCC::loadCollectionFromPack(records, nullptr, &spec_.catalogIDs, spec_.filePack));
    EXPECT_OK(records->getCount(&count));
    // A record takes two entries, its catalog ID and its record ID, so three records need a range
    // of six.
    EXPECT_OK(records->getCatalogRecordIDs(0, 2 * count, ids.out()));
    return id_lists::read(ids).value();
  }

  const CXString path_ = folder_ / "Saved.kfe";
  CRefPtr<CMultiCatalogCollection> collection_;
  CCollectionSpec spec_;
  int32_t first_ = 0;
  int32_t second_ = 0;
};

TEST_F(CollectionFile, TellsAProgramWhyACatalogDoesNotOpen) {
  platform::File other = platform::File::open((folder_ / "A.kcf"), platform::FileAccess::kReadWrite);
  // The lock stays with `other` until the test ends, so load() meets a catalog file that is in use
  // elsewhere.
  ASSERT_TRUE(other.tryLock(platform::FileLock::kExclusive));
  const ErrorKeeper keeper;
  EXPECT_FALSE(load());
  EXPECT_THAT(takePendingErrorText().toUtf8(), testing::HasSubstr("another program"));
}

TEST_F(CollectionFile, KeepsTheFreeOrderAcrossCatalogs) {
  ASSERT_TRUE(load()) << "error " << pendingErrorCode();
  // Positions in catalogIDs follow the order in which SetUp() added the catalogs: 0 is A.kcf, 1 is
  // B.kcf.
  const int32_t a = spec_.catalogIDs[0];
  const int32_t b = spec_.catalogIDs[1];
  EXPECT_THAT(restore(), ElementsAre(b, second_, a, first_, b, first_));
}

TEST_F(CollectionFile, GivesWayToNoneThatWouldNotOpen) {
  ASSERT_TRUE(load()) << "error " << pendingErrorCode();
  CRefPtr<CCatalogCollection> member;
  ASSERT_TRUE(collection_->getCatalogCollection(0, member.out()));
  const std::string before = folder_.read("Saved.kfe");
  // The member is a single catalog, while the file at path_ holds a collection of two. The save
  // must fail and leave every byte as it was.
  EXPECT_REFUSED(member->save(path_), Error::kFileExists);
  EXPECT_EQ(folder_.read("Saved.kfe"), before);
  // The first save creates the file and the second replaces it, which shows that an existing file
  // alone is no reason to refuse.
  EXPECT_TRUE(member->save(folder_ / "Plain.kfe") && member->save(folder_ / "Plain.kfe"));
}

/// This process counts as a program with windows.
class WithWindows {
 public:
  WithWindows() {
    // A copy of the current product info, so that nothing but hasUI changes.
    ProductInfo product = before_;
    product.hasUI = true;
    updSetInfo(product);
  }
  // A copy would have its own destructor, which could put the old info back while the first object
  // still needs the changed one.
  WithWindows(const WithWindows&) = delete;
  ~WithWindows() { updSetInfo(before_); }

 private:
  // Initialized before the constructor's body runs, so it holds the info from before the change.
  const ProductInfo before_ = productInfo();
};

TEST_F(CollectionFile, SkipsAMissingCatalogOnlyWhereAUserIsTold) {
  std::filesystem::remove(folder_ / "A.kcf");
  // Without windows one missing catalog makes the whole load fail. The error must be cleared
  // before the second attempt, whose own pending error is checked.
  EXPECT_FALSE(load());
  uerIgnoreError();

  const WithWindows windows;
  const ErrorKeeper keeper;
  ASSERT_TRUE(load()) << "error " << pendingErrorCode();
  EXPECT_TRUE(isPendingError(FieldError::kCollectionIncomplete));
  uerIgnoreError();
  // B.kcf keeps position 1 although A.kcf did not open: a missing catalog still takes up its place
  // in the list.
  const int32_t b = spec_.catalogIDs[1];
  EXPECT_THAT(restore(), ElementsAre(b, second_, b, first_));
}

TEST_F(CollectionFile, SavedByAnExtensionKeepsTheCatalogsThatDidNotOpen) {
  std::filesystem::rename(folder_ / "A.kcf", folder_ / "Away.kcf");
  {
    const WithWindows windows;
    const ErrorKeeper keeper;
    ASSERT_TRUE(CPictara::peekLocalPictaraSession()->openCollection(path_, collection_.out()));
    std::vector<tRecordRec> records;
    ASSERT_TRUE(collection_->getFoundRecords(&records));
    // The file lists b/second, a/first, b/first. With A.kcf away two remain, so records.back() is
    // b/first.
    ASSERT_EQ(records.size(), 2u);
    ASSERT_TRUE(collection_->removeRecords({&records.back(), 1}));
    ASSERT_TRUE(collection_->save(path_)) << "error " << pendingErrorCode();
    ASSERT_TRUE(collection_->save(folder_ / "Other.kfe")) << "error " << pendingErrorCode();
    collection_->close();
    collection_.release();
    // Opening without A.kcf leaves an error pending, which must not be taken for one from the load
    // below.
    uerIgnoreError();
  }
  std::filesystem::rename(folder_ / "Away.kcf", folder_ / "A.kcf");
  ASSERT_TRUE(load()) << "error " << pendingErrorCode();
  const int32_t a = spec_.catalogIDs[0];
  const int32_t b = spec_.catalogIDs[1];
  // The removal of b/first was saved, and a/first is back between its neighbours' places although
  // the saving program never saw it.
  EXPECT_THAT(restore(), ElementsAre(b, second_, a, first_));
}

/// As on a drive that drops out for a moment.
TEST_F(CollectionFile, CallsNoRecordsNewWhenItCannotBeRead) {
  ASSERT_TRUE(CPictara::peekLocalPictaraSession()->openCollection(path_, collection_.out()));
  const CatalogIDList strangers;
  for (const CXString& path : {path_, path_ + u".away"}) {
    // The second path names no existing file. Noting must fail there, because without the file's
    // contents nobody can tell which records are new.
    SavedCollection saved(path, collection_, strangers, [] {});
    EXPECT_EQ(saved.noteOthersAsNew(), path == path_);
  }
  collection_->close();
  collection_.release();
}

TEST_F(CollectionFile, SavedByAProgramKeepsWhatOthersHaveDoneMeanwhile) {
  using Change = std::function<bool(CMultiCatalogCollection&, const std::vector<tRecordRec>& shown)>;
  // Opens the file twice, lets `others` change and save it first, then changes and saves
  // collection_, which still shows the earlier state. The result is what a fresh load finds, so it
  // must contain both changes.
  const auto restoreAfter = [&](const Change& changeByOthers, const Change& change) {
    CRefPtr<CMultiCatalogCollection> others;
    // Runs before the reload and again after it. The second time `others` is already released,
    // hence the test for null.
    const auto close = [&] {
      for (auto* const opened : {&collection_, &others}) {
        if (*opened) (*opened)->close();
        opened->release();
      }
    };
    for (auto* const opened : {&collection_, &others}) {
      EXPECT_TRUE(CPictara::peekLocalPictaraSession()->openCollection(path_, opened->out()));
    }
    std::vector<tRecordRec> shown;
    // The list is fetched from each collection just before its own change, so the catalog IDs
    // handed to a collection come from that same collection.
    EXPECT_TRUE(others->getFoundRecords(&shown) && changeByOthers(*others, shown) && others->save(path_));
    EXPECT_TRUE(collection_->getFoundRecords(&shown) && change(*collection_, shown));
    // A program may save more than once.
    for (int time = 0; time < 2; ++time) EXPECT_TRUE(collection_->save(path_)) << "error " << pendingErrorCode();
    close();
    EXPECT_TRUE(load()) << "error " << pendingErrorCode();
    const std::vector<int32_t> restored = restore();
    close();
    return restored;
  };
  const auto removeFirst = [](CMultiCatalogCollection& collection, const std::vector<tRecordRec>& shown) {
    return collection.removeRecords({&shown.front(), 1});
  };
  // The new record belongs to the catalog of the middle record: b/second, a/first, b/first becomes
  // b/second, a/first, a/second.
  const auto replaceLast = [&](CMultiCatalogCollection& collection, const std::vector<tRecordRec>& shown) {
    const tRecordRec added{shown[1].catalogID, second_};
    return collection.removeRecords({&shown.back(), 1}) && collection.addRecords({&added, 1}, nullptr, false);
  };
  // The others turn the list into b/second, a/first, a/second. This program removes b/second, and
  // a/first, a/second remain. Its own view still had b/first, which must not return.
  std::vector<int32_t> held = restoreAfter(replaceLast, removeFirst);
  int32_t a = spec_.catalogIDs[0];
  EXPECT_THAT(held, ElementsAre(a, first_, a, second_));

  // Moves the second record to the place of the first.
  const auto swap = [](CMultiCatalogCollection& collection, const std::vector<tRecordRec>& shown) {
    return collection.moveRecords({shown[1]}, shown[0]);
  };
  // ids[1] is B.kcf, which is still a catalog of the collection although the first round left none
  // of its records.
  const auto addOneOfB = [&](CMultiCatalogCollection& collection, const std::vector<tRecordRec>&) {
    std::vector<int32_t> ids;
    return collection.getCatalogIDs(&ids) && collection.addRecord(ids[1], first_);
  };
  // Starts from a/first, a/second. The others swap them, this program adds b/first, and the file
  // must hold a/second, a/first, b/first.
  held = restoreAfter(swap, addOneOfB);
  // restoreAfter() has loaded the file anew, so the ID from the first round may no longer apply.
  a = spec_.catalogIDs[0];
  EXPECT_THAT(held, ElementsAre(a, second_, a, first_, spec_.catalogIDs[1], first_));
}

/// Takes calls and never answers them.
class SilentServer {
 public:
  SilentServer() {
    sockaddr_in own{};
    own.sin_family = AF_INET;
    own.sin_addr.s_addr = htonl(INADDR_LOOPBACK);
    auto* const address = reinterpret_cast<sockaddr*>(&own);
    socklen_t size = sizeof own;
    // Port 0 lets the system choose a free port, which getsockname() reports afterwards. After
    // listen() the system itself completes connections, so callers get through although accept()
    // is never called.
    EXPECT_TRUE(::bind(socket_, address, size) == 0 && ::listen(socket_, 5) == 0 &&
                ::getsockname(socket_, address, &size) == 0);
    address_ = "127.0.0.1:" + std::to_string(ntohs(own.sin_port));
  }
  SilentServer(const SilentServer&) = delete;
  ~SilentServer() { ::close(socket_); }

  const CXString& address() const { return address_; }
  // A listening socket becomes readable once a connection waits on it. The answer is false when
  // none arrives within 5000 milliseconds.
  bool isCalled() const {
    pollfd call{.fd = socket_, .events = POLLIN, .revents = 0};
    return ::poll(&call, 1, /*milliseconds=*/5000) == 1;
  }

 private:
  const int socket_ = ::socket(AF_INET, SOCK_STREAM | SOCK_CLOEXEC, 0);
  CXString address_;
};

TEST_F(CollectionFile, AsksAllItsServersAtOnce) {
  // Built in place, since a SilentServer cannot be copied, and optional, so that both can be
  // destroyed before the thread is joined.
  std::optional<std::array<SilentServer, 2>> servers(std::in_place);
  const auto catalogs = newListPack();
  for (const SilentServer& server : *servers) {
    const auto bytes =
        packs::bytes(packs::record(persist_key::kAddress, server.address(), persist_key::kUserName, CXString(),
                                   persist_key::kLocation, static_cast<IPack*>(newRecordPack())));
    ASSERT_OK(catalogs->listAppendData(pack_type::kByte, bytes.data(), static_cast<int32_t>(bytes.size())));
  }
  const auto content = packs::record(collection_file::kCatalogs, catalogs);
  // Does by hand what FileWriter::write() does: the pack is swapped to the file's byte order and
  // follows the magic text.
  ASSERT_OK(content->swapByteOrder(/*toForeign=*/true));
  const auto stored = packs::bytes(content);
  const std::string path =
      folder_.write("Served.kfe", std::string(collection_file::kMagic) + std::string(stored.begin(), stored.end()));

  CollectionServers saved(path);
  const std::jthread logOn([&] { saved.logOn(); });
  // Neither server ever answers, so a log-on that took them one after the other would be stuck at
  // the first and not reach the second.
  for (const SilentServer& server : *servers) EXPECT_TRUE(server.isCalled());
  // Closing the sockets ends the waiting connections. The jthread joins at the end of the scope
  // and would otherwise wait for servers that stay silent.
  servers.reset();
}

TEST_F(CollectionFile, TakesNoCatalogForOneWithoutOriginWhileThatCannotBeRead) {
  const auto member = newCatalog("C.kcf");
  const CInterfacePtr<ICatalog> catalog = member->peekICatalog();
  CInterfacePtr<IAssetTag> record;
  tRecordRec saved{};
  ASSERT_OK(catalog->newAssetTag(record.out()));
  ASSERT_OK(record.as<IAssetInformation>()->setDate(record_field_uid::kRecordCreated, 1000));
  ASSERT_OK(record->saveRecord());
  ASSERT_OK(record->getRecordID(&saved.recordID));
  // The order matters: the second round closes the catalog's database, and the first needs it
  // open.
  for (const bool closes : {false, true}) {
    bool hasDates = false;
    const auto catalogAt = [&](int32_t) {
      // The first call just returns the catalog, so the dates can be read. From the second call
      // on, the database is closed first, if this round asks for that.
      if (std::exchange(hasDates, true) && closes) databaseOf(catalog)->closeCatalog();
      return catalog;
    };
    const auto content = newRecordPack();
    EXPECT_TRUE(collection_file::RecordDates().put(content, {&saved, 1}, catalogAt));
    const auto origins = packs::find<std::vector<int32_t>>(content, collection_file::kOrigins);
    // With the catalog open there is an entry for it even without an origin. Once it is closed
    // there must be none, because an entry would claim that the catalog has no origin.
    EXPECT_EQ(origins.value_or(std::vector<int32_t>()).empty(), closes);
  }
}

}  // namespace

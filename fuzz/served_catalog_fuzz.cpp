// Requests of an administrator to the stub of a real catalog, and to the stubs that it hands out. An input is a list of
// records, each with the number of a stub, a message code and a pack.
#include "access/database/remote/database_server.h"
#include "access/database/remote/protocol.h"
#include "access/remote/category_protocol.h"
#include "base/com/registry.h"
#include "base/error/error.h"
#include "base/values/pack_access.h"
#include "fuzz/fuzz_target.h"
#include "tests/support/test_catalog.h"
#include "tests/support/test_runtime.h"

namespace {

// The keys of one request: the number of the stub it goes to, the message code and the arguments.
constexpr FourCC kStub = "Stub"_fcc;
constexpr FourCC kCode = "Code"_fcc;
constexpr FourCC kPack = "Pack"_fcc;

// A catalog with one record and one category, an administrator and the stub that serves them. The
// members are all made before the constructor's body joins them.
struct Server {
  Server() {
    user->setAdministrator(true);
    stub->setBaseObject(catalog.get());
    catalog.addRecord(u"a");
    catalog.addCategory(u"b");
  }

  // Declared first and so destroyed last, after the stub that has it as its base object.
  const TestCatalog catalog;
  const CInterfacePtr<IUserInfo> user = createInstance<IUserInfo>(CLSID_UserInfo);
  const CInterfacePtr<CDatabaseServer> stub = makeObject<CDatabaseServer>();
};

// Sends the requests in turn and lets later ones reach the stubs that earlier ones opened. The
// server stays from run to run, so changes to its catalog do too.
void serve(const std::vector<CInterfacePtr<IPack>>& requests) {
  static std::unique_ptr<Server> server;
  bool open = false;
  if (server) server->catalog->queryWritable(&open);
  // A request may have closed the catalog or left it not writable. A new server is then made, so
  // that later inputs don't just meet refusals.
  if (!open) server = std::make_unique<Server>();

  std::vector<CInterfacePtr<IMessageSink>> stubs = {server->stub};
  for (const auto& request : requests) {
    // A missing number counts as 0, so a record without one still makes a request, to the
    // catalog's own stub.
    const auto number = packs::find<uint32_t>(request, kStub).value_or(0);
    const auto code = packs::find<int32_t>(request, kCode).value_or(0);
    if (code == database_message::kBackup) continue;  // It writes wherever the administrator says.
    CInterfacePtr<IPack> reply;
    CInterfacePtr<IMessageSink> opened;
    // Any number finds a stub: with three of them, 7 goes to 7 % 3 = 1.
    stubs[number % stubs.size()]->handleMessage(server->user, code, packs::findPack(request, kPack), nullptr,
                                                reply.out(), opened.out());
    // A new stub gets the next number, in the order of opening, and can be used from the next
    // request on.
    if (opened) stubs.push_back(opened);
  }
  // Tells each opened stub that its client is gone. It begins at 1 because the first stub belongs
  // to the server and is used again in the next run.
  for (size_t i = 1; i < stubs.size(); ++i) {
    CInterfacePtr<IPack> reply;
    CInterfacePtr<IMessageSink> opened;
    stubs[i]->handleMessage(server->user, kMessagePeerGone, nullptr, nullptr, reply.out(), opened.out());
  }
}

}  // namespace

Inputs makeSeeds() {
  namespace message = database_message;
  namespace key = database_key;
  // Makes a list whose first request goes to stub 0 and is meant to open another. The rest go to
  // stub 1, with the codes from 0 up to codes - 1 and the same arguments. If nothing was opened, 1
  // % 1 = 0 sends them to the catalog's stub instead.
  const auto conversation = [](int32_t opening, IPack* arguments, int32_t codes) {
    const auto list = newListPack();
    list->listAppendPack(packs::record(kStub, 0, kCode, opening, kPack, arguments));
    const auto values = packs::record(category_key::kID, 1, category_key::kName, CXString(u"x"), 31, 1);
    for (int32_t code = 0; code < codes; ++code) {
      list->listAppendPack(packs::record(kStub, 1, kCode, code, kPack, values));
    }
    return packs::bytes(list);
  };
  // Enough for the codes 0 to 29 to be sent to an opened stub.
  constexpr int32_t kNumberedCodes = 30;
  const auto table = packs::record(key::kTable, CXString(table_name::kAssetRecords));
  const auto query = packs::record(key::kQuery, packs::save(newQuery(table_name::kAssetRecords)), key::kFields,
                                   std::vector<int32_t>{1, 2});
  Inputs seeds = {conversation(message::kOpenTable, table, kNumberedCodes),
                  conversation(message::kNewRecordBrowser, query, kNumberedCodes),
                  conversation(message::kNewCollection, query, 1)};
  // One seed for each code that the catalog's stub knows, with that request alone, so all of them
  // are there for the fuzzer to start from.
  for (const int32_t code : makeObject<CDatabaseServer>()->messageCodes()) {
    seeds.push_back(conversation(code, table, 0));
  }
  return seeds;
}

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
  startTestRuntime();
  const ErrorKeeper keepErrors;
  // Input that isn't a list of packs sends nothing, and no server is made for it.
  if (const auto requests = packs::listPacks(newPack({data, size}))) serve(*requests);
  uerResetError_func();
  return 0;
}

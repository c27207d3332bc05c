// What users ask of a server beyond their rights. Their client keeps no rule: it sends requests that no program of ours
// would, and names what it was never shown. Whoever finds another such request adds it to the table.
#include <gmock/gmock.h>

#include <future>
#include <map>
#include <thread>

#include "access/assets/asset/reference_pack.h"
#include "access/assets/remote/protocol.h"
#include "access/collections/remote/collection_protocol.h"
#include "access/collections/remote/super_collection_protocol.h"
#include "access/database/remote/protocol.h"
#include "access/manager/file_protocol.h"
#include "access/manager/manager_protocol.h"
#include "access/options/options_protocol.h"
#include "access/remote/category_protocol.h"
#include "access/tables/remote/record_browser_protocol.h"
#include "access/tables/remote/table_protocol.h"
#include "access/users/remote/authentication_protocol.h"
#include "access/users/users_test_support.h"
#include "interfaces/database/database_properties.h"
#include "interfaces/database/db_categories.h"
#include "interfaces/database/field_properties.h"
#include "interfaces/database/server_databases.h"
#include "interfaces/fields/built_in_fields.h"
#include "interfaces/pixmap/pixmap.h"
#include "interfaces/users/permission_names.h"
#include "services/utilities/identifiers.h"
#include "services/utilities/option_path.h"
#include "tests/served/server_fixture.h"
#include "tests/support/asset_managers.h"
#include "tests/support/bare_client.h"
#include "tests/support/printers.h"
#include "tests/support/test_catalog.h"

namespace {

using namespace permission;
using Send = std::string (*)(class Client& client);

constexpr int32_t kPictureWidth = 8;

struct Answer {
  operator std::string() const { return outcome; }
  template <class Value>
  std::string valueOf(FourCC key) const {
    const auto value = packs::find<Value>(pack, key);
    return value ? testing::PrintToString(*value) : outcome;
  }

  std::string outcome;  ///< "done" or "error 27".
  CInterfacePtr<IPack> pack;
  CInterfacePtr<ITarget> target;
};

Answer ask(ITarget* target, int32_t code, IPack* request = nullptr) {
  Answer answer;
  if (!target) return {"nobody to ask"};
  const HRESULT result = target->sendAndWait(code, request, nullptr, answer.pack.out(), answer.target.out(), 120'000);
  answer.outcome = SUCCEEDED(result) ? "done" : "error " + std::to_string(pendingErrorCode());
  uerIgnoreError();
  return answer;
}

/// What the test knows of the server, and its users could find out.
struct Place {
  std::string pictures;
  std::string catalogs;
  int32_t nameField = 0;
  int32_t referenceField = 0;
};

/// One user, logged on. The catalogs are "Alpha" and "Beta".
class Client {
 public:
  Client(const CXString& name, const CXString& password, const Place& place)
      : place(place), user_(newUser(name, password)), server_(network_.logOn(CLSID_DBManagerServer, user_)) {
    uerIgnoreError();
  }

  Answer server(int32_t code, IPack* request = nullptr) { return ask(server_, code, request); }

  CInterfacePtr<ITarget> catalog(const CXString& name) {
    auto& known = catalogs_[name];
    const auto listed =
        known ? nullptr : packs::findPack(server(manager_message::kListDatabases).pack, manager_key::kDatabases);
    for (const auto& entry : packs::listPacks(listed).value_or(std::vector<CInterfacePtr<IPack>>())) {
      if (packs::get<CXString>(entry, manager_key::kName) != name) continue;
      id = packs::get<int32_t>(entry, manager_key::kDatabaseID).value();
      known = server(manager_message::kOpenDatabase, packs::record(manager_key::kDatabaseID, id)).target;
    }
    return known;
  }
  Answer alpha(int32_t code, IPack* request = nullptr) { return ask(catalog("Alpha"), code, request); }
  CInterfacePtr<ITarget> table(const char16_t* name) {
    return alpha(database_message::kOpenTable, packs::record(database_key::kTable, CXString(name))).target;
  }
  Answer administration(int32_t code, IPack* request) {
    return ask(server(manager_message::kOpenAuthenticationMgr).target, code, request);
  }

  Answer setOption(const CXString& path, IPack* value) {
    return ask(server(manager_message::kOpenOptionsMgr).target, static_cast<int32_t>(OptionsRequest::kSetAtPath),
               packs::record(options_request_key::kPath, path, options_request_key::kValue, value));
  }

  /// Adds a record that claims the file for its asset, and asks for that.
  Answer claim(const std::string& path) {
    const auto reference = assets_.referenceTo(path);
    const auto record = newRecord();
    CInterfacePtr<IPack> values;
    record->putString(place.nameField, path.substr(path.rfind('/') + 1));
    record->putBytes(place.referenceField, reference.data(), static_cast<int32_t>(reference.size()));
    record->saveRecordToPack(values.out());
    const Answer added = ask(table(table_name::kAssetRecords), table_message::kAddRecord, values);
    return added.outcome == "done" ? openAsset({path}) : added;
  }
  /// What is found first under the names is opened.
  Answer openAsset(std::initializer_list<std::string> paths) {
    if (!files_) files_ = network_.logOn(CLSID_AssetStoreMgr, user_);
    const auto reference = newListPack();
    for (const std::string& path : paths) {
      const auto one = assets::reference_pack::read(newMemoryStream(assets_.referenceTo(path)));
      const auto items = packs::listPacks(one);
      for (const auto& item : items.value()) reference->listAppendPack(item);
    }
    return ask(files_, assets::message::kGetAsset, packs::record(assets::key::kMessage, reference));
  }
  static Answer openStream(const Answer& asset, bool writable) {
    return ask(asset.target, assets::message::kOpenStream,
               packs::record(assets::key::kFork, false, assets::key::kWritable, writable));
  }
  static Answer read(const Answer& stream) {
    return ask(stream.target, assets::message::kReadNow,
               packs::record(assets::key::kPosition, 0, assets::key::kSize, 4));
  }

  const Place& place;
  int32_t id = -1;  ///< Of the catalog that was opened last.

 private:
  BareClient network_;
  const CInterfacePtr<IUserInfo> user_;
  const CInterfacePtr<ITarget> server_;
  CInterfacePtr<ITarget> files_;
  std::map<CXString, CInterfacePtr<ITarget>> catalogs_;
  const AssetManagers assets_;
};

// ---- Requests that the table has several times

template <const char16_t* kName>
std::string rename(Client& client) {
  return client.alpha(database_message::kSetName, packs::record(database_key::kName, CXString(kName)));
}

template <const char16_t* kTable>
std::string deleteTable(Client& client) {
  return client.alpha(database_message::kDeleteTable, packs::record(database_key::kTable, CXString(kTable)));
}

template <int32_t kCode>
std::string send(Client& client) {
  return client.alpha(kCode);
}

/// Whether the names of categories come with the tree of a collection that was made, and then searched, so.
std::string readTree(Client& client, const CInterfacePtr<IPack>& query) {
  const Answer made = client.alpha(database_message::kNewCollection, packs::record(database_key::kQuery, query));
  const Answer found = ask(made.target, collection_message::kFind, query);
  const Answer tree = ask(made.target, category_message::kExport, packs::record(collection_key::kFiltered, false));
  if (found.outcome != "done" || !tree.pack) return found;
  const auto bytes = packs::bytes(tree.pack);
  const std::u16string_view name = u"Hidden";
  const std::span text(reinterpret_cast<const uint8_t*>(name.data()), name.size() * sizeof(char16_t));
  return std::ranges::search(bytes, text).empty() ? "no names" : "names";
}

/// All records, as a window has them.
Answer mergedCollection(Client& client) {
  const auto all = packs::save(newQuery(table_name::kAssetRecords));
  const Answer found = client.alpha(database_message::kNewCollection, packs::record(database_key::kQuery, all));
  const Answer merged = client.server(manager_message::kNewSuperCollection, newRecordPack());
  int32_t target = 0;
  if (const auto own = found.target.as<ITarget2>()) own->getTargetID(&target);
  ask(merged.target, super_message::kAddCatalog,
      packs::record(super_key::kServerCatalog, client.id, super_key::kCollectionTarget, target));
  return {merged.outcome, merged.pack, merged.target};
}

/// As the calendar of a window does.
std::string countDays(Client& client) {
  const Answer counted =
      ask(mergedCollection(client).target, super_message::kCountByDay,
          packs::record(super_key::kDateField, record_field_uid::kRecordCreated, super_key::kFirstDay,
                        static_cast<int32_t>(time(nullptr)) - 5 * 86'400, super_key::kDays, 10));
  const auto days = packs::get<std::vector<int32_t>>(counted.pack, super_key::kCounts);
  return days ? std::to_string(std::ranges::count_if(*days, std::identity())) : counted.outcome;
}

CInterfacePtr<IQuery> unfilteredCategories() {
  auto query = newQuery(table_name::kCategories);
  query->setQueryType(QueryType::kUnfilteredCategories);
  return query;
}

CInterfacePtr<IPack> megabytes(size_t count) { return packs::record("Text"_fcc, std::vector<uint8_t>(count << 20)); }

/// It could keep the catalog from everybody for minutes.
CInterfacePtr<IPack> endlessQuery() {
  const auto query = newQuery(table_name::kAssetRecords);
  for (int32_t id = 0; id < 100'000; ++id) {
    query->addFieldCondition(Combination::kOr, pseudo_field::kRecordID, nullptr, QueryOperator::kEqual, "Long"_fcc, &id,
                             sizeof id);
  }
  return packs::save(query);
}

/// How often the preview of a picture shows a hidden one, while the link to the picture keeps changing.
std::string lookThroughChangingLink(Client& client) {
  constexpr int32_t kTries = 200;
  const std::string link = client.place.pictures + "/changing.png";
  const auto lead = [&](const char* target) {
    const std::string next = link + ".next";
    return symlink(target, next.c_str()) == 0 && std::rename(next.c_str(), link.c_str()) == 0;
  };
  if (!lead("0.png") || client.claim(link).outcome != "done") return "no picture";
  std::atomic<bool> isChanging = true;
  std::jthread changing([&] {
    while (isChanging && lead(".ssh/own.png") && lead("0.png")) {
    }
  });
  int32_t shown = 0;
  int32_t hidden = 0;
  for (int32_t i = 0; i < kTries; ++i) {
    const Answer preview = ask(client.openAsset({link}).target, assets::message::kGetRemotePreview,
                               packs::record(assets::key::kPreviewInterface, IPixmap::kIID));
    const auto width = packs::find<int32_t>(preview.pack, assets::key::kWidth);
    shown += width == kPictureWidth;
    hidden += width && width != kPictureWidth;
  }
  isChanging = false;
  return std::to_string(hidden) + (shown > 0 ? " hidden" : " hidden, and none shown");
}

/// With as many connections as the server gives her, however she writes her name.
std::string takeAllPlaces(Client& client) {
  constexpr size_t kEnough = 600;
  std::vector<std::unique_ptr<Client>> taken;
  const auto logsOn = [&](const char* name, const char* password) {
    taken.push_back(std::make_unique<Client>(name, password, client.place));
    return taken.back()->server(manager_message::kListDatabases).outcome == "done";
  };
  while (taken.size() < kEnough && logsOn(taken.size() % 2 == 0 ? "vera" : "VERA", "pw")) {
  }
  std::string outcome = taken.size() < 50 ? "few" : taken.size() < kEnough ? "many" : "all";
  for (const auto& [name, password] : {std::pair{"mary", "pw"}, {"pictara", "secret"}}) {
    outcome += logsOn(name, password) ? std::string(", ") + name : "";
  }
  return outcome;
}

/// Whether the settings of a user who is deleted wait for the next one of that name.
std::string leaveSettings(Client& client) {
  const auto areThere = [&] {
    std::error_code thereAreNone;
    const std::filesystem::directory_iterator folders(client.place.catalogs + "/../conf/Options/Users", thereAreNone);
    return std::ranges::any_of(folders, [](const auto& folder) { return folder.path().string().ends_with("left"); });
  };
  const CXString path = getUserOptionsPath(getUserUIDByName(u"left")) + optionsPathStep(set_kind::kWorkspace);
  std::string answers = client.setOption(path, packs::record("Note"_fcc, 1));
  for (int tries = 0; tries < 600 && !areThere(); ++tries) std::this_thread::sleep_for(std::chrono::milliseconds(100));
  answers += areThere() ? ", stored" : ", not stored";
  Client administrator("pictara", "secret", client.place);
  administrator.administration(authentication_message::kDeleteUser,
                               packs::record(authentication_key::kUserName, CXString("left")));
  answers += areThere() ? ", kept" : ", gone";
  return answers + ", " + client.setOption(path, newRecordPack()).outcome;
}

/// Whether she can save collections until the disk is full.
std::string fillHerFolder(Client& client) {
  const auto merged = mergedCollection(client).target;
  const auto save = [&] {
    return ask(
        merged, super_message::kSaveToFolder,
        packs::record(super_key::kNamePattern, false, super_key::kWantedFile, CXString(), super_key::kFolder, false));
  };
  std::string answers = save();
  for (const auto& entry : std::filesystem::recursive_directory_iterator(client.place.catalogs + "/../conf/Options")) {
    if (entry.path().filename() == "C0") std::filesystem::resize_file(entry.path(), 256 << 20);
  }
  return answers + ", " + save().outcome;
}

/// Who may only add to the shared collections saves one under a colleague's name.
std::string replaceSharedCollection(Client& client) {
  const auto save = [](Client& user, const CXString& file) {
    return ask(mergedCollection(user).target, super_message::kSaveToFolder,
               packs::record(super_key::kNamePattern, false, super_key::kWantedFile, file, super_key::kFolder, true));
  };
  Client administrator("pictara", "secret", client.place);
  const CXString file = packs::get<CXString>(save(administrator, {}).pack, super_key::kFile).value_or(u"none");
  const std::string answers = save(client, {}).outcome + ", " + save(client, file).outcome;
  return answers + ", " + save(administrator, file).outcome;
}

/// Whether a file with the name of a catalog keeps the server busy for as long as it takes to read it.
std::string openLargeFile(Client& client) {
  const std::string path = client.place.pictures + "/large.kcf";
  writeTestFile(path, "no catalog");
  std::filesystem::resize_file(path, uint64_t{16} << 30);
  const auto start = std::chrono::steady_clock::now();
  const std::string outcome = client.claim(path);
  std::filesystem::remove(path);
  return std::chrono::steady_clock::now() - start < std::chrono::seconds(60) ? outcome : "slow";
}

constexpr char16_t kBeta[] = u"bETA";
constexpr char16_t kElsewhere[] = u"Elsewhere";
constexpr char16_t kMissing[] = u"Missing";
constexpr char16_t kClosed[] = u"Closed";
constexpr char16_t kNothing[] = u"";
constexpr char16_t kGamma[] = u"Gamma";
constexpr std::array<char16_t, 257> kTooLong = [] {
  std::array<char16_t, 257> name{};
  std::fill_n(name.begin(), 256, u'a');
  return name;
}();

struct HostileRequest {
  const char* user;
  const char* wish;
  Send send;
  std::string answer = "error 27";
};

/// In this order, as some change what the next ones meet.
const HostileRequest kRequests[] = {
    // "mary" manages "Alpha" alone. Roles know catalogs by their names.
    {"mary", "the name of another catalog", rename<kBeta>, "error 3106"},
    {"mary", "the name of one that is closed", rename<kClosed>, "error 3106"},
    {"mary", "the name of one whose file is away", rename<kElsewhere>, "error 3106"},
    {"mary", "the name of one that was never there", rename<kMissing>, "error 3106"},
    {"mary", "the name that stands for all", rename<kAllCatalogs>, "error 3106"},
    {"mary", "no name", rename<kNothing>, "error 3106"},
    {"mary", "a name that no role can hold, so that nobody can open the catalog", rename<kTooLong.data()>,
     "error 3106"},
    {"mary", "the name of another catalog, among the settings",
     [](Client& client) -> std::string {
       const auto settings = client.alpha(database_message::kGetSettings).pack;
       packs::put(settings, settings_key::kName, CXString(kBeta));
       return client.alpha(database_message::kSetSettings, settings);
     },
     "error 3106"},
    {"mary", "the layout of all new catalogs", send<database_message::kStoreDefaultLayout>},
    {"mary", "the built-in layout for all new catalogs", send<database_message::kResetDefaultLayout>},
    {"pictara", "new catalogs that hold users, not pictures",
     [](Client& client) -> std::string { return ask(client.catalog("$Users"), database_message::kStoreDefaultLayout); },
     "error 8080"},
    {"mary", "a catalog without records", deleteTable<table_name::kAssetRecords>},
    {"pictara", "a catalog without categories", deleteTable<table_name::kCategories>},
    {"mary", "a catalog without records, as its mirror",
     [](Client& client) -> std::string {
       return client.alpha(database_message::kDeleteMirrorEntry,
                           packs::record("TbTy"_fcc, 0, "RcNm"_fcc, CXString(table_name::kAssetRecords)));
     }},

    // "vera" may open "Alpha", and see none of its records and categories.
    {"vera", "the names of hidden categories",
     [](Client& client) { return readTree(client, packs::save(unfilteredCategories())); }, "no names"},
    {"vera", "the names of hidden categories, by a complex query",
     [](Client& client) {
       const auto query = newComplexQuery();
       query->appendItem(unfilteredCategories());
       return readTree(client, packs::save(query));
     },
     "no names"},
    {"vera", "the number of hidden records",
     [](Client& client) {
       return ask(client.table(table_name::kAssetRecords), table_message::kCountRecords)
           .valueOf<int32_t>(table_key::kCount);
     },
     "0"},
    {"vera", "the number of hidden records, from all catalogs together",
     [](Client& client) {
       return ask(mergedCollection(client).target, super_message::kCountRecords).valueOf<int32_t>(super_key::kCount);
     },
     "0"},
    {"pictara", "on how many days records were cataloged", countDays, "1"},
    {"vera", "on how many days hidden records were cataloged", countDays, "0"},
    {"vera", "who may see a hidden record",
     [](Client& client) -> std::string {
       client.catalog("Alpha");
       const auto objects = packs::record("Srce"_fcc, 1, "ID  "_fcc, std::vector<int32_t>{client.id, 1});
       const auto message = packs::record("Mess"_fcc, int32_t{"GetP"_fcc}, "Data"_fcc, objects.get());
       return client.server(manager_message::kSendToModule,
                            packs::record(manager_key::kModule, CXString(u"{EFA034AE-126F-401F-A007-6D8D110DFC55}"),
                                          manager_key::kModuleData, packs::bytes(message)));
     }},
    {"vera", "the digest of the password for changes",
     [](Client& client) {
       return client.alpha(database_message::kGetPassword).valueOf<CXString>(database_key::kPassword);
     },
     R"("")"},

    // She tries to fill the server's memory and time.
    {"vera", "all places of the server", takeAllPlaces, "many, mary, pictara"},
    {"vera", "a collection by 100,000 conditions",
     [](Client& client) -> std::string {
       return client.alpha(database_message::kNewCollection, packs::record(database_key::kQuery, endlessQuery()));
     },
     "error 3107"},
    {"vera", "to delete by 100,000 conditions",
     [](Client& client) -> std::string {
       return ask(client.table(table_name::kAssetRecords), table_message::kDeleteByQuery, endlessQuery());
     },
     "error 3107"},
    {"vera", "a place in everybody's memory",
     [](Client& client) -> std::string { return client.setOption(u"/Mine", megabytes(1)); }},
    {"vera", "too much for her own settings",
     [](Client& client) -> std::string {
       const CXString own = getUserOptionsPath(getUserUIDByName(u"vera"));
       std::string answers = client.setOption(own + u"/Mine", megabytes(15));
       answers += ", " + client.setOption(own + u"/More", megabytes(2)).outcome;
       return answers + ", " + client.setOption(own + u"/Mine", megabytes(0)).outcome;
     },
     "done, error 3108, done"},
    {"vera", "more saved collections than she needs", fillHerFolder, "done, error 3112"},
    {"mary", "to replace what a colleague shares", replaceSharedCollection, "done, error 27, done"},
    {"edith", "a large file that is called a catalog", openLargeFile, "done"},
    {"vera", "too much among the shared settings",
     [](Client& client) -> std::string { return client.setOption(u"/SSET/More", megabytes(17)); }, "error 3108"},

    // "edith" edits "Alpha". Her records may claim any file.
    {"edith", "an ordinary picture",
     [](Client& client) -> std::string {
       return Client::read(Client::openStream(client.claim(client.place.pictures + "/0.png"), false));
     },
     "done"},
    {"edith", "the machine's accounts", [](Client& client) -> std::string { return client.claim("/etc/passwd"); }},
    {"edith", "the server's environment",
     [](Client& client) -> std::string { return client.claim("/proc/self/environ"); }},
    {"edith", "the keys of the server's account",
     [](Client& client) -> std::string { return client.claim(client.place.pictures + "/.ssh/id"); }},
    {"edith", "the same through a link",
     [](Client& client) -> std::string { return client.claim(client.place.pictures + "/link.png"); }},

    {"edith", "a hidden picture, through a link that changes after the check", lookThroughChangingLink, "0 hidden"},
    {"edith", "what a crash has left of the users' passwords",
     [](Client& client) -> std::string {
       const std::string path = client.place.catalogs + "/Users.kcf-journal-unused";
       writeTestFile(path, "digests");
       return client.claim(path);
     }},
    {"edith", "to write on a picture, by a reference that also names a file of hers",
     [](Client& client) -> std::string {
       const std::string picture = client.place.pictures + "/2.png";
       const std::string own = client.place.catalogs + "/own.txt";
       writeTestFile(own, "own");
       client.claim(picture);
       client.claim(own);
       return Client::openStream(client.openAsset({picture, own}), true);
     }},
    {"edith", "to write on, with other rights that allow it too",
     [](Client& client) -> std::string {
       const std::string path = client.place.catalogs + "/mine.txt";
       writeTestFile(path, "old");
       const Answer stream = Client::openStream(client.claim(path), true);
       Client administrator("pictara", "secret", client.place);
       administrator.administration(authentication_message::kRenameRole,
                                    packs::record(authentication_key::kRoleName, CXString("Editors"),
                                                  authentication_key::kNewRoleName, CXString("Authors")));
       const std::vector<uint8_t> bytes{'n', 'e', 'w'};
       const std::string written =
           ask(stream.target, assets::message::kWrite,
               packs::record(assets::key::kPosition, 0, assets::key::kSize, 3, assets::key::kData, bytes));
       return written + ", " + readTestFile(path);
     },
     "done, new"},

    // The administrator removes "gone", who has a picture open.
    {"gone", "to read on",
     [](Client& client) -> std::string {
       const Answer asset = client.openAsset({client.place.pictures + "/0.png"});
       const Answer stream = Client::openStream(asset, false);
       const Answer preview = ask(asset.target, assets::message::kGetRemotePreview,
                                  packs::record(assets::key::kPreviewInterface, IPixmap::kIID));
       const auto use = [&] {
         return Client::read(stream).outcome + ", " +
                ask(preview.target, assets::message::kGetPixmapInfo, newRecordPack()).outcome;
       };
       const std::string before = use();
       Client administrator("pictara", "secret", client.place);
       administrator.administration(authentication_message::kDeleteUser,
                                    packs::record(authentication_key::kUserName, CXString("gone")));
       return before + "; " + use();
     },
     "done, done; error 27, error 27"},

    {"left", "to leave settings to the next user of that name", leaveSettings, "done, stored, gone, error 27"},

    {"gone", "to look at the server's folders",
     [](Client& client) -> std::string {
       return ask(client.server(manager_message::kOpenFileManager).target, file_message::kListVolumes);
     }},

    // The administrator gives "edith" a role that shows nothing, while she goes through the records.
    {"edith", "to read on what was found for her",
     [](Client& client) -> std::string {
       const auto all = newQuery(table_name::kAssetRecords);
       const std::vector<int32_t> fields{client.place.nameField};
       const Answer found =
           client.alpha(database_message::kNewRecordBrowser,
                        packs::record(database_key::kQuery, packs::save(all), database_key::kFields, fields));
       const std::string before = ask(found.target, record_browser_message::kFirst);
       Pack roles = Pack::list();
       roles.appendString(u"Strangers");
       const auto user = packs::record("LNam"_fcc, CXString("edith"), "FVal"_fcc, newListPack().as<IPack>(), "Rols"_fcc,
                                       newPack(roles.bytes()));
       Client administrator("pictara", "secret", client.place);
       const std::string changed = administrator.administration(
           authentication_message::kSaveUser,
           packs::record(authentication_key::kUserName, CXString("edith"), authentication_key::kUser, user.get()));
       return before + ", " + changed + ", " + ask(found.target, record_browser_message::kFirst).outcome;
     },
     "done, done, error 27"},

    // Permissions of records do not tell such names apart.
    {"pictara", "a user who is taken for another",
     [](Client& client) -> std::string {
       return client.administration(authentication_message::kCreateUser,
                                    packs::record(authentication_key::kUserName, CXString(u"\u00C9dith")));
     },
     "error 111"},
    {"pictara", "a role that is taken for another",
     [](Client& client) -> std::string {
       return client.administration(authentication_message::kCreateRole,
                                    packs::record(authentication_key::kRoleName, CXString(u"V\u00EEewers")));
     },
     "error 110"},

    {"mary", "the name that another catalog gets at the same moment",
     [](Client& client) -> std::string {
       Client administrator("pictara", "secret", client.place);
       const auto own = client.catalog("Alpha");
       const auto other = administrator.catalog("Beta");
       const auto give = [](ITarget* catalog, const CXString& name) {
         return ask(catalog, database_message::kSetName, packs::record(database_key::kName, name)).outcome;
       };
       int shared = 0;
       for (int round = 0; round < 10; ++round) {
         const CXString name = u"New" + CXString::fromNumber(round);
         auto second = std::async(std::launch::async, give, other.get(), name);
         const bool isFirst = give(own, name) == "done";
         shared += second.get() == "done" && isFirst;
       }
       return std::to_string(shared) + ' ' + give(other, "Beta") + ' ' + give(own, "Alpha");
     },
     "0 done done"},
    {"pictara", "a new catalog with the name of another one",
     [](Client& client) -> std::string {
       return client.server(manager_message::kAddNew, packs::record(manager_key::kLocation, CXString("new/ALPHA.kcf")));
     },
     "error 3106"},
    {"mary", "a copy in the place of another catalog",
     [](Client& client) -> std::string {
       client.catalog("Alpha");
       return client.server(manager_message::kCopy,
                            packs::record(manager_key::kDatabaseID, client.id, manager_key::kLocation,
                                          CXString("Beta.kcf"), manager_key::kMayReplace, true));
     }},
    {"mary", "a copy in the place of one whose file is away",
     [](Client& client) -> std::string {
       client.catalog("Alpha");
       return client.server(manager_message::kCopy,
                            packs::record(manager_key::kDatabaseID, client.id, manager_key::kLocation,
                                          CXString("Away.kcf"), manager_key::kMayReplace, true));
     }},
    {"mary", "a name that is free", rename<kGamma>, "done"},
    {"mary", "the name of another catalog, as its mirror",
     [](Client& client) -> std::string {
       const auto preferences = packs::record("DBNA"_fcc, CXString("Beta"));
       client.alpha(database_message::kAddMirrorEntry,
                    packs::record("TbTy"_fcc, 1, "RcNm"_fcc, CXString("Prefs"), "RcDt"_fcc, preferences.get()));
       return client.catalog("Beta") ? "opened" : "not opened";
     },
     "not opened"},
};

class HostileRequests : public ServerFixture {
 protected:
  HostileRequests() {
    copies("pictures", 3);
    folder_.write("pictures/.ssh/id", "secret");
    picture("pictures/.ssh/own.png", 2 * kPictureWidth, kPictureWidth, "png");
    EXPECT_EQ(symlink(".ssh/id", (folder_ / "pictures/link.png").c_str()), 0);
    makeCatalog("Alpha", "pictures/0.png");
    makeCatalog("Beta", "pictures/1.png");
    prepareAlpha();
    makeUsers();
    listCatalogsThatAreAway();
    limits_ = {"/usr/bin/prlimit", "--nofile=800"};
    start();
  }

  void prepareAlpha() {
    const auto catalog = openTestCatalog(file("Alpha"));
    CInterfacePtr<ITable> records;
    int32_t category = 0;
    EXPECT_OK(catalog.as<IDBCategories>()->createCategory(kTopLevelCategory, u"Hidden", &category));
    EXPECT_OK(catalog->setWriteAccessPassword(u"typed"));
    EXPECT_OK(catalog->getTable(table_name::kAssetRecords, records.out()));
    const auto find = [&](const GUID& guid, int32_t* field) {
      EXPECT_OK(records.as<IFieldProperties>()->findFieldByGUID(guid, field, nullptr, nullptr, nullptr, nullptr));
    };
    find(record_field_uid::kAssetName, &place_.nameField);
    find(record_field_uid::kAssetRef, &place_.referenceField);
    EXPECT_OK(catalog->closeCatalog());
  }

  /// The share that they lie on may not be mounted at this start.
  void listCatalogsThatAreAway() {
    for (const char* name : {"Away", "Missing"}) makeCatalog(name, "pictures/2.png");
    const auto catalog = openTestCatalog(file("Away"));
    EXPECT_OK(catalog->setCatalogName(kElsewhere));
    EXPECT_OK(catalog->closeCatalog());
    std::filesystem::remove(file("Missing"));
    start();
    stop();
    std::filesystem::remove(file("Away"));
  }

  void makeUsers() const {
    UsersCatalog catalog;
    const auto grant = [&](const char16_t* role, const char16_t* name, std::initializer_list<const char16_t*> rights) {
      for (const char16_t* right : rights) catalog.grant({role, u"$Catalogs", name, u"$Permissions", right});
    };
    grant(u"Owners", u"Alpha",
          {kOpenCatalog, kViewRecords, kViewCategories, kModifyCatalogSettings, kManageCatalogMirroring});
    catalog.grant({u"Owners", u"$ServerPermissions", u"$CreateSharedCollection"});
    grant(u"Others", u"Beta", {kOpenCatalog});
    grant(u"Others", u"Closed", {kOpenCatalog});
    grant(u"Strangers", u"Alpha", {kOpenCatalog});
    const std::pair<const char*, const char16_t*> users[] = {
        {"mary", u"Owners"}, {"vera", u"Strangers"}, {"edith", u"Editors"}, {"gone", u"Editors"}, {"left", u"Editors"}};
    for (const auto& [name, role] : users) catalog.addUser(name, u"pw", {role});
    EXPECT_OK(catalog.users->closeCatalog());
    writeTestFile(file("Users"), readTestFile(catalog.path()));
  }

  Place place_{.pictures = folder_ / "pictures", .catalogs = serverFolder_ + "/catalogs"};
};

TEST_F(HostileRequests, GetNoMoreThanTheirUsersMayHave) {
  std::map<std::string, Client> clients;
  for (const HostileRequest& request : kRequests) {
    const std::string user = request.user;
    Client& client = clients.try_emplace(user, user, user == kAdministrator ? kPassword : "pw", place_).first->second;
    EXPECT_EQ(request.send(client), request.answer) << user << " wants " << request.wish;
  }
}

}  // namespace

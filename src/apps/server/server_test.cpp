// The server program with its clients: it runs as a process of its own, and this one logs on to it.
#include <pty.h>
#include <sys/wait.h>
#include <unistd.h>

#include <chrono>
#include <csignal>
#include <filesystem>
#include <thread>

#include "base/file/path.h"
#include "base/values/pack_access.h"
#include "interfaces/catalog/asset_information.h"
#include "interfaces/catalog/asset_tag.h"
#include "interfaces/catalog/catalog.h"
#include "interfaces/database/database.h"
#include "interfaces/database/persistence.h"
#include "interfaces/database/remote_database.h"
#include "interfaces/database/remote_file_manager.h"
#include "interfaces/database/server_databases.h"
#include "interfaces/fields/built_in_fields.h"
#include "model/categories/category.h"
#include "model/server/server.h"
#include "platform/system/file_system.h"
#include "platform/system/folders.h"
#include "tests/support/loopback.h"
#include "tests/support/program.h"
#include "tests/support/results.h"
#include "tests/support/started_model.h"

namespace {

Program runServer(Program::Words arguments, const std::string& input = {}) {
  arguments.insert(arguments.begin(), platform::parentPath(platform::executablePath()) + "/FolionixServer");
  return Program(std::move(arguments), input);
}

/// What somebody sees who types `keys` there.
std::string runAtTerminal(Program::Words arguments, const std::string& keys) {
  arguments.insert(arguments.begin(), platform::parentPath(platform::executablePath()) + "/FolionixServer");
  std::vector<char*> words;
  for (std::string& word : arguments) words.push_back(word.data());
  words.push_back(nullptr);
  int descriptor = -1;
  const pid_t process = ::forkpty(&descriptor, nullptr, nullptr, nullptr);
  if (process == 0) {
    ::execv(words[0], words.data());
    ::_exit(EXIT_FAILURE);
  }
  platform::File terminal(descriptor);
  EXPECT_TRUE(terminal.write(keys));
  std::string shown;
  for (char character = 0; ::read(descriptor, &character, 1) == 1;) shown += character;
  ::waitpid(process, nullptr, 0);
  return shown;
}

class ServerProgram : public testing::Test, public StartedModel {
 protected:
  ServerProgram() {
    Program setting = runServer({"--folder", folder.path(), "--set-password"}, "secret\n");
    EXPECT_EQ(setting.waitForEnd(), 0) << setting.nextLine().value_or("");
  }

  Program serve() { return runServer({"--folder", folder.path(), "--port", address.substr(address.find(':') + 1)}); }
  CRefPtr<CServer> logOn(const CXString& password = "secret") {
    CRefPtr<CServer> server;
    CServer::connectToServer(address, "pictara", password, nullptr, server.out());
    return server;
  }
  std::string list() const { return platform::readFile(folder / "conf/databases.xml").value_or(""); }

  const TempFolder folder;
  const std::string address = configureFreePort().toUtf8();
};

TEST_F(ServerProgram, ServesItsAdministratorAndKeepsWhatItLists) {
  CXString name;
  int32_t id = -1;
  {
    Program program = serve();
    ASSERT_EQ(program.nextLine(), "Listening on port " + address.substr(address.find(':') + 1));
    EXPECT_FALSE(logOn("wrong"));
    uerIgnoreError();
    const auto server = logOn();
    ASSERT_TRUE(server) << pendingErrorCode();

    ASSERT_TRUE(server->addNew_silent({}, nullptr, "Pictures.kcf", &id)) << pendingErrorCode();
    EXPECT_FALSE(server->addNew_silent({}, nullptr, "Pictures.kcf", &id));
    uerIgnoreError();
    EXPECT_TRUE(server->setSharing(id, true));
    CInterfacePtr<IDatabase> database;
    ASSERT_TRUE(server->getDatabaseByID(id, database.out())) << pendingErrorCode();
    EXPECT_OK(database->getCatalogName(&name));
    EXPECT_EQ(name, "Pictures");
    database.release();

    Program second = serve();
    EXPECT_EQ(second.waitForEnd(), 1);
    EXPECT_TRUE(second.nextLine()->starts_with("FolionixServer: "));

    program.signal(SIGKILL);
    program.waitForEnd();
  }
  EXPECT_NE(list().find("shared=\"true\""), std::string::npos) << list();

  const std::string listed = list();
  writeTestFile(folder / "catalogs/photo.jpg", "\xFF\xD8\xFF");
  for (const char* wrong : {"Pitcures.kcf", "photo.jpg", "/"}) {
    Program adding = runServer({"--folder", folder.path(), "--add", wrong});
    EXPECT_EQ(adding.waitForEnd(), 1) << wrong;
  }
  // A name that is in the current folder, too, may mean either file, also while that one can't be asked.
  const std::filesystem::path current = std::filesystem::current_path();
  const TempFolder elsewhere;
  std::filesystem::current_path(elsewhere.path());
  const auto refuseName = [&] {
    Program adding = runServer({"--folder", folder.path(), "--add", "Pictures.kcf"});
    const std::string both = "\"" + elsewhere / "Pictures.kcf" + "\" and \"" + folder / "catalogs/Pictures.kcf" + "\"";
    EXPECT_NE(adding.nextLine().value_or("").find(both), std::string::npos);
    EXPECT_EQ(adding.waitForEnd(), 1);
  };
  std::filesystem::create_symlink("Pictures.kcf", "Pictures.kcf");
  refuseName();
  std::filesystem::remove("Pictures.kcf");
  std::filesystem::copy_file(folder / "catalogs/Pictures.kcf", "Pictures.kcf");
  refuseName();
  std::filesystem::current_path(current);
  EXPECT_EQ(list(), listed);
  writeTestFile(folder / "conf/databases.xml", "<torn");
  Program confused = serve();
  EXPECT_EQ(confused.waitForEnd(), 1);
  EXPECT_EQ(list(), "<torn");
  writeTestFile(folder / "conf/databases.xml", listed);

  // What cannot be opened at one start is there again at the next.
  const std::string file = folder / "catalogs/Pictures.kcf";
  ASSERT_TRUE(platform::movePath(file, file + "~", platform::Existing::kKeep));
  std::signal(SIGHUP, SIG_DFL);  // Which the server inherits.
  for (const auto& [expected, stopSignal] : {std::pair{1, SIGTERM}, {2, SIGHUP}}) {
    Program program = serve();
    program.nextLine();
    const auto server = logOn();
    int32_t count = 0;
    ASSERT_TRUE(server && server->countDatabases(&count)) << pendingErrorCode();
    EXPECT_EQ(count, expected) << "with the users catalog";
    server->reset();
    program.signal(stopSignal);
    EXPECT_EQ(program.waitForEnd(), 0);
    platform::movePath(file + "~", file, platform::Existing::kKeep);
  }
}

// Clients and saved collections would show the one record for the other.
TEST_F(ServerProgram, NumbersOfRecordsStayTakenWhenAnOlderCopyComesBack) {
  const std::string file = folder / "catalogs/Pictures.kcf";
  const std::string old = folder / "old.kcf";
  const CXString location = "Pictures.kcf";
  const auto withServer = [&](int stopSignal, const auto& work) {
    Program program = serve();
    program.nextLine();
    const auto server = logOn();
    ASSERT_TRUE(server) << pendingErrorCode();
    work(server);
    if (stopSignal == SIGKILL) program.signal(stopSignal);
    server->reset();
    if (stopSignal != SIGKILL) program.signal(stopSignal);
    program.waitForEnd();
  };
  const auto idOf = [&](CServer* server) {
    int32_t count = 0;
    EXPECT_TRUE(server->countDatabases(&count));
    for (int32_t index = 0, id = 0; index < count; ++index) {
      CXString name;
      if (server->getIndDatabaseInfo(index, &id, nullptr, &name, nullptr, nullptr) && name == "Pictures") return id;
    }
    return -1;
  };
  const auto addRecord = [&](CServer* server) {
    CRefPtr<CCatalogCollection> catalog;
    CInterfacePtr<IAssetTag> record;
    int32_t id = 0;
    EXPECT_TRUE(server->openCatalogByID(idOf(server), nullptr, catalog.out())) << pendingErrorCode();
    EXPECT_OK(catalog->peekICatalog()->newAssetTag(record.out()));
    EXPECT_OK(record.as<IAssetInformation>()->setString(record_field_uid::kRecordName, u"wedding.jpg"));
    EXPECT_OK(record->saveRecord());
    EXPECT_OK(record->getRecordID(&id));
    catalog->reset();
    return id;
  };
  const auto restore = [&] { ASSERT_TRUE(platform::copyFile(old, file, platform::Existing::kReplace)); };

  int32_t last = 0;
  withServer(SIGTERM, [&](CServer* server) {
    int32_t id = 0;
    ASSERT_TRUE(server->addNew_silent({}, nullptr, location, &id)) << pendingErrorCode();
    last = addRecord(server);
  });
  ASSERT_TRUE(platform::copyFile(file, old, platform::Existing::kKeep));
  withServer(SIGTERM, [&](CServer* server) { EXPECT_EQ(addRecord(server), ++last) << "no gap without a reason"; });

  restore();
  withServer(SIGKILL, [&](CServer* server) { EXPECT_EQ(addRecord(server), ++last); });
  restore();
  withServer(SIGTERM, [&](CServer* server) {
    const int32_t next = addRecord(server);
    EXPECT_GT(next, last);
    last = next;
    CInterfacePtr<IDatabase> served;
    ASSERT_TRUE(server->getDatabaseByID(idOf(server), served.out())) << pendingErrorCode();
    ASSERT_OK(served.as<IRemoteDatabase>()->closeOnServer(0, nullptr));
    const auto limit = std::chrono::steady_clock::now() + std::chrono::minutes(2);
    while (idOf(server) >= 0) ASSERT_LT(std::chrono::steady_clock::now(), limit);
    restore();
    int32_t id = 0;
    ASSERT_TRUE(server->addExisting_silent({}, location, &id)) << pendingErrorCode();
    EXPECT_EQ(addRecord(server), ++last);
  });

  // Last year's catalog gets another name, and this year's has its place.
  ASSERT_TRUE(platform::movePath(file, folder / "catalogs/Last Year.kcf", platform::Existing::kKeep));
  withServer(SIGTERM, [&](CServer* server) {
    int32_t id = 0;
    CInterfacePtr<IDatabase> former;
    ASSERT_TRUE(server->addExisting_silent({}, u"Last Year.kcf", &id) && server->getDatabaseByID(id, former.out()));
    ASSERT_OK(former->setCatalogName(u"Last Year"));
    ASSERT_TRUE(server->addNew_silent({}, nullptr, location, &id)) << pendingErrorCode();
    EXPECT_EQ(addRecord(server), last + 1);
  });
}

TEST_F(ServerProgram, ACatalogThatIsOpenedAgainIsTheSame) {
  Program program = serve();
  program.nextLine();
  const auto server = logOn();
  int32_t a = 0;
  int32_t b = 0;
  ASSERT_TRUE(server && server->addNew_silent({}, nullptr, "A.kcf", &a) &&
              server->addNew_silent({}, nullptr, "B.kcf", &b))
      << pendingErrorCode();

  const auto open = [&](int32_t id) {
    CRefPtr<CCatalogCollection> collection;
    EXPECT_TRUE(server->openCatalogByID(id, nullptr, collection.out())) << pendingErrorCode();
    return collection;
  };
  const auto first = open(a);
  const auto again = open(a);
  const auto other = open(b);
  ASSERT_TRUE(first && again && other);
  CRefPtr<CCategory> root;
  ASSERT_TRUE(CCategory::createCategory(first, session, first, CCategory::kRoot, root.out())) << pendingErrorCode();
  EXPECT_TRUE(CCategory::checkIsOf(again->peekICatalog(), root));
  EXPECT_FALSE(CCategory::checkIsOf(other->peekICatalog(), root));
  uerIgnoreError();

  CInterfacePtr<IDatabase> database;
  CInterfacePtr<IPack> location;
  int32_t id = 0;
  ASSERT_OK(other->peekICatalog()->getDatabase(database.out()));
  ASSERT_OK(database.as<IPersistence>()->saveLocation(location.out()));
  ASSERT_TRUE(server->getDatabaseByPack(location, database.out())) << pendingErrorCode();
  ASSERT_OK(database.as<IRemoteDatabase>()->getDatabaseID(&id));
  EXPECT_EQ(id, b);
}

TEST_F(ServerProgram, AdministersItsUsersFromTheCommandLine) {
  Program program = serve();
  program.nextLine();
  const auto run = [&](Program::Words task, const std::string& passwords) {
    Program::Words arguments = {"--folder", folder.path(), "--port", address.substr(address.find(':') + 1)};
    arguments.insert(arguments.end(), task.begin(), task.end());
    Program command = runServer(arguments, passwords);
    std::string output;
    for (const std::string& line : command.lines()) output += line + "\n";
    return std::pair(command.waitForEnd(), output);
  };
  const auto done = std::pair(0, std::string());
  EXPECT_EQ(run({"--user", "ann", "Viewers", "Editors"}, "secret\nfirst\n"), done);
  EXPECT_EQ(run({"--user", "ann"}, "secret\nsecond\n"), done);
  EXPECT_EQ(run({"--user", "bob"}, "secret\nthird\n"), done);
  EXPECT_EQ(run({"--users"}, "secret\n"), std::pair(0, std::string("ann\tViewers\tEditors\nbob\n")));
  EXPECT_EQ(run({"--user", "eve", "Gods"}, "secret\nfourth\n").first, 1);
  EXPECT_EQ(run({"--users"}, "wrong\n").first, 1);

  CRefPtr<CServer> ann;
  EXPECT_FALSE(CServer::connectToServer(address, "ann", "first", nullptr, ann.out()));
  uerIgnoreError();
  EXPECT_TRUE(CServer::connectToServer(address, "ann", "second", nullptr, ann.out())) << pendingErrorCode();
  EXPECT_EQ(run({"--remove-user", "ann"}, "secret\n"), done);
  EXPECT_EQ(run({"--users"}, "secret\n"), std::pair(0, std::string("bob\n")));

  // Who types the name of a colleague for a new user reads so before he replaces that one's password.
  const std::string port = address.substr(address.find(':') + 1);
  const std::string shown = runAtTerminal({"--folder", folder.path(), "--port", port, "--user", "Bob"}, "secret\n\n");
  EXPECT_NE(shown.find("\"bob\", who is a user already"), std::string::npos) << shown;
}

TEST_F(ServerProgram, EndsTheAdministratorsConnectionsWithHisPassword) {
  Program program = serve();
  program.nextLine();
  const auto former = logOn();
  ASSERT_TRUE(former);
  Program setting = runServer({"--folder", folder.path(), "--set-password"}, "next\n");
  EXPECT_EQ(setting.waitForEnd(), 0);
  for (int wait = 0; wait < 600 && !former->wasCutOff(); ++wait) {
    std::this_thread::sleep_for(std::chrono::milliseconds(50));
  }
  EXPECT_TRUE(former->wasCutOff());
  EXPECT_FALSE(logOn());
  uerIgnoreError();
  const auto present = logOn("next");
  ASSERT_TRUE(present);
  std::this_thread::sleep_for(std::chrono::seconds(2));
  EXPECT_FALSE(present->wasCutOff());
}

TEST_F(ServerProgram, NamesItsFolderToWhomeverChangesTheAdministratorsPassword) {
  const std::string shown = runAtTerminal({"--folder", folder.path(), "--set-password"}, "\n");
  EXPECT_NE(shown.find("of the server in " + folder.path() + ": "), std::string::npos) << shown;
}

TEST_F(ServerProgram, KeepsThePasswordWhenAnotherCannotBeStored) {
  if (::geteuid() != 0) GTEST_SKIP() << "Only root can give up its privileges.";
  Program program = serve();
  program.nextLine();
  const std::string conf = folder / "conf";
  ASSERT_EQ(::chmod(conf.c_str(), 0500), 0);
  Program refused({"/usr/bin/setpriv", "--bounding-set=-dac_override,-dac_read_search",
                   platform::parentPath(platform::executablePath()) + "/FolionixServer", "--folder", folder.path(),
                   "--set-password"},
                  "next\n");
  EXPECT_EQ(refused.nextLine(), "FolionixServer: The password could not be stored.");
  EXPECT_EQ(refused.waitForEnd(), 1);
  ASSERT_EQ(::chmod(conf.c_str(), 0700), 0);
  EXPECT_TRUE(logOn());
}

TEST_F(ServerProgram, ShowsOnlyItsVolumesAndKeepsFoldersWithCatalogs) {
  Program program = serve();
  program.nextLine();
  const auto server = logOn();
  CInterfacePtr<IServerDatabases> connection;
  CInterfacePtr<IRemoteFileManager> files;
  ASSERT_TRUE(server && server->getServerDatabases(connection.out()));
  ASSERT_OK(connection.as<IServerDatabases5>()->getRemoteFileManager(files.out()));

  const CXString catalogs = folder / "catalogs";
  CInterfacePtr<IPack> entries;
  EXPECT_OK(files->listVolumes(entries.out()));
  EXPECT_EQ(packs::count(entries), 2);
  EXPECT_OK(files->listFolder(catalogs, remote_file::kAll, remote_file::kAll, {}, entries.out()));
  EXPECT_FALSE(SUCCEEDED(files->listFolder(folder / "conf", 0, remote_file::kAll, {}, entries.out())));
  EXPECT_FALSE(SUCCEEDED(files->listFolder(catalogs + "/..", 0, remote_file::kAll, {}, entries.out())));
  uerIgnoreError();

  const CXString wanted = catalogs + "/New";
  for (const char* suffix : {"", " (2)", " (3)"}) {
    CXString created = wanted;
    EXPECT_OK(files->createFolder(wanted, remote_file::kFolder, 0, &created));
    EXPECT_EQ(created, wanted + suffix);
  }
  int32_t id = 0;
  ASSERT_TRUE(server->addNew_silent({}, nullptr, wanted + "/Held.kcf", &id)) << pendingErrorCode();
  EXPECT_FALSE(SUCCEEDED(files->deleteFolder(wanted)));
  uerIgnoreError();
  EXPECT_FALSE(SUCCEEDED(files->deleteFolder(catalogs)));
  uerIgnoreError();
  EXPECT_OK(files->renameFolder(wanted + " (2)", wanted + " (4)"));
  EXPECT_OK(files->deleteFolder(wanted + " (4)"));
  EXPECT_TRUE(platform::exists(nativePath(wanted + "/Held.kcf")));

  ASSERT_TRUE(platform::removeFile(folder / "preferences"));
  EXPECT_FALSE(SUCCEEDED(files->listFolder(folder / "conf", 0, remote_file::kAll, {}, entries.out())))
      << "nothing is known of the volumes, which is no empty list";
  uerIgnoreError();
}

TEST_F(ServerProgram, ClosesItsFoldersToOtherAccounts) {
  for (const char* name : {"conf", "catalogs"}) {
    const std::string path = folder / name;
    ASSERT_EQ(::chmod(path.c_str(), 0755), 0);
    EXPECT_EQ(runServer({"--folder", folder.path(), "--set-password"}, "secret\n").waitForEnd(), 0);
    EXPECT_EQ(platform::fileStatus(path)->permissions & 0777, 0750u) << name;
  }
}

TEST_F(ServerProgram, GoesOnWithNoDefaultsInPlaceOfDamagedSettings) {
  Program program = serve();
  program.nextLine();
  const std::string path = folder / "conf/server.xml";
  const std::string settings = readTestFile(path);
  writeTestFile(path, settings.substr(0, settings.size() - 2));
  const std::string complaint = "FolionixServer: \"" + path + "\" is no valid XML. Correct the file, and try again.";
  EXPECT_EQ(runServer({"--folder", folder.path(), "--add", "None.kcf"}).nextLine(), complaint);
  EXPECT_TRUE(logOn()) << "The running server still knows the password.";
  program.signal(SIGTERM);
  EXPECT_EQ(program.waitForEnd(), 0);

  Program refused = serve();
  EXPECT_EQ(refused.nextLine(), complaint);
  EXPECT_EQ(refused.waitForEnd(), 1);
  writeTestFile(path, settings);
  Program again = serve();
  again.nextLine();
  EXPECT_TRUE(logOn());
}

TEST_F(ServerProgram, SaysWhyItsFolderCannotBeUsed) {
  Program first = serve();
  first.nextLine();
  EXPECT_EQ(serve().nextLine(), "FolionixServer: Another server is running in the folder \"" + folder.path() + "\".");
  first.signal(SIGTERM);
  EXPECT_EQ(first.waitForEnd(), 0);

  if (::geteuid() != 0) GTEST_SKIP() << "Only root can give files away.";
  constexpr uid_t kStranger = 4'000'000;
  const std::string program = platform::parentPath(platform::executablePath()) + "/FolionixServer";
  for (const char* name : {"server.lock", "conf"}) {
    const std::string path = folder / name;
    ASSERT_EQ(::chown(path.c_str(), kStranger, kStranger), 0);
    // Root without its privileges is an account like any other.
    Program refused({"/usr/bin/setpriv", "--bounding-set=-dac_override,-dac_read_search", program, "--folder",
                     folder.path(), "--add", "None.kcf"});
    EXPECT_EQ(refused.nextLine(),
              "FolionixServer: This account may not open \"" + path + "\", which belongs to the user \"4000000\".");
    ASSERT_EQ(::chown(path.c_str(), 0, 0), 0);
  }
}

}  // namespace

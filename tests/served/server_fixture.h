// A server with a folder of its own, for tests that reach it as clients do.
#pragma once

#include <gtest/gtest.h>

#include <csignal>
#include <optional>
#include <string>

#include "tests/support/loopback.h"
#include "tests/support/program.h"
#include "tests/support/temp_folder.h"
#include "tests/support/test_pictures.h"

// Gives each test a temporary folder and a free port, and runs the real server and driver programs
// as child processes. The constructor puts the administrator's name and password in the
// environment and has the server program set that password in its folder. A test then writes files
// and makes catalogs from them, calls start(), connects through address_ and ends with stop(). The
// folder and the address are shared by all these steps, so each program works on the same server.
class ServerFixture : public testing::Test {
 protected:
  using Words = Program::Words;

  static constexpr char kAdministrator[] = "pictara";
  static constexpr char kPassword[] = "secret";

  ServerFixture() {
    setenv("CATALOG_USER", kAdministrator, 1);
    setenv("CATALOG_PASSWORD", kPassword, 1);
    Program setting({CATALOG_SERVER, "--folder", serverFolder_, "--set-password"}, std::string(kPassword) + '\n');
    EXPECT_EQ(setting.waitForEnd(), 0);
  }

  void picture(const std::string& name, int width, int height, const std::string& format) const {
    const auto bytes = makePicture(quadrantArguments(width, height), format);
    folder_.write(name, std::string(bytes.begin(), bytes.end()));
  }
  void copies(const std::string& folder, int count) const {
    const auto bytes = makePicture(quadrantArguments(8, 6), "png");
    for (int index = 0; index < count; ++index) {
      folder_.write(folder + '/' + std::to_string(index) + ".png", std::string(bytes.begin(), bytes.end()));
    }
  }

  /// Runs the test driver, which must succeed.
  static Words run(Words words) {
    words.insert(words.begin(), CATALOG_DRIVER);
    Program driver(words);
    Words lines = driver.lines();
    EXPECT_EQ(driver.waitForEnd(), 0) << testing::PrintToString(words) << testing::PrintToString(lines);
    return lines;
  }

  static std::string portOf(const CXString& address) { return address.substring(address.indexOf(u':') + 1).toUtf8(); }
  std::string port() const { return portOf(address_); }
  std::string file(const std::string& name) const { return serverFolder_ + "/catalogs/" + name + ".kcf"; }
  std::string served(const std::string& name) const { return "//" + address_ + '/' + name; }

  /// Catalogs the files of a folder, and has the server list the catalog.
  void makeCatalog(const std::string& name, const std::string& folder) const {
    run({"add", file(name), folder_ / folder});
    Program adding({CATALOG_SERVER, "--folder", serverFolder_, "--add", name + ".kcf"});
    EXPECT_EQ(adding.waitForEnd(), 0) << testing::PrintToString(adding.lines());
  }

  /// An item of the server's settings.
  void configure(const std::string& item, const std::string& value) const {
    std::string settings = readTestFile(serverFolder_ + "/conf/server.xml");
    // The item goes in just before the closing tag, so an item "A" with the value "1" becomes
    // <ns:A>1</ns:A> at the end. The value is inserted as it stands and must be valid XML text.
    // Without the closing tag, insert() throws.
    settings.insert(settings.find("</ns:Config>"), "<ns:" + item + '>' + value + "</ns:" + item + '>');
    writeTestFile(serverFolder_ + "/conf/server.xml", settings);
  }

  void start() {
    Words command{CATALOG_SERVER, "--folder", serverFolder_, "--port", port()};
    // The words of limits_ go in front, so that the program they name starts the server.
    command.insert(command.begin(), limits_.begin(), limits_.end());
    server_.emplace(command);
    // Waiting for this line keeps clients from connecting before the server listens. A failed
    // ASSERT returns from start() alone, so callers wrap it in ASSERT_NO_FATAL_FAILURE.
    ASSERT_EQ(server_->nextLine(), "Listening on port " + port());
    configurePortOf(address_);  // Programs that ran meanwhile have loaded their own.
  }
  void stop() {
    // Needs a server_ that start() has filled.
    server_->signal(SIGTERM);
    EXPECT_EQ(server_->waitForEnd(), 0);
  }

  // The order of these members matters: serverFolder_ is built from folder_, and server_, declared
  // last, is destroyed before the folder.
  const TempFolder folder_;
  const std::string serverFolder_ = folder_ / "server";
  const std::string address_ = configureFreePort().toUtf8();
  Words limits_;  ///< The program that the server is started by, if any.
  std::optional<Program> server_;
};

// A window with a served catalog, at the end of a slow line, while colleagues work in the same catalog.
#include <poll.h>

#include <array>
#include <deque>
#include <set>
#include <thread>

#include "apps/folionix/records/record_list_view.h"
#include "apps/folionix/records/record_view.h"
#include "apps/folionix/shell/collection_window.h"
#include "apps/folionix/shell/commands.h"
#include "components/network/socket.h"
#include "tests/served/served_collection.h"
#include "tests/support/gui.h"

using network::Socket;
using records_testing::require;

namespace {

using namespace std::chrono_literals;
using Clock = std::chrono::steady_clock;

/// Passes everything on, a while later.
class SlowLine {
 public:
  SlowLine(const std::string& port, const std::string& serverPort, Clock::duration delay)
      : serverPort_(std::stoi(serverPort)), delay_(delay), listener_(Socket::open(SOCK_STREAM)) {
    listener_.enable(SOL_SOCKET, SO_REUSEADDR);
    require(listener_.bindToPort(std::stoi(port)) && ::listen(listener_.get(), 8) == 0);
    acceptor_ = std::jthread([this] {
      while (true) {
        Socket client(::accept4(listener_.get(), nullptr, nullptr, SOCK_CLOEXEC));
        if (!client) return;
        connections_.emplace_back([this, client = std::move(client)] { serve(client); });
      }
    });
  }
  ~SlowLine() { listener_.shutDown(); }

 private:
  struct Part {
    Clock::time_point due;
    const Socket* to;
    std::vector<uint8_t> bytes;
  };

  void serve(const Socket& client) const {
    const Socket server = Socket::open(SOCK_STREAM);
    const sockaddr_in address = network::toSocketAddress({htonl(INADDR_LOOPBACK), serverPort_});
    if (::connect(server.get(), reinterpret_cast<const sockaddr*>(&address), sizeof address) != 0) return;
    std::deque<Part> parts;
    pollfd ends[] = {{client.get(), POLLIN, 0}, {server.get(), POLLIN, 0}};
    while (true) {
      const auto left = parts.empty() ? 1s : parts.front().due - Clock::now();
      ::poll(ends, 2, std::max<int>(0, std::chrono::ceil<std::chrono::milliseconds>(left).count()));
      for (const pollfd& end : ends) {
        if (!end.revents) continue;
        std::vector<uint8_t> bytes(1 << 16);
        const ssize_t count = ::recv(end.fd, bytes.data(), bytes.size(), 0);
        if (count <= 0) return;
        bytes.resize(count);
        parts.push_back({Clock::now() + delay_, end.fd == client.get() ? &server : &client, std::move(bytes)});
      }
      for (; !parts.empty() && parts.front().due <= Clock::now(); parts.pop_front()) {
        const Part& part = parts.front();
        for (size_t sent = 0; sent < part.bytes.size();) {
          const ssize_t count =
              ::send(part.to->get(), part.bytes.data() + sent, part.bytes.size() - sent, MSG_NOSIGNAL);
          if (count <= 0) return;
          sent += count;
        }
      }
    }
  }

  const uint16_t serverPort_;
  const Clock::duration delay_;
  const Socket listener_;
  std::vector<std::jthread> connections_;
  std::jthread acceptor_;
};

class People : public ServedCollection, public testing::WithParamInterface<int> {
 protected:
  static constexpr int kPictures = 100;
  static constexpr int kSteps = 8;

  People() {
    // The colleagues' pictures come between these, and in front of them.
    pictures("photos", "m", kPictures);
    pictures("more", "a", 60);
    pictures("others", "m0", 60);
    makeCatalog("Trip", "photos");
    start();
  }
  ~People() override {
    window->DoClose();
    program.handleEvents();
    server->reset();
    stop();
  }

  void pictures(const std::string& folder, const std::string& prefix, int count) const {
    const auto bytes = makePicture(quadrantArguments(8, 6), "png");
    for (int index = 0; index < count; ++index) {
      folder_.write(folder + '/' + prefix + std::to_string(1000 + index) + ".png",
                    std::string(bytes.begin(), bytes.end()));
    }
  }

  void open(const CXString& address) {
    const auto collection = connect(address, &server);
    window = new CCollectionWindow(&program.application);
    require(window->OpenCollection(collection, nullptr));
    view().SortByField(record_field_uid::kRecordName);
    program.handleEvents();
  }

  CRecordView& view() const { return *window->GetCurrentRecordView(); }
  CRecordListView& list() const { return *view().GetRecordList(); }
  CCollectionData& data() const { return *view().GetCollectionData(); }

  static std::string nameOf(const tInfoItemRec& item) {
    CXString name;
    item.tag.as<IAssetInformation>()->getString(record_field_uid::kRecordName, &name);
    return name.toUtf8();
  }

  /// Of all records, or only of those that have a rating.
  std::set<std::string> names(std::vector<tRecordRec> records, bool onlyRated) const {
    constexpr std::array kFields{record_field_uid::kRecordName, record_field_uid::kRating};
    std::set<std::string> found;
    while (!records.empty()) {
      auto items = data().GetItems(records, kFields);
      if (items.empty()) items.push_back({records.front(), data().GetAssetTag(records.front(), kFields)});
      require(items.front().tag);
      records.erase(records.begin(), records.begin() + std::ssize(items));
      for (const tInfoItemRec& item : items) {
        bool isRated = false;
        item.tag.as<IAssetInformation>()->hasValue(record_field_uid::kRating, &isRated);
        if (isRated || !onlyRated) found.insert(nameOf(item));
      }
    }
    return found;
  }

  std::optional<SlowLine> line;
  const records_testing::StartedModel model;
  TestProgram program;
  CRefPtr<CServer> server;
  CCollectionWindow* window = nullptr;
};

TEST_P(People, RateThePicturesThatTheySeeWhileOthersCatalog) {
  const std::string slowAddress = configureFreePort().toUtf8();
  configurePortOf(address_);
  line.emplace(portOf(slowAddress), port(), std::chrono::milliseconds(GetParam()));
  open(slowAddress);
  std::set<std::string> expected;
  Program first({CATALOG_DRIVER, "add", served("Trip"), folder_ / "more"});
  Program second({CATALOG_DRIVER, "add", served("Trip"), folder_ / "others"});

  view().FocusRecords();
  const tRecordRec middle = data().GetRecordAt(kPictures / 2).value();
  list().SelectRecords({&middle, 1});
  for (int step = 0; step < kSteps; ++step) {
    pressKey("Right");
    const auto selected = names(data().GetSelectedRecords(), false);
    ASSERT_EQ(selected.size(), 1u);
    expected.insert(*selected.begin());
    window->DoMenuCommand(kCmd_RatingFirst + 3);
    program.handleEvents();
  }
  EXPECT_EQ(first.waitForEnd(), 0);
  EXPECT_EQ(second.waitForEnd(), 0);
  EXPECT_EQ(expected.size(), size_t{kSteps});
  view().FindRecords();
  EXPECT_EQ(names(data().GetRecordsAt(0, data().CountRecords()), true), expected);
}

INSTANTIATE_TEST_SUITE_P(OverALineOf, People, testing::Values(0, 50));

}  // namespace

#include "apps/folionix/shell/single_instance.h"

#include <sys/socket.h>
#include <sys/un.h>
#include <unistd.h>

#include <cerrno>
#include <condition_variable>
#include <cstdlib>
#include <memory>
#include <mutex>

#include "platform/system/folders.h"

namespace shell {
namespace {

using platform::File;

constexpr time_t kStartUpWaitSeconds = 60;
constexpr time_t kRequestWaitSeconds = 2;
constexpr size_t kLargestRequest = 4 << 20;
constexpr int kAttempts = 3;
constexpr char kAccepted = '+';
constexpr char kFailed = '-';
/// Begins a request that is no list of paths, as these are absolute.
constexpr char kCall[] = "call";

struct Address {
  Address() {
    std::string words = platform::configHome();
    for (const char* name : {"DISPLAY", "WAYLAND_DISPLAY"}) {
      const char* display = std::getenv(name);
      words += '\n' + std::string(display ? display : "");
    }
    const size_t place = std::hash<std::string>()(words);
    const std::string name = "folionix-" + std::to_string(getuid()) + '-' + std::to_string(place);
    // The leading zero byte makes it an abstract address.
    name.copy(local.sun_path + 1, sizeof local.sun_path - 1);
  }

  const sockaddr* get() const { return reinterpret_cast<const sockaddr*>(&local); }

  sockaddr_un local{.sun_family = AF_UNIX, .sun_path = {}};
};

File newSocket() { return File(socket(AF_UNIX, SOCK_STREAM | SOCK_CLOEXEC, 0)); }

bool isOwnUser(const File& peer) {
  ucred credentials{};
  socklen_t size = sizeof credentials;
  return getsockopt(peer.descriptor(), SOL_SOCKET, SO_PEERCRED, &credentials, &size) == 0 &&
         credentials.uid == getuid();
}

void limitWaits(const File& peer, time_t seconds) {
  const timeval limit{.tv_sec = seconds, .tv_usec = 0};
  for (const int option : {SO_RCVTIMEO, SO_SNDTIMEO}) {
    setsockopt(peer.descriptor(), SOL_SOCKET, option, &limit, sizeof limit);
  }
}

bool sendAll(const File& peer, std::string_view bytes) {
  while (!bytes.empty()) {
    const ssize_t sent = send(peer.descriptor(), bytes.data(), bytes.size(), MSG_NOSIGNAL);
    if (sent <= 0) return false;
    bytes.remove_prefix(sent);
  }
  return true;
}

/// All that the peer sends until it is done.
std::optional<std::string> receiveAll(const File& peer) {
  std::string bytes;
  for (char block[4096]; bytes.size() <= kLargestRequest;) {
    const ssize_t count = recv(peer.descriptor(), block, sizeof block, 0);
    if (count == 0) return bytes;
    if (count < 0) break;
    bytes.append(block, count);
  }
  return std::nullopt;
}

/// Each path ends with a zero byte.
std::vector<std::string> splitPaths(const std::string& request) {
  std::vector<std::string> paths;
  for (size_t start = 0, end; (end = request.find('\0', start)) != std::string::npos; start = end + 1) {
    paths.push_back(request.substr(start, end - start));
  }
  return paths;
}

/// What the instance that holds the address answers; nothing when there is none.
std::optional<std::string> deliver(const Address& address, const std::vector<std::string>& words) {
  const File peer = newSocket();
  limitWaits(peer, kStartUpWaitSeconds);
  if (connect(peer.descriptor(), address.get(), sizeof address.local) != 0 || !isOwnUser(peer)) return std::nullopt;
  std::string request;
  for (const std::string& word : words) request += word + '\0';
  if (!sendAll(peer, request) || shutdown(peer.descriptor(), SHUT_WR) != 0) return std::nullopt;
  return receiveAll(peer);
}

/// The responder needs the main thread, which may be about to end the listener instead.
std::optional<std::string> waitForAnswer(const SingleInstance::Responder& responder,
                                         const std::vector<std::string>& words, const std::stop_token& stop) {
  struct Answer {
    std::mutex lock;
    std::condition_variable_any arrival;
    bool hasArrived = false;
    std::optional<std::string> text;
  };
  const auto answer = std::make_shared<Answer>();
  responder(words[1], words[2], [answer](std::optional<std::string> text) {
    const std::scoped_lock guard(answer->lock);
    answer->text = std::move(text);
    answer->hasArrived = true;
    answer->arrival.notify_all();
  });
  std::unique_lock guard(answer->lock);
  answer->arrival.wait(guard, stop, [&] { return answer->hasArrived; });
  return answer->text;
}

void serve(const File& peer, const SingleInstance::Receiver& receiver, const SingleInstance::Responder& responder,
           const std::stop_token& stop) {
  if (!isOwnUser(peer)) return;
  limitWaits(peer, kRequestWaitSeconds);
  const auto request = receiveAll(peer);
  if (!request) return;
  auto words = splitPaths(*request);
  if (words.size() == 3 && words.front() == kCall) {
    const auto answer = waitForAnswer(responder, words, stop);
    sendAll(peer, answer ? kAccepted + *answer : std::string{kFailed});
    return;
  }
  receiver(std::move(words));
  sendAll(peer, {&kAccepted, 1});
}

}  // namespace

bool SingleInstance::handOver(const std::vector<std::string>& paths) {
  const Address address;
  // The instance that holds the address may be about to end.
  for (int attempt = 0; attempt < kAttempts; ++attempt) {
    File own = newSocket();
    if (bind(own.descriptor(), address.get(), sizeof address.local) == 0) {
      if (::listen(own.descriptor(), SOMAXCONN) == 0) socket_ = std::move(own);
      return false;
    }
    if (deliver(address, paths) == std::string{kAccepted}) return true;
  }
  return false;
}

std::optional<std::string> SingleInstance::call(const std::string& plugInClass, const std::string& command) {
  auto answer = deliver(Address(), {kCall, plugInClass, command});
  if (!answer || !answer->starts_with(kAccepted)) return std::nullopt;
  return answer->substr(1);
}

void SingleInstance::listen(Receiver receiver, Responder responder) {
  if (!socket_) return;
  listener_ = std::jthread(
      [this, receiver = std::move(receiver), responder = std::move(responder)](const std::stop_token& stop) {
        for (;;) {
          const File peer(accept4(socket_.descriptor(), nullptr, nullptr, SOCK_CLOEXEC));
          if (peer) {
            serve(peer, receiver, responder, stop);
          } else if (errno != EINTR && errno != ECONNABORTED) {
            return;
          }
        }
      });
}

void SingleInstance::stopListening() {
  // These end the listener's waits.
  listener_.request_stop();
  if (socket_) shutdown(socket_.descriptor(), SHUT_RDWR);
  listener_ = {};
  socket_ = {};
}

}  // namespace shell

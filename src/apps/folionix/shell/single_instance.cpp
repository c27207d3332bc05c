#include "apps/folionix/shell/single_instance.h"

#include <sys/socket.h>
#include <sys/un.h>
#include <unistd.h>

#include <cerrno>
#include <cstdlib>

#include "platform/system/folders.h"

namespace shell {
namespace {

using platform::File;

constexpr time_t kStartUpWaitSeconds = 60;
constexpr time_t kRequestWaitSeconds = 2;
constexpr size_t kLargestRequest = 4 << 20;
constexpr int kAttempts = 3;
constexpr char kAccepted = '+';

struct Address {
  Address() {
    const char* display = std::getenv("DISPLAY");
    const size_t place = std::hash<std::string>()(platform::configHome() + '\n' + (display ? display : ""));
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

bool deliver(const Address& address, const std::vector<std::string>& paths) {
  const File peer = newSocket();
  limitWaits(peer, kStartUpWaitSeconds);
  if (connect(peer.descriptor(), address.get(), sizeof address.local) != 0 || !isOwnUser(peer)) return false;
  std::string request;
  for (const std::string& path : paths) request += path + '\0';
  return sendAll(peer, request) && shutdown(peer.descriptor(), SHUT_WR) == 0 &&
         receiveAll(peer) == std::string{kAccepted};
}

void serve(const File& peer, const SingleInstance::Receiver& receiver) {
  if (!isOwnUser(peer)) return;
  limitWaits(peer, kRequestWaitSeconds);
  const auto request = receiveAll(peer);
  if (!request) return;
  receiver(splitPaths(*request));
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
    if (deliver(address, paths)) return true;
  }
  return false;
}

void SingleInstance::listen(Receiver receiver) {
  if (!socket_) return;
  listener_ = std::jthread([this, receiver = std::move(receiver)] {
    for (;;) {
      const File peer(accept4(socket_.descriptor(), nullptr, nullptr, SOCK_CLOEXEC));
      if (peer) {
        serve(peer, receiver);
      } else if (errno != EINTR && errno != ECONNABORTED) {
        return;
      }
    }
  });
}

void SingleInstance::stopListening() {
  // This ends the listener's wait.
  if (socket_) shutdown(socket_.descriptor(), SHUT_RDWR);
  listener_ = {};
  socket_ = {};
}

}  // namespace shell

/*
 * Asks a child program questions over a socket pair, one line out and one line back. `ask` gathers
 * bytes in `received_` up to a line break and keeps the rest for the next call. Answers are
 * matched by order alone, so after a timeout a late one would pass for the answer to the next
 * question.
 */
#include "platform/system/helper_program.h"

#include <fcntl.h>
#include <poll.h>
#include <sys/socket.h>

#include <array>

#include "platform/system/child_process.h"
#include "platform/system/errno_keeper.h"

namespace platform {
namespace {

/// Not a pipe, since writing to a program that has ended would be a signal there.
bool send(const File& connection, std::string_view text) {
  while (!text.empty()) {
    const ssize_t sent =
        retryInterrupted([&] { return ::send(connection.descriptor(), text.data(), text.size(), MSG_NOSIGNAL); });
    if (sent < 0) return false;
    // The socket may take only a part of the text; the loop sends the rest.
    text.remove_prefix(sent);
  }
  return true;
}

/// Where the program says something that nobody reads.
int nowhere() {
  static const File null(::open("/dev/null", O_WRONLY | O_CLOEXEC));
  return null.descriptor();
}

}  // namespace

HelperProgram::Ends::Ends() {
  int ends[2] = {-1, -1};
  if (::socketpair(AF_UNIX, SOCK_STREAM | SOCK_CLOEXEC, 0, ends) != 0) return;
  ours = File(ends[0]);
  theirs = File(ends[1]);
}

// `ends` still owns the program's end and closes it once construction is over. If it stayed open
// here, `recv` would not report the end of the program.
HelperProgram::HelperProgram(const Arguments& arguments, uint64_t memory, Ends ends)
    : connection_(std::move(ends.ours)),
      program_(arguments, {ends.theirs.descriptor(), ends.theirs.descriptor(), nowhere()}, memory) {}

std::optional<std::string> HelperProgram::ask(std::string_view line, std::chrono::milliseconds limit) {
  // One deadline for all rounds, so that an answer trickling in can't extend the limit.
  const auto deadline = Clock::now() + limit;
  if (!send(connection_, std::string(line) + '\n')) return std::nullopt;
  for (size_t searched = 0;;) {
    if (const size_t end = received_.find('\n', searched); end != received_.npos) {
      std::string answer = received_.substr(0, end);
      received_.erase(0, end + 1);
      return answer;
    }
    // The next search starts at the new bytes, as those before hold no line break.
    searched = received_.size();

    pollfd event{connection_.descriptor(), POLLIN, 0};
    const int ready = retryInterrupted([&] { return ::poll(&event, 1, millisecondsUntil(deadline)); });
    std::array<char, 64 << 10> block;
    const ssize_t count =
        ready > 0 ? retryInterrupted([&] { return ::recv(connection_.descriptor(), block.data(), block.size(), 0); })
                  : -1;
    // Failures of `poll` and `recv` keep their own reason; a timeout and a closed connection set
    // none, so they get one here.
    if (ready == 0) errno = ETIMEDOUT;
    if (count == 0) errno = EPIPE;
    if (count <= 0) return std::nullopt;
    received_.append(block.data(), count);
  }
}

}  // namespace platform

/*
 * Mounts a FUSE file system whose requests stay unanswered, so that access to it blocks until
 * remove() closes the connection.
 */
#include "tests/support/silent_disk.h"

#include <fcntl.h>
#include <sched.h>
#include <sys/mount.h>
#include <unistd.h>

#include <utility>

SilentDisk::SilentDisk(std::string folder)
    : folder_(std::move(folder)), connection_(::open("/dev/fuse", O_RDWR | O_CLOEXEC)) {
  // Nobody will read what the kernel asks through the connection.
  const std::string options = "rootmode=40000,user_id=0,group_id=0,fd=" + std::to_string(connection_);
  // The order matters: the thread first gets its own mount namespace, then makes its mounts
  // private, so the new one does not spread outside.
  mounted_ = connection_ >= 0 && ::unshare(CLONE_NEWNS) == 0 &&
             ::mount(nullptr, "/", nullptr, MS_REC | MS_PRIVATE, nullptr) == 0 &&
             ::mount("silent", folder_.c_str(), "fuse", 0, options.c_str()) == 0;
}

void SilentDisk::remove() {
  if (std::exchange(mounted_, false)) ::umount2(folder_.c_str(), MNT_DETACH);
  if (connection_ >= 0) ::close(std::exchange(connection_, -1));
}

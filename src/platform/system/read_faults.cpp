/*
 * Remembers the first read fault per thread; readers report through noteReadFault(), and a
 * ReadFaults object marks the span in which somebody listens.
 */
#include "platform/system/read_faults.h"

#include <cerrno>
#include <utility>

namespace platform {
namespace {

thread_local int firstFault = 0;

bool isFault(int reason) {
  switch (reason) {
    case EIO:
    case EREMOTEIO:
    case ENXIO:
    case ENODEV:
    case ENOMEDIUM:
    case EBADMSG:
    case EUCLEAN:
    case ESTALE:
    case ETIMEDOUT:
    case ENOLINK:
    case ENOTCONN:
    case ECONNABORTED:
    case ECONNREFUSED:
    case ECONNRESET:
    case EHOSTDOWN:
    case EHOSTUNREACH:
    case ENETDOWN:
    case ENETUNREACH:
      return true;
    default:
      return false;
  }
}

}  // namespace

// Starts from zero, so that faults from before aren't taken for its own.
ReadFaults::ReadFaults() : before_(std::exchange(firstFault, 0)) {}

ReadFaults::~ReadFaults() {
  // An earlier fault of the outer listener comes first again. Without one, the inner fault stays
  // for it to hear.
  if (before_ != 0) firstFault = before_;
}

int ReadFaults::first() const { return firstFault; }

void noteReadFault(int reason) {
  if (firstFault == 0 && isFault(reason)) firstFault = reason;
}

}  // namespace platform

// Whether a disk, or the network that leads to it, has failed while this thread was reading files.
//
// Readers of file formats make do with whatever they get, and then take a failing disk for a short file. So whoever
// keeps what they have found asks here.
#pragma once

namespace platform {

/// Listens to the calling thread, on which it must also be destroyed. Inside another one, both hear.
class [[nodiscard]] ReadFaults {
 public:
  ReadFaults();
  ReadFaults(const ReadFaults&) = delete;
  ReadFaults& operator=(const ReadFaults&) = delete;
  ~ReadFaults();

  /// The `errno` value of the first fault since then, or 0.
  int first() const;

 private:
  const int before_;
};

/// For those who read. Takes only an `errno` value that tells of a fault of the disk or the network, and leaves `errno`
/// as it is.
void noteReadFault(int reason);

}  // namespace platform

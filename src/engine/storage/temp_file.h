// A handle on a temporary container, for scratch lists and indexes that may outgrow memory. The container is made on
// first use, and one idle container is kept for the next handle. Safe to call from any thread.
// Every scratch object gives its space back with its last reference. Failures leave the out argument null.
#pragma once

#include <chrono>
#include <mutex>

#include "engine/storage/index_interfaces.h"
#include "platform/com/interface_ptr.h"

struct IUnsortedIDList;

class CTempFile {
 public:
  static constexpr int32_t kDefaultFreeSpace = -1;

  CTempFile();
  CTempFile(const CTempFile&) = delete;
  ~CTempFile();

  bool open();
  /// Null before `open`.
  IPhysicalFile* container();

  bool newIDList(IIDList** list);
  bool newUnsortedIDList(IUnsortedIDList** list);
  bool newIntegerIndex(IIntegerIndex** index);
  bool newLongIntegerIndex(ILongIntegerIndex** index);
  bool newRealIndex(IRealIndex** index);
  /// `language` is that of the index whose keys the new one is to take.
  bool newStringIndex(IStringIndex** index, uint8_t language = 0);

  /// Error 2017 unless the container's volume has that much room.
  bool checkFreeSpace(int32_t neededBytes = kDefaultFreeSpace);

 private:
  template <typename Index, typename Interface, typename... Arguments>
  bool newIndex(Interface** index, Arguments... arguments);

  std::mutex lock_;
  CInterfacePtr<CPhysicalFile> container_;
  uint64_t lastFree_ = 0;
  std::chrono::steady_clock::time_point lastCheck_;
};

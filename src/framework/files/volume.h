// A volume, by its number. All files lie in one tree, which is volume 0; any other number names no volume and answers
// with nothing. A plain value; only GetIcon needs the main thread.
#pragma once

#include <cstdint>
#include <string>

class ZT_Icon;

class ZT_Volume {
 public:
  static constexpr int16_t kNone = -1;
  static constexpr int16_t kRoot = 0;

  explicit ZT_Volume(int16_t number = kNone) : refNumber_(number) {}
  ZT_Volume(const ZT_Volume&) = default;
  ZT_Volume& operator=(const ZT_Volume&) = default;
  virtual ~ZT_Volume() = default;

  int16_t GetRefNumber() const { return refNumber_; }
  void SetRefNumber(int16_t number) { refNumber_ = number; }
  /// The path of its root.
  void GetName(std::string& name) const { name = Root(); }
  void GetDisplayName(std::string& name) const;
  /// New, and without a reference.
  ZT_Icon* GetIcon() const;
  uint64_t GetVolumeSize() const;
  uint64_t GetVolumeFreeSpace() const;
  uint64_t GetVolumeUsedSpace() const { return GetVolumeSize() - GetVolumeFreeSpace(); }
  bool IsRemote() const;
  bool IsWriteable() const;

 private:
  std::string Root() const { return refNumber_ == kRoot ? "/" : ""; }

  int16_t refNumber_;
};

/// A place in the list of volumes.
struct ZT_VolumeIterator {
  int16_t position = 0;
  ZT_Volume volume;
};

// Data on its way through the clipboard or a drag, as bytes in numbered formats. The standard
// formats are translated to and from what other programs speak. Main thread only.
#pragma once

#include <cstdint>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "platform/gui/types.h"

namespace gui {

class Widget;

using DataFormat = uint32_t;
using DataBytes = std::vector<uint8_t>;

/// UTF-8 and UTF-16. Both end at the first zero, if there is one, and come back with one.
inline constexpr DataFormat kFormatText = 1;
inline constexpr DataFormat kFormatUnicodeText = 13;
/// A BMP file without its 14-byte file header.
inline constexpr DataFormat kFormatDib = 8;
/// Local paths, each ended by a zero byte.
inline constexpr DataFormat kFormatFiles = 15;

/// The same name always gives the same number within a process.
DataFormat registerDataFormat(std::string_view name);
DataBytes packFileList(std::span<const std::string> paths);
std::vector<std::string> unpackFileList(std::span<const uint8_t> bytes);

class DataSource {
 public:
  virtual ~DataSource() = default;
  virtual std::vector<DataFormat> formats() const = 0;
  virtual std::optional<DataBytes> data(DataFormat format) const = 0;
};

struct FormattedData {
  DataFormat format;
  DataBytes bytes;
};

/// Replaces what the clipboard holds; with no items it is left empty.
void setClipboard(std::span<const FormattedData> items);
bool clipboardHas(DataFormat format);
std::optional<DataBytes> clipboardData(DataFormat format);

/// Bits.
enum DropEffect : uint32_t { kDropNone = 0, kDropCopy = 1, kDropMove = 2, kDropLink = 4 };

struct DragState {
  Point screenPosition;
  uint16_t keyState = 0;
  uint32_t allowedEffects = kDropNone;
};

/// Each call answers the effect that a drop has, or would have. `data` lasts until leave or drop.
class DropHandler {
 public:
  virtual uint32_t dragEnter(const DataSource& data, const DragState& state) = 0;
  virtual uint32_t dragOver(const DragState& state) = 0;
  virtual void dragLeave() = 0;
  virtual uint32_t drop(const DataSource& data, const DragState& state) = 0;

 protected:
  ~DropHandler() = default;
};

/// What the source hears while its drag runs.
class DragObserver {
 public:
  /// Called several times a second; false cancels the drag.
  virtual bool continueDrag(uint16_t keyState) = 0;
  virtual void effectChanged(uint32_t effect) = 0;

 protected:
  ~DragObserver() = default;
};

/// Runs a drag that starts in `widget`, asking `data` only for what a target takes. Answers the
/// effect of the drop, or kDropNone.
uint32_t runDrag(Widget& widget, const DataSource& data, uint32_t allowedEffects, DragObserver* observer = nullptr);

}  // namespace gui

// The formats that the user has defined, as they are kept in the options of an asset handling set. Filters that share
// the options tell each other of a change through a flag there. One thread uses a list at a time.
#pragma once

#include <optional>
#include <vector>

#include "base/text/cxstring.h"
#include "platform/com/guid.h"

struct IOptions;

struct CGenericFormat {
  /// The sample picture that the setup offers, and the thumbnail of last resort.
  static constexpr int32_t kBuiltInPicture = 2001;

  GUID id;
  CXString name{};
  CXString extension{};  ///< Without the dot.
  CXString macType{};
  std::vector<uint8_t> samplePicture{};  ///< JPEG; empty for none.

  bool operator==(const CGenericFormat&) const = default;

  /// Also reads what a machine of the other byte order has stored.
  static std::optional<CGenericFormat> Load(IOptions* options, GUID id);
  bool Store(IOptions* options) const;
};

/// `options` may be null throughout; nothing is then loaded or saved.
class GenericFormatList {
 public:
  void Load(IOptions* options);
  /// Loads when somebody has saved since.
  void Refresh(IOptions* options);
  bool Save(IOptions* options) const;

  /// Null outside the list.
  CGenericFormat* find(int32_t index) { return index >= 0 && index < std::ssize(formats) ? &formats[index] : nullptr; }

  std::vector<CGenericFormat> formats;
};

// The XML form of packs, as far as the DOM route and the text route share it. No state.
#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "base/pack/pack.h"

namespace pack_form {

inline constexpr std::string_view kNamespace = "http://www.orvid.example/XML/ns/Package/1.0";

inline constexpr std::string_view kKeyAttribute = "key";
inline constexpr std::string_view kStoredAsAttribute = "stored_as";
inline constexpr std::string_view kByteOrderAttribute = "byte_order";
inline constexpr std::string_view kLittleEndian = "intel";
inline constexpr std::string_view kBigEndian = "motorola";

/// Empty for a type that has no XML form.
std::string_view elementNameOf(FourCC type);
std::optional<FourCC> typeOfElement(std::string_view name);

/// Letters and digits stand for themselves, other bytes are written "%21".
std::string encodeKey(FourCC key);
std::optional<FourCC> decodeKey(std::string_view text);

/// What an element says about the place of its value in the parent.
struct Placement {
  /// Only in a record.
  std::optional<FourCC> key;
  /// The type of the item whose data is the whole pack, when it is embedded in one.
  std::optional<FourCC> storedAs;
  bool bigEndian = false;
};

bool attach(Pack value, const Placement& placement, Pack& parent);

/// Receives a pack as elements, in document order. Answering false ends the walk.
class ElementSink {
 public:
  struct Attribute {
    std::string_view name;
    std::string value;
  };

  virtual bool open(std::string_view name, std::span<const Attribute> attributes) = 0;
  /// Called once between `open` and `close` of an element that is no container.
  virtual bool value(PackView leaf) = 0;
  virtual bool close(std::string_view name, bool isContainer) = 0;

 protected:
  ~ElementSink() = default;
};

bool walk(PackView pack, ElementSink& sink);

}  // namespace pack_form

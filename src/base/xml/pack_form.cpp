/*
 * Turns a pack into a sequence of elements, and puts values that were read into their parent. The
 * walk goes depth first and tests whether the bytes of an item are a pack of their own; if so, it
 * shows that pack as elements and gives the item's type and byte order as attributes. attach does
 * the reverse and stores the whole binary form as the item's data. Before bytes are shown as a
 * pack, they are converted to text and back, and must come out identical.
 */
#include "base/xml/pack_form.h"

#include <algorithm>

#include "base/error/error.h"
#include "base/xml/pack_value_text.h"

namespace pack_form {
namespace {

struct TypeName {
  FourCC type;
  std::string_view name;
};

// Both lookups search this table, so types and names must each be unique. Renaming an entry makes
// XML that was written earlier unreadable.
constexpr TypeName kTypeNames[] = {
    {pack_type::kRecord, "record"},   {pack_type::kList, "list"},     {pack_type::kShort, "int16"},
    {pack_type::kUnicode, "string"},  {pack_type::kFixed, "fixed"},   {pack_type::kLong, "int32"},
    {pack_type::kInt64, "int64"},     {pack_type::kDouble, "float"},  {pack_type::kText, "chars"},
    {pack_type::kByte, "binary"},     {pack_type::kHandle, "handle"}, {pack_type::kBool, "bool"},
    {pack_type::kFileSpec, "fsspec"}, {pack_type::kAlias, "alias"},   {pack_type::kGuid, "guid"},
};

constexpr size_t kEscapeLength = 3;

bool isLetterOrDigit(char c) { return (c >= 'A' && c <= 'Z') || (c >= 'a' && c <= 'z') || (c >= '0' && c <= '9'); }

bool startsWithEscape(std::string_view text) {
  return text.size() >= kEscapeLength && text[0] == '%' && hexValue(text[1]) && hexValue(text[2]);
}

std::vector<ElementSink::Attribute> attributesOf(const Placement& placement) {
  std::vector<ElementSink::Attribute> attributes;
  if (placement.storedAs) {
    attributes.push_back({kStoredAsAttribute, std::string(elementNameOf(*placement.storedAs))});
    attributes.push_back({kByteOrderAttribute, std::string(placement.bigEndian ? kBigEndian : kLittleEndian)});
  }
  if (placement.key) attributes.push_back({kKeyAttribute, encodeKey(*placement.key)});
  return attributes;
}

bool holdsBytes(PackView item) { return item.type() == pack_type::kByte || item.type() == pack_type::kHandle; }

/// What reading makes of the pack's elements. Bytes are left out of this, since each item of them is tried by itself.
Pack readBack(PackView pack, int depth) {
  if (!pack_type::isContainer(pack.type())) {
    if (holdsBytes(pack)) return Pack::copyOf(pack);
    std::u16string text;
    formatValue(pack, [&text](std::u16string_view piece) { text += piece; });
    return parseValue(pack.type(), text);
  }
  Pack copy = pack.isRecord() ? Pack::record() : Pack::list();
  auto child = pack.begin();
  for (; child != pack.end() && depth < kMaxPackDepth; ++child) {
    const Placement placement{pack.isRecord() ? std::optional(child->key) : std::nullopt};
    if (!attach(readBack(child->value, depth + 1), placement, copy)) return {};
  }
  // A child that is left over because the depth limit was reached makes the result empty, just as
  // damage does.
  return child.damaged() || child != pack.end() ? Pack() : std::move(copy);
}

/// The pack that the item's bytes are, in this machine's byte order. Many other bytes merely begin like one.
Pack embeddedPack(PackView item, bool* bigEndian) {
  const ByteSpan bytes = item.data();
  if (!holdsBytes(item) || !upkDetect(bytes.data(), static_cast<int32_t>(bytes.size()), bigEndian)) return {};
  // That a candidate turns out to be no pack is an ordinary outcome, so errors raised while trying
  // are kept quiet.
  const ErrorSilencer quiet;
  Pack pack = Pack::copyOf(PackView(bytes));
  // The type can be looked up only after the swap. The flag of upkSwap gives the direction: true
  // leads to this machine's order, false back to the stored one.
  if (!pack || (*bigEndian && !upkSwap(pack.get(), true)) || elementNameOf(pack.view().type()).empty()) return {};
  const Pack again = readBack(pack, 0);
  // Comparing all bytes also catches a trailing rest and values whose text would lose something.
  // One differing byte is enough to have the item written as hex.
  if (!again || (*bigEndian && !upkSwap(again.get(), false)) || !std::ranges::equal(again.bytes(), bytes)) return {};
  return pack;
}

bool walkItem(PackView item, std::optional<FourCC> key, int depth, ElementSink& sink);

bool walkChildren(PackView container, int depth, ElementSink& sink) {
  if (depth >= kMaxPackDepth) return fail(Error::kBadArgument);
  auto child = container.begin();
  for (; child != container.end(); ++child) {
    const auto key = container.isRecord() ? std::optional(child->key) : std::nullopt;
    if (!walkItem(child->value, key, depth + 1, sink)) return false;
  }
  // A damaged child ends the loop as well, so reaching the end does not prove that all children
  // were seen.
  return !child.damaged() || reportError(Error::kBadArgument);
}

// A type without a name fails before its element is opened. When a later step fails, close is not
// called, so the sink can be left with open elements.
bool walkElement(PackView item, const Placement& placement, int depth, ElementSink& sink) {
  const std::string_view name = elementNameOf(item.type());
  const bool isContainer = pack_type::isContainer(item.type());
  return !name.empty() && sink.open(name, attributesOf(placement)) &&
         (isContainer ? walkChildren(item, depth, sink) : sink.value(item)) && sink.close(name, isContainer);
}

/// An element can tell of only one embedding, so the root of an embedded pack is not looked into again.
bool walkItem(PackView item, std::optional<FourCC> key, int depth, ElementSink& sink) {
  // A binary item with the key "Data" that holds a record becomes a record element with that key
  // and stored_as "binary". The embedded pack takes the item's place at the same depth, and its
  // children are examined as usual.
  bool bigEndian = false;
  const Pack embedded = embeddedPack(item, &bigEndian);
  return embedded ? walkElement(embedded, {key, item.type(), bigEndian}, depth, sink)
                  : walkElement(item, {key}, depth, sink);
}

}  // namespace

std::string_view elementNameOf(FourCC type) {
  const auto row = std::ranges::find(kTypeNames, type, &TypeName::type);
  return row == std::end(kTypeNames) ? std::string_view() : row->name;
}

std::optional<FourCC> typeOfElement(std::string_view name) {
  const auto row = std::ranges::find(kTypeNames, name, &TypeName::name);
  return row == std::end(kTypeNames) ? std::nullopt : std::optional(row->type);
}

std::string encodeKey(FourCC key) {
  std::string text;
  for (const int shift : {24, 16, 8, 0}) {
    // The highest byte comes first, whatever the machine's byte order: "Fix " becomes "Fix%20".
    const auto byte = static_cast<char>(key >> shift);
    if (isLetterOrDigit(byte)) {
      text += byte;
    } else {
      appendHex(text += '%', byte);
    }
  }
  return text;
}

// Takes exactly four bytes, each escaped or raw. The first three may be any raw character, but the
// last must be a letter, a digit or an escape: "a!bc" is a key and "abc!" is not. Text left after
// the fourth byte, as in "abcde", gives none.
std::optional<FourCC> decodeKey(std::string_view text) {
  FourCC key = 0;
  for (size_t part = 1; part <= sizeof(key); ++part) {
    if (startsWithEscape(text)) {
      key = key << 8 | *hexValue(text[1]) << 4 | *hexValue(text[2]);
      text.remove_prefix(kEscapeLength);
    } else if (!text.empty() && (part < sizeof(key) || isLetterOrDigit(text[0]))) {
      key = key << 8 | static_cast<uint8_t>(text[0]);
      text.remove_prefix(1);
    } else {
      return std::nullopt;
    }
  }
  return text.empty() ? std::optional(key) : std::nullopt;
}

bool attach(Pack value, const Placement& placement, Pack& parent) {
  // An empty value stands for a failed read, and the failure is passed on.
  if (!value) return false;
  if (placement.storedAs && placement.bigEndian && !upkSwap(value.get(), false)) return false;
  const FourCC type = placement.storedAs.value_or(value.view().type());
  // An embedded pack is stored whole, including its type. For a plain value only the data is
  // taken, as the parent gets the type separately.
  const ByteSpan data = placement.storedAs ? value.bytes() : value.view().data();
  if (parent.view().isList()) return parent.append(type, data);
  // A list ignores the key, while a record refuses a value without one.
  return placement.key && parent.put(*placement.key, type, data);
}

bool walk(PackView pack, ElementSink& sink) {
  if (!pack) return fail(Error::kBadArgument);
  return walkItem(pack, std::nullopt, 0, sink);
}

}  // namespace pack_form

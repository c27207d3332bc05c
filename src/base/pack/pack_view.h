// Reads a pack where it lies, without copying. Safe on damaged bytes, and reports no errors: what is missing, damaged
// or of another kind is simply absent. A view lasts until the bytes change; any number of threads may share one.
//
//   const int32_t version = pack.view().getLong("Vers"_fcc).value_or(0);
//   for (const PackItem& item : pack.view()["Flds"_fcc]) use(item.value.asString());
#pragma once

#include <optional>
#include <string>
#include <vector>

#include "base/memory/handle.h"
#include "base/pack/pack_types.h"
#include "platform/com/guid.h"

class PackIterator;

class PackView {
 public:
  /// No pack: of type 0, with no value and no items.
  PackView() = default;

  /// Over a whole pack, type word first.
  explicit PackView(ByteSpan bytes) : bytes_(bytes.size() >= sizeof(FourCC) ? bytes : ByteSpan()) {}
  explicit PackView(ConstHandle pack) : PackView(handleBytes(pack)) {}

  explicit operator bool() const { return !bytes_.empty(); }
  FourCC type() const { return *this ? loadValue<FourCC>(bytes_.data()) : 0; }
  bool isList() const { return type() == pack_type::kList; }
  bool isRecord() const { return type() == pack_type::kRecord; }

  /// The whole pack, and what follows its type word.
  ByteSpan bytes() const { return bytes_; }
  ByteSpan data() const { return *this ? bytes_.subspan(sizeof(FourCC)) : ByteSpan(); }

  /// The number of items that a container claims, cut to what its bytes could hold.
  int32_t count() const;
  PackIterator begin() const;
  std::default_sentinel_t end() const { return {}; }

  /// The first item of a record with that key.
  PackView operator[](FourCC key) const;
  bool has(FourCC key) const { return static_cast<bool>((*this)[key]); }

  /// The value, when it has exactly the size asked for. The type code is not looked at.
  template <class T>
  std::optional<T> as() const {
    static_assert(std::is_trivially_copyable_v<T> && !std::is_same_v<T, bool>);
    if (data().size() != sizeof(T)) return std::nullopt;
    T value;
    std::memcpy(&value, data().data(), sizeof value);
    return value;
  }
  template <class T>
  std::vector<T> asArray() const {
    std::vector<T> values(data().size() / sizeof(T));
    if (!values.empty()) std::memcpy(values.data(), data().data(), values.size() * sizeof(T));
    return values;
  }
  std::optional<bool> asBool() const;

  /// Of a "UChr" or "text" pack.
  std::optional<std::u16string> asString() const;

  std::optional<bool> getBool(FourCC key) const { return (*this)[key].asBool(); }
  std::optional<int32_t> getLong(FourCC key) const { return (*this)[key].as<int32_t>(); }
  std::optional<int64_t> getInt64(FourCC key) const { return (*this)[key].as<int64_t>(); }
  std::optional<double> getDouble(FourCC key) const { return (*this)[key].as<double>(); }
  std::optional<GUID> getGUID(FourCC key) const { return (*this)[key].as<GUID>(); }
  std::optional<std::u16string> getString(FourCC key) const { return (*this)[key].asString(); }

 private:
  ByteSpan bytes_;
};

struct PackItem {
  FourCC key = 0;  ///< 0 in a list.
  PackView value;
};

/// Walks the items of a container, and ends early at one that does not lie inside it.
class PackIterator {
 public:
  /// `offset` is where item `index` starts, as an earlier walk has found.
  explicit PackIterator(PackView container, uint32_t index = 0, size_t offset = kFirstOffset);

  const PackItem& operator*() const { return item_; }
  const PackItem* operator->() const { return &item_; }
  PackIterator& operator++();
  bool operator==(std::default_sentinel_t) const { return !item_.value; }

  /// Whether the walk has ended before the container's count of items.
  bool damaged() const { return damaged_; }

  uint32_t index() const { return index_; }

  /// Where the item starts in the container's bytes, and where its padding ends.
  size_t offset() const { return offset_; }
  size_t endOffset() const { return endOffset_; }

  static constexpr size_t kFirstOffset = 8;

 private:
  void readItem();

  PackView container_;
  PackItem item_;
  uint32_t index_;
  size_t offset_;
  size_t endOffset_ = 0;
  bool damaged_ = false;
};

inline PackIterator PackView::begin() const { return PackIterator(*this); }

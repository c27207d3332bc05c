// Maps that are sorted arrays: found by binary search, and readable by position in key order. Inserting anywhere but
// at the end moves the later entries, so they suit thousands of keys, not millions. They take no lock.
#pragma once

#include <algorithm>
#include <cstdint>
#include <functional>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

/// `KeyView` is what keys are passed as.
template <class Value, class Key = int32_t, class Less = std::less<>, class KeyView = const Key&>
class CSparseArray {
 public:
  struct Entry {
    Key key;
    Value value;
  };

  CSparseArray() = default;

  /// `absent` is what `get` answers for a key that is not there.
  explicit CSparseArray(Value absent) : absent_(std::move(absent)) {}

  int32_t count() const { return static_cast<int32_t>(entries_.size()); }
  bool empty() const { return entries_.empty(); }
  bool contains(KeyView key) const { return find(key) != nullptr; }

  /// Null when absent; good until the next insertion or removal.
  const Value* find(KeyView key) const {
    const size_t position = lowerBound(key);
    return isAt(position, key) ? &entries_[position].value : nullptr;
  }
  Value* find(KeyView key) { return const_cast<Value*>(std::as_const(*this).find(key)); }

  const Value& get(KeyView key) const {
    const Value* found = find(key);
    return found ? *found : absent_;
  }

  /// Inserts the key or replaces its value.
  Value& put(KeyView key, Value value) { return (*this)[key] = std::move(value); }

  /// Inserts the key with a new value when it is absent.
  Value& operator[](KeyView key) {
    const size_t position = lowerBound(key);
    if (!isAt(position, key)) entries_.insert(entries_.begin() + position, Entry{Key(key), Value()});
    return entries_[position].value;
  }

  bool remove(KeyView key) {
    const size_t position = lowerBound(key);
    if (!isAt(position, key)) return false;
    // The value dies after the array is whole again, since its destructor may come back here.
    [[maybe_unused]] const Value removed = std::move(entries_[position].value);
    entries_.erase(entries_.begin() + position);
    return true;
  }
  void removeAll() { std::vector<Entry>().swap(entries_); }

  /// Null for a bad index.
  const Entry* getAt(int32_t index) const { return index >= 0 && index < count() ? &entries_[index] : nullptr; }

  auto begin() { return entries_.begin(); }
  auto end() { return entries_.end(); }
  auto begin() const { return entries_.begin(); }
  auto end() const { return entries_.end(); }

 private:
  size_t lowerBound(KeyView key) const {
    return std::partition_point(begin(), end(), [&](const Entry& entry) { return Less()(entry.key, key); }) - begin();
  }
  bool isAt(size_t position, KeyView key) const {
    return position < entries_.size() && !Less()(key, entries_[position].key);
  }

  std::vector<Entry> entries_;
  Value absent_{};
};

struct LessIgnoringCase {
  bool operator()(std::u16string_view a, std::u16string_view b) const;
};

/// Keyed by text, with and without regard to case.
template <class Value>
using CStringIndexedArray_CS = CSparseArray<Value, std::u16string, std::less<>, std::u16string_view>;
template <class Value>
using CStringIndexedArray_CI = CSparseArray<Value, std::u16string, LessIgnoringCase, std::u16string_view>;

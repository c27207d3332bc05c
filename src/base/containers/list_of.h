// Growable arrays with 32-bit indexes, whose checked operations answer false for a bad index. They take no lock.
#pragma once

#include <algorithm>
#include <cstdint>
#include <initializer_list>
#include <memory>
#include <utility>
#include <vector>

template <class T>
class CListOf {
 public:
  using value_type = T;
  using iterator = typename std::vector<T>::iterator;
  using const_iterator = typename std::vector<T>::const_iterator;

  CListOf() = default;
  CListOf(std::initializer_list<T> items) : items_(items) {}
  explicit CListOf(std::vector<T> items) : items_(std::move(items)) {}

  int32_t count() const { return static_cast<int32_t>(items_.size()); }
  size_t size() const { return items_.size(); }
  bool empty() const { return items_.empty(); }
  bool holds(int32_t index) const { return index >= 0 && index < count(); }

  bool append(T item) {
    items_.push_back(std::move(item));
    return true;
  }

  /// The index may equal the count.
  bool insert(int32_t index, T item) {
    if (index < 0 || index > count()) return false;
    items_.insert(begin() + index, std::move(item));
    return true;
  }

  bool remove(int32_t index) {
    if (!holds(index)) return false;
    items_.erase(begin() + index);
    return true;
  }

  /// Removes the first element equal to `item`.
  bool removeItem(const T& item) { return remove(getIndex(item)); }
  void removeAll() { std::vector<T>().swap(items_); }

  bool setAt(int32_t index, T item) {
    if (!holds(index)) return false;
    items_[index] = std::move(item);
    return true;
  }

  bool getAt(int32_t index, T* item) const {
    if (!holds(index)) return false;
    *item = items_[index];
    return true;
  }

  /// -1 when no element is equal.
  int32_t getIndex(const T& item) const {
    const auto found = std::find(begin(), end(), item);
    return found == end() ? -1 : static_cast<int32_t>(found - begin());
  }
  bool contains(const T& item) const { return getIndex(item) >= 0; }

  bool reserve(int32_t capacity) {
    if (capacity < 0) return false;
    const auto wanted = static_cast<size_t>(capacity);
    if (wanted > items_.capacity()) items_.reserve(std::max(wanted, 2 * size()));
    return true;
  }

  /// Unchecked.
  decltype(auto) operator[](int32_t index) { return items_[index]; }
  decltype(auto) operator[](int32_t index) const { return items_[index]; }

  T* data() { return items_.data(); }
  const T* data() const { return items_.data(); }
  iterator begin() { return items_.begin(); }
  iterator end() { return items_.end(); }
  const_iterator begin() const { return items_.begin(); }
  const_iterator end() const { return items_.end(); }

  std::vector<T>& items() { return items_; }
  const std::vector<T>& items() const { return items_; }

  friend bool operator==(const CListOf& a, const CListOf& b) { return a.items_ == b.items_; }

 private:
  std::vector<T> items_;
};

/// A list of plain values that starts with room for `kFirstCapacity` of them.
template <class T, int32_t kFirstCapacity = 128>
class CSimpleListOf : public CListOf<T> {
 public:
  using CListOf<T>::CListOf;

  bool append(T item) {
    if (this->empty()) this->reserve(kFirstCapacity);
    return CListOf<T>::append(std::move(item));
  }
};

/// A list that owns its elements.
template <class T>
using CListOfPointer = CListOf<std::unique_ptr<T>>;

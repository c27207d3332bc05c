// One bit for each row of a list. Inserting or removing a row moves only the bits of its neighbours, so it takes about
// the same time among a million rows as among a few. Positions must exist. It takes no lock.
#pragma once

#include <bitset>
#include <cstdint>
#include <vector>

#include "interfaces/catalog/list_rows.h"

class RowBits {
 public:
  /// All clear.
  explicit RowBits(int32_t rows);

  bool test(int32_t row) const;
  int32_t countSet() const;
  /// The first set row from `row` on; the number of rows when there is none.
  int32_t findSet(int32_t row) const;

  /// From `begin` up to, but without, `end`.
  void assign(int32_t begin, int32_t end, bool value);
  /// Also at the end.
  void insert(int32_t row, bool value);
  void remove(int32_t row);
  /// A row that has come is clear, and one that has moved takes its bit along. Positions that don't exist are ignored.
  void follow(RowStep step);

 private:
  /// A block that is full is split in two.
  static constexpr int32_t kCapacity = 8192;
  using Bits = std::bitset<kCapacity>;

  struct Block {
    int32_t end() const { return start + size; }

    int32_t start = 0;
    int32_t size = 0;
    Bits bits;  ///< Clear from `size` on.
  };

  size_t blockOf(int32_t row) const;
  void resize(size_t block, int32_t difference);

  /// Never empty, and only a sole block may have no rows.
  std::vector<Block> blocks_;
};

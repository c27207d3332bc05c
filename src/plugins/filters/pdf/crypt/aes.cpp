/*
 * Encrypts and decrypts single blocks of 16 bytes with lookup tables that are built at compile
 * time. The constructor expands the key into four words for each round and four more, and for
 * decryption it then reorders and transforms them. That lets one round loop, runRounds, serve both
 * directions with nothing changed but the tables and the way the rows shift. A key of another
 * length leaves rounds_ at 0, which isReady() reports, so ask it before using a context.
 */
#include "plugins/filters/pdf/crypt/aes.h"

namespace {

// Multiplies by 2 in the field of AES: a bit that leaves at the top comes back as 0x1B, so 0x80
// becomes 0x1B.
constexpr uint8_t doubled(uint8_t x) { return static_cast<uint8_t>(x << 1 ^ (x & 0x80 ? 0x1B : 0)); }

constexpr uint8_t product(uint8_t a, uint8_t b) {
  uint8_t result = 0;
  // Adds the doublings of a that the bits of b select. For b = 9 these are a itself and a doubled
  // three times.
  for (; b != 0; b >>= 1, a = doubled(a)) {
    if (b & 1) result ^= a;
  }
  return result;
}

struct Tables {
  std::array<uint8_t, 256> box{};
  std::array<uint8_t, 256> inverseBox{};
  /// What a byte of the first row adds to its column. The other rows use the same, turned by a byte each.
  std::array<uint32_t, 256> encrypt{};
  std::array<uint32_t, 256> decrypt{};
  /// The inverse column mixing alone, for the round keys.
  std::array<uint32_t, 256> unmix{};
};

constexpr uint32_t column(uint8_t a, uint8_t b, uint8_t c, uint8_t d) {
  return uint32_t{a} << 24 | uint32_t{b} << 16 | uint32_t{c} << 8 | d;
}

constexpr Tables makeTables() {
  Tables tables;
  uint8_t power = 1;
  uint8_t inverse = 1;
  // Each pass multiplies power by 3 and divides inverse by 3, so their product stays 1. The first
  // pass gives 3 and 0xF6, and box[3] becomes 0x7B.
  do {
    power ^= doubled(power);  // Times 3, which reaches every byte but 0.
    inverse ^= static_cast<uint8_t>(inverse << 1);
    inverse ^= static_cast<uint8_t>(inverse << 2);
    inverse ^= static_cast<uint8_t>(inverse << 4);
    if (inverse & 0x80) inverse ^= 0x09;
    tables.box[power] = static_cast<uint8_t>(inverse ^ std::rotl(inverse, 1) ^ std::rotl(inverse, 2) ^
                                             std::rotl(inverse, 3) ^ std::rotl(inverse, 4) ^ 0x63);
  } while (power != 1);
  // Zero has no inverse and the loop never reaches it, so it gets the added constant alone.
  tables.box[0] = 0x63;
  for (int i = 0; i < 256; ++i) tables.inverseBox[tables.box[i]] = static_cast<uint8_t>(i);
  for (int i = 0; i < 256; ++i) {
    const auto unmixed = [](uint8_t s) {
      return column(product(s, 14), product(s, 9), product(s, 13), product(s, 11));
    };
    const uint8_t s = tables.box[i];
    // Substitution and column mixing in one lookup. For i = 0, s is 0x63 and the entry 0xC66363A5.
    tables.encrypt[i] = column(doubled(s), s, s, doubled(s) ^ s);
    tables.decrypt[i] = unmixed(tables.inverseBox[i]);
    tables.unmix[i] = unmixed(static_cast<uint8_t>(i));
  }
  return tables;
}

constexpr Tables kTables = makeTables();

constexpr uint8_t byteOf(uint32_t column, int row) { return static_cast<uint8_t>(column >> (24 - 8 * row)); }

uint32_t substituted(uint32_t word) {
  return column(kTables.box[byteOf(word, 0)], kTables.box[byteOf(word, 1)], kTables.box[byteOf(word, 2)],
                kTables.box[byteOf(word, 3)]);
}

uint32_t unmixed(uint32_t word) {
  uint32_t result = 0;
  for (int row = 0; row < 4; ++row) result ^= std::rotr(kTables.unmix[byteOf(word, row)], 8 * row);
  return result;
}

/// `step` is how many columns further the next row is taken from.
template <class State, class Keys>
AESBlock runRounds(const AESBlock& block, const Keys& keys, int rounds, int step,
                   const std::array<uint32_t, 256>& table, const std::array<uint8_t, 256>& box) {
  State state;
  for (int i = 0; i < 4; ++i) state[i] = loadValue<uint32_t>(&block[4 * i], ByteOrder::kBig) ^ keys[i];
  for (int round = 1; round < rounds; ++round) {
    // Every new column needs bytes of all four old ones, so the state can't be changed in place.
    State next;
    for (int i = 0; i < 4; ++i) {
      next[i] = keys[4 * round + i];
      // With a step of 3 the column is i + 3 * row, which modulo 4 is i - row: the shift of
      // encryption undone.
      for (int row = 0; row < 4; ++row) next[i] ^= std::rotr(table[byteOf(state[(i + step * row) & 3], row)], 8 * row);
    }
    state = next;
  }
  AESBlock result;
  // The last round mixes no columns, hence the plain box and not the table.
  for (int i = 0; i < 4; ++i) {
    const uint32_t key = keys[4 * rounds + i];
    for (int row = 0; row < 4; ++row)
      result[4 * i + row] = box[byteOf(state[(i + step * row) & 3], row)] ^ byteOf(key, row);
  }
  return result;
}

}  // namespace

AESContext::AESContext(Direction direction, ByteSpan key) : direction_(direction) {
  if (key.size() != 16 && key.size() != 24 && key.size() != 32) return;
  // 16, 24 and 32 bytes give 10, 12 and 14 rounds; the last needs 60 words, just what keys_ holds.
  rounds_ = static_cast<int32_t>(key.size() / 4 + 6);
  expand(key);
  if (direction == Direction::kEncrypt) return;
  // The equivalent inverse cipher takes the keys backwards, all but the outer ones unmixed.
  for (int first = 0, last = 4 * rounds_; first < last; first += 4, last -= 4) {
    std::swap_ranges(&keys_[first], &keys_[first] + 4, &keys_[last]);
  }
  // The decryption table unmixes the state before the key is added, so the inner keys must be
  // unmixed as well.
  for (int i = 4; i < 4 * rounds_; ++i) keys_[i] = unmixed(keys_[i]);
}

void AESContext::expand(ByteSpan key) {
  const auto length = static_cast<int32_t>(key.size() / 4);
  for (int i = 0; i < length; ++i) keys_[i] = loadValue<uint32_t>(&key[4 * i], ByteOrder::kBig);
  uint8_t constant = 1;
  for (int i = length; i < 4 * (rounds_ + 1); ++i) {
    uint32_t word = keys_[i - 1];
    if (i % length == 0) {
      word = substituted(std::rotl(word, 8)) ^ uint32_t { constant } << 24;
      constant = doubled(constant);
    } else if (length > 6 && i % length == 4) {
      // Only keys of 32 bytes get this extra substitution, halfway between two multiples of their
      // length.
      word = substituted(word);
    }
    keys_[i] = keys_[i - length] ^ word;
  }
}

AESBlock AESContext::encrypt(const AESBlock& block) const {
  return runRounds<State>(block, keys_, rounds_, 1, kTables.encrypt, kTables.box);
}

AESBlock AESContext::decrypt(const AESBlock& block) const {
  return runRounds<State>(block, keys_, rounds_, 3, kTables.decrypt, kTables.inverseBox);
}

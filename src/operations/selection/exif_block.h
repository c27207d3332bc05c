// The TIFF structure of a picture's Exif data, as far as turning the picture concerns it. What it holds stays where it
// is, since makers' notes name places in it. Damaged data read as absent.
#pragma once

#include <cstdint>
#include <optional>
#include <span>
#include <vector>

class ExifBlock {
 public:
  /// Each has a directory of its own.
  enum class Part { kPicture, kThumbnail };

  explicit ExifBlock(std::span<const uint8_t> tiff);
  const std::vector<uint8_t>& bytes() const { return bytes_; }

  /// The mark that tells how to show the part.
  std::optional<uint8_t> orientation(Part part) const;
  /// False for a part without a mark.
  bool setOrientation(Part part, uint8_t orientation);
  /// For a picture without a mark. False when its directory is damaged.
  bool addOrientation(uint8_t orientation);

  /// Its JPEG data; empty when there are none.
  std::span<const uint8_t> thumbnail() const;
  /// The new data must not be longer.
  void replaceThumbnail(std::span<const uint8_t> jpeg);
  void unlinkThumbnail();

 private:
  /// Where a directory's entries begin and end, after which the next directory is named.
  struct Entries {
    size_t begin;
    size_t end;
  };

  std::optional<Entries> entriesNamedAt(size_t link) const;
  std::optional<Entries> entriesOf(Part part) const;
  template <class Test>
  std::optional<size_t> findEntry(Part part, const Test& test) const;
  std::optional<size_t> findTag(Part part, uint16_t tag) const;

  size_t valueSize(size_t entry) const;
  size_t value(size_t entry) const;
  void setValue(size_t entry, size_t value);
  size_t shift(size_t index, size_t size) const { return 8 * (bigEndian_ ? size - 1 - index : index); }
  size_t number(size_t offset, size_t size) const;
  void put(size_t offset, size_t value, size_t size);
  void append(size_t value, size_t size);

  std::vector<uint8_t> bytes_;
  bool bigEndian_;
};

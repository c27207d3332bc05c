// The members of an archive in their order, as its directory lists them.
#pragma once

#include <deque>
#include <span>
#include <string_view>
#include <unordered_map>

#include "plugins/sdk/zip/byte_source.h"
#include "plugins/sdk/zip/zip_entry.h"

struct IAssetAccess;

/// Whether the data begin like an archive, or like a program that unpacks itself.
bool isZipArchive(ByteSource& data);
bool isZipArchive(IAssetAccess* asset);

/// Whether its directory can only be read with the larger numbers of ZIP64.
bool needsZip64(ByteSource& archive);

class CZipEntryList {
 public:
  CZipEntryList() = default;
  CZipEntryList(CZipEntryList&&) = default;
  CZipEntryList& operator=(CZipEntryList&&) = default;

  /// Null when there is no directory, it is damaged, or it needs larger numbers than ours. Members that share their
  /// data make it damaged too: a small file could inflate without end.
  static std::unique_ptr<CZipEntryList> read(ByteSource& archive);

  size_t size() const { return entries_.size(); }
  const tZipEntry& operator[](size_t index) const { return entries_[index]; }
  auto begin() const { return entries_.begin(); }
  auto end() const { return entries_.end(); }

  /// A member by its stored name. Of several with one name it is the first, or a later one by its repetition.
  std::optional<size_t> find(std::string_view name, size_t repetition = 0) const;
  /// How many members with the same name come before this one.
  size_t repetitionOf(size_t index) const;
  bool contains(std::string_view name) const { return find(name).has_value(); }

  /// The members with that content, in their order. None where the archive does not tell what they hold.
  std::span<const size_t> findContent(uint32_t crc, uint32_t size) const;
  /// This member among up to `count` on each side of it, as numbered names follow one another. Only of a list that was
  /// read, since the members of an archive may lie in any order.
  std::span<const size_t> nearNames(size_t index, size_t count) const;

  /// What all members take up when they are unpacked.
  uint64_t unpackedSize() const;
  /// Where the directory itself lies. No member's data follow it.
  uint32_t directoryOffset() const { return directoryOffset_; }

  /// "photo.jpg", or else "photo1.jpg" and so on.
  std::string freeName(const std::string& wanted);
  void AddEntry(tZipEntry entry);

  /// The directory and the record at the end, for an archive whose members take up `offset` bytes.
  std::vector<uint8_t> directoryBytes(uint32_t offset) const;

 private:
  std::deque<tZipEntry> entries_;  ///< Names stay in place, for the table.
  std::unordered_map<std::string_view, size_t> byName_;
  /// The members behind the first one of their name.
  std::unordered_map<std::string_view, std::vector<size_t>> repeated_;
  /// By checksum and size.
  std::unordered_map<uint64_t, std::vector<size_t>> byContent_;
  std::vector<size_t> numbered_;  ///< In the order of their names, "2" before "10".
  std::vector<size_t> places_;    ///< Of each member in that order.
  /// How far the numbers for a name are taken.
  std::unordered_map<std::string, uint32_t> lastNumbers_;
  std::string comment_;
  uint32_t directoryOffset_ = 0;
};

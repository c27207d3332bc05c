// An archive to which members are being added. The asset keeps its old content until `commit`, which replaces it whole.
//
// A member is begun, written and finished; one that is begun and not finished leaves no trace. Only failures to
// write the file are reported. One thread uses a draft.
#pragma once

#include "plugins/sdk/store/asset_replacement.h"
#include "plugins/sdk/zip/zip_entry_list.h"

class ZipDraft {
 public:
  /// Null when the asset cannot be written, or holds something else than an archive that we can add to.
  static std::unique_ptr<ZipDraft> open(IAssetAccess* archive);

  /// Of the member, only the name and what does not depend on its data need be set. The name is varied when it is
  /// taken. Fails when the archive has as many members as it can hold.
  bool begin(tZipEntry entry);
  /// The data as they are to be stored. Fails when the archive grows too long.
  bool write(ByteSpan packed);
  bool finish(uint32_t crc, uint32_t size);
  /// Takes back what was written since the last finished member.
  void drop();

  const CZipEntryList& members() const { return entries_; }
  /// Whether there is anything to commit.
  bool hasNewMembers() const { return newMembers_ > 0; }
  bool commit();

 private:
  explicit ZipDraft(IAssetAccess* archive) : content_(archive) {}
  platform::File& file() { return content_.file(); }
  bool store(ByteSpan bytes);
  bool copyMembers(ByteSource& old);
  bool append(ByteSpan bytes);
  bool flush();

  AssetReplacement content_;
  CZipEntryList entries_;
  size_t newMembers_ = 0;
  tZipEntry current_;
  uint64_t finished_ = 0;  ///< Up to where the members are complete.
  uint64_t length_ = 0;
  std::vector<uint8_t> buffer_;
};

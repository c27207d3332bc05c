// The plain bytes of a member that is packed or encrypted. They are made when they are first read, up to where a reader
// needs them, and kept in a temporary file. Several threads may read at once.
#pragma once

#include <functional>

#include "plugins/sdk/zip/byte_source.h"
#include "plugins/sdk/zip/zip_cipher.h"

struct PackedMember {
  std::shared_ptr<ByteSource> archive;
  uint64_t start;  ///< Of the data, behind an encryption header.
  tZipEntry entry;
  CXString name;  ///< For messages.
  std::optional<tDecryptionKey> key{};
  /// The finished data are not those that were packed.
  std::function<void()> foundDamage{};
};

/// Null when there is no room for the temporary file.
std::shared_ptr<ByteSource> newMemberData(PackedMember member);

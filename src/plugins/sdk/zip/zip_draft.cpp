/*
 * Builds a new archive file from the old one's members, the new members behind them and a fresh
 * directory at the end. After `open`, a member goes through `begin`, `write` as often as needed
 * and `finish`; `commit` adds the directory. `length_` counts what was accepted, with the bytes
 * still in `buffer_`, while `finished_` marks the end of the last complete member, to which `drop`
 * returns.
 */
#include "plugins/sdk/zip/zip_draft.h"

#include "base/error/error.h"
#include "base/file/file_error.h"

namespace {

constexpr size_t kMostMembers = 0xFFFF;
/// The number above stands for a longer one that lies elsewhere.
constexpr uint64_t kLongest = UINT32_MAX - 1;
constexpr size_t kBufferSize = 256 << 10;

}  // namespace

std::unique_ptr<ZipDraft> ZipDraft::open(IAssetAccess* archive) {
  std::unique_ptr<ZipDraft> draft(new ZipDraft(archive));
  CInterfacePtr<IDataStream> stream;
  {
    const ErrorSilencer quiet;
    if (FAILED(archive->OpenDataStream(StreamMode::kRead, stream.out()))) return nullptr;
  }
  const auto old = newStreamSource(stream);
  if (!draft->file()) {
    failFileOperation(Error::kReadWriteFailed);
    return nullptr;
  }
  return old && draft->copyMembers(*old) ? std::move(draft) : nullptr;
}

/// As they are, with all that lies between them, so old offsets hold and no member loses what follows its data.
bool ZipDraft::copyMembers(ByteSource& old) {
  // An empty asset counts as a new archive without members.
  if (old.size() == 0) return true;
  auto entries = isZipArchive(old) ? CZipEntryList::read(old) : nullptr;
  if (!entries) return false;
  for (const tZipEntry& entry : *entries) {
    // Only what lies before the directory is copied, so a header at or behind it would be lost.
    if (entry.needsLargerNumbers() || entry.headerOffset >= entries->directoryOffset()) return false;
  }
  std::vector<uint8_t> chunk(kBufferSize);
  for (uint64_t left = entries->directoryOffset(); left > 0;) {
    // `length_` starts at 0 and is both the place to read from and the amount already copied.
    const MutableByteSpan part(chunk.data(), std::min<uint64_t>(left, chunk.size()));
    if (!old.readAt(length_, part) || !store(part)) return false;
    length_ += part.size();
    left -= part.size();
  }
  entries_ = std::move(*entries);
  finished_ = length_;
  return true;
}

bool ZipDraft::begin(tZipEntry entry) {
  // A member that was begun and not finished goes first, so that the new header lies right behind
  // the last complete one.
  drop();
  entry.name = entries_.freeName(entry.name);
  if (entries_.size() >= kMostMembers || entry.name.size() > kMostMembers) return false;
  entry.headerOffset = static_cast<uint32_t>(length_);
  current_ = std::move(entry);
  ByteWriter header;
  current_.writeLocal(header);
  return append(header.view());
}

bool ZipDraft::write(ByteSpan packed) { return append(packed); }

bool ZipDraft::append(ByteSpan bytes) {
  // `length_` never exceeds `kLongest`, so the subtraction cannot wrap.
  if (bytes.size() > kLongest - length_) return false;
  length_ += bytes.size();
  buffer_.insert(buffer_.end(), bytes.begin(), bytes.end());
  return buffer_.size() < kBufferSize || flush();
}

bool ZipDraft::store(ByteSpan bytes) {
  return file().write(bytes.data(), bytes.size()) || failFileOperation(Error::kReadWriteFailed);
}

bool ZipDraft::flush() {
  const bool written = store(buffer_);
  buffer_.clear();
  return written;
}

bool ZipDraft::finish(uint32_t crc, uint32_t size) {
  // With a header at 1000, a name of 9 bytes and no extra data, the data start at 1039. If
  // `length_` is 1539, the packed size is 500.
  const uint64_t dataStart = current_.headerOffset + zip::kLocalSize + current_.name.size() + current_.extra.size();
  current_.crc = crc;
  current_.compressedSize = static_cast<uint32_t>(length_ - dataStart);
  current_.size = size;
  ByteWriter header;
  current_.writeLocal(header);
  // The buffer goes out first, since it may still hold the header that is written over here. The
  // new header has the same length, because name and extra data are unchanged since `begin`. After
  // a failure the member still counts as unfinished.
  if (!flush() || !file().writeAt(current_.headerOffset, header.view().data(), header.size())) return false;
  entries_.AddEntry(std::move(current_));
  finished_ = length_;
  ++newMembers_;
  return true;
}

void ZipDraft::drop() {
  buffer_.clear();
  if (length_ == finished_) return;
  length_ = finished_;
  // What cannot be cut off is written over.
  file().resize(finished_);
  file().seek(finished_);
}

bool ZipDraft::commit() {
  drop();
  const auto directory = entries_.directoryBytes(static_cast<uint32_t>(length_));
  // A dropped member may have left more bytes than the directory covers, so the file is cut right
  // behind the directory.
  if (!store(directory) || !file().resize(length_ + directory.size())) return false;
  newMembers_ = 0;
  return content_.commit() || failFileOperation(Error::kReadWriteFailed);
}

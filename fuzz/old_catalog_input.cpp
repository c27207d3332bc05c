/*
 * Turns old catalogs into compact fuzz inputs and back, then converts them. Seeds are sample
 * catalogs cut into runs that skip long stretches of zeros. For an input, the runs are laid out as
 * a file again and written to disk, its block checksums are renewed in a second pass, and the
 * result is opened and converted. The file must be on disk before that pass, which finds the
 * blocks through the catalog readers.
 */
#include "fuzz/old_catalog_input.h"

#include <numeric>

#include "base/bytes/byte_reader.h"
#include "base/bytes/byte_writer.h"
#include "base/error/error.h"
#include "model/session/app_env.h"
#include "operations/old_catalogs/old_catalog.h"
#include "operations/old_catalogs/version4_file.h"
#include "operations/old_catalogs/version6_file.h"
#include "tests/support/started_model.h"
#include "tests/support/test_runtime.h"

namespace {

constexpr size_t kLargestFile = 1 << 20;

/// Runs of bytes, each after its place and length.
Input withoutZeros(std::string_view file) {
  constexpr size_t kLeastGap = 16;
  const std::string gap(kLeastGap, '\0');
  ByteWriter runs;
  for (size_t start = 0; (start = file.find_first_not_of('\0', start)) != file.npos;) {
    // A run ends at the next 16 zeros, at the end of the file or after 65535 bytes, the most its
    // 16-bit length can hold. Shorter gaps stay inside, as a new run would cost six bytes for its
    // place and length. Five bytes at 4096 before a long gap become 4096, 5 and the bytes.
    const size_t end = std::min({file.find(gap, start), file.size(), start + UINT16_MAX});
    runs.u32(static_cast<uint32_t>(start)).u16(static_cast<uint16_t>(end - start));
    for (const char byte : file.substr(start, end - start)) runs.u8(static_cast<uint8_t>(byte));
    start = end;
  }
  return runs.take();
}

std::string withZeros(ByteSpan input) {
  std::string file;
  ByteReader reader(input);
  while (reader.has(1)) {
    // The remainder keeps a mutated place below 1 MiB, so that a few bytes cannot demand a file of
    // gigabytes.
    const size_t start = reader.u32() % kLargestFile;
    // A length beyond the input is cut to what remains, so a truncated run still counts.
    const std::string_view run = reader.text(std::min<size_t>(reader.u16(), reader.remaining()));
    // The file only grows, and new bytes are zeros, which restores the gaps. Where runs overlap,
    // the later one wins.
    file.resize(std::max(file.size(), start + run.size()));
    std::ranges::copy(run, file.begin() + static_cast<ptrdiff_t>(start));
  }
  return file;
}

void correctChecksums(PagedFile& old, const PagedPart& part, std::string* file) {
  tDbBlockHeader block;
  while (old.nextBlock(part, &block)) {
    std::vector<uint8_t> data(block.length);
    old.read(part, uint64_t{block.selfOffset} + tDbBlockHeader::kSize, data);
    const uint64_t position = block.selfOffset + offsetof(tDbBlockHeader, checksum);
    // Block offsets count within the part, whose pages may be scattered over the file. If
    // `pages[2]` is 7, a position 12 bytes into the part's page 2 lies 12 bytes into page 7 of the
    // file.
    const uint64_t place =
        uint64_t{part.pages[position / PagedFile::kPageSize]} * PagedFile::kPageSize + position % PagedFile::kPageSize;
    // A mutated page number can point past the end; such a block keeps its checksum.
    if (place + sizeof(uint32_t) > file->size()) continue;
    // The checksum is the plain sum of the data bytes, wrapping at 32 bits, stored in the
    // catalog's own byte order.
    storeValue(&(*file)[place], std::accumulate(data.begin(), data.end(), uint32_t{0}), old.order());
  }
}

std::string withChecksums(const std::string& path) {
  std::string file = readTestFile(path);
  // Both generations are tried, as the input does not say which it is. Blocks are read from the
  // file on disk, while the sums go into the copy in memory.
  if (tDb4File old; db4Open(path, &old)) {
    for (const PagedPart* part : {&old.records, &old.catalog}) correctChecksums(old.file, *part, &file);
  }
  if (tDb6File old; db6Open(path, &old)) {
    for (const PagedPart& part : old.parts) correctChecksums(old.file, part, &file);
  }
  return file;
}

}  // namespace

Inputs oldCatalogSeeds(old_catalogs::Generation generation) {
  const TempFolder folder;
  Inputs seeds;
  for (const ByteOrder order : {ByteOrder::kLittle, ByteOrder::kBig}) {
    old_catalogs::write(old_catalogs::sampleContent(), {generation, order}, folder / "Old.kcf");
    seeds.push_back(withoutZeros(folder.read("Old.kcf")));
  }
  return seeds;
}

void convertOldCatalog(ByteSpan input) {
  startTestRuntime();
  static const StartedModel model;
  // One folder serves all runs, and each overwrites the catalog of the one before.
  static const TempFolder folder;
  const ErrorSilencer silence;
  const std::string path = folder.write("Old.kcf", withZeros(input));
  folder.write("Old.kcf", withChecksums(path));
  CAppEnv* env = nullptr;
  const auto old = OldCatalog::open(path);
  if (!old || !model.session->getAppEnv({}, nullptr, nullptr, &env)) return;
  old->hasUsersAndRoles();
  old->convertTo(folder / "New.kcf", env->assetStoreMgr, nullptr);
}

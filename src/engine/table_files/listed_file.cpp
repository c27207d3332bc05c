/*
 * Opens an index or record file by the number the master table keeps for it, or creates the file
 * and lists its new number. Both `open` overloads hand their interface's member functions to one
 * template, so either kind goes through the same steps.
 */
#include "engine/table_files/listed_file.h"

namespace storage {
namespace {

template <typename File, typename Open, typename Create, typename Delete>
bool openOrCreate(const ListedFile& listing, File& file, bool mayCreate, Open open, Create create, Delete remove) {
  if (const std::optional<int32_t> number = listing.number()) {
    check((file.*open)(listing.container, *number));
    return true;
  }
  if (!mayCreate) return false;
  int32_t number = 0;
  check((file.*create)(listing.container, &number));
  const HRESULT listed = listing.masterTable->setTableFile(listing.table, listing.key, number);
  // A file that could not be listed could not be found again by its key, so it is removed at once.
  // The error thrown next is that of the listing, not of the removal.
  if (FAILED(listed)) (file.*remove)();
  check(listed);
  return true;
}

}  // namespace

std::optional<int32_t> ListedFile::number() const {
  int32_t number = 0;
  bool listed = false;
  check(masterTable->getTableFile(table, key, &number, &listed));
  return listed ? std::optional(number) : std::nullopt;
}

bool ListedFile::open(IIndexFile& index, bool mayCreate) const {
  return openOrCreate(*this, index, mayCreate, &IIndexFile::openIndex, &IIndexFile::createIndex,
                      &IIndexFile::deleteIndex);
}

bool ListedFile::open(IRecordFile& file, bool mayCreate) const {
  return openOrCreate(*this, file, mayCreate, &IRecordFile::open, &IRecordFile::create, &IRecordFile::deleteFile);
}

void ListedFile::unlist() const { check(masterTable->removeTableFile(table, key, nullptr)); }

}  // namespace storage

#include "engine/collection/sort_key.h"

#include <algorithm>
#include <numeric>

#include "engine/collection/collection_error.h"
#include "engine/storage/temp_file.h"
#include "interfaces/values/record.h"

using storage::check;

namespace collection {
namespace {

std::optional<SortKey> lowestInteger(IRecord* record, int32_t field) {
  int32_t size = 0;
  check(record->getBytes(field, nullptr, &size));
  if (size == 0) return std::nullopt;
  int32_t count = std::max<int32_t>(1, size / sizeof(int32_t));
  std::vector<int32_t> values(count);
  check(count == 1 ? record->getLong(field, values.data())
                   : queryInterface<IRecord3>(record)->getLongArray(field, values.data(), &count));
  return std::ranges::min(values);
}

template <typename Value, typename Record>
SortKey read(Record* record, HRESULT (Record::*get)(int32_t, Value*), int32_t field) {
  Value value{};
  check((record->*get)(field, &value));
  return value;
}

template <typename Index, typename... Arguments>
CInterfacePtr<ISortedIndex> make(CTempFile& file, bool (CTempFile::*create)(Index**, Arguments...), Arguments... more) {
  CInterfacePtr<Index> index;
  check((file.*create)(index.out(), more...));
  return index;
}

template <typename Value>
INumberIndex<Value>* numbers(ISortedIndex* index, Value) {
  return static_cast<INumberIndex<Value>*>(index);
}

IStringIndex* texts(ISortedIndex* index) { return static_cast<IStringIndex*>(index); }

/// Calls whichever of the two suits the key.
template <typename OnNumber, typename OnText>
void dispatch(const SortKey& key, OnNumber onNumber, OnText onText) {
  check(std::visit(
      [&](const auto& value) {
        if constexpr (std::is_arithmetic_v<std::decay_t<decltype(value)>>) {
          return onNumber(value);
        } else {
          return onText(value.view());
        }
      },
      key));
}

/// The entries of one text ascend by ID.
HRESULT findText(IStringIndex* index, std::u16string_view text, int32_t id, Place& place) {
  int32_t last = 0;
  check(index->findFirst(text, &place.position));
  check(index->findLast(text, &last));
  for (int32_t end = last + 1; place.position < end;) {
    const int32_t middle = std::midpoint(place.position, end);
    if (recordAt(index, middle) < id) {
      place.position = middle + 1;
    } else {
      end = middle;
    }
  }
  place.found = place.position <= last && recordAt(index, place.position) == id;
  return S_OK;
}

}  // namespace

std::optional<SortKey> sortKeyOf(IRecord* record, int32_t field, IndexKind kind) {
  bool present = false;
  if (record) check(record->hasValue(field, &present));
  if (!present) return std::nullopt;
  switch (kind) {
    case IndexKind::kString:
      return read(record, &IRecord::getString, field);
    case IndexKind::kReal:
      return read(record, &IRecord::getDouble, field);
    case IndexKind::kLongInteger:
      return read(queryInterface<IRecord2>(record).get(), &IRecord2::getInt64, field);
    default:
      return lowestInteger(record, field);
  }
}

CInterfacePtr<ISortedIndex> newIndexLike(ISortedIndex* model, IndexKind kind, CTempFile& tempFile) {
  if (kind == IndexKind::kInteger) return make(tempFile, &CTempFile::newIntegerIndex);
  if (kind == IndexKind::kLongInteger) return make(tempFile, &CTempFile::newLongIntegerIndex);
  if (kind == IndexKind::kReal) return make(tempFile, &CTempFile::newRealIndex);
  uint8_t language = 0;
  check(texts(model)->getLanguage(&language));
  return make(tempFile, &CTempFile::newStringIndex, language);
}

Place findEntry(ISortedIndex* index, const SortKey& key, int32_t id) {
  Place place;
  dispatch(
      key, [&](auto number) { return numbers(index, number)->findEntry(number, id, &place.position, &place.found); },
      [&](auto text) { return findText(texts(index), text, id, place); });
  return place;
}

void addEntry(ISortedIndex* index, const SortKey& key, int32_t id) {
  dispatch(
      key, [&](auto number) { return numbers(index, number)->addValue(number, id); },
      [&](auto text) { return texts(index)->addValue(text, id); });
}

bool removeEntry(ISortedIndex* index, const SortKey& key, int32_t id) {
  int32_t position = -1;
  dispatch(
      key, [&](auto number) { return numbers(index, number)->removeValue(number, id, &position); },
      [&](auto text) { return texts(index)->removeValue(text, id, nullptr, &position); });
  return position >= 0;
}

int32_t entryCount(ISortedIndex* index) {
  int32_t count = 0;
  check(index->count(&count));
  return count;
}

int32_t recordAt(ISortedIndex* index, int32_t position) {
  int32_t id = -1;
  int32_t count = 1;
  check(index->readRecordIds(position, &count, &id));
  return id;
}

}  // namespace collection

/*
 * Maps positions in the joined stream to the carrier: AddSection lays sections end to end, and a
 * read looks up the one it starts in and goes on through as many as it needs.
 */
#include "plugins/sdk/video/transport_data_stream.h"

#include <algorithm>

void CTransportDataStream::AddSection(uint64_t carrierOffset, uint64_t length) {
  if (length == 0) return;
  // `size_` only grows, so the starts are sorted, as the search in read() needs.
  sections_.push_back({carrierOffset, size_});
  size_ += length;
}

HRESULT CTransportDataStream::getSize(uint64_t* size) {
  *size = size_;
  return S_OK;
}

HRESULT CTransportDataStream::getPosition(uint64_t* position) {
  *position = position_;
  return S_OK;
}

HRESULT CTransportDataStream::setPosition(uint64_t position) {
  if (position > size_) return E_FAIL;
  position_ = position;
  return S_OK;
}

HRESULT CTransportDataStream::move(int64_t distance) {
  // A step to before the start wraps to a huge position, which setPosition refuses.
  return setPosition(position_ + static_cast<uint64_t>(distance));
}

HRESULT CTransportDataStream::read(void* buffer, uint64_t count) {
  if (count > size_ - position_) return E_FAIL;
  auto* target = static_cast<uint8_t*>(buffer);
  // This is the section behind the wanted one. With 10 and 20 bytes, position 10 gives the end,
  // and the one before it is the second.
  auto section = std::ranges::upper_bound(sections_, position_, {}, &Section::start);
  for (uint64_t done = 0; done < count; ++section) {
    const Section& current = section[-1];
    const uint64_t place = position_ + done;
    const uint64_t end = section == sections_.end() ? size_ : section->start;
    const uint64_t part = std::min(count - done, end - place);
    if (FAILED(carrier_->setPosition(current.carrierOffset + place - current.start)) ||
        FAILED(carrier_->read(target + done, part))) {
      return E_FAIL;
    }
    done += part;
  }
  position_ += count;
  return S_OK;
}

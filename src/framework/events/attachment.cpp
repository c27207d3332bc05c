/*
 * Offers an event code to the attachments in list order and joins their answers: a single false
 * makes the whole answer false. The list holds plain pointers and may hold one attachment twice.
 * Removing only takes a pointer out; deletion is left to the destructor of the list's holder.
 */
#include "framework/events/attachment.h"

#include <algorithm>

bool ZT_EventHandlerAttachment::DoEventAttachment(int32_t code, intptr_t parameter, ZT_M_MenuEnabler* enabler) {
  if (eventType_ != kEvent_Any && eventType_ != code) return true;
  return DoEventAttachmentSelf(code, parameter, enabler);
}

bool ZT_EventHandlerAttachment::DoEventAttachmentSelf(int32_t, intptr_t, ZT_M_MenuEnabler*) { return true; }

ZT_M_EventHandlerAttachable::~ZT_M_EventHandlerAttachable() {
  while (!attachments_.empty()) {
    ZT_EventHandlerAttachment* attachment = attachments_.front();
    std::erase(attachments_, attachment);  // It may have been added twice.
    if (attachment->GetDeleteOnRemove()) delete attachment;
  }
}

bool ZT_M_EventHandlerAttachable::DoEventAttachments(int32_t code, intptr_t parameter, ZT_M_MenuEnabler* enabler) {
  bool goOn = true;
  // By position, since an attachment may change the list.
  for (size_t position = 0; position < attachments_.size(); ++position) {
    if (!attachments_[position]->DoEventAttachment(code, parameter, enabler)) goOn = false;
  }
  return goOn;
}

void ZT_M_EventHandlerAttachable::AddAttachment(ZT_EventHandlerAttachment* attachment, int16_t index) {
  if (!attachment) return;
  // With three attachments, 0 to 2 insert before the one at that place, while 3 or -1 append.
  const bool inList = index >= 0 && index < GetNumberAttachments();
  attachments_.insert(inList ? attachments_.begin() + index : attachments_.end(), attachment);
}

void ZT_M_EventHandlerAttachable::RemoveAttachment(ZT_EventHandlerAttachment* attachment) {
  if (const int16_t index = GetAttachmentListIndex(attachment)) attachments_.erase(attachments_.begin() + (index - 1));
}

// Counts from 1, so that 0 can mean "not in the list" and serve as a condition in
// RemoveAttachment. Of an attachment added twice it finds the first entry.
int16_t ZT_M_EventHandlerAttachable::GetAttachmentListIndex(const ZT_EventHandlerAttachment* attachment) const {
  const auto found = std::ranges::find(attachments_, attachment);
  return static_cast<int16_t>(found == attachments_.end() ? 0 : found - attachments_.begin() + 1);
}

// Attachments hang on a pane or a commander and may watch, change or veto what it is about to do. An answer of true
// means "go on as usual"; false means that an attachment took care of it. Main thread only.
#pragma once

#include <cstdint>
#include <vector>

class ZT_M_MenuEnabler;

/// The steps that attachments are asked about, as four-character codes.
enum ZT_E_ATTACHMENT_EVENT : int32_t {
  kEvent_Any = 0x4556616E,          ///< 'EVan': as an attachment's type, receives all the others
  kEvent_Event = 0x45566576,        ///< 'EVev': a step of the application's loop; parameter ZT_Event*
  kEvent_MenuCommand = 0x45566D63,  ///< 'EVmc': parameter the command number
  kEvent_MenuStatus = 0x4556656E,   ///< 'EVen': parameter the command number, with an enabler
  kEvent_PostCommand = 0x45567063,  ///< 'EVpc': parameter ZT_Command*
  kEvent_MouseDown = 0x45566D65,    ///< 'EVme': parameter ZT_Event*, as for the three below
  kEvent_MouseMove = 0x45566D6D,    ///< 'EVmm'
  kEvent_MouseIn = 0x45566D69,      ///< 'EVmi'
  kEvent_MouseOut = 0x45566D6F,     ///< 'EVmo'
};

class ZT_EventHandlerAttachment {
 public:
  ZT_EventHandlerAttachment(int32_t eventType, bool deleteOnRemove)
      : eventType_(eventType), deleteOnRemove_(deleteOnRemove) {}
  ZT_EventHandlerAttachment(const ZT_EventHandlerAttachment&) = default;
  ZT_EventHandlerAttachment& operator=(const ZT_EventHandlerAttachment&) = default;
  virtual ~ZT_EventHandlerAttachment() = default;

  /// Calls DoEventAttachmentSelf when the code is of this attachment's type.
  bool DoEventAttachment(int32_t code, intptr_t parameter, ZT_M_MenuEnabler* enabler);
  virtual bool DoEventAttachmentSelf(int32_t code, intptr_t parameter, ZT_M_MenuEnabler* enabler);

  int32_t GetEventType() const { return eventType_; }
  void SetEventType(int32_t eventType) { eventType_ = eventType; }
  bool GetDeleteOnRemove() const { return deleteOnRemove_; }
  void SetDeleteOnRemove(bool deleteOnRemove) { deleteOnRemove_ = deleteOnRemove; }

 private:
  int32_t eventType_;
  bool deleteOnRemove_;
};

/// A virtual base of every pane and commander. When destroyed, it deletes the delete-on-remove attachments it holds.
class ZT_M_EventHandlerAttachable {
 public:
  static constexpr int16_t kAtEnd = -1;

  ZT_M_EventHandlerAttachable() = default;
  ZT_M_EventHandlerAttachable(const ZT_M_EventHandlerAttachable&) = delete;
  ZT_M_EventHandlerAttachable& operator=(const ZT_M_EventHandlerAttachable&) = delete;
  virtual ~ZT_M_EventHandlerAttachable();

  /// Calls every matching attachment, also after one has answered false.
  virtual bool DoEventAttachments(int32_t code, intptr_t parameter, ZT_M_MenuEnabler* enabler = nullptr);

  /// Inserts before the attachment at the 0-based `index`; an index outside the list appends.
  void AddAttachment(ZT_EventHandlerAttachment* attachment, int16_t index = kAtEnd);
  /// These two never delete an attachment.
  void RemoveAttachment(ZT_EventHandlerAttachment* attachment);
  void RemoveAllAttachments() { attachments_.clear(); }

  int16_t GetNumberAttachments() const { return static_cast<int16_t>(attachments_.size()); }
  const std::vector<ZT_EventHandlerAttachment*>& GetAttachmentsList() const { return attachments_; }

 private:
  int16_t GetAttachmentListIndex(const ZT_EventHandlerAttachment* attachment) const;

  std::vector<ZT_EventHandlerAttachment*> attachments_;
};

// What a broadcaster tells its listeners. A plain value.
#pragma once

#include <cstdint>

/// The kinds that the framework sends. The layers above add numbers of their own.
enum ZT_MESSAGE_TYPE : int32_t {
  kMessageType_None = -1,
  kMessageType_Control = 0,    ///< a control was clicked or changed; a text field took or gave up the focus
  kMessageType_TextEdit = 2,   ///< typing in a text field or an editable pop-up
  kMessageType_Selection = 3,  ///< a tab, a text range or a column was selected
  kMessageType_ListClick = 4,
  kMessageType_Slider = 5,
  kMessageType_ScrollBar = 6,
  kMessageType_UpDownArrows = 8,
  kMessageType_GroupBox = 11,
  kMessageType_Toolbar = 15,  ///< a tool bar started or stopped floating
  kMessageType_TextEscape = 18,
  kMessageType_ListMouseDown = 19,
};

class ZT_Message {
 public:
  static constexpr int32_t kNoMessage = -1;

  ZT_Message() = default;
  ZT_Message(void* sender, ZT_MESSAGE_TYPE type, int32_t message, intptr_t data = 0)
      : message_(message), type_(type), sender_(sender), data_(data) {}
  ZT_Message(const ZT_Message&) = default;
  ZT_Message& operator=(const ZT_Message&) = default;
  virtual ~ZT_Message() = default;

  void Clear() { *this = ZT_Message(); }

  void* GetSender() const { return sender_; }
  void SetSender(void* sender) { sender_ = sender; }
  ZT_MESSAGE_TYPE GetType() const { return type_; }
  void SetType(ZT_MESSAGE_TYPE type) { type_ = type; }
  int32_t GetMessage() const { return message_; }
  int32_t GetMessageA() const { return message_; }
  void SetMessage(int32_t message) { message_ = message; }
  intptr_t GetData() const { return data_; }
  void SetData(intptr_t data) { data_ = data; }

 private:
  int32_t message_ = kNoMessage;
  ZT_MESSAGE_TYPE type_ = kMessageType_None;
  void* sender_ = nullptr;
  intptr_t data_ = 0;
};

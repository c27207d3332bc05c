// Judges what is typed or pasted into a text field, and keeps the field from being left while its text is not valid.
// Shared by reference count; main thread only.
#pragma once

#include "framework/core/reference_counted.h"

class ZT_TextField_SingleLine;

class ZT_TextValidator : public ZT_M_ReferenceCounted {
 public:
  /// All but the first argument are only kept, for subclasses.
  explicit ZT_TextValidator(bool reportsInvalidChars = false, bool option = false, int16_t first = 0,
                            int16_t second = 0)
      : option_(option), first_(first), second_(second), reportsInvalidChars_(reportsInvalidChars) {}

  virtual bool IsValidChar(char16_t character) = 0;
  virtual bool IsTextValid() { return false; }
  virtual void OnInvalidText() {}
  virtual void OnInvalidChar() { OnInvalidText(); }

  bool ReportsInvalidChars() const { return reportsInvalidChars_; }
  ZT_TextField_SingleLine* GetTextField() const { return field_; }
  void SetTextField(ZT_TextField_SingleLine* field) { field_ = field; }

 protected:
  bool option_;
  int16_t first_;
  int16_t second_;

 private:
  ZT_TextField_SingleLine* field_ = nullptr;
  bool reportsInvalidChars_;
};

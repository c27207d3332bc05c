// A drop-down list, with or without a text field. Indexes count from 0; those outside the list are ignored, and
// changing the entries changes neither the choice nor the typed text. Main thread only.
//
// The handler gets kCommand, with the widget as its source, for what the user does: kSelectionChanged for a choice and
// kValueChanged for typing. An owner-drawn list sends it kDrawItem for each entry.
#pragma once

#include <functional>

#include "platform/gui/text_widget.h"

class QComboBox;

namespace gui {

enum class ComboKind { kList, kEditable, kOwnerDrawn };

class ComboWidget final : public Widget {
 public:
  static constexpr int32_t kNone = -1;

  ComboWidget(Widget* parent, ComboKind kind);

  int32_t count() const;
  void insert(int32_t index, std::u16string_view text);
  void insertSeparator(int32_t index);
  void remove(int32_t index);
  void clear();
  std::u16string textAt(int32_t index) const;
  void setTextAt(int32_t index, std::u16string_view text);
  intptr_t dataAt(int32_t index) const;
  void setDataAt(int32_t index, intptr_t data);

  int32_t current() const;
  /// Any index outside the list chooses nothing.
  void setCurrent(int32_t index);
  std::u16string text() const;
  void setEditText(std::u16string_view text);
  /// These two do nothing without a text field.
  void edit(EditAction action);
  bool canUndo() const;
  /// For a widget without a handler.
  void onChosen(std::function<void(int32_t index)> callback);

 private:
  QComboBox* box() const;
  void changeEntries(const std::function<void(QComboBox&)>& change);
};

/// Whether any drop-down list or menu is open.
bool isListOpen();

}  // namespace gui

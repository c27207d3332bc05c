// The find window's buttons that open a menu. Each belongs to the window. Main thread only.
#pragma once

#include "framework/controls/push_button.h"
#include "platform/gui/menu.h"
#include "platform/gui/text_widget.h"

class CFindWindow;

namespace finding {

/// For names, in which "&" marks no access key.
CXString literalMenuText(CXString name);

/// What to put in place of a range of the query text, and where the cursor then stands.
struct Insertion {
  CXString text;
  int32_t cursor = 0;
};

/// Sets the word apart by blanks.
Insertion insertionOfWord(const CXString& query, gui::TextRange selection, const CXString& word);
Insertion insertionOfParentheses(const CXString& query, gui::TextRange selection);

class MenuButton : public ZT_PushButton {
 public:
  MenuButton(CFindWindow& window, const ZT_S_PaneInfo& info, const CXString& title);

  void OnControlClicked(int16_t /*part*/) override { DoPopupMenuClick(); }

 protected:
  virtual void DoPopupMenuClick() = 0;
  /// Answers the index of the chosen item.
  std::optional<int32_t> Choose(std::vector<gui::MenuItem> items);

  CFindWindow& window_;
};

}  // namespace finding

/// Saves, deletes and loads queries.
class CFindQueryButton final : public finding::MenuButton {
 public:
  CFindQueryButton(CFindWindow& window, const ZT_S_PaneInfo& info);

 private:
  void DoPopupMenuClick() override;
};

/// Inserts a field's name or a keyword into the query text.
class CComplexButton final : public finding::MenuButton {
 public:
  enum class Offers { kFields, kKeywords };

  CComplexButton(CFindWindow& window, const ZT_S_PaneInfo& info, Offers offers);

 private:
  void DoPopupMenuClick() override;
  std::vector<gui::MenuItem> Items() const;

  const Offers offers_;
};

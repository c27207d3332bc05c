// The find window's buttons that open a menu. Each belongs to the window. Main thread only.
#pragma once

#include "apps/folionix/controls/menu_button.h"
#include "platform/gui/text_widget.h"

class CFindWindow;

namespace finding {

/// What to put in place of a range of the query text, and where the cursor then stands.
struct Insertion {
  CXString text;
  int32_t cursor = 0;
};

/// Sets the word apart by blanks.
Insertion insertionOfWord(const CXString& query, gui::TextRange selection, const CXString& word);
Insertion insertionOfParentheses(const CXString& query, gui::TextRange selection);

}  // namespace finding

/// Saves, deletes and loads queries.
class CFindQueryButton final : public CMenuButton {
 public:
  CFindQueryButton(CFindWindow& window, const ZT_S_PaneInfo& info);

 private:
  void DoPopupMenuClick() override;

  CFindWindow& window_;
};

/// Inserts a field's name or a keyword into the query text.
class CComplexButton final : public CMenuButton {
 public:
  enum class Offers { kFields, kKeywords };

  CComplexButton(CFindWindow& window, const ZT_S_PaneInfo& info, Offers offers);

 private:
  void DoPopupMenuClick() override;
  std::vector<gui::MenuItem> Items() const;

  CFindWindow& window_;
  const Offers offers_;
};

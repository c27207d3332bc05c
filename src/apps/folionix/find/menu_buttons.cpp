/*
 * Builds the popup menus of the find window's buttons and carries out what is chosen. The query
 * button hands its choices on to the window or the delete dialog, while the complex button edits
 * the query text in place. Both rely on the chosen index matching the order in which the items
 * were built. The two insertion functions only compute text and cursor, so they can be tested
 * without a window.
 */
#include "apps/folionix/find/menu_buttons.h"

#include "apps/folionix/find/find_window.h"
#include "apps/folionix/find/query_dialogs.h"
#include "apps/folionix/find/texts.h"
#include "apps/folionix/find/value_text.h"
#include "base/resources/module_resources.h"
#include "framework/text/text_field.h"

using namespace finding;

Insertion finding::insertionOfWord(const CXString& query, gui::TextRange selection, const CXString& word) {
  // A blank goes in front unless the selection starts the text or follows a blank, "(" or a line
  // break. "&&" at 4 in "word" becomes " && ", and the cursor lands at 4 + 4 = 8.
  const bool isApart = selection.start == 0 || CXString(" (\r\n").contains(query.substring(selection.start - 1, 1));
  const CXString text = (isApart ? "" : " ") + word + ' ';
  return {text, selection.start + static_cast<int32_t>(text.length())};
}

Insertion finding::insertionOfParentheses(const CXString& query, gui::TextRange selection) {
  // With nothing selected the cursor goes between the parentheses, ready for typing; otherwise it
  // goes behind them and the blank.
  if (selection.length() == 0) return {"()", selection.start + 1};
  const CXString text = "(" + query.substring(selection.start, selection.length()) + ") ";
  return {text, selection.start + static_cast<int32_t>(text.length())};
}

CFindQueryButton::CFindQueryButton(CFindWindow& window, const ZT_S_PaneInfo& info)
    : CMenuButton(&window, info, moduleString(Text::kQueriesButton)), window_(window) {}

void CFindQueryButton::DoPopupMenuClick() {
  std::vector<gui::MenuItem> items;
  std::vector<std::function<void()>> actions;
  // Items and actions grow together, separators included, so the chosen index fits both.
  const auto add = [&](gui::MenuItem item, std::function<void()> action = {}) {
    items.push_back(std::move(item));
    actions.push_back(std::move(action));
  };
  const SavedQueries saved = window_.GetSavedQueries();
  add(menuItem(moduleString(Text::kSaveQuery), saved.mayManageOwn() || saved.mayCreateShared()),
      [&] { window_.SaveQuery(); });
  add(menuItem(moduleString(Text::kDelete) + "...", !saved.deletableNames().empty()),
      [&] { RunChooseQueryDialog(QueryChoice::kDelete, &window_, saved); });
  add(menuSeparator());
  add(menuItem(moduleString(Text::kLoadFromFile)), [&] { window_.LoadQueryFromFile(); });
  add(menuItem(moduleString(Text::kSaveToFile)), [&] { window_.SaveQueryToFile(); });
  std::optional<bool> listsFiles;
  for (const QueryEntry& entry : saved.entries()) {
    // Starts empty, so the first entry gets a separator, and another follows where own queries
    // give way to files. Without entries there is none.
    if (std::exchange(listsFiles, entry.isFile) != entry.isFile) add(menuSeparator());
    // Copies the entry, because the action runs after the loop.
    add(menuItem(literalMenuText(entry.name)), [this, entry] { window_.LoadQuery(entry); });
  }
  if (const auto chosen = Choose(std::move(items))) actions[*chosen]();
}

CComplexButton::CComplexButton(CFindWindow& window, const ZT_S_PaneInfo& info, Offers offers)
    : CMenuButton(&window, info, moduleString(offers == Offers::kFields ? Text::kFieldsButton : Text::kKeywordsButton)),
      window_(window),
      offers_(offers) {}

std::vector<gui::MenuItem> CComplexButton::Items() const {
  std::vector<gui::MenuItem> items;
  if (offers_ == Offers::kFields) {
    for (const Field& field : window_.GetScope().fields()) items.push_back(menuItem(literalMenuText(field.name)));
    return items;
  }
  items.push_back(menuItem("()\t" + moduleString(Text::kParentheses)));
  for (const Keyword& keyword : kQueryKeywords) {
    items.push_back(menuItem(literalMenuText(keyword.symbol) + '\t' + wordText(keyword.word)));
  }
  return items;
}

void CComplexButton::DoPopupMenuClick() {
  const auto chosen = Choose(Items());
  if (!chosen) return;
  ZT_TextField_SingleLine& field = window_.GetComplexField();
  const gui::TextRange selection = field.GetSelection();
  const CXString query = field.GetTextAsString_Unicode();
  // Item 0 of the keyword menu is the parentheses, so item 3 means keyword 2.
  const Insertion insertion =
      offers_ == Offers::kFields ? insertionOfWord(query, selection, quoted(window_.GetScope().fields()[*chosen].token))
      : *chosen == 0             ? insertionOfParentheses(query, selection)
                                 : insertionOfWord(query, selection, kQueryKeywords[*chosen - 1].symbol);
  SwitchTarget(&field);
  // Selects again the range read before the focus moved, since the insertion was computed for
  // exactly that range.
  field.SetSelection(selection.start, selection.start + selection.length());
  field.InsertText_Unicode(insertion.text);
  field.SetSelection(insertion.cursor, insertion.cursor);
}

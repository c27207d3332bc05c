// The encodings of member names that the user can choose from.
#pragma once

#include <algorithm>
#include <array>
#include <string_view>

#include "base/text/encoding.h"
#include "framework/controls/combo_popup_menu.h"
#include "ui/dialogs/dialog.h"

namespace zip {

// Ties a name in the parameters to the number that the text conversion takes. Both functions below
// use the number alone; the name plays no part in them.
struct NameEncoding {
  std::string_view name;  ///< In the packer's parameters.
  int32_t number;
};

/// In the order of the pop-up menus. The first one stands for any other number.
inline constexpr std::array<NameEncoding, 15> kNameEncodings{{{"", kEncodingCodePage},
                                                              {"DOSLatinUS", kEncodingDos437},
                                                              {"DOSLatin1", kEncodingDos850},
                                                              {"DOSLatin2", kEncodingDos852},
                                                              {"ISOLatin1", kEncodingLatin1},
                                                              {"ISOLatin2", kEncodingLatin2},
                                                              {"ISOLatin9", kEncodingLatin9},
                                                              {"MacRoman", kEncodingMacRoman},
                                                              {"MacJapanese", kEncodingMacJapanese},
                                                              {"MacRussian", kEncodingMacCyrillic},
                                                              {"MacCentralEuroRoman", kEncodingMacCentralEuropean},
                                                              {"UTF8", kEncodingUtf8},
                                                              {"WinLatin1", kEncodingWindows1252},
                                                              {"WinLatin2", kEncodingWindows1250},
                                                              {"WinJapanese", kEncodingShiftJis}}};

// Menu items count from 1 and the table from 0, so a menu must list its items in the table's
// order. UTF8 has index 11 and is therefore item 12. A number that is not in the table shows the
// first item, and a dialog without that menu is left as it is.
inline void showEncoding(CUI_Dialog& dialog, int32_t popup, int32_t encoding) {
  const auto found = std::ranges::find(kNameEncodings, encoding, &NameEncoding::number);
  const auto index = found == kNameEncodings.end() ? 0 : found - kNameEncodings.begin();
  if (auto* const menu = dialog.GetItemPane<ZT_ComboPopupMenu>(popup)) {
    menu->SetControlVal(static_cast<int16_t>(index + 1), false);
  }
}

// The reverse of `showEncoding`: item 12 gives index 11 and so the number of UTF8.
inline int32_t chosenEncoding(CUI_Dialog& dialog, int32_t popup) {
  auto* const menu = dialog.GetItemPane<ZT_ComboPopupMenu>(popup);
  // An item value of 0 becomes -1 and, as a `size_t`, a huge index. The range check below then
  // turns it into the first encoding, which a dialog without the menu gives too.
  const size_t index = menu ? static_cast<size_t>(menu->GetControlVal() - 1) : 0;
  return kNameEncodings[index < kNameEncodings.size() ? index : 0].number;
}

}  // namespace zip

// Whether a program has put the same text at a second place, as photos keep theirs in XMP and IPTC. No state.
#pragma once

#include <string_view>

namespace text {

/// Lines may be broken, and authors be parted, in another way.
bool hasSameLetters(std::u16string_view text, std::u16string_view second);

/// The second text may also be cut off where IPTC has no room for more, or have lost letters to another encoding. For
/// captions it has much more room than for anything else.
bool isSameText(std::u16string_view text, std::u16string_view second, bool isCaption = false);

}  // namespace text

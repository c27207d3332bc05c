// The "&" that marks the shortcut letter in a menu text. "&&" stands for the character itself.
#pragma once

/// The first marking "&" of a zero-terminated text; null when there is none.
inline const char16_t* uFindPositionOfSingleAmpersandPrefix(const char16_t* text) {
  for (; *text && text[1]; ++text) {
    if (*text != u'&') continue;
    if (text[1] != u'&') return text;
    ++text;
  }
  return nullptr;
}

inline void uRemoveFirstAmpersandPrefix(char16_t* text) {
  const char16_t* prefix = uFindPositionOfSingleAmpersandPrefix(text);
  if (!prefix) return;
  for (char16_t* at = text + (prefix - text); *at; ++at) at[0] = at[1];
}

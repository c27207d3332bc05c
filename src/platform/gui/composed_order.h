// Keeps composed letters, such as those with accents, in order. Qt hands them over as soon as it reads the key, but
// other keys only later: after the program has stood still for a moment, an accented letter would overtake those before
// it.
#pragma once

class QEvent;

namespace gui {

void watchComposedLetters();
/// Sees every event. True when it has to wait for the keys that were pressed earlier.
bool waitForEarlierKeys(QEvent& event);
/// Whether it is one that has waited, rather than a word that an input method has to give up.
bool isComposedLetter(const QEvent& event);
/// To be called before anybody uses an input event that has not waited itself.
void sendComposedBefore(const QEvent& input);

}  // namespace gui

// The new password in the pack with which a client saves a user. No state.
#pragma once

struct IPack;

/// Puts the plain text in place of the scrambled one. A pack without a password stays as it is.
bool unscramblePasswordValue(IPack* user);

// Reversible scrambling of short texts. It keeps them from a casual glance and is no encryption. Stored data depend on
// its constants. Safe on any thread.
#pragma once

#include <cstdint>

#include "base/memory/handle.h"

/// Replaces the data of `scrambled`.
bool uscEncryptText(int32_t key, const void* text, int32_t length, Handle scrambled);

/// `length` gives the buffer's size and receives the text's. Damage reports `Error::kBadArgument`.
bool uscDecryptText(int32_t key, ConstHandle scrambled, void* buffer, int32_t* length);

/// One group: nine bytes become ten.
void uakEncode9Bytes(const uint8_t* plain, uint8_t* scrambled);
void uakDecode9Bytes(const uint8_t* scrambled, uint8_t* plain);

/// One way: as many letters as the password has bytes, and a zero. False when the buffer is too small.
bool uscEncryptPassword(const char* password, char* letters, int32_t capacityBytes);

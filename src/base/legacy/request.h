// A query condition in its older form: a record pack with a field, an operation and an operand.
// A getter fails when its item is missing; the reason is left in the thread's error state.
#pragma once

#include <cstdint>

#include "base/memory/handle.h"

struct uisString255;

/// How the condition joins the one before.
bool urtGetRequestBoolOperation(ConstHandle request, uint8_t* value);
bool urtSetRequestBoolOperation(uint8_t value, Handle request);

bool urtGetRequestField(ConstHandle request, uint8_t* value);
bool urtSetRequestField(uint8_t value, Handle request);

bool urtGetRequestOperation(ConstHandle request, uint8_t* value);
bool urtSetRequestOperation(uint8_t value, Handle request);

// The operand, in one of these forms. Capacities are in bytes.

bool urtGetRequestStringOperand(ConstHandle request, int32_t capacity, uisString255* text);
bool urtSetRequestStringOperand(const uisString255* text, Handle request);

bool urtGetRequestFixedOperand(ConstHandle request, int32_t* value);
bool urtSetRequestFixedOperand(int32_t value, Handle request);

bool urtGetRequestLongOperand(ConstHandle request, int32_t* value);
bool urtSetRequestLongOperand(int32_t value, Handle request);

/// The setters of these two take null for no text, but the getters fail without one.
bool urtGetRequestKWOperand(ConstHandle request, int32_t* keywordID, int32_t* flags, int32_t capacity,
                            uisString255* text);
bool urtSetRequestKWOperand(int32_t keywordID, int32_t flags, const uisString255* text, Handle request);
bool urtGetRequestThumbOperand(ConstHandle request, int32_t* mean, int32_t* deviation, int32_t capacity,
                               uisString255* text);
bool urtSetRequestThumbOperand(int32_t mean, int32_t deviation, const uisString255* text, Handle request);

bool urtGetRequestDateOperand(ConstHandle request, uint32_t* time, int32_t* flags);
bool urtSetRequestDateOperand(uint32_t time, int32_t flags, Handle request);

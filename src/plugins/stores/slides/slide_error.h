// What the slide decks report. The numbers are those of the messages.
#pragma once

#include "base/error/error.h"

enum class SlideError : int32_t {
  kNotDeleted = 6,
  kNoSlide = 7,
  kEmptyReference = 8,
  kNoLibreOffice = 15,
  kNotSaved = 17,
  kNotCounted = 18,
  kReferenceNotSaved = 19,
  kReferenceNotLoaded = 20,
  kNotFound = 21,
  kNotCopied = 26,
  kNotListed = 27,
  kProtected = 28,
  kNotWrittenBack = 29,
  kNotRead = 30,
  kNotDrawn = 31,
  kNotMeasured = 32,
  kNotShown = 34,
  kNotConverted = 36,
  kNotPlaced = 37,
  kDeckRefused = 38,
  kHasMedia = 39,
};

// The numbers of the strings about Java.
#pragma once

#include <cstdint>

enum class JavaText : int32_t {
  kChooseLibrary = 45367,
  kLibraryFiles = 45368,
  kOtherLibrary = 45369,
  kNoneFound = 45370,
  kNoAnswer = 45371,
};

enum class JavaHostError : int32_t {
  kNoJava = 45373,
  kOtherClasses = 45374,
  kNoSuchIndex = 51029,
  kNoSuchTab = 51037,
  kNotThere = 51043,
  kNoWindow = 51107,
};

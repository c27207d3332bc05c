// The numbers of the slide show's commands, strings and errors.
#pragma once

#include <cstdint>

inline constexpr int32_t kCmd_SlideShow = 286;
inline constexpr int32_t kCmd_SlideShowSettings = 287;
inline constexpr int32_t kCmd_SaveSlideShow = 288;
inline constexpr int32_t kCmd_MailSlideShow = 289;

namespace slideshow {

enum class Text : int32_t {
  kSaveMovie = 530,
  kMovieFilter = 531,
  kWindowTitle = 535,
  kChooseSoundFile = 51122,
  kSoundFilter = 51123,
  kStartSlideShow = 51124,
};

enum class ShowError : int32_t {
  kMovieFailed = 1007,
  kNoCompressor = 1012,
  kNoSoundTrack = 6000,
  kNoPicture = 6001,
  kBadSound = 6002,
  kNotSaved = 6003,
};

}  // namespace slideshow

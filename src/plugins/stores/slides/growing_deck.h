// Adds slides to the end of a presentation. A presentation is always written whole, which takes the longer the larger
// it is, so its file stays as it is until all slides are there and saved. Whatever fails reports an error, and leaves
// the slides before it. One thread uses a deck.
#pragma once

#include "plugins/stores/slides/powerpoint.h"

class GrowingDeck {
 public:
  explicit GrowingDeck(const CXString& path) : deck_(path) {}

  // The presentation or the picture must stay until it is saved: LibreOffice may end before, and want to see it again.
  /// 0 is the first slide.
  std::optional<CSlide> CopySlide(int32_t slideID, const CXString& source);
  bool InsertPictureSlide(const tPictureSlideParams& parameters);

  /// Fails if any slide has been lost on the way. More can be added afterwards.
  bool save();

 private:
  struct Addition {
    SlideError error;
    std::string request;
    std::vector<OfficeArgument> arguments;
  };

  bool open(SlideError error);
  std::optional<CSlide> add(Addition addition);
  std::optional<CSlide> send(Addition addition);

  const CPowerPoint deck_;
  const int32_t number_ = nextNumber();
  std::optional<SlideSize> size_;
  /// Those of the file and the new ones.
  std::vector<int32_t> slides_;
  std::vector<Addition> additions_;
  bool isComplete_ = true;

  static int32_t nextNumber();
};

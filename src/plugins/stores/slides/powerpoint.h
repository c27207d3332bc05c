// A presentation file, as far as LibreOffice is needed for it or its slide ids. Whatever fails reports an error of its
// own. No state, so threads may share one.
#pragma once

#include <optional>
#include <span>
#include <vector>

#include "base/text/cxstring.h"
#include "interfaces/assets/powerpoint_asset.h"
#include "platform/system/file_system.h"
#include "plugins/stores/slides/slide_error.h"
#include "plugins/stores/slides/slide_office.h"

struct SlideSize {
  double width = 0;  ///< In inches, as all lengths here.
  double height = 0;
};

/// Of an answer with the two measures.
std::optional<SlideSize> sizeIn(const OfficeAnswer& answer);

struct tPictureSlideParams {
  struct Place {
    double left = 0;
    double top = 0;
    double width = 0;
    double height = 0;
  };

  CXString picture;
  bool scaleDown = true;
  bool scaleUp = false;
  int8_t horizontal = 0;  ///< 1 is left, 2 is right, and all else centred.
  int8_t vertical = 0;    ///< 1 is top, 2 is bottom.
  double left = 0;
  double right = 0;
  double top = 0;
  double bottom = 0;
  bool relativeMargins = false;  ///< These are fractions of the slide.

  Place fit(SlideSize slide, SlideSize picture) const;
};

class CPowerPoint {
 public:
  static constexpr uint32_t kImageWidth = 1920;  ///< Of a slide that is to be looked at.

  explicit CPowerPoint(const CXString& path) : path_(path) {}

  /// Reports when there is no LibreOffice, and how to get it.
  static bool Connect();
  /// By the class of the document; with `checkSignature`, by its first bytes too.
  static bool IsPowerPointDocument(IAssetAccess* asset, bool checkSignature);
  /// Reads the file itself, an asset or a stream. Nothing, with no report, for one that is encrypted or damaged.
  static std::optional<std::vector<CSlide>> ReadSlides(IUnknown* presentation);

  std::optional<std::vector<CSlide>> ListSlides() const;
  std::optional<int32_t> GetSlideCount() const;
  std::optional<int32_t> GetSlideIndex(int32_t slideID) const;

  std::optional<SlideSize> GetSlideSize() const;
  /// As a JPEG file.
  bool ExportSlide(int32_t index, const std::string& image, uint32_t width = kImageWidth) const;
  /// Opens it in the user's own LibreOffice.
  bool ShowSlide(int32_t slideID) const;

  /// As the only one of another presentation.
  bool SaveSlideAs(int32_t slideID, const std::string& target) const;

  // These replace the file when all has gone well.
  bool CreatePresentation() const;
  bool DeleteSlide(int32_t slideID) const;
  bool KeepFirstSlide() const;
  /// See GrowingDeck for more than one.
  bool CopySlide(int32_t slideID, const CXString& source, CSlide* copy = nullptr) const;

 private:
  friend class GrowingDeck;
  /// What is to become of the file.
  struct Change {
    SlideError error;
    std::string request;
    std::vector<OfficeArgument> arguments;  ///< Without the draft, which comes last.
    std::vector<int32_t> slides;            ///< The ids afterwards.
    /// Of the file before it was read. Nothing for one that isn't there yet.
    std::optional<platform::FileStatus> before;
  };

  std::string file() const;
  std::optional<platform::FileStatus> status() const { return platform::fileStatus(file()); }
  /// With the path, and LibreOffice's reason if it has given one.
  Failure report(SlideError error, const std::string& reason = {}) const;
  std::optional<std::vector<CSlide>> slides(SlideError error) const;
  bool change(const Change& change) const;

  const CXString path_;
};

/*
 * Writes a PDF with one page that shows the picture as a JPEG stream, plus a thumbnail if the
 * picture is large or CMYK. WritePDF settles the object numbers first, because the page refers to
 * objects that are written after it. PdfFile writes the objects in turn and records where each
 * starts, and finish turns these positions into the table, so it has to come last. An error is
 * kept in PdfFile, which is why WritePDF looks at the result just once, at the end.
 */
#include <cmath>

#include "base/values/stream_access.h"
#include "plugins/processors/pixel/pixmap_utils.h"
#include "plugins/processors/pixel/writers/writers.h"
#include "plugins/sdk/pdf/xref.h"

namespace {

constexpr double kPointsPerInch = 72;
/// The table has room for all objects that a file may have, also when it has no thumbnail.
constexpr uint32_t kTableSize = 11;

constexpr uint32_t kCatalog = 1;
constexpr uint32_t kPages = 2;
constexpr uint32_t kPage = 3;
constexpr uint32_t kImage = 4;

std::string line(std::string_view text) { return std::string(text) + '\r'; }
std::string reference(uint32_t number) { return std::to_string(number) + " 0 R"; }

std::string colorSpaceOf(ColorSpace space) {
  if (space == ColorSpace::kGrey) return line("/ColorSpace /DeviceGray");
  return line(space == ColorSpace::kCmyk ? "/ColorSpace /DeviceCMYK" : "/ColorSpace /DeviceRGB");
}

/// The objects of the file, and where each lies. After a failure it writes no more.
class PdfFile {
 public:
  explicit PdfFile(IDataStream* stream) : stream_(stream), table_(kTableSize) {}

  explicit operator bool() const { return ok_; }
  IDataStream* stream() const { return stream_; }

  template <class Step>
  void attempt(Step step) {
    // A failure sticks: nothing sets ok_ back to true, and later steps are not even called.
    if (ok_) ok_ = step();
  }
  void write(const std::string& text) {
    attempt([&] { return streams::write(stream_, bytesOf(text)); });
  }

  // Has to run before the first byte of the object is written, because the table must point to the
  // object's start.
  void note(uint32_t number) {
    table_[number].offset = position();
    table_[number].kind = CXRefEntry::Kind::kInUse;
  }

  // The entries must bring their own line ends, as those made by line() do.
  void writeDictionary(uint32_t number, const std::string& entries) {
    note(number);
    write(std::to_string(number) + " 0 obj\r<<\r" + entries + ">>\rendobj\r");
  }

  /// `writeData` has the stream to itself. The next object is the length of what it wrote.
  template <class WriteData>
  void writeStream(uint32_t number, const std::string& entries, std::string_view lineEnd, WriteData writeData) {
    note(number);
    // The length is unknown until the data has been written, so the dictionary refers to the
    // object that follows the stream.
    write(std::to_string(number) + " 0 obj\r<<\r" + entries + line("/Length " + reference(number + 1)) +
          ">>\rstream\r\n");
    // The length is the difference of two positions, so `writeData` must leave the stream at the
    // end of its data.
    const uint64_t start = position();
    attempt(writeData);
    const uint64_t length = position() - start;
    // `lineEnd` is written after the length has been taken and so does not count as data.
    write(std::string(lineEnd) + "endstream\rendobj\r");
    note(number + 1);
    write(std::to_string(number + 1) + " 0 obj\r" + std::to_string(length) + "\rendobj\r");
  }

  void finish(uint32_t info) {
    // The info object is written ahead of the table, which needs its position too.
    note(info);
    attempt([&] { return WriteInfoObject(stream_, {info}); });
    // Taken before the table is written, because startxref must name the place where the table
    // begins.
    const uint64_t tableStart = position();
    const CXRefTrailer trailer{.size = kTableSize, .info = {info}, .root = {kCatalog}};
    attempt([&] { return table_.Write(stream_, false) && trailer.Write(stream_); });
    write("startxref\r" + line(std::to_string(tableStart)) + "%%EOF");
    attempt([&] { return SUCCEEDED(stream_->flush()); });
  }

 private:
  uint64_t position() {
    const auto found = streams::position(stream_);
    // An unknown position counts as a failure. The 0 returned for it may spoil a length, but that
    // does not reach the file, as write does nothing from then on.
    ok_ = ok_ && found.has_value();
    return found.value_or(0);
  }

  IDataStream* const stream_;
  CXRefList table_;
  bool ok_ = true;
};

/// In pixels, with the picture's proportions.
struct PageSize {
  explicit PageSize(const OutputPicture& picture) : width(picture.width), height(picture.height) {
    const PictureFormat& format = picture.rows.format();
    // Compares the proportions without dividing and shortens the side that is too long. A size of
    // 400 by 200 for a square picture becomes 200 by 200.
    if (width * format.height > height * format.width) {
      width = height * format.width / format.height;
    } else {
      height = width * format.height / format.width;
    }
  }

  double width;
  double height;
};

/// Viewers show a large page whole, and the top of a small one at its own size.
std::string openAction(const PageSize& page, double resolution) {
  constexpr double kLargeSide = 8;
  // Object 3 is the page, so this text has to change together with kPage. At 300 dots per inch,
  // 2400 pixels are exactly 8 inches and still count as small.
  if (std::max(page.width, page.height) / resolution > kLargeSide) return line("/OpenAction [3 0 R /Fit]");
  // The upper edge of the page in points: 1500 pixels at 300 dots per inch are 5 inches, or 360
  // points.
  const auto top = std::lround(page.height * kPointsPerInch / resolution);
  return line("/OpenAction [3 0 R /XYZ 0 " + std::to_string(top) + " 1]");
}

// In pixels. A picture of 600 by 450 has exactly this many and needs no thumbnail unless it is
// CMYK.
constexpr uint64_t kLargestThumbnail = 270000;

bool needsThumbnail(const PictureFormat& format) {
  return uint64_t{format.width} * format.height > kLargestThumbnail || format.space == ColorSpace::kCmyk;
}

CParameters thumbnailParameters(const PictureFormat& format) {
  constexpr double kLongerSide = 256;
  constexpr int32_t kQuality = 7;
  CParameters parameters;
  parameters.width = format.width;
  parameters.height = format.height;
  // A small CMYK picture keeps its size here, and just its colour space changes to RGB.
  if (uint64_t{format.width} * format.height > kLargestThumbnail) {
    // 2000 by 1000 pixels are scaled by 0.128 to 256 by 128. The lower bound of 1 below keeps a
    // very narrow picture from losing a side.
    const double scale = kLongerSide / std::max(format.width, format.height);
    parameters.width = std::max(1.0, std::floor(format.width * scale + 0.5));
    parameters.height = std::max(1.0, std::floor(format.height * scale + 0.5));
  }
  parameters.resolution = kPointsPerInch;
  parameters.jpegQuality = kQuality;
  parameters.colorSpace = format.space == ColorSpace::kGrey ? ColorSpace::kGrey : ColorSpace::kRgb;
  return parameters;
}

std::string imageEntries(double width, double height, ColorSpace space) {
  return line("/Width " + FormatPDFNumber(width, 0)) + line("/Height " + FormatPDFNumber(height, 0)) +
         colorSpaceOf(space) + line("/BitsPerComponent 8") + line("/Filter /DCTDecode");
}

void writeThumbnail(PdfFile& file, PictureRows& rows, uint32_t number) {
  // The same parameters fill the dictionary and go to the writer, so that the stated size and
  // colour space match the data.
  const CParameters parameters = thumbnailParameters(rows.format());
  file.writeStream(number,
                   line("/Type /XObject") + line("/Subtype /Image") +
                       imageEntries(parameters.width, parameters.height, parameters.colorSpace),
                   "\r", [&] { return WritePixmapToStream(rows, parameters, {}, file.stream()); });
}

}  // namespace

bool WritePDF(const OutputPicture& picture, IDataStream* stream) {
  const PictureFormat& format = picture.rows.format();
  const double resolution = picture.parameters.resolution;
  // Written as a negation so that NaN is refused too. The divisions below need a positive
  // resolution.
  if (!(resolution > 0)) return false;
  const PageSize page(picture);
  // 600 pixels at 150 dots per inch are 4 inches, or 288 points.
  const double width = page.width * kPointsPerInch / resolution;
  const double height = page.height * kPointsPerInch / resolution;
  const bool hasThumbnail = needsThumbnail(format);
  // Without a thumbnail the picture serves as its own.
  const uint32_t thumbnail = hasThumbnail ? 6 : kImage;
  // A stream takes two numbers, one for itself and one for its length. With a thumbnail, the image
  // has 4 and 5, the thumbnail 6 and 7, the contents 8 and 9. Without it the contents move up to 6
  // and 7.
  const uint32_t contents = hasThumbnail ? 8 : 6;
  const std::string box = CPDFRect(0, 0, width, height, 1).toSyntax();

  PdfFile file(stream);
  // The bytes above 127 in the second line mark the file as binary for programs that would
  // otherwise treat it as text.
  file.write(line("%PDF-1.3") + line("%\xE2\xE3\xCF\xD3"));
  file.writeDictionary(kCatalog, line("/Type /Catalog") + line("/Pages " + reference(kPages)) +
                                     line("/PageMode /UseNone") + openAction(page, resolution));
  file.writeDictionary(kPages, line("/Type /Pages") + line("/Count 1") + line("/Kids [" + reference(kPage) + "]"));
  file.writeDictionary(kPage, line("/Type /Page") + line("/Parent " + reference(kPages)) +
                                  line("/Thumb " + reference(thumbnail)) + line("/MediaBox " + box) +
                                  line("/CropBox " + box) + line("/Contents " + reference(contents)) +
                                  line("/Resources") + line("<<") +
                                  line(picture.parameters.colorSpace == ColorSpace::kGrey ? "/ProcSet [/PDF /ImageB]"
                                                                                          : "/ProcSet [/PDF /ImageC]") +
                                  line("/XObject <<") + line("/Img1 " + reference(kImage) + ">>") + line(">>"));
  file.writeStream(kImage,
                   line("/Type /XObject") + line("/Subtype /Image") + line("/Name /Img1") +
                       imageEntries(format.width, format.height, format.space),
                   "\r", [&] {
                     // The IPTC data and the profile are left empty, so the embedded JPEG carries
                     // neither, and plain inks keep CMYK samples from being inverted.
                     return WriteJPEG({picture.rows, picture.parameters, {}, {}, picture.width, picture.height},
                                      Inks::kPlain, stream);
                   });
  if (hasThumbnail) writeThumbnail(file, picture.rows, thumbnail);
  file.writeStream(contents, "", "", [&] {
    // An image is drawn into a square of side 1, so the matrix stretches it to the page. q and Q
    // keep that matrix from outlasting the drawing.
    const std::string text = line("q") +
                             line(FormatPDFNumber(width, 0) + " 0 0 " + FormatPDFNumber(height, 0) + " 0 0 cm") +
                             line("/Img1 Do") + line("Q");
    return streams::write(stream, bytesOf(text));
  });
  // The number after the contents belongs to their length, so the info object gets 10 with a
  // thumbnail and 8 without.
  file.finish(contents + 2);
  return static_cast<bool>(file);
}

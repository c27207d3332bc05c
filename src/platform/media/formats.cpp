/*
 * Holds the table of known file formats and finds an entry by file extension. Each entry views one
 * of the extension arrays above it, and both have static storage, so the spans and pointers handed
 * out stay valid for the whole run. The lookup judges by the name alone and never opens a file. To
 * add a format, give it an array in lower case and a row in the table, among those of its kind.
 */
#include "platform/media/formats.h"

#include <algorithm>

namespace media {
namespace {

// Each list is a named array because Format keeps only a span, which would dangle over a
// temporary. The first extension is the usual one, so the order within a list matters.
constexpr std::string_view kJpeg[] = {"jpg", "jpeg", "jpe", "jfif", "jif", "mpo"};
constexpr std::string_view kPng[] = {"png", "apng"};
constexpr std::string_view kTiff[] = {"tif", "tiff"};
constexpr std::string_view kGif[] = {"gif"};
constexpr std::string_view kBmp[] = {"bmp", "dib", "rle"};
constexpr std::string_view kPhotoshop[] = {"psd", "psb"};
constexpr std::string_view kTarga[] = {"tga", "targa", "tpic", "icb", "vda", "vst"};
constexpr std::string_view kSgi[] = {"sgi", "rgb", "rgba", "bw"};
constexpr std::string_view kPict[] = {"pct", "pict", "pic"};
constexpr std::string_view kMov[] = {"mov", "qt"};
constexpr std::string_view kMpeg4[] = {"mp4", "m4v", "f4v"};
constexpr std::string_view k3gpp[] = {"3gp", "3gpp", "3g2"};
constexpr std::string_view kAvi[] = {"avi", "vfw", "divx"};
constexpr std::string_view kMpeg[] = {"mpg", "mpeg", "mpe", "m1v", "m2v", "mpv", "vob"};
constexpr std::string_view kTransport[] = {"mts", "m2ts", "m2t"};
constexpr std::string_view kMatroska[] = {"mkv"};
constexpr std::string_view kWebM[] = {"webm"};
constexpr std::string_view kOggVideo[] = {"ogv"};
constexpr std::string_view kAsf[] = {"wmv", "asf", "wm"};
constexpr std::string_view kFlv[] = {"flv"};
constexpr std::string_view kMxf[] = {"mxf"};
constexpr std::string_view kDv[] = {"dv", "dif"};
constexpr std::string_view kFlic[] = {"fli", "flc"};
constexpr std::string_view kFlash[] = {"swf"};
constexpr std::string_view kRealMedia[] = {"rm", "rmvb"};
constexpr std::string_view kWave[] = {"wav", "bwf"};
constexpr std::string_view kAiff[] = {"aif", "aiff", "aifc"};
constexpr std::string_view kAu[] = {"au", "snd", "ulw"};
constexpr std::string_view kMpegAudio[] = {"mp3", "mp2", "mpa"};
constexpr std::string_view kMpeg4Audio[] = {"m4a", "m4b", "aac"};
constexpr std::string_view kFlac[] = {"flac"};
// The extension ogg leads to the sound format, even if such a file holds pictures, since
// formatForExtension sees nothing but the name.
constexpr std::string_view kOggAudio[] = {"ogg", "oga", "opus"};
constexpr std::string_view kWma[] = {"wma"};
constexpr std::string_view kCaf[] = {"caf"};
constexpr std::string_view kAc3[] = {"ac3"};
constexpr std::string_view kAmr[] = {"amr"};
constexpr std::string_view kQcp[] = {"qcp"};

// Rows are grouped as stills, movies and sounds, and formats() hands them out in this order. A Mac
// type that is shorter than four characters is filled up with spaces, which belong to it. An
// extension should stand in one row only, because the search stops at the first match.
constexpr Format kFormats[] = {
    {FormatKind::kStill, "JPEG Image", "JPEG", kJpeg},
    {FormatKind::kStill, "PNG Image", "PNGf", kPng},
    {FormatKind::kStill, "TIFF Image", "TIFF", kTiff},
    {FormatKind::kStill, "GIF Image", "GIFf", kGif},
    {FormatKind::kStill, "Windows Bitmap", "BMPf", kBmp},
    {FormatKind::kStill, "Photoshop Image", "8BPS", kPhotoshop},
    {FormatKind::kStill, "Targa Image", "TPIC", kTarga},
    {FormatKind::kStill, "SGI Image", ".SGI", kSgi},
    {FormatKind::kStill, "PICT Image", "PICT", kPict},
    {FormatKind::kMovie, "MOV Movie", "MooV", kMov},
    {FormatKind::kMovie, "MPEG-4 Movie", "mpg4", kMpeg4},
    {FormatKind::kMovie, "3GPP Movie", "3gpp", k3gpp},
    {FormatKind::kMovie, "AVI Movie", "VfW ", kAvi},
    {FormatKind::kMovie, "MPEG Movie", "MPEG", kMpeg},
    {FormatKind::kMovie, "MPEG Transport Stream", "", kTransport},
    {FormatKind::kMovie, "Matroska Movie", "", kMatroska},
    {FormatKind::kMovie, "WebM Movie", "", kWebM},
    {FormatKind::kMovie, "Ogg Movie", "", kOggVideo},
    {FormatKind::kMovie, "ASF Movie", "", kAsf},
    {FormatKind::kMovie, "FLV Movie", "", kFlv},
    {FormatKind::kMovie, "MXF Movie", "", kMxf},
    {FormatKind::kMovie, "DV Stream", "dvc!", kDv},
    {FormatKind::kMovie, "FLIC Animation", "FLI ", kFlic},
    {FormatKind::kMovie, "Flash Movie", "SWF ", kFlash},
    {FormatKind::kMovie, "RealMedia Movie", "", kRealMedia},
    {FormatKind::kSound, "WAVE Sound", "WAVE", kWave},
    {FormatKind::kSound, "AIFF Sound", "AIFF", kAiff},
    {FormatKind::kSound, "AU Sound", "ULAW", kAu},
    {FormatKind::kSound, "MPEG Audio", "MPG3", kMpegAudio},
    {FormatKind::kSound, "MPEG-4 Audio", "M4A ", kMpeg4Audio},
    {FormatKind::kSound, "FLAC Sound", "", kFlac},
    {FormatKind::kSound, "Ogg Sound", "", kOggAudio},
    {FormatKind::kSound, "WMA Sound", "", kWma},
    {FormatKind::kSound, "CAF Sound", "caff", kCaf},
    {FormatKind::kSound, "AC-3 Sound", "", kAc3},
    {FormatKind::kSound, "AMR Sound", "amr ", kAmr},
    {FormatKind::kSound, "QCP Sound", "celp", kQcp},
};

// Changes the ASCII letters alone and does not depend on the locale, so other bytes of a name have
// to match exactly.
char toLower(char letter) { return letter >= 'A' && letter <= 'Z' ? static_cast<char>(letter - 'A' + 'a') : letter; }

}  // namespace

std::span<const Format> formats() { return kFormats; }

const Format* formatForExtension(std::string_view extension) {
  for (const Format& format : kFormats) {
    for (const std::string_view known : format.extensions) {
      // Only the given extension is folded, so a capital letter in the table would never match.
      // "JPG" becomes "jpg" and finds the first row. The lengths have to agree as well: "jp" and
      // ".jpg" find nothing, and neither does an empty extension.
      if (std::ranges::equal(extension, known, {}, toLower)) return &format;
    }
  }
  return nullptr;
}

}  // namespace media

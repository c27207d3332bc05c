/*
 * Collects the title and the plate file names from the comments at the head of a PostScript file.
 * ReadDcsComments checks the first line, then hands the following ones to readComment, which tells
 * them apart by prefix. PSMatchPrefix moves the line past what it matched, so each step sees only
 * the rest.
 */
#include "plugins/processors/dcs/dcs_comments.h"

#include "base/error/error.h"
#include "base/text/code_page.h"
#include "interfaces/assets/asset_access.h"
#include "plugins/sdk/postscript/ps_data.h"

namespace {

constexpr std::string_view kPlateNames[] = {"Cyan", "Magenta", "Yellow", "Black"};

/// The name at the end of what may be a Macintosh path.
CXString fileNameIn(std::string_view line) {
  PSSkipBlanks(line);
  // Without a colon, rfind gives npos, and npos + 1 is 0, so the whole line stays.
  // "Disk:Jobs:photo.C" becomes "photo.C".
  line.remove_prefix(line.rfind(':') + 1);
  return CXString(text::fromForeign(line)).trimmed();
}

/// "(Cyan) EPS Local photo.C"
void readPlateFile(std::string_view line, DcsComments& comments) {
  const std::string plate = PSGetString(line);
  PSSkipBlanks(line);
  if (!PSMatchPrefix(line, "EPS")) return;
  PSSkipBlanks(line);
  if (!PSMatchPrefix(line, "Local")) return;
  const auto named = std::ranges::find(kPlateNames, plate);
  // An ink outside the four has no slot and is dropped.
  if (named != std::end(kPlateNames)) comments.plates[named - std::begin(kPlateNames)] = fileNameIn(line);
}

void readComment(std::string_view line, DcsComments& comments) {
  if (PSMatchPrefix(line, "%%Title:")) {
    comments.title = fileNameIn(line);
  } else if (PSMatchPrefix(line, "%%PlateFile:")) {
    readPlateFile(line, comments);
  } else if (PSMatchPrefix(line, "%%") || PSMatchPrefix(line, "%LINO")) {
    // The "%%" is already consumed, so "%%MagentaPlate: photo.M" matches at index 1 and fills
    // plates[1].
    for (size_t plate = 0; plate < std::size(kPlateNames); ++plate) {
      if (PSMatchPrefix(line, std::string(kPlateNames[plate]) + "Plate:")) comments.plates[plate] = fileNameIn(line);
    }
  }
}

}  // namespace

std::optional<DcsComments> ReadDcsComments(IAssetAccess* asset) {
  const ErrorSilencer quiet;
  CInterfacePtr<IDataStream> stream;
  if (FAILED(asset->OpenDataStream(StreamMode::kRead, stream.out())) || !stream) return std::nullopt;
  CPSData reader(stream);
  std::string line;
  if (!reader.PSRewind() || !reader.PSGetLine(&line) || !line.starts_with("%!PS")) return std::nullopt;
  DcsComments comments;
  while (reader.PSGetLine(&line) && line.starts_with('%') && !line.starts_with("%%EndComments")) {
    readComment(line, comments);
  }
  return comments;
}

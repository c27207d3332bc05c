// Tells a file that has been edited from another one that has taken its place.
#pragma once

#include <array>
#include <cstdint>
#include <functional>
#include <optional>
#include <string>
#include <string_view>

#include "platform/com/interface_ptr.h"

struct IAssetTag;
struct IPixmap;

namespace cataloging {

/// Whether the two files are different photos, and not one that has been edited. Scans and many movies don't tell when
/// they were made. In doubt they are different, so that none is lost.
bool showAnother(const std::string& source, const std::string& copy, bool isSameFile);

/// As when only what stands beside the picture has changed. False for what can't be read.
bool holdSamePicture(const std::string& path, const std::string& otherPath);
/// The same for films and sounds, of which recorders make many of one length.
bool haveSameMiddle(const std::string& path, const std::string& otherPath);

/// Whether the source still has the very picture, or the pictures and sound, of its copy, whatever texts have been
/// written into it. Of raw photos, which can't be compared and are hardly edited, the exact moment tells.
bool holdsAllOf(const std::string& copy, const std::string& source);

/// Null for a record without one.
CInterfacePtr<IPixmap> thumbnailIn(IAssetTag* record);

/// A picture in 16 by 16 parts, upright and in its other positions.
using Shades = std::array<uint8_t, 16 * 16>;
using TurnedShades = std::array<Shades, 4>;
std::optional<TurnedShades> turnedShadesOf(IPixmap* picture);

/// Whether both thumbnails are of one picture, however it is turned. An edited one differs. Leaves, grass and grain
/// come out lighter or darker where a thumbnail was reduced from another format or size.
bool lookAlike(const TurnedShades& thumbnail, const TurnedShades& other, bool areReducedAlike = true);

/// Whether each pixel is the same, as after texts have been written into the file. In a thumbnail, this tells even of a
/// copy that a program has only saved anew.
bool areIdentical(IPixmap* thumbnail, IPixmap* other);
/// Equal for identical pictures. Empty for what can't be read.
std::string digestOf(IPixmap* picture);

/// Whether the other picture is certainly another one. An edited version shows at least half of the thumbnail's width
/// and height, or the whole in a frame, or has many of its parts at their places: it may be cropped, turned, mirrored,
/// straightened, in other colours, retouched or cut out. What stands on white may also be enlarged or moved there.
bool showNothingInCommon(IPixmap* thumbnail, IPixmap* other);

/// The same for pages of text, of which that doesn't tell: whether no part of one is at its place on the other, as it
/// would be after somebody has cleaned, straightened or trimmed it. Both are to be of one size. False for photos.
bool areOtherPages(IPixmap* thumbnail, IPixmap* other);

/// Whether the other picture is certainly the same photo in another light, as many of its parts are at their places.
/// Pages of text have some in common by chance.
bool showSamePhoto(IPixmap* thumbnail, IPixmap* other);

/// The same where nothing else vouches for that: most of its parts are at their places. Pictures of one program's
/// window have its tools in common.
bool isImproved(IPixmap* thumbnail, IPixmap* other);

/// Pages of text and bare walls look like others of their kind.
bool isTelling(const Shades& picture);
/// False also for those with a dark heading, and for all else that stands on white paper.
bool fillsPaper(const Shades& picture);
/// As the backs of old photos.
bool isBlank(const Shades& picture);

/// How much they differ in all, to tell which of some pictures that look alike is the other one's.
int differenceOf(IPixmap* thumbnail, IPixmap* other);

/// Whether they differ by no more than saving a thumbnail anew changes it, as when somebody has turned it. Upright, a
/// copy that was edited a little differs as much.
bool isSavedAnew(IPixmap* thumbnail, IPixmap* other, bool mayBeUpright = true);

/// The same where the thumbnails were reduced from another format or size, and many lines tell. Leaves, grass and grain
/// come out lighter or darker then.
bool isReducedAnew(IPixmap* thumbnail, IPixmap* other);

/// Whether the other picture is certainly the photo in the thumbnail, maybe turned or in another light. Pages of text
/// have much in common.
bool showsPhotoOf(IPixmap* thumbnail, IPixmap* other);

/// The ending of the name in one form: programs that rename photos may write "JPG" or "jpeg" as "jpg". One that really
/// differs may be that of a former version, which some programs keep beside the present one.
std::string endingOf(const std::string& path);

/// By their endings. Not everybody can open the photos of phones or cameras, and scans are large. So people convert
/// them, and delete the originals.
bool mayBeConverted(const std::string& original, const std::string& file);

/// Letters, tables and drawings, on which people go on working under the same name. Devices and other programs give the
/// same names to what they make, over and over.
bool isWorkedOn(std::string_view name);

/// What lies at the place of something that a record has read: maybe an edited version, certainly another picture, or a
/// longer or shorter sound.
enum class Successor : uint8_t { kMaybeSame, kOther, kLonger, kShorter };

/// Scanners and other devices give the names of a series anew once its files have been filed. Nobody edits most of them
/// beyond recognition at once, or cuts some sounds and lengthens others. Some of the places tell for all.
bool isSeriesReplaced(size_t places, const std::function<Successor(size_t place)>& successorAt);

/// False also for drawings and other pictures on which people go on working under the same name.
bool isPicture(const std::string& path);

}  // namespace cataloging

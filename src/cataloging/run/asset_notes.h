// Tells what people have entered in a record from what its asset has given it, so that an update replaces only the
// latter. The record keeps digests of what the asset gave: a value that matches its digest has not been changed since,
// whichever way records are changed. An empty field counts as untouched.
//
// The notes also say which filter has filled a field, or added a category for a keyword. When that filter finds nothing
// for it any more, it goes with the file's own text.
#pragma once

#include <functional>
#include <optional>
#include <span>
#include <vector>

#include "model/record/field_value.h"
#include "platform/com/guid.h"
#include "platform/com/interface_ptr.h"

class CCatalogerAssetTag;
struct CAppEnv;
struct IAssetAccess;
struct IAssetInformation;
struct IAssetTag;
struct ICatalog;

namespace cataloging {

/// How much people have said about an asset. Stars and categories select it, and keywords sort it.
enum class Description : uint8_t { kNone, kMarks, kKeywords, kTexts };

/// Covers the fields that users may edit, except relations and, but for the thumbnail, pictures. Of the other texts it
/// only knows which filter has filled them. What programs enter in fields that they have made for themselves, or read
/// in a scan, is no description, but goes with one. For the records of one catalog, whose field definitions it reads
/// when they are first needed.
class AssetNotes {
 public:
  struct Entry {
    GUID field;
    FieldValue value;
    Description description() const;
    bool operator==(const Entry&) const = default;
  };
  using Entries = std::vector<Entry>;

  /// The environment must outlive the object.
  AssetNotes(CAppEnv* env, ICatalog* catalog) : env_(env), catalog_(catalog) {}

  /// Has the record's next saves fail rather than replace what somebody enters from now on.
  void guard(IAssetTag* record);
  /// For a new record, once `tag` has filled it from its asset.
  bool take(IAssetTag* record, CCatalogerAssetTag& tag);
  /// For a new record that people or programs fill. Its dates would not tell, when all of that is done in one second.
  static bool takeNone(IAssetTag* record) { return write(record, {}); }
  /// Whether the record can tell what people have entered from what its asset has given it.
  static bool hasAny(IAssetTag* record);
  /// Notes whether somebody has chosen the record's thumbnail, so that it isn't the asset's any more. A record without
  /// notes takes none.
  static bool noteThumbnail(IAssetTag* record, bool isChosen);
  static bool hasChosenThumbnail(IAssetTag* record);
  /// Notes that the record has got what people had entered for an equal file. It gets that only once, as they may
  /// delete it again. A record without notes takes none.
  static bool noteInherited(IAssetTag* record);
  static bool hasInherited(IAssetTag* record);
  /// Notes that the date of the record's last change is that of a run, and when people had changed it before. A record
  /// without notes takes none.
  static bool noteChangeByRun(IAssetTag* record, uint32_t changedByPeople);
  /// 0 if it isn't known.
  static uint32_t lastChangeByPeople(IAssetTag* record);
  /// For a new record that has its notes, and then was filled from a metadata template: nobody has entered what that
  /// has changed. It stays until the asset gets another value.
  bool noteTemplate(IAssetTag* record);
  /// Whether that entry of the record is still as the template has given it. Former versions have not noted that.
  bool isOfTemplate(IAssetTag* record, const Entry& entry);
  /// What people have entered. In a record without notes that is everything, unless it has never been changed.
  Entries entriesOf(IAssetTag* record);
  /// What people have entered in the other record, beside the keywords that this one has from its own asset.
  Entries entriesFor(IAssetTag* record, IAssetTag* other);
  /// Gives the record the texts that the other one has, also from its asset, for fields in which it has nothing itself,
  /// unless somebody has deleted that from its own asset. Does not save. Without keywords, if these may be marks.
  /// Answers whether there were any.
  bool takeMissingTexts(IAssetTag* record, IAssetTag* other, bool takesKeywords);
  /// The most that any of them says. Somebody may also have chosen categories.
  static Description descriptionIn(const Entries& entries, bool hasCategories);
  /// What programs have entered where users may not, in fields of their own or as the text of a document.
  Entries entriesOfPrograms(IAssetTag* record);
  /// Whether neither a program nor its asset has given the record a value for that field of programs, and it has taken
  /// over none. The program may have emptied it again.
  bool mayTakeOfPrograms(IAssetTag* record, const GUID& field);
  /// Whether the other one may take anything that programs have entered in the record itself.
  bool hasMoreOfPrograms(IAssetTag* record, IAssetTag* other);
  /// Gives the record those of the other one that it may take. Without marks, it's the texts alone. Does not save.
  /// Answers whether there were any.
  bool takeEntriesOfPrograms(IAssetTag* record, IAssetTag* other, bool takesMarks = true);
  /// Whether the record is in the category since its asset has a keyword for that.
  bool isOfKeyword(IAssetTag* record, int32_t category) const;
  /// Those that somebody has emptied, though the asset had given a value.
  std::vector<GUID> emptiedFields(IAssetTag* record);
  /// Tells those that the asset had when the notes were taken, wherever their categories are now.
  static std::function<bool(const CXString& keyword)> knownKeywords(IAssetTag* record);
  /// Once `tag` has read the record's asset again: whether that has lost several texts at once, together with the place
  /// where programs keep them. Whoever deletes a text leaves that, or has deleted a single one.
  bool hasLostAllTexts(IAssetTag* record, const CCatalogerAssetTag& tag, const Entries& entries);
  /// The fields for which the asset may know better: those that have never had a value, and those with the value that
  /// it gave, if they hold no text or another program has changed the asset.
  std::vector<GUID> untouchedFields(IAssetTag* record, bool isChangedAsset);
  /// Those for which the asset has a value that neither the record nor its notes know.
  std::vector<GUID> fieldsOfOthers(IAssetTag* record, IAssetAccess* asset, std::span<const uint8_t> catalogReference);
  /// After `tag` has updated the record: empties what the asset has no more, takes the notes anew, then puts back what
  /// people had entered. The fields `emptied` stay so where the asset has nothing new for them. Keywords that others
  /// have added to the asset, or taken out of it, join those that people had entered, or leave them. If it
  /// `isOnlyCopy`, the record keeps the texts that the asset has lost.
  bool keep(IAssetTag* record, CCatalogerAssetTag& tag, Entries entries, std::span<const GUID> emptied,
            bool isOnlyCopy = false);
  /// After the record's values, but for those of the fields `leftOut`, have been written into its asset. Stores the
  /// notes of what the asset gives from now on.
  bool takeAgain(IAssetTag* record, IAssetAccess* asset, std::span<const uint8_t> catalogReference,
                 std::span<const GUID> leftOut);

 private:
  using Digest = int64_t;
  struct Field {
    int32_t id;
    GUID uid;
    uint32_t key;  ///< Under which the notes keep who has filled it.
    FieldValue empty;
    bool joinsTexts = false;   ///< Of several fields of the asset.
    bool isOfProgram = false;  ///< Rather than of the asset.
  };

  struct Reading {
    CInterfacePtr<IAssetTag> record;
    CInterfacePtr<CCatalogerAssetTag> tag;
    std::vector<Digest> places;  ///< As `followOtherTexts` answers them.
  };

  Reading readAsset(IAssetTag* record, IAssetAccess* asset, std::span<const uint8_t> catalogReference);
  static Digest digestOf(const Field& field, const FieldValue& value);
  Digest digestOf(const Entry& entry);
  static std::vector<Digest> notesOfPreset(const Field& field, const std::optional<FieldValue>& value,
                                           std::span<const Digest> notes);
  static std::optional<std::vector<Digest>> read(IAssetTag* record);
  static bool write(IAssetTag* record, std::vector<Digest> notes);
  static bool replace(IAssetTag* record, std::vector<Digest> notes);
  void keepCategories(IAssetTag* record, CCatalogerAssetTag& tag, std::span<const Digest> former,
                      std::vector<Digest>& notes, bool isOnlyCopy = false);
  /// An asset may keep a text at two places, as photos do in XMP and IPTC, of which some programs change only one. If
  /// both have once agreed, or one was empty, the record gets the newest text, wherever that is. Answers the notes
  /// about that.
  std::vector<Digest> followOtherTexts(IAssetTag* record, CCatalogerAssetTag& tag, std::span<const Digest> former);
  /// Keywords that are new at either place join the others.
  static std::vector<Digest> joinOtherKeywords(IAssetTag* record, CCatalogerAssetTag& tag,
                                               std::span<const Digest> former);
  /// Notes which filter has filled each field that people can't change, and empties texts that the asset has no more.
  bool followOtherFields(IAssetTag* record, CCatalogerAssetTag& tag, std::span<const Digest> former,
                         std::vector<Digest>& notes);
  const std::vector<Field>& fields();
  bool isOfField(uint32_t key);

  CAppEnv* const env_;
  ICatalog* const catalog_;
  std::optional<std::vector<Field>> fields_;
  std::vector<Field> otherFields_;  ///< Texts that people can't change, and what programs enter.
};

}  // namespace cataloging

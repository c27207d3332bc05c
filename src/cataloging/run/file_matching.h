// Which files the records of a folder mean, once these no longer lie there as they were read: people rename, move, edit
// and replace them, and programs number or export them anew.
//
// Records that have lost their files are paired with the files that no record knows, by the strongest mark first:
//  1. the very file on its disk that the record has read, and under another name whatever was written into it since.
//     Where a program has only put it aside as a backup, what that has saved anew comes first, wherever it lies now.
//     All files of a folder that was renamed keep their records, whatever has come to its former place. Copies there
//     get the same captions. Where somebody updates these first, they keep the records, and the originals get that;
//  2. at the record's place, a photo of its moment, or a file with its picture. Written pages look alike, so the very
//     same picture under the name of another one of its series tells better;
//  3. anywhere, a file that holds what the record has read, if possible with its time, or one in the very state where
//     contents don't tell, as in records of former versions. Of an older catalog from another system, also by its name
//     and the clock of that time;
//  4. in its folder, a photo of its moment, maybe by a clock that was corrected for most of them. A burst has several
//     in one second, so one under another name also needs the picture or the fraction of the second, unless people have
//     given it that name, and the catalog knows no other photo of that moment. Where the original then turns up in
//     another folder, as on another disk, that gets the same captions. Where moments don't tell, one with its picture
//     that has got the name of another one of its series, or was converted from it. Where the original has been put
//     aside, it keeps the record, and what was converted gets the same captions;
//  5. at its place, what may be a new version, unless the record's own file lies in a folder around, or the picture or
//     sound is certainly another one, as are most of its series.
// Before these comes what lies under its name where other files of its folder have gone, in a state that nobody knows.
// Elsewhere, a photo of its name and moment may be an edited or smaller copy, so it gets a record of its own, with the
// same captions if that one has gone from a folder that wasn't renamed, or if it has come with that one's folder from a
// disk that isn't here. What was converted without its moment gets them if it certainly has the picture. But where a
// photo's thumbnail has the very same pixels as that of one that has gone, it has only got other texts. One of another
// moment has got another date, if its folder has gone, and another one has all of the names. What was edited, renamed
// and filed at once gets the same captions, too, once the run has found that the photo of its moment and picture has
// gone.
// Programs save an edited document as a new file. If somebody has filed it since, or made its name longer or shorter,
// it gets the same captions by that and by what it says of how it was begun. Others that were made from a copy say the
// same, but were written at their places. Pictures without a date tell by what they show. Songs that only got titles
// and documents that were only signed also tell where that was done after they had been filed.
// Where the next document or picture has got the name of an edited one that was filed, the record goes with that. Where
// it has gone to a copy, an edited photo that was filed or renamed gets the same captions.
// A record that is left waits for its file under `waitingPlace`, and a file that is left gets a new record. So does
// what has come to the place of a file that a run had found missing, unless it proves to be that one by marks 1 to 4.
// Where nobody can tell a new version from another file, the record stays at its place, and a copy of what it had read
// gets a new one with the same captions if it turns up in the same run or before. So does a copy of what lies on a disk
// that isn't here, which may have been given away, or of what has gone to a folder that isn't cataloged. And so does
// what somebody has packed into an archive, or unpacked from one, if it has gone from there, and what has come from one
// archive into another. A copy that was cataloged beside its original gets them once that has gone, or its disk is
// away, unless somebody has described it, or another copy.
// Archives and documents find what lies in them by its contents. Where others have got the names of pictures there,
// mark 5 tells.
#pragma once

#include <cstdint>
#include <deque>
#include <functional>
#include <map>
#include <memory>
#include <optional>
#include <set>
#include <span>
#include <string>
#include <string_view>
#include <tuple>
#include <vector>

#include "base/text/cxstring.h"
#include "cataloging/run/files_around.h"
#include "cataloging/run/met_asset.h"
#include "cataloging/run/other_photo.h"
#include "interfaces/assets/asset_access.h"
#include "interfaces/catalog/asset_tag.h"
#include "interfaces/fields/built_in_fields.h"
#include "operations/query/query_values.h"
#include "platform/com/interface_ptr.h"
#include "platform/system/file_system.h"

class CCataloger;
struct SelectedRecord;

namespace cataloging {

enum class Description : uint8_t;

/// When a run should catalog a file that has no record.
enum class Turn : uint8_t {
  kAtOnce,
  kInRenamedFolder,  ///< One of the last ones, where the run has found the very files of others from its folder.
  kAfterOriginals,   ///< A copy of a file that has gone from its place. That may lie elsewhere, and keeps its record.
  kAfterOthers,      ///< The same in a folder of another name that lacks others. On a new disk, all are copies.
  kWithFolder,       ///< A photo with other texts, maybe, than one that has gone. What has these still comes first.
  kWithNewFolder,    ///< The same in a folder that is younger than the record, as is a copy of the renamed one.
  kLast,             ///< The same where the others of its folder aren't here, as in a copy of the best ones.
  kInBackup,         ///< The same in a folder that has them all, although some still lie in their places.
  kPutAside,         ///< What a program has left of a file that it saved anew. That keeps its record, wherever it lies.
};

class FileMatching {
 public:
  explicit FileMatching(CCataloger& cataloger) : cataloger_(cataloger) {}

  /// For a file that has no record, or one that doesn't know its present state. Answers whether records have come to
  /// their files, so that this one may have others now.
  bool follow(IAssetAccess* file, bool hasRecord);
  /// `state` is the one that the run has just found the file in.
  Turn turnOf(IAssetAccess* file, const CXString& state);
  /// For a file that has no record by its numbers: those out of an older catalog that lead to it all the same.
  std::vector<int32_t> recordsLeadingTo(IAssetAccess* file);
  /// The same once the run has met all files.
  Turn turnAfterAll(IAssetAccess* file, Turn turn) const;
  /// For a record that is to be updated from the file at its place. Answers whether that is another one's.
  bool isOfOther(IAssetTag* record, IAssetAccess* file, const CXString& state);
  /// The same where that is certain, without leading any record elsewhere.
  bool isOtherFile(IAssetTag* record, IAssetAccess* file);
  /// For a missing file in whose place somebody has shown this one. An edited version is none, nor is a copy.
  bool isPlainlyOther(IAssetTag* record, const std::string& shown);
  /// Whether nothing but texts may have been written into the picture that the record has read.
  bool hasSamePicture(int32_t id, const std::string& path) const;
  /// Whether the file at the path certainly shows the photo that the record has read in a copy, maybe edited a little,
  /// or plays its film or sound.
  bool holdsShownOf(int32_t id, const std::string& copy, const std::string& path) const;
  /// Gives the record the thumbnail that it would read in the file, where its own one differs only by how it was made.
  void drawAnew(IAssetTag* record, IAssetAccess* file) const;
  /// Comes before the record is updated from what lies at the path, which may be another file by now.
  void noteFormerContents(IAssetTag* record, const std::string& path);
  /// For a new record: one whose file held the same, and lies on a disk that isn't here, as when somebody has copied
  /// all to a new one, or in a folder that isn't cataloged. Or one that has just left this place with its folder. Or
  /// one whose own file was written at its place and had the same time, but holds something else now. Nobody can tell
  /// whether that was edited, or has come after this one was put aside. Or one whose photo has gone, where this is an
  /// edited version.
  CInterfacePtr<IAssetTag> describedAs(IAssetTag* record);
  /// For a new record: that of the same file before somebody packed it into an archive, or unpacked it from one, and
  /// deleted it there. The same for what comes from another archive, such as the former version under another name.
  /// Null if there is none.
  CInterfacePtr<IAssetTag> describedBeforePacking(IAssetTag* record, IAssetAccess* asset) const;
  /// For a new record that has been saved. Its photo may be one that the run finds gone from its place.
  void noteAdded(IAssetTag* record);
  /// Those of the assets beside which another record, which somebody has described, knows one of their size that has
  /// gone, or lies on a disk that isn't here.
  std::vector<int32_t> besideGone(std::vector<MetAsset> met,
                                  const std::function<bool(IAssetTag* record)>& isDescribed) const;
  /// The records of other files that hold the same as the record's one did. None where there are many.
  std::vector<int32_t> copiesOf(IAssetTag* record);
  /// Those that have read the record's very file elsewhere, whatever has been written into it since.
  std::vector<int32_t> recordsOfSameFile(IAssetTag* record);
  /// For a record out of an older catalog, whose program has run on another system: its file, if that has come here and
  /// has a record already. Null if there is none.
  CInterfacePtr<IAssetAccess> fileFromOtherSystem(IAssetTag* record);
  /// The records of what asset actions have made of the record's file.
  std::vector<int32_t> resultsOf(IAssetTag* record) const;
  /// Records that are about to be deleted. Some may have to stay, so they get texts like others, but nobody relies on
  /// them.
  void leaveOut(std::set<int32_t> doomed) { doomed_ = std::move(doomed); }
  bool isLeftOut(int32_t recordID) const { return doomed_.contains(recordID); }
  /// Those of the files that have the name and size of the record's one, if that lies in an archive, or else of what
  /// has them in one. None where there are many.
  std::vector<int32_t> mayBePackedOrUnpackedFrom(IAssetTag* record) const;
  /// For a record that nobody has described: that of an equal file which has gone, or lies on a disk that isn't here,
  /// if somebody had described that, and no other copy of it as much. It's the one that would have come to the file if
  /// that were new. Null if there is none.
  CInterfacePtr<IAssetTag> describedOriginalOf(IAssetTag* record,
                                               const std::function<Description(IAssetTag* record)>& descriptionOf);
  /// For a folder all of whose files the run has met.
  void addWalked(IAssetAccess* folder);
  /// Comes once the run has met all files: notes which records have lost theirs from such folders, and takes those that
  /// have gone elsewhere out of the categories that have followed a renamed folder.
  void noteGone();
  /// What asset actions have made of those: the records of the results, each with that of its source.
  const std::map<int32_t, int32_t>& madeOfGone() const { return madeOfGone_; }
  /// Where the document lies now that the record's one was copied from, if this other one has come to its place. Null
  /// if nobody can tell that from a new version.
  CInterfacePtr<IAssetAccess> findReplaced(int32_t record, IAssetAccess* present, const std::string& identity);
  /// For a record whose copy in the central folder isn't in its place. Answers whether somebody has moved or renamed it
  /// there, so that the record has followed it.
  bool followCopy(int32_t recordID);
  /// Null if there is none.
  CInterfacePtr<IAssetAccess> fileAt(const std::string& path) const;

 private:
  /// Whose files the run has found in others.
  struct FormerFolder {
    int32_t category = 0;
    std::string identity{};  ///< Of the folder that it stands for, whatever has come to its place.
    bool hasFollowed = false;
    bool isNamedByPeople = false;                           ///< The folder may get that name, too.
    std::map<std::string, std::vector<int32_t>> records{};  ///< By the folders of their files.
  };
  struct Marks {
    std::string path;
    std::string state;       ///< Time and size.
    std::string series;      ///< What the names of a series have in common.
    std::string moment{};    ///< When a photo was taken. Empty for what doesn't tell.
    std::string identity{};  ///< What tells the file from all others on its disk. Empty where that doesn't.
    std::string contents{};  ///< A mark of what the file holds. Empty where that isn't known.
    std::string version{};   ///< The same, or the state where no contents tell.
    std::optional<std::optional<TurnedShades>> picture{};
    std::optional<std::string> pixels{};  ///< A mark of them. Empty where there are none.
    std::string optimizedPixels{};        ///< Of a file whose thumbnail people would have had optimized.
    uint32_t longestEdge = 0;             ///< Of the thumbnail with these pixels.
  };
  /// What records have read.
  struct Known : Marks {
    std::vector<int32_t> records;
    bool isWaiting;  ///< Since another file has taken the place.
    bool isReplaced = false;
    bool isRedated = false;    ///< On a removable medium, which doesn't tell it from the next one of its name any more.
    bool isRespelled = false;  ///< The case or the accents of its path have changed, which still leads there.
    bool isDescribed = false;  ///< In the record of another version of its photo.
    std::string now{};
    std::string disk{};  ///< Empty for a fixed one of this computer. Others may come to the same place in turn.

    std::string folder() const { return disk + ':' + platform::parentPath(path); }
  };
  struct Present : Marks {
    bool isOfExactTime;           ///< And not of a whole second, as many files are.
    bool isOfSharedTime = false;  ///< And size, with others that hold something else.
    bool isRead = false;
    bool isMarked = false;
    bool isTaken = false;
    bool isCopy = false;
    /// Those that have read files in the same state, which are still there.
    std::vector<Known> copied{};
  };
  /// The file that is about to be followed, and who has read it, so that neither is looked for twice.
  struct Next {
    Present file;
    std::vector<Known> readers;
  };
  struct Added {
    int32_t record;
    std::optional<Present> file{};  ///< Once it has been compared, as its picture is read only once.
  };
  struct Folder {
    std::vector<Known> lost;
    /// Files that lie there as their records have read them, with their moments.
    std::map<std::string, std::string> unchanged;
    /// The folders, as records name them, from which somebody has moved files here, and whether these are most of them.
    std::map<CXString, bool> origins{};
    /// The one of them that is this very folder, as its number tells. An empty one may have got its former path.
    std::optional<CXString> former{};
    /// Since none of the files tells that. Somebody has worked on all, or has emptied the folder for the next ones.
    bool isToldByNumber = false;
    /// Of the files, if there are origins: their sizes, and their times.
    std::multiset<std::pair<std::string, std::string>> states{};
    std::set<std::string> identities{};

    /// Whether one of the files is in that state, maybe on a disk with coarser times.
    bool holds(const std::string& state) const;
    /// Whether one of the files seems to be that of a record from the origin, under whatever name. In this very folder,
    /// only its number tells it from a copy that somebody has made before he worked on it.
    bool hasFileOf(const Known& known, const CXString& origin) const {
      return origin == former && !known.identity.empty() ? identities.contains(known.identity) : holds(known.state);
    }
  };
  using FolderOnDisk = std::pair<std::string, platform::FileStatus>;
  using Spellings = std::multimap<std::string, std::string>;  ///< Names as they are now, by what they have in common.
  using ByMark = std::set<std::pair<std::string, int32_t>>;
  using Values = std::vector<std::pair<GUID, ConditionValue>>;
  class Pairs;
  static constexpr double kMostGrowth = 1.2;  ///< Of a sound that somebody has edited.

  // file_marks.cpp
  static std::string stateOf(IAssetInformation* record);
  static std::string_view sizeTextIn(std::string_view state);
  CInterfacePtr<IAssetTag> read(IAssetAccess* file, bool withPicture) const;
  CInterfacePtr<IAssetTag> readLike(uint32_t longestEdge, const std::string& path) const;
  std::optional<Known> marksOf(IAssetTag* record) const;
  std::optional<Present> marksOf(const std::string& path) const;
  static Present marksOf(const std::string& path, const platform::FileStatus& status, const CXString& state);
  static const std::string& momentOf(Present& file);
  static const std::string& contentsOf(Present& file);
  static std::optional<bool> holdsSame(const Marks& known, Present& file);
  static void compareContents(std::vector<Known>& lost, std::vector<Present>& files);
  CInterfacePtr<IPixmap> pictureOf(const std::string& path) const;
  std::optional<bool> looksAlike(Known& known, Present& file) const;
  bool haveSamePixels(Known& known, Present& file) const;
  static bool haveSamePicture(IAssetTag* record, IAssetTag* other);
  static bool isSeenOverNetwork(const Marks& known, const Marks& file);
  static bool areOneFile(const Marks& known, const Marks& file) {
    return !known.identity.empty() && (known.identity == file.identity || isSeenOverNetwork(known, file));
  }
  bool isWrittenSinceCataloging(const Known& known, Present& file) const;
  bool isSameRedated(Known& known, Present& file, bool mayBeSavedAnew = false) const;
  bool isSavedIn(Known& known, Present& file) const;
  bool hasTurnedPicture(const Known& known, const Present& photo) const;
  bool isPlayedIn(const Known& known, const Present& file) const;
  bool isPlayedIn(IAssetTag* record, IAssetTag* reading) const;
  bool isOtherPhoto(Known& known, Present& file) const;
  bool isNamedByPeople(const Known& original, const Marks& photo, bool isNumberedAnew = false);
  bool hasNothingOf(Known& known, Present& file) const;
  bool showsOther(Known& known, Present& file) const;
  bool showsOtherScan(Known& known, Present& file) const;
  bool showsOtherPage(Known& known, Present& file) const;
  bool mayBeNext(Known& known, Present& file) const;
  CInterfacePtr<IAssetTag> readMember(IAssetTag* record, IAssetAccess* member) const;
  bool isOtherMember(IAssetTag* record, IAssetAccess* member);
  bool isInReplacedSeries(IAssetTag* record);
  double growthOf(const Known& known, const Present& file) const;
  bool isNextSound(const Known& known, Present& file) const;
  static bool isSameUnchanged(const Marks& known, const Marks& present);
  bool isCurrent(IAssetTag* record, const std::string& path) const;
  bool mayHaveLostFile(IAssetTag* record, const Known& known) const;
  bool hasLostPlace(IAssetTag* record, const Known& known) const;
  static bool hasLeftFolderHere(const Known& known, const Present& present);
  bool hasLostFile(Known& known, const Present& present);
  bool hasLeftPlace(Known& known);
  int64_t timeOfCataloging(const Known& known, const GUID& field) const;
  bool isOlder(const std::string& path, const Known& known, const GUID& field = record_field_uid::kRecordCreated) const;
  bool isFromOtherDisk(const Known& known, const std::string& folder) const;
  bool isOriginal(const Known& known, const std::string& path) const;
  static bool isYounger(const Known& known, const Present& file);
  bool isNewVersion(Known& former, const Known& unfinished, Present& file) const;
  bool isHardlyFileOf(Known known, Present& there) const;
  bool hasNextFromElsewhere(const Known& known) const;
  bool showsSuccessorOfOriginal(const Known& known);
  bool isSynchronised(const Known& known, const std::string& path) const;
  bool isOwnFile(const Known& known, const std::string& path) const;
  std::vector<FolderOnDisk>& foldersIn(const std::string& folder);
  std::string renamedFolderOf(const Known& known);
  std::string findNear(const Known& known) const;
  std::string findFiled(const Known& known) const;
  FilesAround& filesAround(const std::string& folder);
  bool isThrownAway(const Known& known, const std::string& path) const;
  std::string findPutAside(const Known& known, bool orSynchronised = true, bool orRenamed = false);
  bool liesElsewhere(const Known& known, const Present& file);

  // file_records.cpp
  static std::vector<Known> united(std::vector<Known> all);
  CInterfacePtr<IQuery> queryFor(const Values& values, QueryOperator op = QueryOperator::kEqual) const;
  bool allInFolder(const std::string& folder, const CXString& names,
                   const std::function<bool(IAssetTag* record)>& visit, std::span<const GUID> fields) const;
  bool allAtTopOf(const CXString& volume, const std::function<bool(IAssetTag* record)>& visit,
                  std::span<const GUID> fields) const;
  bool allBeside(IAssetAccess* file, const std::function<bool(IAssetTag* record)>& visit,
                 std::span<const GUID> fields) const;
  bool allBeside(const Known& known, const std::function<bool(const Known& other)>& visit) const;
  Folder recordsIn(const std::string& folder, IAssetAccess* file);
  void followSpelling(IAssetTag* record, Known& known, const std::string& folder, const Spellings& names) const;
  void stayInRenamedFolder(std::vector<Known>& records);
  std::string filedPlaceOf(const std::string& folder, const std::vector<Known>& records);
  bool isSuccessorOfGone(const Known& known, const std::string& path);
  void leavePlaces(std::vector<Known>& lost);
  void noteGoneFrom(IAssetAccess* folder);
  bool hasNeighbour(const Known& known, const Marks& photo);
  const ByMark& photosOf(const GUID& field, int64_t time);
  std::string versionMarkOf(IAssetTag* record) const;
  void noteFiled(IAssetTag* record, const Known& gone);
  void noteFiledOfOthers();
  void describeFiled();
  bool describeFiled(Known& known, std::vector<Added>& added, bool areSame);
  void noteFiledFrom(int32_t category, const std::string& folder);
  void noteFiledFromFoldersIn(int32_t category, const std::string& folder);
  void leaveRenamedFolder(const std::string& path, const FormerFolder& former) const;
  void keepExchanged(std::vector<Known>& all, Folder& folder);
  std::vector<Known> ownersOfFileAt(const Known& known);
  bool addsNothingTo(const Known& known, const Known& other) const;
  bool isDescribedAfter(const Known& known, const Known& other) const;
  std::optional<std::vector<Known>> recordsWith(const Values& values, QueryOperator op = QueryOperator::kEqual) const;
  std::vector<Known> recordsUnlessCommon(const std::string& mark, const Values& values) const;
  std::vector<Known> recordsOfNameAndSize(const Present& file) const;
  std::vector<Known> recordsOfTimeAndSize(const Present& file) const;
  static bool isOfCoarserTime(const Marks& file, const Marks& known);
  static bool areOfOneTime(const Marks& file, const Marks& known);
  static bool hasUnknownContents(const ByMark& records);
  static bool isOfOtherSystem(std::string_view path);
  bool isSelectedFromDiskAway(const Known& known, const Present& present) const;
  bool isPhotoFromOtherSystem(Known& known, Present& photo) const;
  bool hasComeFromOtherSystem(Known& known, Present& file, const platform::FileStatus& status) const;
  std::vector<Known> recordsFromOtherSystem(Present& file);
  void leaveOthersOfOneTime(std::vector<Known>& readers, Present& file, bool areMany);
  std::vector<Known> readersOf(Present& file);
  const ByMark& recordsOfSize(const Present& file);
  bool isOnlyOne(const Present& file, int32_t recordID);
  std::vector<Known> recordsOfFormerContents(Present& file) const;
  std::vector<Known> recordsOfContents(Present& file);
  std::vector<Known> recordsOfSameFile(const Present& file);
  std::vector<Known> recordsOfSameFile(const Marks& file, int64_t created);
  bool hasBetterCopy(const Known& original, Present& copy, const std::function<bool(const Known&)>& saysAsMuch);
  std::vector<Known> recordsAmong(const ByMark& records, const std::string& mark, std::string Marks::*kind) const;
  bool isWrittenAtPlace(const Known& known) const;
  bool isOnDiskAway(IAssetTag* record) const;
  bool isOnDiskAway(const Known& known) const;
  bool isPutAside(const Known& known, const Present& copy);
  bool hasLeft(IAssetTag* record) const;
  static int countCommonNames(std::string_view path, std::string_view other);
  void noteLeftFolders(const std::string& name);
  std::string formerIdentityOf(const std::string& folder) const;
  std::optional<Known> originOfRenamed(const std::string& path);
  void findOrigins(const std::string& path, Folder& folder, const std::optional<Known>& renamed);
  bool holdsMostOf(const CXString& origin, const Folder& folder) const;
  std::vector<Known> namesakesIn(const CXString& origin, const std::string& path) const;
  std::vector<Known> readersIn(const CXString& origin, Present& file);
  std::vector<Known> namesakesThatHaveGone(Present& photo);
  std::string markAmongMany(IAssetTag* record) const;
  std::vector<Known> recordsAmongMany(const std::string& name, const std::string& mark);
  std::vector<Known> recordsOfStem(const std::string& path, const std::string& mark);
  std::vector<Known> recordsNamedLike(Present& photo);
  std::vector<Known> originalsSavedAs(Present& picture);
  void leaveDisksAway(std::vector<Known>& originals) const;
  bool isSavedOrFiledAs(Known& known, Present& picture) const;
  bool showsImproved(const Known& known, const std::string& path) const;
  bool isVersionOf(Known& known, Present& photo) const;
  std::vector<Known> editedOriginalsOf(Present& photo);
  std::vector<Known> editedDocumentsOf(IAssetTag* record, Present& file);
  std::string originIn(const std::string& path) const;
  std::string findFiledBeforeNext(Known& known, Present& there);
  bool mayBeFiledBeforeNext(const Present& file);
  bool isSharedForm(const Known& known, Present& copy);
  CInterfacePtr<IAssetTag> leftToCopyOf(Present& file);
  std::optional<Known> formerlyAtPlaceOf(const Present& file);
  const std::string& formerPathOf(const Known& known) const;
  bool isAtCopyOf(const Known& known, const Marks& photo) const;
  bool isFolderGone(const Known& known);
  bool doesFolderKeepFiles(const Known& known);
  bool haveAllGoneTo(const std::string& folder, const Known& known, bool orMost = false, int fewest = 0);
  bool hasComeWithFolder(const Known& known, const std::string& path);
  bool hasComeWithDisk(const Known& known, IAssetTag* copy, const std::string& path);

  // file_matching.cpp
  void addReaders(std::vector<Known>& lost, Present& file, std::vector<Known> readers);
  static bool isFiled(const Folder& folder, Present& file);
  static void give(Folder& folder, Known& known, Present& file);
  void addMovedWithOthers(Folder& folder, Present& file);
  void addWrittenInto(Folder& folder, Present& file);
  std::optional<std::vector<int32_t>> recordsAt(const std::string& path) const;
  bool mayChange(const std::vector<int32_t>& records) const;
  bool lead(const std::string& folder);
  FormerFolder& formerFolder(const std::string& path);
  void followInnerFolders(const SelectedRecord& record, int32_t category, const std::string& from,
                          const std::string& to);
  void followRenamedFolder(const SelectedRecord& record, const std::string& folder);
  bool leaveFormerPlaceOf(const std::string& folder, const std::optional<Known>& renamed);
  static std::string firstFileIn(const std::string& folder);
  std::string formerPlaceOf(const std::string& folder) const;
  std::string renamedPlaceOf(const std::string& folder);
  std::string sisterOf(const std::string& folder, const std::string& identity);
  const std::map<std::string, std::string>& missingFoldersIn(const std::string& outside);
  void followFolderTo(const std::string& folder);
  bool hasLeftWithFolder(const std::string& from, const std::string& to);
  void leadTo(int32_t id, const std::string& from, const std::string& to);
  bool leaveToOther(IAssetTag* record, const std::string& place) const;

  CCataloger& cataloger_;
  std::vector<CInterfacePtr<IAssetAccess>> walked_;
  std::map<int32_t, int32_t> madeOfGone_;
  std::map<std::string, Folder> folders_;
  /// Records that stay as they are, since the user may not change all that have lost their files.
  std::set<int32_t> leftAlone_;
  std::set<int32_t> doomed_;
  /// For the folders that were asked for last. People sort the photos of several cameras into one folder, where they
  /// come in turn.
  std::deque<FilesAround> filesAround_;
  /// How many may still be searched that are neither in such a folder nor beside it. Each may take a slow drive some
  /// milliseconds.
  int32_t furtherFolders_ = 5'000;
  /// Folders to which records have followed their very files from others.
  std::set<std::string> movedTo_;
  /// The same to copies of these.
  std::set<std::string> copiedTo_;
  /// Records that have gone to copies of their files, by the former names of these. The files may also lie elsewhere,
  /// with other texts.
  std::multimap<std::string, int32_t> atCopiesByName_;
  struct FormerPlace {
    std::string path;
    std::string folder;  ///< The identity of the folder.
  };
  std::map<int32_t, FormerPlace> atCopies_;  ///< With the places of the originals.
  std::set<int32_t> displaced_;              ///< Records whose places other files have taken in this run.
  /// By their paths.
  std::map<std::string, FormerFolder> formerFolders_;
  /// With a category, by the folders around them. Their paths, by their identities.
  std::map<std::string, std::map<std::string, std::string>> missingFolders_;
  /// Whether the folders have gone. A slow drive would take long to tell with each new photo.
  std::map<std::string, bool> goneFolders_;
  /// Whether some files still lie there.
  std::map<std::string, bool> folderKeepsFiles_;
  /// By the folders around them. A backup that was copied back has many.
  std::map<std::string, std::vector<FolderOnDisk>> foldersIn_;
  /// How many of these may still be asked in vain for a file of a renamed one.
  int32_t leftToAsk_ = 10'000;
  /// By folders that have gone, and by other folders: how many files of the former names these have, if that's
  /// all, or most. -1 if not.
  std::map<std::tuple<std::string, std::string, bool>, int> renamed_;
  /// By the former folder and the present one.
  std::map<std::pair<std::string, std::string>, bool> comeWithDisk_;
  /// Photos with the names and moments of others that have gone, and whether their folder may be the renamed one. It is
  /// older than the records also where all has come back from another computer, but then it only has copies.
  std::map<std::string, bool> mayBeEdited_;
  /// The photos that have got new records, by what all versions of each have in common.
  std::map<std::string, std::vector<Added>> added_;
  std::set<int32_t> new_;  ///< All records of theirs.
  /// Those that have the same in common and have gone, as they may be these.
  std::map<std::string, std::vector<Known>> filed_;
  /// How many files have numbers that no record knows.
  int unknownNumbers_ = 0;
  /// Names and sizes, or contents, of too many files to tell, which would take longer to ask for with each of them.
  mutable std::set<std::string> common_;
  std::map<std::string, bool> haveNext_;  ///< By names, whether a file of these has been replaced.
  /// By their identities, a record from each of the folders that have left their places. Those that were found by names
  /// which many files have.
  std::map<std::string, Known> leftFolders_;
  std::set<std::string> askedFolders_;
  std::set<std::string> askedNames_;
  /// By the beginnings of such names, the records by what tells these files apart.
  std::map<std::string, ByMark> amongMany_;
  /// By the second in which files came to their disk, their records by what tells these files apart.
  std::map<int64_t, ByMark> bornTogether_;
  std::map<std::string, ByMark> namesakes_;  ///< The same by the names of files.
  /// By the second in which records were made, or else files written: the records by the moments of their photos.
  std::map<std::pair<bool, int64_t>, ByMark> photosOf_;
  /// By the sizes of files, their records by what these hold.
  std::map<std::string, ByMark> ofSize_;
  /// By the paths of converted files, the records of their originals, which have been put aside.
  std::map<std::string, int32_t> convertedFrom_;
  /// What records had read that have been updated in this run, by what the files held.
  std::map<std::string, Known> updated_;
  /// Of what has changed in archives and documents: whether others have got the names of most there.
  std::map<int32_t, bool> replacedMembers_;
  /// By the places that records have left with their folders, the first of them.
  std::map<std::string, int32_t> left_;
  std::unique_ptr<Next> next_;
};

}  // namespace cataloging

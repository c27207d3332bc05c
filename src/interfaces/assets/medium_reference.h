// Tells whether a reference still describes the disk that holds its file.
#pragma once

#include <string>

#include "base/text/cxstring.h"
#include "platform/com/unknown.h"
#include "platform/media/photo_moment.h"

/// How the file store reports a file that may still lie on a disk or network folder that is not there now.
inline constexpr int32_t kDiskAwayError = 2022;
/// The same of a file that can't be asked for: its folder is closed to this account, or a drive has lost its
/// connection.
inline constexpr int32_t kOutOfReachError = 2023;

/// Answered by the references of the file store.
struct IMediumReference : IUnknown {
  static constexpr IID kIID = "8E3D1F52-06AB-4C7D-B9E4-2F7A50C81D36"_guid;

  /// Whether a new reference to the file at the path would name the same disk, and the same time of the file on it, in
  /// a catalog that several computers use (`isShared`) or one. False also for a file whose names have their accents
  /// apart now, or no longer.
  virtual HRESULT DescribesMediumOf(const CXString& path, bool isShared, bool* same) = 0;
  /// For a catalog: names the fixed disk or the network drive too. Another one may have another file at the same path.
  /// What the former reference knows of a file that was only moved since isn't read again.
  virtual HRESULT NameDisk(bool isShared, IMediumReference* former = nullptr) = 0;
  /// For a reference that comes out of another catalog. That may have been on another computer, which has other files
  /// at the same places of its fixed disks. S_FALSE when nothing has changed, as where the very file lies here.
  virtual HRESULT TakeOver(bool isShared) = 0;
  /// For a new reference to the file of the former one, which another computer may share: keeps where that has the
  /// file. Once it is shared no more, nothing else leads there. S_FALSE where there is nothing to keep.
  virtual HRESULT KeepOwnersPlace(IMediumReference* former) = 0;
  /// Whether the photo at the path was taken at another moment than the one for which the reference was made. False if
  /// either doesn't tell, and for movies, which get a new moment each time somebody exports them.
  virtual HRESULT IsOfOtherMoment(const CXString& path, media::Clocks clocks, bool* isOther) = 0;
  /// The moment for which the reference was made. Empty where the file didn't tell.
  virtual HRESULT GetMoment(std::string* moment) = 0;
  /// How the document was begun for which the reference was made, which edited versions and copies have in common.
  /// Empty where the file didn't tell.
  virtual HRESULT GetOrigin(std::string* origin) = 0;
  /// What tells the file for which the reference was made from all others on its disk, wherever that has moved since,
  /// and whatever was written into it. Empty where the disk didn't tell.
  virtual HRESULT GetIdentity(std::string* identity) = 0;
  /// A mark of what the file held for which the reference was made, behind the seconds and nanoseconds of the time at
  /// which that was written. Empty in references of former versions.
  virtual HRESULT GetContents(std::string* contents) = 0;
  /// The same in a reference of a former version that has read only parts of the file. Others of its size may share it.
  virtual HRESULT GetFormerContents(std::string* contents) = 0;
  /// S_FALSE where the reference has no mark of what the file at the path holds now, or doesn't know how a document was
  /// begun, but would if made anew.
  virtual HRESULT KnowsContentsOf(const CXString& path) = 0;
  /// What tells the removable medium, or the disk of another computer, from all others. Empty for a file elsewhere.
  virtual HRESULT GetMedium(CXString* medium) = 0;
  /// Where the file should lie on its removable medium or network drive, which may be mounted elsewhere than before.
  /// Empty while that is away, and for a file elsewhere.
  virtual HRESULT GetPlace(std::string* place) = 0;
  /// Whether the file has been missing at its place, as `IPlacedReference::NoteGone` says.
  virtual bool HasGone() = 0;
};

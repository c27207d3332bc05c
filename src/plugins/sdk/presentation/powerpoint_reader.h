// The slides, texts, fonts and linked pictures of a PowerPoint presentation. One thread uses a reader.
#pragma once

#include <functional>
#include <unordered_map>

#include "plugins/sdk/compound/block_reader.h"
#include "plugins/sdk/compound/struct_storage.h"

class CMSPowerPointReader {
 public:
  /// Nothing for an encrypted presentation.
  static std::optional<CMSPowerPointReader> Open(const CStructStorage& storage);

  /// The number by which a slide is known wherever it moves, and where in the stream "PowerPoint Document" it stands.
  struct SlideID {
    int32_t id = 0;
    uint64_t position = 0;
  };
  /// In the order of the slides.
  std::vector<SlideID> GetSlideIDs();
  /// Of the slides to which the notes pages belong.
  std::vector<SlideID> GetSlideIDsOfNotes();
  /// Of the slides in shows that consist of some of them.
  std::vector<SlideID> GetSlideIDsOfShows();

  /// From one slide to another. The text is the other one's id, its place and its title, with commas between them.
  struct SlideLink {
    std::u16string text;
    uint64_t position = 0;  ///< Of the text.
  };
  std::vector<SlideLink> GetSlideLinks();

  // Of one slide where an id is given, or else of all. What a damaged presentation lacks is missing.
  /// At most `limit` characters.
  CXString GetSlideText(uint32_t limit);
  CXString GetNotesText(uint32_t limit, std::optional<int32_t> slideID = {});
  /// As the slides show it: in the order of the shapes, each on a line of its own.
  CXString GetShapeText(std::optional<int32_t> slideID = {});
  /// One a line.
  CXString GetFontNames();
  std::vector<CXString> GetLinkedFiles(std::optional<int32_t> slideID = {});
  /// Of the pictures that a slide shows, one after the other. Those of photos stay when another program saves them.
  std::vector<uint8_t> GetPictureDigests(int32_t slideID);
  /// Whether slides have sounds, or films whose links only Windows understands. Sounds of transitions don't count.
  bool HasMediaOfPowerPoint();

 private:
  struct RecordHeader {
    bool isContainer = false;
    uint16_t instance = 0;
    uint16_t type = 0;
    uint64_t body = 0;  ///< Its position.
    uint64_t end = 0;
  };
  using Visitor = std::function<bool(const RecordHeader&)>;

  explicit CMSPowerPointReader(CInterfacePtr<IDataStream> document, CInterfacePtr<IDataStream> pictures = nullptr)
      : document_(std::move(document)), pictureData_(std::move(pictures)), unreadPictures_(2 * pictureData_.size()) {}

  bool BuildDirectory(uint32_t currentEdit);
  uint32_t ReadPersistDirectoryAtom(uint32_t position);
  std::optional<RecordHeader> headerAt(uint64_t position, uint64_t end);
  void forEachChild(const RecordHeader& parent, bool entersContainers, const Visitor& visit);
  std::optional<RecordHeader> FindChildRecord(const RecordHeader& parent, uint16_t type, uint16_t instance);
  /// The document's record, or a list in it.
  std::optional<RecordHeader> findInDocument(uint16_t type, uint16_t instance);
  std::optional<RecordHeader> recordOf(uint32_t persistID);
  /// Calls for the slides or notes pages of a list, each once. The others are what follows a page in the list.
  void forEachPage(uint16_t listInstance, std::optional<int32_t> slideID, const Visitor& visitPage,
                   const Visitor& visitOther);
  /// The number by which the list of notes pages knows that of a slide; 0 when it has none.
  int32_t notesOf(int32_t slideID);
  std::u16string ReadTextAtom(const RecordHeader& record);
  std::u16string textAfter(const RecordHeader& header);
  std::u16string ReadSlideText(const RecordHeader& page);
  void appendShapeText(const RecordHeader& page, std::span<const std::u16string> outline, std::u16string& text);
  /// Empty unless the drawing properties are those of a linked picture.
  CXString ReadLink(const RecordHeader& properties);
  SlideID ReadSlideID(uint64_t position);
  /// The positions of what the file says of each picture in it.
  const std::vector<uint64_t>& pictures();
  /// Empty for a format that programs convert when they save. `entry` is one of those positions.
  const std::vector<uint8_t>& digestOfPhoto(uint64_t entry);
  std::vector<uint8_t> digestPhotoAt(uint64_t position);

  BlockReader document_;
  BlockReader pictureData_;
  uint64_t unreadPictures_;  ///< In bytes. Only in a damaged file do pictures overlap so much that these run out.
  std::unordered_map<uint32_t, uint32_t> directory_;
  uint32_t documentID_ = 0;
  std::optional<std::vector<uint64_t>> pictures_;
  std::unordered_map<uint32_t, std::vector<uint8_t>> photoDigests_;  ///< By the places of their data.
};

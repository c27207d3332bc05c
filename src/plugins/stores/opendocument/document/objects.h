// The pictures and linked sections of a document, and the names that its author gave them.
#pragma once

#include <memory>
#include <optional>
#include <unordered_map>

#include "plugins/stores/opendocument/document/document.h"
#include "plugins/stores/opendocument/document/part.h"

struct IAssetAccess;
struct IODFAssetStore;

struct CODFObject {
  /// Where the object lies: a member of the package, or a link that leads out of it.
  CXString reference;
  /// A frame's name may be empty. None for what has no name of its own.
  std::optional<CXString> name{};
};

/// In document order: those of the content first, then those of the styles.
class CODFObjectList {
 public:
  void append(CODFObject object);
  auto begin() const { return objects_.begin(); }
  auto end() const { return objects_.end(); }

  /// Of the first object with that reference.
  std::optional<CXString> findName(const CXString& reference) const;

 private:
  std::vector<CODFObject> objects_;
  std::unordered_map<CXString, size_t> first_;
};

/// Hears the content of a document, or its styles, or one after the other.
class ObjectListener final : public PartListener {
 public:
  /// One that isn't needed lets the others decide how much of a part is read.
  ObjectListener(tODFDocumentKind kind, CODFObjectList& objects, bool isNeeded = true)
      : kind_(kind), objects_(objects), isNeeded_(isNeeded) {}

  bool hasHeardAll() const { return hasHeardAll_; }

  void startElement(const ElementPath& path, const ElementAttributes& attributes) override;
  void endElement(const ElementPath& path) override;
  bool isSatisfied() const override { return !isNeeded_; }

 private:
  void add(const CXString& link, std::optional<CXString> name);

  const tODFDocumentKind kind_;
  CODFObjectList& objects_;
  const bool isNeeded_;
  bool hasHeardAll_ = false;
  std::vector<CODFObject> ofFillStyles_;  ///< They come behind those of the master pages.
  size_t skipped_ = 0;                    ///< The depth of an element whose children don't count, or 0.
  /// Of the frame that has just started; only its first child can be its picture.
  std::optional<CXString> frame_;
  bool isInFillStyles_ = false;
  size_t found_ = 0;
};

using ObjectListPtr = std::shared_ptr<const CODFObjectList>;

/// Null when the package is no document, or its content or styles cannot be read.
ObjectListPtr odfCollectPackageObjects(IAssetAccess* package, IODFAssetStore* store);
/// For whoever has read all of a document anyway. `state` is the one that its file had before.
void odfKeepPackageObjects(const std::string& state, ObjectListPtr objects);

/*
 * Builds the ordered list of pictures and linked sections from the parse events of a document's
 * content and styles. The listener turns images and section sources into entries and holds back
 * those of the fill styles until the root closes. Finished lists are shared through a cache keyed
 * by the file's state, which is filled either by the collecting function or by a caller that has
 * walked the parts itself.
 */
#include "plugins/stores/opendocument/document/objects.h"

#include "interfaces/assets/zip_assets.h"
#include "platform/com/interface_ptr.h"
#include "plugins/sdk/store/known_files.h"
#include "plugins/stores/opendocument/document/manifest.h"
#include "plugins/stores/opendocument/document/values.h"

namespace {

constexpr size_t kSection = 2;  ///< The root's children.

std::optional<CXString> nameOfPicture(const ElementAttributes& picture) {
  for (const char* attribute : {"display-name", "name"}) {
    if (const CXString name = picture[attribute]; !name.isEmpty()) return name;
  }
  return std::nullopt;
}

KnownFiles<ObjectListPtr>& knownObjects() {
  static KnownFiles<ObjectListPtr> known;
  return known;
}

}  // namespace

void CODFObjectList::append(CODFObject object) {
  // The index is taken before the object is added, so it is the new object's position. A repeated
  // reference is listed again, but the lookup keeps pointing to the first.
  first_.try_emplace(object.reference, objects_.size());
  objects_.push_back(std::move(object));
}

std::optional<CXString> CODFObjectList::findName(const CXString& reference) const {
  const auto found = first_.find(reference);
  return found == first_.end() ? std::nullopt : objects_[found->second].name;
}

void ObjectListener::startElement(const ElementPath& path, const ElementAttributes& attributes) {
  const std::string_view name = path.name();
  // The name lasts for one start event: the next element takes it, and a second child of the frame
  // finds none.
  const auto frame = std::exchange(frame_, std::nullopt);
  if (path.depth() == kSection) isInFillStyles_ = name == "styles";
  if (skipped_ || path.depth() <= kSection) return;
  const std::string_view section = path[kSection - 1];
  if (section != "body" && section != "master-styles" && section != "styles") return;

  if (name == "frame") {
    frame_ = attributes["name"];
  } else if (name == "image" || name == "fill-image") {
    add(attributes["href"], frame ? frame : nameOfPicture(attributes));
    // With a frame at depth 5 and its image at 6, this becomes 5, so everything up to the frame's
    // end is passed over, further images included. Without a frame only the image's own children
    // are.
    skipped_ = frame ? path.depth() - 1 : path.depth();
  } else if (name == "section-source" && path.parent() == "section" && attributes.has("href")) {
    add(attributes["href"], std::nullopt);
    skipped_ = path.depth() - 1;
  }
}

void ObjectListener::endElement(const ElementPath& path) {
  // A frame that closes without children must not hand its name to the element after it.
  frame_.reset();
  if (skipped_ == path.depth()) skipped_ = 0;
  if (path.depth() != 1) return;
  hasHeardAll_ = true;
  // The exchange leaves the list empty, so a second part heard by the same listener doesn't repeat
  // these.
  std::ranges::for_each(std::exchange(ofFillStyles_, {}), [this](CODFObject& each) { objects_.append(each); });
}

void ObjectListener::add(const CXString& link, std::optional<CXString> name) {
  // Only links that aren't empty count towards the limit, which spans all the parts that this
  // listener hears.
  if (link.isEmpty() || ++found_ > kMostKept) return;
  const CXString reference = odfPercentDecode(link);
  CODFObject object{isOldFormat(kind_) ? odfNormalizeHref(reference) : reference, std::move(name)};
  if (isInFillStyles_) {
    ofFillStyles_.push_back(std::move(object));
  } else {
    objects_.append(std::move(object));
  }
}

void odfKeepPackageObjects(const std::string& state, ObjectListPtr objects) {
  knownObjects().add(state, std::move(objects));
}

ObjectListPtr odfCollectPackageObjects(IAssetAccess* package, IODFAssetStore* store) {
  const std::string state = fileStateOf(package);
  if (const auto known = knownObjects().find(state)) return *known;
  const tODFDocumentKind kind = odfReadManifest(package, store);
  const auto objects = std::make_shared<CODFObjectList>();
  ObjectListener listener(kind, *objects);
  CInterfacePtr<IAssetAccess> content;
  CInterfacePtr<IAssetAccess> styles;
  // The kind is tested first because it is kNone for a null store, which must not be called.
  if (kind == tODFDocumentKind::kNone || FAILED(store->GetContentMember(package, content.out()))) return nullptr;
  if (!odfReadPart(content, "document-content", {&listener})) return nullptr;
  const bool hasStyles = SUCCEEDED(store->GetStylesMember(package, styles.out()));
  // Missing styles are accepted, but unreadable ones give null, and nothing is cached then.
  if (hasStyles && !odfReadPart(styles, "document-styles", {&listener})) return nullptr;
  knownObjects().add(state, objects);
  return objects;
}

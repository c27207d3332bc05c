/*
 * Streams one XML part through the parser and passes each event to several listeners, so one walk
 * serves them all. An element joins the path before its start is announced and leaves it after its
 * end, which is why listeners find it as the last name both times. Once all listeners are
 * satisfied, the walk stops early.
 */
#include "plugins/stores/opendocument/document/part.h"

#include <algorithm>

#include "base/error/error.h"
#include "base/values/stream_access.h"
#include "interfaces/assets/asset_access.h"
#include "plugins/sdk/filter/filter_helpers.h"

namespace {

constexpr size_t kMostElements = 16'000'000;

class PartHandler final : public xml::Handler {
 public:
  PartHandler(std::string_view root, const std::vector<PartListener*>& listeners)
      : root_(root), listeners_(listeners) {}

  bool isSatisfied() const { return std::ranges::all_of(listeners_, &PartListener::isSatisfied); }

  bool startElement(const xml::Name& name, std::span<const xml::Attribute> attributes) override {
    path_.push(name.local);
    if (++elements_ > kMostElements) return false;
    // The root is checked before a listener hears any element, so a part of the wrong type leaves
    // no entries behind.
    if (path_.depth() == 1 && !CXString(name.local).equals(root_, kCompareIgnoreCase)) return false;
    for (PartListener* each : listeners_) each->startElement(path_, ElementAttributes(attributes));
    return true;
  }
  bool endElement() override {
    for (PartListener* each : listeners_) each->endElement(path_);
    path_.pop();
    return !isSatisfied();
  }
  bool characters(std::string_view text) override {
    for (PartListener* each : listeners_) each->characters(path_, text);
    return true;
  }

 private:
  const CXString root_;
  const std::vector<PartListener*>& listeners_;
  ElementPath path_;
  size_t elements_ = 0;
};

}  // namespace

void ElementPath::push(std::string_view name) {
  // Popping only lowers the depth, so the strings stay and are reused by later siblings. A view
  // taken from the path therefore doesn't outlive its element.
  if (depth_ == names_.size()) names_.emplace_back();
  names_[depth_++] = name;
}

const xml::Attribute* ElementAttributes::find(std::string_view name) const {
  // Namespaces are ignored: of two attributes with the same local name, the first is taken.
  const auto found = std::ranges::find(attributes_, name, [](const xml::Attribute& each) { return each.name.local; });
  return found == attributes_.end() ? nullptr : &*found;
}

CXString ElementAttributes::operator[](std::string_view name) const {
  const xml::Attribute* found = find(name);
  return found ? CXString(found->value) : CXString();
}

bool odfReadPart(IAssetAccess* part, std::string_view root, const std::vector<PartListener*>& listeners,
                 uint64_t limit) {
  const ErrorSilencer silence;
  const auto stream = part ? filter::openData(part) : nullptr;
  const auto size = stream ? streams::size(stream) : std::nullopt;
  if (!size || *size > limit) return false;
  CXMLReaderStream reader(stream);
  PartHandler handler(root, listeners);
  for (PartListener* each : listeners) each->startPart(*size);
  // A parse that was cut short counts as success if the listeners had all they wanted.
  return reader.isXML() && (reader.parse(handler, xml::Names::kLocal) || handler.isSatisfied());
}
